/**
 * Taken for granted on a device; no attached keyboard is looked for.
 */
export const bringsUpKeyboard = (): boolean => true;
