import { afterEach, expect, it, vi } from 'vitest';
import { type ElectronApi, getElectronApi, getRuntimeTarget } from './runtime';

afterEach(() => vi.unstubAllGlobals());

const bridge: ElectronApi = { isElectron: true };

it.each([
  ['no page, even with a bridge', { electronAPI: bridge }, 'native', bridge],
  ['a browser', { document: {} }, 'web-browser', null],
  ['a page with somebody else’s bridge', { document: {}, electronAPI: {} }, 'web-browser', null],
  ['a shell with its bridge', { document: {}, electronAPI: bridge }, 'web-electron', bridge],
  ['a shell that only shows its mark', { document: {}, __ELECTRON__: true }, 'web-electron', null],
])('tells the runtime of %s', (_name, globals, target, api) => {
  for (const [name, value] of Object.entries(globals)) vi.stubGlobal(name, value);
  expect(getRuntimeTarget()).toBe(target);
  expect(getElectronApi()).toBe(api);
});
