/**
 * How much of the window the keyboard covers, from below. Android draws it over the window. Browsers make room by
 * themselves.
 */
export const useKeyboardCover = (): number => 0;

export const useIsKeyboardOpen = (): boolean => false;
