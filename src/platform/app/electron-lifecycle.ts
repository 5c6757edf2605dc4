import type { ElectronMenuCommand, Unsubscribe } from './electron-api';
import { getElectronApi, isElectron } from './runtime';

/** The page event that carries the shell's menu commands to the screens. */
export const ELECTRON_MENU_EVENT = 'qivo:electron-menu';

interface PendingSaleWindow {
  __POS_PENDING_SALE__?: boolean;
}

const page = () => (typeof window === 'undefined' ? null : (window as PendingSaleWindow));

/** Marks that a sale is open: the shell then asks before it closes, and no update is installed. */
export function setPendingSaleGuard(active: boolean): void {
  const openPage = page();
  if (openPage) openPage.__POS_PENDING_SALE__ = Boolean(active);
}

export function isPendingSaleGuardActive(): boolean {
  return page()?.__POS_PENDING_SALE__ ?? false;
}

/** What the application does at the shell's signals. */
export interface ElectronLifecycleActions {
  /** Writes the cart and the parked tills to the device at once. */
  saveTill(): Promise<void>;
  /** Asks the person whether to quit although a sale is open. */
  confirmQuit(): Promise<boolean>;
  signOutOnQuit(): Promise<void>;
  forceSync(): Promise<unknown>;
  printTestPage(): Promise<unknown>;
  reconnectPrinter(): Promise<unknown>;
}

const doNothing = () => undefined;

let isInstalled = false;

/** Answers the desktop shell when its window closes or a menu command is chosen, until the returned function runs. */
export function installElectronLifecycle(actions: ElectronLifecycleActions): Unsubscribe {
  const bridge = isElectron() && !isInstalled ? getElectronApi() : null;
  if (!bridge) return doNothing;
  isInstalled = true;
  const subscriptions = [
    bridge.onBeforeClose?.(() => mayClose(actions)),
    bridge.onMenuAction?.((command) => void runMenuCommand(command, actions)),
  ];
  return () => {
    for (const unsubscribe of subscriptions.splice(0)) {
      try {
        unsubscribe?.();
      } catch {
        // The shell has let go of the handler already.
      }
    }
    isInstalled = false;
  };
}

/** Whatever goes wrong here, the person must be able to close the window, and nobody stays signed in behind it. */
async function mayClose(actions: ElectronLifecycleActions): Promise<boolean> {
  try {
    await actions.saveTill();
    if (isPendingSaleGuardActive() && !(await actions.confirmQuit())) return false;
    await actions.signOutOnQuit();
  } catch (error) {
    console.warn('[ElectronLifecycle] confirmClose failed, allowing close:', error);
    await actions.signOutOnQuit().catch(doNothing);
  }
  return true;
}

async function runMenuCommand(command: ElectronMenuCommand, actions: ElectronLifecycleActions): Promise<void> {
  if (!command?.action) return;
  try {
    window.dispatchEvent(new CustomEvent(ELECTRON_MENU_EVENT, { detail: command }));
  } catch {
    // The command itself still runs.
  }
  switch (command.action) {
    case 'force-sync':
      return logFailure('Force sync', actions.forceSync);
    case 'print-test':
      return logFailure('Print test', actions.printTestPage);
    case 'printer-reconnect':
      return logFailure('Printer reconnect', actions.reconnectPrinter);
  }
}

async function logFailure(name: string, run: () => Promise<unknown>): Promise<void> {
  try {
    await run();
  } catch (error) {
    console.warn(`[ElectronLifecycle] ${name} failed:`, error);
  }
}
