import type { TextStyle } from 'react-native';
import { useUiDensity } from '@/theme/use-type-scale';
import { useTextProbe } from './use-text-probe';

/** Letters don't narrow quite in step with their size. */
const SPARE = 3;

/**
 * The size at which a heading's longest word fits its box. Large text would break it in its middle on a phone. The
 * probe goes inside that box.
 */
export function useWholeWords(text: string, style: Pick<TextStyle, 'fontWeight'> & { fontSize: number }) {
  const isLarge = useUiDensity().stackTitleAndPrice;
  const longest = text.split(/\s+/).reduce((most, word) => (word.length > most.length ? word : most), '');
  const { available, measured, probe } = useTextProbe(longest, style);
  const room = available - SPARE;
  const share = isLarge && room > 0 && measured > room ? room / measured : 1;
  return { fontSize: style.fontSize * share, probe: isLarge ? probe : null };
}
