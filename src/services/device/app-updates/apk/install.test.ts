/*
 * Runs the shared update service against a fake phone, a package host and a server with a
 * signed-in cashier, and judges it by what the person would meet: the session, the open notices
 * and the activities that reached the phone. The host can hold a download at a chosen byte, finish
 * it or cut it, which lets a test look at the state halfway. Replacing startActivity or the
 * application's state then plays out refusals, silence and a return from the installer.
 */
import { truncate, writeFile } from 'node:fs/promises';
import { describe, expect, it, vi } from 'vitest';
import { STAGING_WEB_ORIGIN } from '@/constants/deployment';
import * as installedApp from '@/platform/app/installed-app';
import { withSignedInCashier } from '@/services/session/testing';
import { queueRow } from '@/services/sync/outbox/testing';
import { useAuthStore } from '@/stores/auth-store';
import { answerNotice, useNoticeStore } from '@/stores/notices';
import { androidPackages, currentAppState, phone, withPhone } from '../../../../../test/android/package-device';
import { makeApk, withPackageHost } from '../../../../../test/android/package-host';
import { apkUpdateService } from '.';
import { CORRUPT_APK_USER_MESSAGE } from './failures';
import { findPackageUrl } from './package-address';

// Both mocks lead to one module, so the package calls and the application's state come from the
// same fake phone. Vitest lifts them above the imports, so the service is loaded with the fakes.
vi.mock('@/platform/app/android-package', () => import('../../../../../test/android/package-device'));
vi.mock('@/platform/app/app-state', () => import('../../../../../test/android/package-device'));

withPhone();
const server = withSignedInCashier();
const host = withPackageHost();

const OPENED = { success: true, installerOpened: true };
/**
 * A function, because the host's address is read anew at each call, inside the running test.
 */
const release = () => ({ latestVersion: '99.0.0', releaseNotes: 'Faster.', downloadUrl: `${host().url}/latest` });
const isSignedIn = () => useAuthStore.getState().isAuthenticated;
const titles = () => useNoticeStore.getState().notices.map(({ title }) => title);

/**
 * Waits until the titled notice is the only one open, so it also proves that an earlier notice has
 * gone. A button text that isn't found answers nothing, and the prompt stays pending.
 */
async function press(title: string, text: string) {
  await vi.waitFor(() => expect(titles()).toEqual([title]));
  const [notice] = useNoticeStore.getState().notices;
  const button = notice?.buttons.find((one) => one.text === text);
  if (notice && button) answerNotice(notice, button);
}

/**
 * Compares the bytes behind the address that the installer was given, so it holds for the staged
 * copy and for the download itself.
 */
async function expectInstallerHas(apk: Buffer) {
  expect(phone.activities).toHaveLength(1);
  expect((await phone.fileBehind(phone.activities[0]?.data ?? '')).equals(apk)).toBe(true);
}

/**
 * Lies in the documents directory under another name than the staged copy in the cache, so
 * installApk goes through its copy step.
 */
async function packageOnDevice(apk: Buffer): Promise<string> {
  const path = androidPackages.pathOf('documents', 'any.apk') ?? '';
  await writeFile(path, apk);
  return path;
}

