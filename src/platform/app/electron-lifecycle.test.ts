/*
 * Checks how the lifecycle module answers a fake desktop shell. The shell keeps the handlers
 * registered with it, so a test closes the window or chooses a menu command by calling them. The
 * fake actions add their names to one shared list, which shows what ran and in what order. The
 * module allows one installation at a time, so each test starts with its own and undoes it at the
 * end.
 */
import { afterEach, beforeEach, expect, it, vi } from 'vitest';
import type { ElectronMenuCommand } from './electron-api';
import { ELECTRON_MENU_EVENT, installElectronLifecycle, setPendingSaleGuard } from './electron-lifecycle';

const shell = {
  isElectron: true,
  close: null as (() => Promise<boolean>) | null,
  choose: null as ((command: ElectronMenuCommand) => void) | null,
  onBeforeClose(handler: () => Promise<boolean>) {
    shell.close = handler;
    return () => {
      shell.close = null;
    };
  },
  onMenuAction(handler: (command: ElectronMenuCommand) => void) {
    shell.choose = handler;
    // Throws on purpose: uninstalling has to survive a shell that fails to unsubscribe.
    return () => {
      throw new Error('the shell is gone');
    };
  },
};

const steps: string[] = [];
const step = (name: string) => async () => void steps.push(name);
const actions = {
  saveTill: vi.fn(),
  confirmQuit: vi.fn(),
  signOutOnQuit: step('sign out'),
  forceSync: step('sync'),
  printTestPage: step('print'),
  reconnectPrinter: vi.fn(),
};
let uninstall: () => void;

beforeEach(() => {
  vi.spyOn(console, 'warn').mockClear().mockReturnValue();
  // The sale mark lives on the window, so a new one keeps an open sale out of the next test.
  vi.stubGlobal('window', new EventTarget());
  vi.stubGlobal('document', {});
  vi.stubGlobal('electronAPI', shell);
  steps.length = 0;
  actions.saveTill.mockImplementation(step('save till'));
  // `push` returns the new length, never 0, so this notes the question and answers false.
  actions.confirmQuit.mockImplementation(async () => steps.push('ask') === 0);
  uninstall = installElectronLifecycle(actions);
});
afterEach(() => {
  uninstall();
  vi.unstubAllGlobals();
});

it('saves the till and signs out before the window closes', async () => {
  expect(await shell.close?.()).toBe(true);
  expect(steps).toEqual(['save till', 'sign out']);
});

it('asks while a sale is open, and stays when the person does', async () => {
  setPendingSaleGuard(true);
  expect(await shell.close?.()).toBe(false);
  expect(steps).toEqual(['save till', 'ask']);
  actions.confirmQuit.mockResolvedValue(true);
  expect(await shell.close?.()).toBe(true);
  expect(steps.at(-1)).toBe('sign out');
});

it('never keeps a window open because something failed', async () => {
  // The rejection replaces the step that notes 'save till', so only the sign-out from the error
  // path is listed.
  actions.saveTill.mockRejectedValue(new Error('disk full'));
  expect(await shell.close?.()).toBe(true);
  expect(steps).toEqual(['sign out']);
});

it('announces every menu command and runs those it knows', async () => {
  const announced: string[] = [];
  window.addEventListener(ELECTRON_MENU_EVENT, (event) => {
    if (event instanceof CustomEvent) announced.push(event.detail.action);
  });
  actions.reconnectPrinter.mockRejectedValue(new Error('no printer'));
  // The undefined action is dropped before anything is announced.
  for (const action of ['force-sync', 'open-printer-setup', 'printer-reconnect', undefined]) shell.choose?.({ action });
  // Commands run without being awaited; the one warning comes from the failed reconnect.
  await vi.waitFor(() => expect(console.warn).toHaveBeenCalledTimes(1));
  expect(announced).toEqual(['force-sync', 'open-printer-setup', 'printer-reconnect']);
  expect(steps).toEqual(['sync']);
});

it('is installed once at a time', () => {
  const first = shell.close;
  // The second installation gets a function that does nothing, so calling it leaves the first
  // handlers in place.
  installElectronLifecycle(actions)();
  expect(shell.close).toBe(first);
  uninstall();
  expect(shell.close).toBeNull();
  uninstall = installElectronLifecycle(actions);
  expect(shell.close).not.toBeNull();
});
