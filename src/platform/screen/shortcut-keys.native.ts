export type { KeyBinding } from './shortcut-keys';

/** A device's keyboard types into fields alone. */
const listenToNothing = () => () => {};

export const bindKey = listenToNothing;
export const recordKeys = listenToNothing;
export const watchHeldKey = listenToNothing;
export const shouldIgnoreShortcutTarget = (): boolean => false;
