import { useMinWidth } from '@/theme/responsive';

/** From here on the rows stand in a table and are worked with a mouse: controls take their denser sizes. */
export const WORKBENCH_WIDE = 1100;

export const useIsWide = (): boolean => useMinWidth(WORKBENCH_WIDE);
