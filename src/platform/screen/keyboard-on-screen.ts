/** Whether a field that gets the focus brings up a keyboard over the screen. */
export const bringsUpKeyboard = (): boolean => globalThis.matchMedia?.('(pointer: coarse)').matches ?? false;
