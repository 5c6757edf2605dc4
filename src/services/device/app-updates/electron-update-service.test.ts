/*
 * Runs the desktop update service against a fake shell bridge, a test server and a faked clock.
 * Tests speak for the shell through `report` and for the server through publishRelease, then look
 * at what callers, listeners and the bridge were told. Each test starts signed in, with version
 * 2.0.0 both installed and released, after one finished check.
 */
import { afterEach, beforeEach, expect, it, vi } from 'vitest';
import type { ElectronApi, ElectronUpdateStatus } from '@/platform/app/electron-api';
import { setPendingSaleGuard } from '@/platform/app/electron-lifecycle';
import { withSignedInCashier } from '@/services/session/testing';
import { queueRow } from '@/services/sync/outbox/testing';
import { useAuthStore } from '@/stores/auth-store';
import { desktopAdapter } from './desktop-adapter';
import { ElectronUpdateService } from './electron-update-service';
import { OPEN_SALE_TEXT } from './open-sale';
import type { UpdateCheckResult } from './types';

const server = withSignedInCashier();

let report: (status: ElectronUpdateStatus) => void;
let service: ElectronUpdateService;
let published: UpdateCheckResult[];
let stop: () => void;

const checkForUpdates = vi.fn(async () => ({ ok: true }));
const installUpdate = vi.fn(async () => {});
const writePendingUploadsBackup = vi.fn(async () => ({ ok: true }));
const open = vi.fn();

const bridge: ElectronApi = {
  isElectron: true,
  getEnv: async () => ({ appVersion: '2.0.0' }),
  checkForUpdates,
  installUpdate,
  writePendingUploadsBackup,
  // The service's own listener is caught here, so a test can send any status as the shell would.
  onUpdateStatus(listener) {
    report = listener;
    return () => {};
  },
};

beforeEach(async () => {
  vi.stubGlobal('electronAPI', bridge);
  vi.stubGlobal('window', Object.assign(new EventTarget(), { open }));
  // setInterval stays real: fifteen faked minutes set off no regular check in between.
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout', 'Date'] });
  server().release.version = '2.0.0';
  // Cached result, last policy and waiters live in the instance, so a new one keeps tests apart.
  service = new ElectronUpdateService();
  stop = service.initialize();
  await service.checkForUpdate(true);
  published = [];
  service.onUpdateAvailable((result) => published.push(result));
  // Calls made by the set-up are forgotten, so each test counts only its own.
  for (const call of [checkForUpdates, installUpdate, writePendingUploadsBackup, open]) call.mockReset();
});
afterEach(() => {
  stop();
  vi.useRealTimers();
  vi.unstubAllGlobals();
});

const pass = (ms: number) => vi.advanceTimersByTimeAsync(ms);

async function publishRelease(release: object) {
  Object.assign(server().release, release);
  return service.checkForUpdate(true);
}

it('follows a download to its installation: every step for whoever waits, a few for the screens', async () => {
  // Nothing has been offered yet, so applyUpdate must make the shell look first; the offer comes
  // while that check is still running.
  checkForUpdates.mockImplementation(async () => {
    report({ status: 'available', version: '2.1.0' });
    return { ok: true };
  });
  const progress: number[] = [];
  const applied = service.applyUpdate({ onProgress: (step) => progress.push(step.progress) });
  for (const percent of [10, 20, 30, 40, 130]) {
    await pass(100);
    report({ status: 'downloading', percent });
  }
  // Gives pending promises a turn, so an installation that came too early would show before the
  // next line looks for it.
  await pass(0);
  expect(installUpdate).not.toHaveBeenCalled();
  report({ status: 'downloaded' });
  await applied;

  expect(installUpdate).toHaveBeenCalledOnce();
  // The shell's 130 percent is held to 1, and the finished download reports 1 once more. Screens
  // hear less: of steps 100 ms apart, 20 and 30 are left out.
  expect(progress).toEqual([0, 0, 0.1, 0.2, 0.3, 0.4, 1, 1]);
  expect(published.flatMap((result) => result.downloadPercent ?? [])).toEqual([10, 40, 100]);
});

