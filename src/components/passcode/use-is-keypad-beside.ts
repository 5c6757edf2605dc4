import { useFullHeight } from '@/platform/screen/keyboard-cover';
import { useMinWidth } from '@/theme/responsive';

/** In a lower window the last keys, below the rest of the page, lie under the edge. */
const BELOW_FROM_HEIGHT = 560;
const BESIDE_FROM_WIDTH = 600;

/** A small tablet on its side, say, has the keypad beside the rest of the page. */
export function useIsKeypadBeside(): boolean {
  const isLow = useFullHeight() < BELOW_FROM_HEIGHT;
  return useMinWidth(BESIDE_FROM_WIDTH) && isLow;
}
