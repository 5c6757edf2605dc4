import { afterEach, describe, expect, it, vi } from 'vitest';
import { STAGING_WEB_ORIGIN } from '@/constants/deployment';
import { APP_VERSION } from '@/constants/version';
import * as installedApp from '@/platform/app/installed-app';
import { overTheAir } from '@/platform/app/ota';
import * as runtime from '@/platform/app/runtime';
import { links } from '@/platform/links';
import { runQuickFixAction } from '@/services/device/quick-fix';
import {
  enforceLoginAfterUncleanShutdown,
  forgetUncleanShutdownCheckForTests,
} from '@/services/session/shutdown-marks';
import { withSignedInCashier } from '@/services/session/testing';
import { queueRow } from '@/services/sync/outbox/testing';
import { useAuthStore } from '@/stores/auth-store';
import { pwaUpdateService } from './pwa-update-service';
import { decideReinstall } from './reinstall-check';
import { evaluateAppReleasePolicy } from './release-policy';
import { updateService } from './update-service';
import { checkAppUpdateStatus } from './update-status';
import { manifestEntryOf } from './versions-manifest';
import { withTimeout } from './with-timeout';

const server = withSignedInCashier();
/**
 * A copy taken before any test runs. Keeping a reference to overTheAir itself would not do, since
 * the tests write into that very object.
 */
const WITHOUT_UPDATE_SERVER = { ...overTheAir };

afterEach(() => {
  // Written back into the same object, because the code under test holds that object through its
  // own import. The test for a build with no update server relies on this.
  Object.assign(overTheAir, WITHOUT_UPDATE_SERVER);
  vi.useRealTimers();
});

/**
 * Gives back the check mock, so that a test can count its calls or make it fail. The fetch always
 * reports a new bundle, so only isAvailable decides whether there is one to get.
 */
function standInUpdater(isAvailable: boolean) {
  const check = vi.fn(async () => ({ isAvailable }));
  Object.assign(overTheAir, { isEnabled: true, check, fetch: async () => ({ isNew: true }) });
  return check;
}

it('a browser’s check knows the release that is offered, whatever its version', async () => {
  vi.spyOn(runtime, 'getRuntimeTarget').mockReturnValue('web-browser');
  expect(await checkAppUpdateStatus()).toMatchObject({ status: 'up_to_date' });
  // Both versions are the running one, so comparing them would find nothing new. The browser's own
  // updateAvailable has to be enough, and such an offer is reported as a whole release, not as a
  // bundle.
  const offer = { updateAvailable: true, forceUpdate: false, currentVersion: APP_VERSION, latestVersion: APP_VERSION };
  vi.spyOn(pwaUpdateService, 'checkForUpdate').mockResolvedValue(offer);
  expect(await checkAppUpdateStatus()).toMatchObject({ status: 'update_available', kind: 'apk' });
});

describe('bundles over the air', () => {
  it('says so when the build has no update server, and signs nobody out', async () => {
    const error = 'Updates not available in development mode';
    expect(await updateService.checkAndDownloadUpdate()).toMatchObject({ updateAvailable: false, error });
    expect(await updateService.downloadAndInstallUpdate()).toEqual({ success: false, error });
    // With no updater there is nothing to fetch or reload, so neither call may have ended the
    // session on its way to the error.
    expect(useAuthStore.getState().isAuthenticated).toBe(true);
  });

  it('checks once in the interval, but again after a failure or a clock that was set back', async () => {
    // Only Date is faked. The throttle compares times, while promises and real timers must go on
    // working for the awaited checks.
    vi.useFakeTimers({ toFake: ['Date'] });
    const check = standInUpdater(false).mockRejectedValueOnce(new Error('No network'));
    const checksAfter = async (minutes: number) => {
      vi.setSystemTime(Date.now() + minutes * 60_000);
      await updateService.checkWithThrottle(60);
      return check.mock.calls.length;
    };
    const counts = [];
    // The steps add up. Minute 0 checks and fails, so minute 1 may check again and succeeds. At
    // 60.9 only 59.9 minutes have passed since then, so nothing is asked; 0.1 later the hour is
    // full and the third check runs. Going back 600 minutes puts the last check in the future,
    // which must not block checks until the clock catches up, hence the fourth.
    for (const minutes of [0, 1, 59.9, 0.1, -600]) counts.push(await checksAfter(minutes));
    expect(counts).toEqual([1, 2, 2, 3, 4]);
  });

  it('refuses a second check while one runs', async () => {
    standInUpdater(true);
    // Both calls start before either is awaited, so the second meets the first still running. It
    // gets an error in its result instead of a rejection.
    expect(await Promise.all([updateService.checkForUpdates(), updateService.checkForUpdates()])).toMatchObject([
      { updateAvailable: true },
      { updateAvailable: false, error: 'Update check already in progress' },
    ]);
  });

  it('lets the session go on, behind the passcode, where “Update now” found nothing new', async () => {
    standInUpdater(false);
    // The reload does nothing here, so the test goes on in the same process and runs the check for
    // an unclean shutdown by hand, after resetting it.
    overTheAir.reload = async () => {};
    expect(await runQuickFixAction('update_app')).toEqual({ ok: true, reloading: true });
    forgetUncleanShutdownCheckForTests();
    await enforceLoginAfterUncleanShutdown();
    expect(useAuthStore.getState().isAuthenticated).toBe(true);
  });

  it('fetches the bundle with unsent work backed up and nobody left signed in', async () => {
    standInUpdater(true);
    await queueRow();
    expect(await updateService.checkAndDownloadUpdate()).toMatchObject({ downloaded: true, readyToReload: true });
    expect(useAuthStore.getState().isAuthenticated).toBe(false);
    // No reload was stood in for, so a failure of it is swallowed. What counts is that fetching
    // and reloading together leave one backup of the queued row, not two.
    await updateService.reloadApp().catch(() => {});
    expect(server().store.all('upload_backups')).toHaveLength(1);
  });

  it('does not take a failed check for the absence of an update', async () => {
    // Every check rejects, and the message has to reach the caller. Reporting that no update
    // exists would leave the person on an old bundle without knowing why.
    standInUpdater(true).mockRejectedValue(new Error('No network'));
    expect(await updateService.downloadAndInstallUpdate()).toEqual({ success: false, error: 'No network' });
  });

  it('has backed up unsent work by the time it reloads', async () => {
    await queueRow();
    // The expectation sits inside the reload, so it is judged at the moment of reloading. A backup
    // that finished only afterwards would be cut off on a real device.
    overTheAir.reload = async () => expect(server().store.all('upload_backups')).toHaveLength(1);
    await updateService.reloadApp();
  });
});

