/*
 * Runs ApkDownloader from link to checked file against a test host and a simulated phone. The
 * helpers bring a download to its halfway point, break it there, and check what remains in the
 * file, the snapshot and the status. The tests then cover sharing, pauses, new starts, damaged
 * packages, cancels and clean-up. The host's list of offsets shows where each transfer began, and
 * so whether bytes were fetched again.
 */
import { readFile, truncate, writeFile } from 'node:fs/promises';
import { afterEach, beforeEach, describe, expect, it, vi } from 'vitest';
import { keyValueStore } from '@/platform/storage/key-value';
import { useApkDownloadStore } from '@/stores/apk-download-store';
import { androidPackages, phone, withPhone } from '../../../../../test/android/package-device';
import { makeApk, withPackageHost } from '../../../../../test/android/package-host';
import { resolveDirectApkUrl } from './direct-url';
import type { DownloadResult, ProgressListener } from './download';
import { ApkDownloader } from './downloader';
import { CORRUPT_APK_USER_MESSAGE } from './failures';
import { getApkPath, getCacheApkPath } from './package-files';
import { clearResumeSnapshot, loadResumeSnapshot, queueResumeSnapshot } from './resume-snapshots';

// Vitest lifts these calls above the imports, so the downloader already gets the simulated phone
// when it loads.
vi.mock('@/platform/app/android-package', () => import('../../../../../test/android/package-device'));
vi.mock('@/platform/app/app-state', () => import('../../../../../test/android/package-device'));

/**
 * Half of the 1,200,000 bytes that the test package has, hence the progress of 0.5 below.
 */
const HALF = 600_000;
const CHANNEL = 'production';
const CANCELLED = { success: false, error: 'Download cancelled' };

withPhone();
const host = withPackageHost();
let downloader: ApkDownloader;
let phases: string[];

beforeEach(() => {
  for (const level of ['info', 'warn', 'error'] as const) vi.spyOn(console, level).mockImplementation(() => {});
  downloader = new ApkDownloader();
  phases = [];
  // Vitest calls the returned unsubscribe function after each test.
  return downloader.subscribeDownloadStatus(({ phase }) => {
    // Progress news repeats the phase, so only changes are noted.
    if (phases.at(-1) !== phase) phases.push(phase);
  });
});
afterEach(async () => {
  vi.restoreAllMocks();
  await clearResumeSnapshot(CHANNEL);
});

const download = (version = '2.0.0', onProgress?: ProgressListener) =>
  downloader.downloadApk(`${host().url}/latest`, CHANNEL, onProgress, version);
const downloadFile = () => getApkPath(androidPackages, CHANNEL) ?? '';
const snapshotSays = (bytes: number) =>
  vi.waitFor(async () => expect(await loadResumeSnapshot(CHANNEL)).toMatchObject({ resumeData: String(bytes) }));

async function downloadHalf() {
  host().stallAt = HALF;
  const outcome = download();
  await vi.waitFor(() => expect(useApkDownloadStore.getState().progress).toMatchObject({ progress: 0.5 }));
  // Wrapped in an object, because an async function that returned the bare promise would wait for
  // the stalled download to end.
  return { outcome };
}

async function leaveHalfBehind() {
  const { outcome } = await downloadHalf();
  // The application is in the foreground, so a cut line is a failure and not a pause. The half
  // file and its snapshot stay behind.
  host().cut();
  expect(await outcome).toMatchObject({ success: false });
  // A new downloader has no memory of the old one, so it can go on only from what the device has
  // stored. The status store is shared, so phases keeps recording.
  downloader = new ApkDownloader();
}

async function expectWhole(outcome: Promise<DownloadResult>) {
  expect(await outcome).toEqual({ success: true, filePath: downloadFile() });
  expect((await readFile(downloadFile())).equals(host().body)).toBe(true);
  expect(await loadResumeSnapshot(CHANNEL)).toBeNull();
  expect(downloader.getDownloadPhase()).toBe('idle');
}

async function expectNothingLeft() {
  expect(await phone.files()).toEqual([]);
  expect(await loadResumeSnapshot(CHANNEL)).toBeNull();
}

it('downloads whatever becomes of its listeners and of the store for snapshots', async () => {
  const fail = () => {
    throw new Error('No');
  };
  // Three things fail here: saving a snapshot, the status listener and the progress listener. None
  // of them may end the transfer.
  vi.spyOn(keyValueStore, 'setItem').mockRejectedValue(new Error('Full'));
  const unsubscribe = downloader.subscribeDownloadStatus(fail);
  await expectWhole(download('2.0.0', fail));
  unsubscribe();
  expect(phases).toEqual(['downloading', 'idle']);
});

it('lets a second caller share the transfer', async () => {
  const { outcome } = await downloadHalf();
  const second = download();
  host().finish();
  await expectWhole(outcome);
  await expectWhole(second);
  // One offset means one transfer: the second call joined the first.
  expect(host().offsets).toEqual([0]);
});

it('finds the package behind a link, also where HEAD is refused, and keeps a link that leads to none', async () => {
  const { url } = host();
  expect(await resolveDirectApkUrl(`${url}/latest`)).toBe(`${url}/app.apk`);
  host().knowsHead = false;
  expect(await resolveDirectApkUrl(`${url}/latest`)).toBe(`${url}/app.apk`);
  // The host now leaves requests unanswered, so both probes run out after 20 ms each and the link
  // itself comes back.
  vi.spyOn(host(), 'answer').mockImplementation(() => {});
  expect(await resolveDirectApkUrl(`${url}/latest`, 20)).toBe(`${url}/latest`);
});