it.each<[string, ElectronUpdateStatus | number]>([
  ['Disk full', { status: 'error', error: 'Disk full' }],
  ['Update download failed', { status: 'error', error: ' ' }],
  ['No installer update was found.', { status: 'not-available' }],
  ['Update check timed out.', 40_000],
])('tells whoever waits "%s", and can be asked again', async (message, ending) => {
  report({ status: 'checking' });
  // The expectation is attached before the ending comes, so the rejection finds a handler as soon
  // as it happens.
  const refused = expect(service.applyUpdate()).rejects.toThrow(message);
  // A number stands for that many milliseconds of silence from the shell, a status for its last
  // word.
  if (typeof ending === 'number') await pass(ending);
  else report(ending);
  await refused;
  // Listeners and cache are updated after an await, so the idle phase may come a little later than
  // the rejection.
  await vi.waitFor(() => expect(service.getCachedResult()?.phase).toBe('idle'));
});

it('stops waiting for a download after 15 minutes', async () => {
  report({ status: 'downloading', percent: 5 });
  const refused = expect(service.applyUpdate()).rejects.toThrow('The update is taking too long.');
  await pass(900_000);
  await refused;
});

it('opens the download page only for a version that is too old, when the shell finds no installer', async () => {
  // Installed and released version are equal, so there is nothing to install and the call ends
  // without an error.
  await service.applyUpdate();
  expect(open).not.toHaveBeenCalled();

  await publishRelease({ version: '2.1.0' });
  await expect(service.applyUpdate()).rejects.toThrow('Opened the download page in your browser.');
  expect(open).toHaveBeenCalledWith(expect.stringMatching(/\?reinstall=true$/), '_blank', 'noopener,noreferrer');
});

it('ends an open sale for a required update only', async () => {
  setPendingSaleGuard(true);
  report({ status: 'downloaded' });
  // The service refuses by its own check. The adapter, asked next, refuses in readyForUpdate,
  // before the sign-out.
  await expect(service.applyUpdate()).rejects.toThrow(OPEN_SALE_TEXT);
  // Signing out would have emptied the cart.
  await expect(desktopAdapter.applyUpdate()).rejects.toThrow('An open cart or checkout is in progress.');
  expect(useAuthStore.getState().isAuthenticated).toBe(true);

  // The installed 2.0.0 is now below the lowest supported 2.1.0, which makes the update required
  // and lifts the guard.
  await publishRelease({ minSupportedVersion: '2.1.0' });
  await service.applyUpdate();
  expect(installUpdate).toHaveBeenCalledOnce();
});

it('spares a sale that was begun while the installer was on its way', async () => {
  report({ status: 'downloading', percent: 5 });
  // No sale is open at the first check, so the call goes on to wait; the check after the download
  // is the one that refuses.
  const refused = expect(service.applyUpdate()).rejects.toThrow(OPEN_SALE_TEXT);
  setPendingSaleGuard(true);
  report({ status: 'downloaded' });
  await refused;
  expect(installUpdate).not.toHaveBeenCalled();
});

it('asks once in five minutes, and keeps the last policy while the server is silent', async () => {
  await publishRelease({ version: '2.1.0', forceUpdate: true });
  await service.checkForUpdate();
  // The one call belongs to publishRelease, which forces its check; the unforced one right after
  // it is answered from the cache.
  expect(checkForUpdates).toHaveBeenCalledOnce();

  vi.stubGlobal('fetch', () => new Promise(() => {}));
  // Moves the clock without firing timers: the policy is due again, while the 40 seconds for its
  // answer have yet to pass.
  vi.setSystemTime(Date.now() + 300_000);
  const late = service.checkForUpdate();
  await pass(40_000);
  expect(await late).toMatchObject({ currentVersion: '2.0.0', latestVersion: '2.1.0', forceUpdate: true });
});

it('backs up unsent work as soon as an update is offered', async () => {
  // Gives the backup something to save; it is then expected both on the server and in the shell's
  // own file.
  await queueRow();
  report({ status: 'available' });
  await vi.waitFor(() => expect(server().store.all('upload_backups')).toHaveLength(1));
  expect(writePendingUploadsBackup).toHaveBeenCalled();
});
