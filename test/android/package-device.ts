/**
 * A phone for tests, on real files and real HTTP. It takes the place of two modules:
 *
 *   vi.mock('@/platform/app/android-package', () => import('…/test/android/package-device'));
 *   vi.mock('@/platform/app/app-state', () => import('…/test/android/package-device'));
 */
import { copyFile, mkdtemp, open, readdir, readFile, rm, stat } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { basename, join } from 'node:path';
import { afterEach, beforeEach } from 'vitest';
import type { AndroidPackages, Intent, PackageTransfer } from '@/platform/app/android-package';
import type { AppVisibility } from '@/platform/app/app-state';

let folder = '';
let appState: AppVisibility = 'active';
const stateListeners = new Set<(state: AppVisibility) => void>();

export const currentAppState = () => appState;

export function subscribeToAppState(listener: (state: AppVisibility) => void): () => void {
  stateListeners.add(listener);
  return () => stateListeners.delete(listener);
}

export const phone = {
  /** What the system was asked to open. */
  activities: [] as ({ action: string } & Intent)[],
  /** `isTold` false: the event is still on its way. */
  setAppState(state: AppVisibility, isTold = true) {
    appState = state;
    if (isTold) for (const listener of [...stateListeners]) listener(state);
  },
  files: async () => (await readdir(folder)).sort(),
  fileBehind: (contentUri: string) => readFile(join(folder, basename(contentUri))),
};

/** For each test an empty phone, with the application in the foreground. */
export function withPhone(): void {
  beforeEach(async () => {
    folder = await mkdtemp(join(tmpdir(), 'phone-'));
    appState = 'active';
    phone.activities = [];
  });
  afterEach(() => rm(folder, { recursive: true, force: true }));
}

/** As on the device, the file is set to the offset's length first, be that shorter or longer than it was. */
async function transfer({ url, path, offset, signal, onProgress }: PackageTransfer): Promise<boolean> {
  const file = await open(path, 'a');
  try {
    const answer = await fetch(url, { signal, headers: offset > 0 ? { Range: `bytes=${offset}-` } : {} });
    if (!answer.ok || !answer.body) throw new Error(`Unable to download a file: HTTP ${answer.status}`);
    let written = answer.status === 206 ? offset : 0;
    const announced = answer.headers.get('content-length');
    const total = announced ? written + Number(announced) : 0;
    await file.truncate(written);
    const reader = answer.body.getReader();
    for (let piece = await reader.read(); !piece.done; piece = await reader.read()) {
      await file.appendFile(piece.value);
      written += piece.value.length;
      onProgress(total, written);
    }
    return true;
  } catch (error) {
    if (signal.aborted) return false;
    throw error;
  } finally {
    await file.close();
  }
}

export const androidPackages: AndroidPackages = {
  pathOf: (place, name) => join(folder, `${place}-${name}`),
  size: (path) =>
    stat(path).then(
      ({ size }) => size,
      () => null,
    ),
  read: async (path, position, length) => (await readFile(path)).subarray(position, position + length),
  copy: (from, to) => copyFile(from, to),
  remove: (path) => rm(path, { force: true }),
  transfer,
  contentUri: (path) => `content://files/${basename(path)}`,
  async startActivity(action, intent) {
    phone.activities.push({ action, ...intent });
  },
};