describe('away from the foreground', () => {
  it.each([
    ['a phone call', () => phone.setAppState('inactive')],
    [
      'a connection that the system cuts before it tells why',
      () => {
        // The state must read as background before the cut: #transferStretch looks at it when the
        // transfer fails, and pauses instead of giving up.
        phone.setAppState('background', false);
        host().cut();
      },
    ],
  ])('pauses for %s, and goes on where it stopped', async (_what, interrupt) => {
    const { outcome } = await downloadHalf();
    interrupt();
    // The snapshot is written when the stretch ends, so this waits until the pause is complete.
    await snapshotSays(HALF);
    expect(downloader.getDownloadPhase()).toBe('paused');
    phone.setAppState('active');
    await expectWhole(outcome);
    expect(host().offsets).toEqual([0, HALF]);
    expect(phases).toEqual(['downloading', 'paused', 'downloading', 'idle']);
  });

  it('runs one transfer only when the person is back before the pause is done', async () => {
    const { outcome } = await downloadHalf();
    // All four changes come in one go, before the aborted stretch has ended. The loop awaits that
    // end before it begins another, so a single new transfer starts at 600,000.
    for (const state of ['background', 'active', 'inactive', 'active'] as const) phone.setAppState(state);
    await expectWhole(outcome);
    expect(host().offsets).toEqual([0, HALF]);
  });

  it('waits with its first byte when the person leaves at once', async () => {
    const outcome = download();
    // The address is still being looked up, so no listener for the state exists yet. #transferFrom
    // checks the state itself before it asks for any bytes.
    phone.setAppState('background');
    await vi.waitFor(() => expect(downloader.getDownloadPhase()).toBe('paused'));
    expect(host().offsets).toEqual([]);
    phone.setAppState('active');
    await expectWhole(outcome);
  });
});

describe('after a failure and a new start', () => {
  // The number is the offset that the second try asks for. The file's real length outweighs the
  // snapshot, so 1,000 bytes left of 600,000 give 1,000; without a snapshot the leftover file
  // isn't used. A host without ranges is still asked from the half, and the result must be whole
  // all the same.
  it.each<[string, () => unknown, number]>([
    ['goes on from the bytes in the file', () => {}, HALF],
    ['goes on from fewer when the file has lost some', () => truncate(downloadFile(), 1000), 1000],
    ['takes all from a host that knows no ranges', () => Object.assign(host(), { knowsRanges: false }), HALF],
    ['starts anew without a snapshot', () => clearResumeSnapshot(CHANNEL), 0],
  ])('%s', async (_what, meanwhile, offset) => {
    await leaveHalfBehind();
    expect(phases).toEqual(['downloading', 'error']);
    await meanwhile();
    await expectWhole(download());
    expect(host().offsets).toEqual([0, offset]);
  });

  it('never joins the halves of two versions', async () => {
    await leaveHalfBehind();
    host().body = makeApk();
    // The half on the device belongs to 2.0.0, so nothing of it may be in this file, which is
    // compared byte for byte with the new body.
    await expectWhole(download('2.0.1'));
  });

  it.each([
    ['half a package in the cache', () => getCacheApkPath(androidPackages, CHANNEL) ?? '', HALF],
    ['a package that lacks nothing but its check', downloadFile, 1_200_000],
  ])('takes up %s', async (_what, path, bytes) => {
    await writeFile(path(), host().body.subarray(0, bytes));
    // The old address doesn't matter: the snapshot is taken up for its channel and version.
    await queueResumeSnapshot({ url: 'old', channel: CHANNEL, targetVersion: '2.0.0', filePath: path() }, bytes);
    await expectWhole(download());
    // For the complete file this asks for bytes from 1,200,000 on, where none are left. A refusal
    // with 416 then counts as whole, and the check follows.
    expect(host().offsets).toEqual([bytes]);
    expect(await phone.files()).toHaveLength(1);
  });
});

// Both bodies arrive without a transfer error, so it is the check of the file that must reject
// them.
it.each([
  ['a page', () => Buffer.from('<html>Log in to the hotel’s Wi-Fi</html>')],
  ['a package that the host holds only in part', () => makeApk().subarray(0, -100)],
])('throws away %s', async (_what, body) => {
  host().body = body();
  expect(await download()).toEqual({ success: false, error: CORRUPT_APK_USER_MESSAGE });
  expect(downloader.getDownloadPhase()).toBe('error');
  await expectNothingLeft();
});

describe('a cancel', () => {
  it.each(['active', 'background'] as const)('leaves nothing behind while the application is %s', async (state) => {
    const { outcome } = await downloadHalf();
    phone.setAppState(state);
    // In the background the download is asleep in its pause, and cancel has to wake it or this
    // would never resolve.
    await downloader.cancelDownload();
    expect(await outcome).toEqual(CANCELLED);
    expect(useApkDownloadStore.getState()).toEqual({ phase: 'idle', progress: null });
    await expectNothingLeft();
  });

  it.each([
    ['looks for its address', async () => ({ outcome: download() })],
    ['is half done', downloadHalf],
  ])('of a download that %s does not disturb the one that follows at once', async (_what, begin) => {
    const { outcome } = await begin();
    // Not awaited on purpose: the next download starts while files are still being removed, and
    // must wait for that before it touches its own.
    void downloader.cancelDownload();
    await expectWhole(download());
    expect(await outcome).toEqual(CANCELLED);
    // The cancelled download adds no phase of its own after the first idle, though it ends while
    // the next one is running.
    expect(phases).toEqual(['downloading', 'idle', 'downloading', 'idle']);
  });
});

it('cleans up packages, but not under a running download', async () => {
  const { outcome } = await downloadHalf();
  // Resolves without removing anything, as the transfer still needs its file; the same call after
  // the end empties the device.
  await downloader.cleanupCache();
  host().finish();
  await expectWhole(outcome);
  await downloader.cleanupCache();
  await expectNothingLeft();
});
