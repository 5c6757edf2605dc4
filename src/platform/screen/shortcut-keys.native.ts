import { open } from './open-modals';
import { findTaker } from './scan-takers';

export { addTaker as bindScan, type ScanBinding } from './scan-takers';
export type { KeyBinding } from './shortcut-keys';

/** A device's keyboard types into fields alone. */
const listenToNothing = () => () => {};

export const bindKey = listenToNothing;
export const recordKeys = listenToNothing;
export const watchHeldKey = listenToNothing;
export const shouldIgnoreShortcutTarget = (): boolean => false;

/** To whoever takes a code that is scanned now. */
export const passScanOn = (code: string): void => findTaker(open.some(({ isPage }) => !isPage))?.take(code);

export const typedByHand = async (): Promise<boolean> => true;
