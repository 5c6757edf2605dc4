// @vitest-environment jsdom
import { act, fireEvent, renderHook, screen, waitFor } from '@testing-library/react';
import { afterEach, describe, expect, it, vi } from 'vitest';
import { registerActionSheet } from '@/components/overlays/alerts';
import { renderOnDevice } from '@/components/testing';
import { APP_VERSION } from '@/constants/version';
import { links } from '@/platform/links';
import { apkUpdateService } from '@/services/device/app-updates/apk';
import { updateService } from '@/services/device/app-updates/update-service';
import { withSignedInCashier } from '@/services/session/testing';
import { useApkDownloadStore } from '@/stores/apk-download-store';
import { useAuthStore } from '@/stores/auth-store';
import * as till from '@/stores/till';
import { phone, withPhone } from '../../../../test/android/package-device';
import { withPackageHost } from '../../../../test/android/package-host';
import { NativeUpdatePrompt } from './NativeUpdatePrompt.native';
import { UpdateRequiredGate } from './UpdateRequiredGate';
import { useForceUpdateGate } from './use-force-update-gate';
import { useNativeUpdate } from './use-native-update';

vi.mock('@/platform/app/android-package', () => import('../../../../test/android/package-device'));
vi.mock('@/platform/app/app-state', () => import('../../../../test/android/package-device'));

withPhone();
/**
 * `server` and `host` are functions, called again at each use, so a test reads the current object
 * and not one kept from here.
 */
const server = withSignedInCashier();
const host = withPackageHost();

// The real clock returns first, so that nothing timed in the cancel waits on a faked timer. The
// download belongs to a shared service and would outlast the component that began it.
afterEach(async () => {
  vi.useRealTimers();
  await apkUpdateService.cancelDownload();
});

/**
 * Writes into the existing release, so fields from an earlier call stay unless they are named
 * again: after `forceUpdate: true`, a test has to pass `forceUpdate: false`. Version and address
 * go back to these defaults with each call.
 */
const publish = (release: object = {}) =>
  Object.assign(server().release, { version: '1.100.0', apkUrl: `${host().url}/latest`, ...release });
const setAppState = (state: 'active' | 'background') => act(() => phone.setAppState(state));
const press = async (name: string) => fireEvent.click(await screen.findByRole('button', { name }));
/**
 * Moves the date and fires no timers, so it ages the last check without setting off a delayed one.
 */
const passMinutes = (minutes: number) => vi.setSystemTime(Date.now() + minutes * 60_000);

describe('the check', () => {
  // As text, 1.100.0 would sort before 1.99.0, so the first case needs a comparison by number. The
  // second is dropped because the running version is no older than the published one, and the
  // third because `findOffer` leaves required versions to the gate.
  it.each([
    ['a version that is newer in numbers, not in letters', {}, true],
    ['a new runtime of the same version', { version: APP_VERSION, runtimeVersion: '9.0.0' }, false],
    ['a required version, which is the gate’s', { forceUpdate: true }, false],
  ])('judges %s', async (_what, release, isOffered) => {
    publish(release);
    const { result } = renderHook(() => useNativeUpdate());
    // Goes through at once, without the three-second timer: the last check starts at 0, which is
    // far more than an hour ago.
    await act(() => result.current.checkForUpdate());
    expect(result.current).toMatchObject({ showModal: isOffered, isChecking: false });
    expect(result.current.updateInfo !== null).toBe(isOffered);
  });

  it('runs after three seconds, then on a return to the app once an hour has passed', async () => {
    vi.useFakeTimers({ toFake: ['Date', 'setTimeout', 'clearTimeout'] });
    // The check fails on purpose. The time is noted before the request goes out, so a failed check
    // uses up its hour like any other.
    const check = vi.spyOn(updateService, 'checkForReinstall').mockRejectedValue(new Error('No network'));
    renderHook(() => useNativeUpdate());
    const counts = [];
    for (const ms of [2999, 1]) {
      await act(() => vi.advanceTimersByTimeAsync(ms));
      counts.push(check.mock.calls.length);
    }
    // Ten minutes after the first check is too soon; 51 more make 61, which is past the limit of
    // 60.
    for (const minutes of [10, 51]) {
      passMinutes(minutes);
      setAppState('active');
      // Can be counted without waiting, because the request is made before the check first awaits
      // anything.
      counts.push(check.mock.calls.length);
    }
    expect(counts).toEqual([0, 1, 1, 2]);
  });

  it('answers a person who asks, however recent the last one was', async () => {
    const alert = vi.fn();
    const unregister = registerActionSheet(alert);
    const { result } = renderHook(() => useNativeUpdate());
    const ask = () => act(() => result.current.showUpdateModal());
    expect(await ask()).toBe(true);
    expect(alert.mock.calls).toMatchObject([[{ title: 'Up to date' }]]);
    // A required version gives no offer, yet the policy doesn't call the app up to date either.
    // With nothing to show, the answer is false.
    publish({ forceUpdate: true });
    expect(await ask()).toBe(false);
    publish({ forceUpdate: false });
    expect(await ask()).toBe(true);
    // Closing hides the dialog but keeps the offer, so the next request shows it again without
    // another check.
    act(() => result.current.dismissModal());
    await ask();
    expect(result.current.showModal).toBe(true);
    unregister();
  });
});

