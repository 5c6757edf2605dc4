export type { KeyBinding, ScanBinding } from './shortcut-keys';

/** A device's keyboard types into fields alone. */
const listenToNothing = () => () => {};

export const bindKey = listenToNothing;
export const bindScan = listenToNothing;
export const passScanOn = (): void => {};
export const typedByHand = async (): Promise<boolean> => true;
export const recordKeys = listenToNothing;
export const watchHeldKey = listenToNothing;
export const shouldIgnoreShortcutTarget = (): boolean => false;
