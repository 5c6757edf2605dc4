import { create } from 'zustand';
import { createTabChannel } from '@/db/driver/cross-tab';
import {
  clearPwaReloadLockRequired,
  markPwaReloadLockRequired,
  readPwaReloadLockFlag,
} from '@/lib/session/reload-lock';
import { isPosPwaReloadPasscodeLockEnabled } from '@/lib/session/session-policy';
import { isQvStaffEmbedRequest } from '@/lib/session/staff-embed';

/** "reload": the page was loaded anew; "system-lock": the computer's screen was locked. */
type SessionLockReason = 'manual' | 'reload' | 'system-lock';

interface SessionLock {
  isLocked: boolean;
  reason: SessionLockReason | null;
  lockedAt: number | null;
}

interface SessionLockStore extends SessionLock {
  lock(reason?: SessionLockReason): void;
  unlock(): void;
}

const UNLOCKED: SessionLock = { isLocked: false, reason: null, lockedAt: null };

const lockedFor = (reason: SessionLockReason): SessionLock => ({ isLocked: true, reason, lockedAt: Date.now() });

function lockAtStart(): SessionLock {
  const isRequired = isPosPwaReloadPasscodeLockEnabled() && readPwaReloadLockFlag();
  return isRequired && !isQvStaffEmbedRequest() ? lockedFor('reload') : UNLOCKED;
}

/** All tabs of a browser share one session: whoever locks one walks away from them all. */
const lockedElsewhere = createTabChannel<'locked'>('session-lock', (data) => (data === 'locked' ? data : null));

/** The passcode screen over a session that goes on. The staff console brings its own session, which never locks. */
export const useSessionLockStore = create<SessionLockStore>()((set, get) => ({
  ...lockAtStart(),

  lock(reason = 'manual') {
    if (isQvStaffEmbedRequest()) return;
    if (reason === 'reload') {
      if (!isPosPwaReloadPasscodeLockEnabled()) return;
      markPwaReloadLockRequired();
    }
    if (get().isLocked) return;
    set(lockedFor(reason));
    // A tab that is loaded anew locks itself alone.
    if (reason !== 'reload') lockedElsewhere.post('locked');
  },

  unlock() {
    if (!isQvStaffEmbedRequest()) clearPwaReloadLockRequired();
    set(UNLOCKED);
  },
}));

lockedElsewhere.subscribe(() => {
  const { isLocked } = useSessionLockStore.getState();
  if (!isLocked && !isQvStaffEmbedRequest()) useSessionLockStore.setState(lockedFor('manual'));
});
