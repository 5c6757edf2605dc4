// @vitest-environment jsdom
import { act, cleanup, fireEvent, render, screen } from '@testing-library/react';
import { SafeAreaInsetsContext } from 'react-native-safe-area-context';
import { afterEach, beforeEach, expect, it, vi } from 'vitest';
import { getSingleInstanceManager } from '@/platform/tabs/tab-leader';
import { useAuthStore } from '@/stores/auth-store';
import { beginOutletLaunch, dismissOutletLaunch, setOutletLaunchMessage } from '@/stores/outlet-launch-store';
import { MultiInstanceWarning } from './MultiInstanceWarning';
import { OutletLaunchOverlay } from './OutletLaunchOverlay';
import { RoyalBlueCrossfadeScreen } from './RoyalBlueCrossfadeScreen';

// The icons draw nothing here, so no icon font is needed.
vi.mock('@expo/vector-icons/Ionicons', () => ({ default: () => null }));
const visited: string[] = [];
vi.mock('expo-router', () => ({ useRouter: () => ({ replace: (href: string) => visited.push(href) }) }));

beforeEach(() => vi.useFakeTimers());
// The stores and the list outlive a test, so they are emptied by hand. The real clock comes back
// last.
afterEach(() => {
  cleanup();
  dismissOutletLaunch();
  useAuthStore.setState({ user: null });
  visited.length = 0;
  vi.useRealTimers();
});

/**
 * act lets React apply the state changes that the timers cause before the test goes on.
 */
const pass = (ms: number) => act(() => vi.advanceTimersByTime(ms));

it('lets an outlet open as long as it reports progress, and leads back when it stalls', () => {
  useAuthStore.setState({ user: { id: 'u', username: 'kofi', phone: '', role: 'cashier' } });
  render(<OutletLaunchOverlay />);
  act(() => beginOutletLaunch('makola'));
  // The three waits add up to 57 s, well over the limit, but progress comes after each 19 s and
  // starts the wait anew.
  for (const step of ['Downloading…', 'Opening…', 'Opening…']) {
    pass(19_000);
    act(() => setOutletLaunchMessage(step));
  }
  expect(screen.getByText('Opening…')).toBeTruthy();

  // Now 20 s go by without a word, which counts as a stall.
  pass(20_000);
  expect(screen.getByText(/^Opening the till took too long/)).toBeTruthy();
  fireEvent.click(screen.getByText('Back to Control Centre'));
  expect(visited).toEqual(['/(auth)/store-selection']);
});

it('covers the screen again whenever the application isn’t ready', async () => {
  const onLoadingComplete = vi.fn();
  const draw = (isLoading: boolean) => (
    <RoyalBlueCrossfadeScreen isLoading={isLoading} onLoadingComplete={onLoadingComplete} />
  );
  const isCovered = () => screen.queryByLabelText('Loading Vesk POS') !== null;
  const { rerender } = render(draw(true));
  // The second round is the one that matters: the cover has been taken away by then and must come
  // back, and its completion must be reported again, making two calls.
  for (const times of [1, 2]) {
    rerender(draw(true));
    expect(isCovered()).toBe(true);
    rerender(draw(false));
    await expect.poll(isCovered).toBe(false);
    expect(onLoadingComplete).toHaveBeenCalledTimes(times);
  }
});

it('speaks of another tab’s sync only where that lasts: whoever changes tabs finds the page where it was', () => {
  // Makes this tab the one that doesn't lead, which is the state the warning is about.
  vi.spyOn(getSingleInstanceManager(), 'getStatus').mockReturnValue('secondary');
  const visibility = vi.spyOn(document, 'visibilityState', 'get').mockReturnValue('hidden');
  const isTold = () => screen.queryByRole('alert') !== null;
  render(
    <SafeAreaInsetsContext value={{ top: 0, right: 0, bottom: 0, left: 0 }}>
      <MultiInstanceWarning />
    </SafeAreaInsetsContext>,
  );
  // A minute in a hidden tab must not count towards the wait.
  pass(60_000);
  visibility.mockReturnValue('visible');
  // Changing the mocked getter fires no event, so the test sends the one a browser would.
  act(() => void document.dispatchEvent(new Event('visibilitychange')));
  // 20 s in view are too few for the warning and 40 s are enough, so the wait is counted from the
  // tab's return.
  pass(20_000);
  expect(isTold()).toBe(false);
  pass(20_000);
  expect(isTold()).toBe(true);
});
