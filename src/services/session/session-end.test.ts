/*
 * Checks when a signed-in session ends by itself: after six idle hours, and at a start that
 * follows an unclean end. The idle tests hand in the time as an argument, so they need no fake
 * clock. The start tests clear the module's memory of its check to play a new start within one
 * process, then look at the session and the lock.
 */
import { afterEach, describe, expect, it, vi } from 'vitest';
import { secureStorage } from '@/lib/access/secure-storage';
import { keyValueStore } from '@/platform/storage/key-value';
import { useAuthStore } from '@/stores/auth-store';
import { recordMeaningfulActivity } from '@/stores/last-activity';
import { provideNavigation } from '@/stores/navigation';
import { answerNotice, useNoticeStore } from '@/stores/notices';
import { useSessionLockStore } from '@/stores/session-lock-store';
import { holdPage, noteInput } from '@/stores/typed-work';
import { enforceIdleLogoutIfDue } from './idle-logout';
import {
  enforceLoginAfterUncleanShutdown,
  forgetUncleanShutdownCheckForTests,
  markOwnReload,
  signOutOnAppQuit,
} from './shutdown-marks';
import { withSignedInCashier } from './testing';

const HOUR = 3_600_000;

withSignedInCashier();
/**
 * Kept as a function, so each `session()` reads the state of that moment; a stored result would go
 * stale after a sign-out.
 */
const session = useAuthStore.getState;

describe('a till that nobody sells at', () => {
  const now = Date.now();

  it('waits for what somebody types, also in a tab that lies behind', async () => {
    // Exactly six hours idle, which would be due at `now` if nobody had typed.
    await recordMeaningfulActivity(now - 6 * HOUR);
    const release = holdPage({ ask: async () => true, message: () => '', drop: () => {}, path: [] });
    noteInput();
    expect(await enforceIdleLogoutIfDue(now)).toBe(false);
    release();
    // A minute after the hold is gone the session still stands, so the typing itself must have
    // moved the idle time forward.
    expect(await enforceIdleLogoutIfDue(now + 60_000)).toBe(false);
  });

  it('signs out after six hours, once for everybody who notices', async () => {
    const visited: string[] = [];
    const stopNavigation = provideNavigation((path) => visited.push(path));
    await recordMeaningfulActivity(now);
    // The limit is inclusive: one millisecond short of six hours keeps the session, six hours ends
    // it.
    expect(await enforceIdleLogoutIfDue(now + 6 * HOUR - 1)).toBe(false);
    const later = now + 6 * HOUR;
    // Two checks at once both report the sign-out, but they must leave one notice and one visit to
    // the login page between them.
    expect(await Promise.all([enforceIdleLogoutIfDue(later), enforceIdleLogoutIfDue(later)])).toEqual([true, true]);
    expect(session().isAuthenticated).toBe(false);

    const [notice, ...others] = useNoticeStore.getState().notices;
    expect(others).toEqual([]);
    expect(notice).toMatchObject({ title: 'Signed Out', message: expect.stringContaining('after 6 hours') });
    if (notice) answerNotice(notice);
    expect(visited).toEqual(['/auth/login']);
    stopNavigation();
    // Nobody is signed in any more, so a further check has nothing to end.
    expect(await enforceIdleLogoutIfDue(later)).toBe(false);
  });

  it('stays signed in while another tab sells', async () => {
    await recordMeaningfulActivity(now);
    // Writes the stored time directly, as another tab would, past this tab's own record. At seven
    // hours only two have gone by since that sale.
    await keyValueStore.setItem('session:last_activity_v1', new Date(now + 5 * HOUR).toISOString());
    expect(await enforceIdleLogoutIfDue(now + 7 * HOUR)).toBe(false);
  });

  it('counts from the first look when nothing was ever sold', async () => {
    // Without a stored time the first check starts the count instead of signing out.
    expect(await enforceIdleLogoutIfDue(now)).toBe(false);
    expect(await enforceIdleLogoutIfDue(now + 6 * HOUR)).toBe(true);
  });

  // One stored time lies years back, the other a day ahead of `now`. Neither gap is real idle
  // time, so the first check starts again from `now` and the full six hours follow.
  it.each([
    ['had lost it', Date.parse('2019-01-01T08:00:00Z')],
    ['was a day fast', now + 24 * HOUR],
  ])('counts anew when the line brings the time to a clock that %s', async (_, wrongNow) => {
    await recordMeaningfulActivity(wrongNow);
    expect(await enforceIdleLogoutIfDue(now)).toBe(false);
    expect(await enforceIdleLogoutIfDue(now + 6 * HOUR)).toBe(true);
  });

  it('is signed out on the device when the sign-out fails', async () => {
    await recordMeaningfulActivity(now);
    // Fails only once, in the middle of the sign-out; the session must end all the same, with the
    // reason left in `error`.
    vi.spyOn(secureStorage, 'clear').mockRejectedValueOnce(new Error('key store is locked'));
    expect(await enforceIdleLogoutIfDue(now + 6 * HOUR)).toBe(true);
    expect(session()).toMatchObject({ isAuthenticated: false, error: expect.stringContaining('inactivity') });
  });

  it('lets nobody work on when the key store refuses even that', async () => {
    vi.spyOn(secureStorage, 'clearUserId').mockRejectedValueOnce(new Error('key store is locked'));
    // The caller gets the error, yet the state is already signed out.
    await expect(session().invalidateSession()).rejects.toThrow('key store is locked');
    expect(session().isAuthenticated).toBe(false);
  });
});

describe('the next start', () => {
  // Removes the stubbed `document`, which would make later tests look like a browser tab.
  afterEach(() => vi.unstubAllGlobals());

  it('goes on behind the passcode after a reload that the application asked for, once', async () => {
    await markOwnReload();
    forgetUncleanShutdownCheckForTests();
    await enforceLoginAfterUncleanShutdown();
    expect(session().isAuthenticated).toBe(true);
    expect(useSessionLockStore.getState()).toMatchObject({ isLocked: true });
    // The mark of an own reload is used up by the first start, so the second counts as unclean and
    // signs out.
    forgetUncleanShutdownCheckForTests();
    await enforceLoginAfterUncleanShutdown();
    expect(session().isAuthenticated).toBe(false);
  });

  it('asks nobody to sign out after the desktop window was closed properly', async () => {
    await signOutOnAppQuit();
    expect(session().isAuthenticated).toBe(false);
    forgetUncleanShutdownCheckForTests();
    const logout = vi.fn();
    // Put in place after the proper sign-out, so it records only what the next start calls.
    useAuthStore.setState({ logout });
    await enforceLoginAfterUncleanShutdown();
    expect(logout).not.toHaveBeenCalled();
  });

  it('keeps the session of a browser tab and locks it, while there is one', async () => {
    // Having a `document` makes this a browser tab: the start locks the session, where the same
    // start without one signs out.
    vi.stubGlobal('document', {});
    const reload = async () => {
      forgetUncleanShutdownCheckForTests();
      await enforceLoginAfterUncleanShutdown();
      return useSessionLockStore.getState();
    };
    expect(await reload()).toMatchObject({ isLocked: true, reason: 'reload' });
    expect(session().isAuthenticated).toBe(true);
    // Takes away both the stored credentials and the signed-in state. With no session left to
    // protect, the lock from the first reload must be gone.
    await secureStorage.clear();
    useAuthStore.setState({ isAuthenticated: false });
    expect(await reload()).toMatchObject({ isLocked: false });
  });
});