describe('a new package', () => {
  const NEW_RUNTIME = { runtimeVersion: '1.36.0' };
  const RUNTIME_CHANGED = 'Runtime version changed - native update required';

  // Each row gives the manifest entry, the policy body, the expected reason and forceUpdate. Where
  // several reasons hold, the order shows: a published demand for a reinstall comes before a
  // minimum version, which comes before a changed runtime, which comes before a plain newer
  // version. In the first row requiresReinstall is set, yet the build is the installed one, so
  // nothing is due. A minimum version forces the update only when the policy states it, not when
  // the manifest does.
  it.each([
    [{ runtimeVersion: '1.35.4', requiresReinstall: true }, { version: '1.35.4' }, undefined, undefined],
    [NEW_RUNTIME, null, RUNTIME_CHANGED, undefined],
    [
      { ...NEW_RUNTIME, minSupportedVersion: '1.35.5' },
      null,
      'Version 1.35.4 is below minimum supported 1.35.5',
      undefined,
    ],
    [
      { ...NEW_RUNTIME, minSupportedVersion: '1.35.5', requiresReinstall: true },
      null,
      'Published build requires reinstall',
      undefined,
    ],
    [NEW_RUNTIME, { minSupportedVersion: '1.36.0' }, 'Version 1.35.4 is below minimum supported 1.36.0', true],
    [NEW_RUNTIME, { version: '1.36.0', forceUpdate: true }, RUNTIME_CHANGED, true],
    [{}, { version: '1.36.0', forceUpdate: true }, 'A required update is available', true],
    [{}, { version: '1.36.0' }, 'Version 1.36.0 is available', undefined],
  ])('with the manifest %j and the policy %j: %s', (entry, body, reason, forceUpdate) => {
    // A null body stays null, so those rows show what the manifest decides without any policy.
    const policy = body && evaluateAppReleasePolicy('1.35.4', body);
    const decision = decideReinstall({ version: '1.35.4', runtimeVersion: '1.35.4' }, entry, policy);
    expect([decision.reinstallRequired, decision.reason, decision.forceUpdate]).toEqual([
      !!reason,
      reason,
      forceUpdate,
    ]);
  });

  it('is never taken from the other side’s entry', () => {
    expect(manifestEntryOf({ production: NEW_RUNTIME }, 'preview')).toBeUndefined();
    expect(manifestEntryOf({ preview: NEW_RUNTIME, staging: NEW_RUNTIME }, 'production')).toBeUndefined();
    // Staging stands in for a missing preview entry, but production has no such substitute.
    expect(manifestEntryOf({ staging: NEW_RUNTIME }, 'preview')).toBe(NEW_RUNTIME);
  });

  it('is learned from the server, by either of its two answers', async () => {
    expect(await updateService.checkForReinstall()).toMatchObject({ reinstallRequired: false });
    Object.assign(server().release, { version: '9.0.0', runtimeVersion: '9.0.0', apkUrl: '/apk/9.apk' });

    // The manifest is unreadable for this call although its status is 200, so the policy alone
    // must supply the reason. The path in apkUrl has to come back as a whole address.
    server().faults.next('/versions.json', { kind: 'not-json', status: 200 });
    expect(await updateService.checkForReinstall()).toMatchObject({
      reason: 'Version 9.0.0 is available',
      downloadUrl: `${STAGING_WEB_ORIGIN}/apk/9.apk`,
    });
    // Now the policy fails and the manifest answers. The reason changes with the source, because
    // the manifest brings the runtime version.
    server().faults.next('/version', { kind: 'status', status: 503 });
    expect(await updateService.checkForReinstall()).toMatchObject({ reason: RUNTIME_CHANGED, latestVersion: '9.0.0' });
  });

  it('comes from the web page of the store that installed the app, when the store’s app is gone', async () => {
    vi.spyOn(installedApp, 'readInstalledApp').mockReturnValue({
      applicationId: 'shop.till',
      askInstaller: async () => 'com.android.vending',
    });
    const open = vi.spyOn(links, 'open').mockResolvedValue();
    expect(await updateService.openStoreUpdatePage()).toBe(true);
    // The id in the address is the applicationId of the installed app, and no other link may have
    // been opened besides this one.
    expect(open).toHaveBeenCalledExactlyOnceWith('https://play.google.com/store/apps/details?id=shop.till');
  });
});

it('gives up a step that fails or takes more than 40 seconds', async () => {
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] });
  expect(await withTimeout(Promise.reject(new Error('No network')), 'check')).toBeNull();
  // This promise never settles, so only the time limit can end the wait.
  const endless = withTimeout(new Promise(() => {}), 'check');
  await vi.advanceTimersByTimeAsync(40_000);
  expect(await endless).toBeNull();
});