describe('an update', () => {
  it('backs up, downloads, signs out and only then opens the installer, once for all who asked', async () => {
    await queueRow();
    // After the installer opens, the service compares the installed version with the release;
    // 99.0.0 against 99.0.0 counts as applied.
    vi.spyOn(installedApp, 'readInstalledApp').mockReturnValue({ nativeVersion: '99.0.0' });
    // Holds the first download open, so that the second request still finds it under way.
    host().stallAt = 1000;
    const first = apkUpdateService.downloadAndInstall(release());
    await vi.waitFor(() => expect(host().offsets).toEqual([0]));
    expect(server().store.all('upload_backups')).toHaveLength(1);
    expect(isSignedIn()).toBe(true);

    const join = vi.spyOn(apkUpdateService, 'joinActiveDownload');
    const second = apkUpdateService.downloadAndInstall(release());
    // The second request makes its own backup first. Finishing before it has joined could let the
    // first one end alone, and nothing would be shared.
    await vi.waitFor(() => expect(join).toHaveBeenCalled());
    host().finish();
    expect(await Promise.all([first, second])).toEqual([OPENED, OPENED]);
    expect(isSignedIn()).toBe(false);
    await expectInstallerHas(host().body);
    // The flags are 0x10000000 for a new task plus 1 and 2 for reading and writing the address:
    // 268,435,456 + 3.
    expect(phone.activities).toMatchObject([
      { action: 'android.intent.action.VIEW', flags: 268_435_459, type: 'application/vnd.android.package-archive' },
    ]);
  });

  it('is no success when the person comes back from the installer on the old version', async () => {
    // The person leaves for the installer, and the installed version stays below 99.0.0, so the
    // return to the foreground has to end in a failure.
    vi.spyOn(androidPackages, 'startActivity').mockImplementation(async () => phone.setAppState('background'));
    const update = apkUpdateService.downloadAndInstall(release());
    await vi.waitFor(() => expect(androidPackages.startActivity).toHaveBeenCalled());
    phone.setAppState('active');
    expect(await update).toEqual({ success: false, error: expect.stringContaining('not installed yet') });
  });

  it('is not judged in the moment of foreground that comes before the installer shows', async () => {
    vi.spyOn(androidPackages, 'startActivity').mockImplementation(async () => {
      // Foreground at 10 ms, background at 20, foreground with the new version at 30. A check at
      // 10 ms would read the old version and report a failure; the 400 ms wait before the first
      // look outlasts this flicker.
      phone.setAppState('background');
      setTimeout(() => phone.setAppState('active'), 10);
      setTimeout(() => phone.setAppState('background'), 20);
      setTimeout(() => {
        vi.spyOn(installedApp, 'readInstalledApp').mockReturnValue({ nativeVersion: '99.0.0' });
        phone.setAppState('active');
      }, 30);
    });
    expect(await apkUpdateService.downloadAndInstall(release())).toEqual(OPENED);
  });

  it.each<[string, () => unknown, object, string]>([
    ['a broken package', () => host().body.fill(0, 0, 4), {}, CORRUPT_APK_USER_MESSAGE],
    ['a release without a package', () => {}, { downloadUrl: '' }, 'No APK available for this channel'],
    ['a cancel during the backup', () => apkUpdateService.cancelDownload(), {}, 'Download cancelled'],
  ])('leaves the session and the installer alone after %s', async (_what, happen, differences, error) => {
    const update = apkUpdateService.downloadAndInstall({ ...release(), ...differences });
    // Runs while the update still awaits its backup: the count of cancels was read before that, so
    // the cancel shows up as a difference. The zeroed bytes are the archive's signature, without
    // which the file is no package.
    happen();
    expect(await update).toEqual({ success: false, error });
    expect(isSignedIn()).toBe(true);
    expect(phone.activities).toEqual([]);
  });
});

it.each([
  [' HTTPS://a.example/a.apk ', 'HTTPS://a.example/a.apk'],
  ['/a.apk', `${STAGING_WEB_ORIGIN}/a.apk`],
  ['a.apk', `${STAGING_WEB_ORIGIN}/listed.apk`],
  ['file:///a.apk', `${STAGING_WEB_ORIGIN}/listed.apk`],
])('takes the address "%s" of a release as %s', async (named, expected) => {
  // Only the last two cases get this far: neither a bare name nor a file address starts with http,
  // https or a slash, so the listed address is taken instead.
  server().release.apkUrl = 'listed.apk';
  expect(await findPackageUrl(named)).toBe(expected);
});