describe('the dialog', () => {
  async function downloadHalf() {
    publish();
    // The host holds the line after this many bytes. The package has 1,200,000, so the dialog
    // comes to rest at 50%.
    host().stallAt = 600_000;
    renderOnDevice(<NativeUpdatePrompt pathname="/" />);
    // Coming to the front starts a check right away and saves the test the three seconds.
    setAppState('active');
    await press('Update now');
    await screen.findByText('50%');
  }

  it('follows a download through a pause and a broken line to the installer', async () => {
    await downloadHalf();
    screen.getByText('585.9 KB of 1.1 MB');
    setAppState('background');
    screen.getByText('Download paused');
    // Raised before the app returns, so that the resumed request stops at 900,000 bytes, which is
    // 75%.
    host().stallAt = 900_000;
    setAppState('active');
    await screen.findByText('75%');
    host().cut();
    await screen.findByRole('alert');
    await press('Update now');
    await screen.findByText(/not installed yet/);
    // Three requests, each starting at the byte where the one before had stopped: the pause and
    // the cut both keep what was already downloaded.
    expect(host().offsets).toEqual([0, 600_000, 900_000]);
    expect(phone.activities).toHaveLength(1);
  });

  it('stays over a running download until that is cancelled', async () => {
    // Just the date is faked. The queries that wait for text need real timers.
    vi.useFakeTimers({ toFake: ['Date'] });
    await downloadHalf();
    fireEvent.keyDown(document, { key: 'Escape' });
    fireEvent.keyUp(document, { key: 'Escape' });
    // From here on a check finds nothing to offer, which would take the dialog away if no update
    // were running.
    publish({ version: APP_VERSION });
    passMinutes(61);
    const check = vi.spyOn(updateService, 'checkForReinstall');
    setAppState('active');
    // Waits for the result of the check that the return set off. Otherwise Cancel could be pressed
    // before that check had its chance to close the dialog.
    await act(() => Promise.all([check.mock.results[0]?.value, updateService.checkForReinstall()]));
    await press('Cancel');
    await waitFor(async () => expect(await phone.files()).toEqual([]));
    // A cancel is no failure: `start` returns on it before it sets a problem.
    expect(screen.queryByRole('alert')).toBeNull();
    await press('Later');
    expect(screen.queryByRole('alertdialog')).toBeNull();
    expect(useAuthStore.getState().isAuthenticated).toBe(true);
  });

  it('gives the browser the package that somebody downloads by hand', async () => {
    publish();
    const open = vi.spyOn(links, 'open').mockResolvedValue();
    renderOnDevice(<NativeUpdatePrompt pathname="/" />);
    setAppState('active');
    fireEvent.click(await screen.findByRole('link', { name: 'Download manually' }));
    await waitFor(() => expect(open).toHaveBeenCalledWith(`${host().url}/latest`));
  });

  it('stays from the first tap on, though a sale turns up behind it', async () => {
    publish();
    host().stallAt = 600_000;
    const { rerender } = renderOnDevice(<NativeUpdatePrompt pathname="/" />);
    setAppState('active');
    await press('Update now');
    // The sale opens after the tap. `mustWait` gives way because the service already counts as
    // updating while the dialog still says "Getting ready".
    vi.spyOn(till, 'hasOpenSale').mockReturnValue(true);
    rerender(<NativeUpdatePrompt pathname="/sell" />);
    screen.getByText('Getting ready');
    await screen.findByText('50%');
  });

  it('waits for the end of a sale', async () => {
    publish();
    const hasOpenSale = vi.spyOn(till, 'hasOpenSale').mockReturnValue(true);
    const { rerender } = renderOnDevice(<NativeUpdatePrompt pathname="/sell" />);
    setAppState('active');
    // A missing dialog proves little before the prompt has asked about the sale, so the test waits
    // for two such questions.
    await waitFor(() => expect(hasOpenSale).toHaveBeenCalledTimes(2));
    expect(screen.queryByRole('alertdialog')).toBeNull();
    hasOpenSale.mockReturnValue(false);
    rerender(<NativeUpdatePrompt pathname="/receipt" />);
    await screen.findByRole('alertdialog');
  });
});

it('shows at the gate a download that began elsewhere, and the button again when that fails', () => {
  const { result } = renderHook(() => useForceUpdateGate());
  // 42.6 rounds to 43. The second `setState` leaves this progress in the store, so it is the phase
  // alone that takes the percentage away.
  const progress = { totalBytes: 1000, downloadedBytes: 426, progress: 0.426 };
  act(() => useApkDownloadStore.setState({ phase: 'paused', progress }));
  expect(result.current).toMatchObject({ downloadPercent: 43, downloadPaused: true });
  act(() => useApkDownloadStore.setState({ phase: 'error' }));
  expect(result.current).toMatchObject({ downloadPercent: undefined, downloadPaused: false });
});

describe('the gate’s screen', () => {
  it.each([
    [130, '100%'],
    [0, '0%'],
    [-1, 'Update now'],
  ])('shows %d percent as "%s"', (percent, text) => {
    renderOnDevice(<UpdateRequiredGate downloadPercent={percent} onUpdate={async () => {}} />);
    // The pattern has to match the whole text, since the advice not to uninstall also contains
    // "Update now".
    expect(screen.getByText(/^(\d+%|Update now)$/).textContent).toBe(text);
  });

  it('starts once for two taps, tells why that failed, and lets the person try again', async () => {
    const onUpdate = vi.fn().mockRejectedValue(new Error('No space left'));
    renderOnDevice(<UpdateRequiredGate onUpdate={onUpdate} />);
    screen.getByText(/reopen the app and tap Update now/);
    const button = screen.getByRole('button', { name: 'Update the app now' });
    fireEvent.click(button);
    fireEvent.click(button);
    await screen.findByText('No space left');
    expect(onUpdate).toHaveBeenCalledOnce();
    // The button takes presses again in an effect, a moment after the text is drawn.
    await act(async () => {});
    // A rejection without an Error has no message to show, so the general text appears.
    onUpdate.mockRejectedValue('no error object');
    fireEvent.click(button);
    await screen.findByText(/^Could not start the update/);
  });
});
