import type { ElectronApi } from './electron-api';

export type { ElectronApi } from './electron-api';

export type RuntimeTarget = 'native' | 'web-browser' | 'web-electron';

interface PageGlobals {
  document?: unknown;
  /** The desktop shell's mark. Some shells set it without offering a bridge. */
  __ELECTRON__?: unknown;
  electronAPI?: ElectronApi;
}

const page: PageGlobals = globalThis as PageGlobals;

/** True where no web page exists: on the phone or terminal, and in scripts and tests. */
export function isNative(): boolean {
  return !page.document;
}

export function isElectron(): boolean {
  return Boolean(page.__ELECTRON__) || Boolean(page.electronAPI?.isElectron);
}

export function isWebBrowser(): boolean {
  return !isNative() && !isElectron();
}

export function getRuntimeTarget(): RuntimeTarget {
  if (isNative()) return 'native';
  return isElectron() ? 'web-electron' : 'web-browser';
}

export function getElectronApi(): ElectronApi | null {
  return isElectron() ? (page.electronAPI ?? null) : null;
}