describe('the installer', () => {
  it('never gets a file that fails the check', async () => {
    // One missing byte is enough: the record that closes the archive no longer ends where the file
    // ends.
    const path = await packageOnDevice(makeApk().subarray(0, -1));
    expect(await apkUpdateService.installApk(path)).toEqual({ success: false, error: CORRUPT_APK_USER_MESSAGE });
    expect(phone.activities).toEqual([]);
  });

  it('gets the download itself when a full device cuts the copy short', async () => {
    const { copy } = androidPackages;
    // 5000 bytes are far below the smallest size accepted, so the staged copy fails its check and
    // is removed. The single file left at the end is the download.
    vi.spyOn(androidPackages, 'copy').mockImplementation((from, to) => copy(from, to).then(() => truncate(to, 5000)));
    expect(await apkUpdateService.installApk(await packageOnDevice(host().body))).toEqual(OPENED);
    await expectInstallerHas(host().body);
    expect(await phone.files()).toHaveLength(1);
  });

  it('waits for a person who has left the application', async () => {
    phone.setAppState('background');
    const seenIn: string[] = [];
    vi.spyOn(androidPackages, 'startActivity').mockImplementation(async () => void seenIn.push(currentAppState()));
    const { copy } = androidPackages;
    vi.spyOn(androidPackages, 'copy').mockImplementation(async (from, to) => {
      await copy(from, to);
      // The return comes 200 ms after the copy, so the service finds the application in the
      // background once staging is done and has to wait before it opens anything.
      setTimeout(() => phone.setAppState('active'), 200);
    });
    await apkUpdateService.installApk(await packageOnDevice(host().body));
    expect(seenIn).toEqual(['active']);
  });

  it('counts as open when the system neither refuses nor answers', async () => {
    // This promise never settles; after 2000 ms without a refusal the start counts as done.
    vi.spyOn(androidPackages, 'startActivity').mockReturnValue(new Promise(() => {}));
    expect(await apkUpdateService.installApk(await packageOnDevice(host().body))).toEqual(OPENED);
  });

  it('is asked for in the second way when the first is refused', async () => {
    // Only the first call is refused. The second reaches the fake phone, which is why just one
    // activity is recorded there.
    vi.spyOn(androidPackages, 'startActivity').mockRejectedValueOnce(new Error('No activity'));
    expect(await apkUpdateService.installApk(await packageOnDevice(host().body))).toEqual(OPENED);
    expect(phone.activities).toMatchObject([{ action: 'android.intent.action.INSTALL_PACKAGE' }]);
    expect(titles()).toEqual([]);
  });

  it('leads to the permission when both are refused', async () => {
    // Uses up both install actions; the third call, made by the alert's button, goes through and
    // opens the settings page.
    vi.spyOn(androidPackages, 'startActivity')
      .mockRejectedValueOnce(new Error('First'))
      .mockRejectedValueOnce(new Error('Second'));
    const result = await apkUpdateService.installApk(await packageOnDevice(host().body));
    expect(result).toEqual({ success: false, error: 'Second' });
    await press('Allow app installs', 'Open Settings');
    expect(phone.activities).toEqual([
      { action: 'android.settings.MANAGE_UNKNOWN_APP_SOURCES', data: 'package:com.example.veskpos.staging' },
    ]);
  });
});

describe('the prompt in alerts', () => {
  it('downloads nothing for "Later"', async () => {
    // The prompt resolves only once its alert is answered, so the press has to run beside it.
    await Promise.all([apkUpdateService.promptAndUpdate(release()), press('📲 Update Required', 'Later')]);
    expect(host().offsets).toEqual([]);
  });

  it('says it in plain words when there is no package', async () => {
    const prompt = apkUpdateService.promptAndUpdate({ ...release(), downloadUrl: '' });
    await press('📲 Update Required', 'Update Now');
    // The notice must be there before its message is read, and press would answer it at once.
    await vi.waitFor(() => expect(titles()).toEqual(['Update Failed']));
    expect(useNoticeStore.getState().notices[0]?.message).toContain('can’t be downloaded yet');
    await press('Update Failed', 'OK');
    await prompt;
  });

  it('covers the till during the download, and gives it back with the failure', async () => {
    host().stallAt = 1000;
    const prompt = apkUpdateService.promptAndUpdate(release());
    await press('📲 Update Required', 'Update Now');
    await vi.waitFor(() => expect(host().offsets).toEqual([0]));
    expect(titles()).toEqual(['Downloading Update']);
    host().cut();
    // Succeeds only when the failure stands alone, so the waiting notice must have closed before
    // it.
    await press('Update Failed', 'OK');
    await prompt;
    expect(titles()).toEqual([]);
  });
});
