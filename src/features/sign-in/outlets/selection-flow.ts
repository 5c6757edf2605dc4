/*
 * Builds the state and the actions behind a list of outlets, from the first load to the moment one
 * of them is entered. A vanilla zustand store holds what a screen renders, while variables in the
 * closure remember whether a sign-in is still owed, whether the screen is still shown and what
 * follows a passcode change. `start` comes first and fills the list through `load`; a tap then
 * passes through sign-in if owed, a possible passcode change and the download question, and ends
 * in `open`. A passcode change breaks that path off, and `finishPasscodeRotation` picks it up
 * again. After `dispose`, steps that were still waiting find `isShown` false and stop.
 */
import { createStore } from 'zustand/vanilla';
import { confirm, showAlert } from '@/components/overlays/alerts';
import { secureStorage } from '@/lib/access/secure-storage';
import { isSlowServer, serverOrDevice } from '@/lib/async/server-or-device';
import { hasMerchantHomeStore, isMerchantHomeRole, resolvePostLoginDestination } from '@/lib/landing/post-login';
import { CONTROL_CENTRE_HOME_HREF, deviceWallHref } from '@/lib/landing/routes';
import { isOnline } from '@/lib/network';
import { clearPendingStoreLogin, readPendingStoreLogin } from '@/lib/session/sign-in-handoff';
import { parseStoreChoices } from '@/lib/session/store-choice';
import { messageOr } from '@/lib/values/error-message';
import { authService } from '@/services/access/auth';
import { getLoginFailureDetails } from '@/services/api';
import { unreachableError } from '@/services/api/request';
import { closeOpenOutlet, ensureStoredSessionIsActive, invalidateSessionAndPrompt } from '@/services/session';
import { outletToSendFor } from '@/services/session/home-outlet';
import { navigateAfterStoreEntry } from '@/services/session/landing';
import {
  convergeWithServer,
  destinationHref,
  type EntryRouter,
  listChosenOutlets,
  listOutletsFromServer,
  listOutletsOnDevice,
  loadMerchantMemberships,
  type OutletRow,
} from '@/services/session/outlet-entry';
import { staffService } from '@/services/session/staff';
import { navigateToUnauthenticatedLanding, signOutAndLeave } from '@/services/session/unauthenticated-landing';
import type { BootstrapMetadata } from '@/services/sync/store';
import { useAuthStore } from '@/stores/auth-store';
import { openStoreIdOf } from '@/stores/session-state';
import { createOutletOpener } from '../outlet-opener';
import { mustChangePasscode } from '../passcode-rotation';
import { isSignedIn } from './is-signed-in';
import { checkPendingSyncBeforeSwitch } from './leaving-check';
import { explainOpeningFailure } from './opening-failure';

/** "login": the passcode opened several outlets. "switch": from one outlet to another. */
export type SelectionVariant = 'login' | 'switch' | 'onboarding';

/** What a download brought. It goes on by itself after a moment. */
export interface SnapshotNotice {
  title: string;
  message: string;
  ctaLabel: string;
  /**
   * Tells the screen how long the notice stands; the timer that really goes on runs in `tell`.
   */
  autoContinueDelayMs: number;
  /**
   * Settles the promise that `tell` waits for, so calling it twice does no harm.
   */
  onContinue: () => void;
}

export interface SelectionState {
  outlets: OutletRow[];
  isLoading: boolean;
  /**
   * Can stand beside a filled list: after a failed load, `showWhatIsHere` may still put the
   * device's rows there.
   */
  loadError: string | null;
  /**
   * Keeps its last value when the invitations can't be fetched.
   */
  pendingInvitations: number;
  /** The outlet that was tapped, until it opens or the person knows why it doesn't. No other tap counts meanwhile. */
  chosenId: string | null;
  notice: SnapshotNotice | null;
  /** The passcode that has to be changed before the person gets on. */
  passcodeToChange: string | null;
}

const NOTICE_MS = 1500;

/** From a list of outlets into one of them. One flow lives as long as its screen. */
export function createSelectionFlow(
  router: EntryRouter,
  { variant, focus }: { variant?: SelectionVariant; focus?: string },
) {
  const store = createStore<SelectionState>(() => ({
    outlets: [],
    isLoading: true,
    loadError: null,
    pendingInvitations: 0,
    chosenId: null,
    notice: null,
    passcodeToChange: null,
  }));
  // zustand merges the change into the state, so fields that aren't named keep their values.
  const set = (change: Partial<SelectionState>) => store.setState(change);
  const opener = createOutletOpener();
  /** Signing in takes the hand-off away; the screen goes on with what it was opened with. */
  const handoff = variant === 'login' ? readPendingStoreLogin() : null;
  const choices = parseStoreChoices(handoff?.choices);
  const isOfflineLogin = handoff?.offline ?? false;
  // True while a passcode was handed over with choices but no outlet has been signed in to. A
  // hand-off without choices counts as no sign-in owed, and `start` then asks for an existing
  // session.
  let needsSignIn = handoff !== null && choices.length > 0;
  // Read again after waits, because the screen may have gone in the meantime.
  let isShown = true;
  // Where to go on once the passcode is changed: a tapped row, the Control Centre, or nowhere.
  let afterRotation: OutletRow | 'control-centre' | null = null;

  async function start(): Promise<void> {
    // Set again here so that a flow that was disposed can be started once more.
    isShown = true;
    if (needsSignIn && (await upgradeOwnerLoginVariant())) return;
    // `needsSignIn` is read afresh, since the attempt above may have signed in and still returned
    // false. If that login failed, it is still true and the choices are listed for a tap.
    if (!needsSignIn && !(await isSignedIn())) return navigateToUnauthenticatedLanding();
    await load();
  }

  /** Whoever runs one of the outlets works from the Control Centre: they are signed in without a tap. */
  async function upgradeOwnerLoginVariant(): Promise<boolean> {
    if (focus === 'invitations') return false;
    // Only choices whose role passes `isMerchantHomeRole` are candidates; without a match the
    // person picks from the list.
    const home = await outletToSendFor(choices.filter(({ role }) => isMerchantHomeRole(role)));
    if (!home) return false;
    try {
      await signIn(home.storeId, home.memberId);
    } catch (error) {
      console.warn('[StoreSelection] Failed to upgrade owner login to Merchant hub', error);
      return false;
    }
    // True although nothing opens: `start` must not go on to load a list for a screen that has
    // gone.
    if (!isShown) return true;
    // Comes before `mustChangePasscode`, which reads the auth store as this call leaves it.
    if (isOfflineLogin) useAuthStore.getState().completeLoginAfterRotation();
    if (await mustChangePasscode(!isOfflineLogin)) askForNewPasscode('control-centre');
    else router.replace(CONTROL_CENTRE_HOME_HREF);
    return true;
  }

  function belongsInControlCentre(outlets: readonly OutletRow[]): boolean {
    // The login variant is left out because `upgradeOwnerLoginVariant` decides there, before any
    // list is loaded.
    return variant !== 'login' && focus !== 'invitations' && hasMerchantHomeStore(outlets);
  }

  /** For somebody whom an organisation has hired and not placed yet, unless they came to choose or to be invited. */
  async function findWaitingRoom(): Promise<string | null> {
    if (variant || focus || !(await isSignedIn())) return null;
    // The list of outlets is passed as empty, so the memberships alone decide. Any destination
    // other than the waiting room leaves the person on the empty list.
    const destination = resolvePostLoginDestination([], undefined, await loadMerchantMemberships());
    return destination.type === 'waiting-room' ? destinationHref(destination) : null;
  }

  async function signIn(storeId: string, memberId: string | null): Promise<void> {
    const { phone = '', passcode = '' } = handoff ?? {};
    const { login, loginWithOfflinePasscode } = useAuthStore.getState();
    // Online the outlet's id picks the session, offline the membership's id does. A row without
    // the latter throws, and `signInFor` shows that text as it stands.
    if (!isOfflineLogin) await login(phone, passcode, storeId);
    else if (memberId) await loginWithOfflinePasscode({ phone, passcode, memberId });
    else throw new Error('This outlet is missing its offline membership data. Sign in online once and try again.');
    // Reached only after a successful login, so a failed one leaves the sign-in owed and another
    // row can be tried. `handoff` itself stays in the closure, where a passcode change still needs
    // it.
    needsSignIn = false;
    clearPendingStoreLogin();
    // It counts as open only once this device has been checked for it.
    await closeOpenOutlet();
    // Whoever stands at the sign-in page by now may be somebody else.
    if (!isShown) await useAuthStore.getState().logout();
  }

  async function load(): Promise<void> {
    set({ isLoading: true, loadError: null });
    try {
      const outlets = await listOutlets();
      // This return and the one for the waiting room skip the last line, so the screen goes on
      // showing that it loads until the route changes.
      if (isShown && belongsInControlCentre(outlets)) return router.replace(CONTROL_CENTRE_HOME_HREF);
      const waitingRoom = outlets.length === 0 ? await findWaitingRoom() : null;
      if (isShown && waitingRoom) return router.replace(waitingRoom);
      set({ outlets });
    } catch (error) {
      console.error('[StoreSelectionScreen] Failed to load stores', error);
      // Set before the device is read, so the reason stands even if cached rows appear.
      set({ loadError: messageOr(error, 'Failed to load stores') });
      await showWhatIsHere();
    }
    set({ isLoading: false });
  }

  function listOutlets(): Promise<OutletRow[]> {
    // Nobody is signed in yet, so the rows come from the handed-over choices and not from the
    // session.
    if (needsSignIn) return listChosenOutlets(choices);
    const readDevice = async (failure: unknown) => {
      // A failure is told, beside what this device has.
      const outlets = isSlowServer(failure) ? await listOutletsOnDevice() : [];
      // Null, not an empty list, says that the device has nothing to offer instead.
      return outlets.length > 0 ? outlets : null;
    };
    return serverOrDevice(askForOutlets(), readDevice, (outlets) => isShown && set({ outlets }));
  }

  async function askForOutlets(): Promise<OutletRow[]> {
    // Without a token the network isn't even asked about; either lack is treated like an
    // unavailable server and leads to the device's rows.
    const isServed = (await secureStorage.getAuthToken()) !== null && (await isOnline());
    const serverSession = isServed ? await authService.ensureActiveServerSession() : 'unavailable';
    if (serverSession === 'missing') {
      await invalidateSessionAndPrompt({
        reason: 'Your session expired. Please sign in again to continue switching stores.',
        source: 'store-selection-load',
      });
      // Read after the prompt, which may have changed the session: whoever is still authenticated
      // sees the device's rows, anybody else none.
      return useAuthStore.getState().isAuthenticated ? listOutletsOnDevice() : [];
    }
    if (serverSession === 'unavailable') return listOutletsOnDevice();
    recheckDevice();
    // Both requests run together, but only the outlets can fail the load. Failed invitations
    // become null and leave the count alone, while an empty list sets it to 0.
    const [outlets, invitations] = await Promise.all([
      listOutletsFromServer(),
      staffService.listMyInvitations('pending').catch(() => null),
    ]);
    if (invitations) set({ pendingInvitations: invitations.length });
    return outlets;
  }

  /** Whoever goes back to the open outlet instead of choosing another one meets the wall if there is one by now. */
  function recheckDevice(): void {
    const { currentStoreId, checkDeviceAuth } = useAuthStore.getState();
    // Not waited for, and a failure is dropped, so the list never hangs on this check.
    if (currentStoreId) checkDeviceAuth(currentStoreId).catch(() => {});
  }

  async function showWhatIsHere(): Promise<void> {
    // Null means the device couldn't be read, an empty list that it holds nothing. Only the first,
    // together with a missing network, gives the offline wording below.
    const outlets = await listOutletsOnDevice().catch(() => null);
    if (outlets?.length) {
      set({ outlets });
      return showAlert(
        'Connection Issue',
        'Could not reach the server. Showing your cached stores. Some features may be limited.',
      );
    }
    const isCutOff = outlets === null && !(await isOnline());
    showAlert(
      'Error',
      isCutOff
        ? 'Offline store list unavailable. Reconnect to refresh your stores.'
        : 'Failed to load your stores. Please try again.',
    );
  }

  async function handleSelectStore(row: OutletRow): Promise<void> {
    const { chosenId, passcodeToChange } = store.getState();
    // Three locks: a row being worked on, a passcode waiting to be changed, and an opener still
    // busy.
    if (chosenId !== null || passcodeToChange !== null || opener.isBusy()) return;
    await whileChosen(row, async () => {
      if (!needsSignIn || (await signInFor(row))) await openSelected(row);
    });
  }

  async function whileChosen(row: OutletRow, work: () => Promise<void>): Promise<void> {
    set({ chosenId: row.id });
    try {
      await work();
    } finally {
      // Released on failure too, or no later tap would count.
      set({ chosenId: null });
    }
  }

  /** False when the person isn't in yet, and has been told why. */
  async function signInFor(row: OutletRow): Promise<boolean> {
    try {
      await signIn(row.id, row.memberId);
    } catch (error) {
      // Offline, an error's own message is shown; online failures are put into words by
      // `getLoginFailureDetails`.
      const isOwnWord = isOfflineLogin && error instanceof Error;
      const { title, message } = isOwnWord
        ? { title: 'Sign-In Failed', message: messageOr(error, 'Could not sign you in. Please try again.') }
        : await getLoginFailureDetails(error);
      if (isShown) showAlert(title, message);
      return false;
    }
    if (!isShown) return false;
    if (!(await mustChangePasscode(!isOfflineLogin))) return true;
    // Returning false afterwards frees the chosen row, and `passcodeToChange` takes over as the
    // lock against taps.
    askForNewPasscode(row);
    return false;
  }

  function askForNewPasscode(next: OutletRow | 'control-centre'): void {
    // Set before the passcode is shown, so that `finishPasscodeRotation` finds where to go.
    afterRotation = next;
    set({ passcodeToChange: handoff?.passcode ?? '' });
  }

  async function openSelected(row: OutletRow): Promise<void> {
    if (variant === 'switch' && !(await leaveOpenOutlet(row))) return;
    // A row with a snapshot opens without a question and without a network check here; the others
    // need both.
    if (row.snapshot) return selectExistingStore(row);
    if (!(await isOnline())) {
      return showAlert('Offline', 'Connect to the internet to download this store to your device.');
    }
    const wantsDownload = await confirm(
      'Download Store',
      `"${row.name}" is not available on this device. Download it now? This will fetch all products, inventory, and sample data.`,
      { confirmText: 'Download' },
    );
    if (wantsDownload) await downloadStore(row);
  }

  /** Sends its changes first, for minutes on a slow line. Meanwhile the person may go back to selling there. */
  async function leaveOpenOutlet(row: OutletRow): Promise<boolean> {
    // Stays false unless the check inside says otherwise, so a run that is cut short keeps the
    // person in the open outlet.
    let mayLeave = false;
    await opener.enter(row, async () => {
      mayLeave = await opener.mayLeave((signal, say) =>
        checkPendingSyncBeforeSwitch(row.id, { signal, onSending: () => say('Sending local changes…') }),
      );
      // Nothing has been entered yet; the answer travels out through `mayLeave` instead.
      return false;
    });
    return mayLeave;
  }

  async function selectExistingStore(row: OutletRow): Promise<void> {
    // Only the status "updated" brings a notice. With any other, `describe` gives null and the
    // outlet is entered straight away.
    await open(row, { force: false }, ({ status, metadata }) =>
      status === 'updated'
        ? {
            title: 'Offline data refreshed',
            message: ['Latest snapshot downloaded.', ...countsLine(metadata)].join(' '),
          }
        : null,
    );
  }

  async function downloadStore(row: OutletRow): Promise<void> {
    // Asked again, as the network may have gone while the download question stood open.
    if (!(await isOnline())) return showAlert('Offline', 'Connect to the internet to download this store.');
    // A token that merely ran out is renewed without a word.
    const serverSession = await authService.ensureActiveServerSession();
    if (serverSession === 'unavailable') return explainOpeningFailure(unreachableError(), row.id, true);
    const isActive = await ensureStoredSessionIsActive({
      reason: 'Your session expired. Please sign in again to refresh this store.',
      source: 'store-selection-download',
    });
    // The session has ended, so nothing is downloaded.
    if (!isActive) return;
    await open(row, { force: true }, ({ metadata }) => ({
      title: 'Offline snapshot ready',
      message: [`"${row.name}" is now cached for offline use.`, ...countsLine(metadata)].join('\n'),
    }));
  }

  async function open(
    row: OutletRow,
    options: { force: boolean },
    describe: (result: {
      status: string;
      metadata: BootstrapMetadata;
    }) => Pick<SnapshotNotice, 'title' | 'message'> | null,
  ): Promise<void> {
    // Gives true only after navigation into the outlet, and false wherever the way ends earlier.
    const lead = async () => {
      const opening = await opener.open(row.id, options);
      if (!opening || !isShown) return false;
      // Comes before the snapshot is noted and the sync begins: a blocked device goes to the wall
      // and does neither.
      if (opening.isBlocked) {
        router.replace(deviceWallHref(row.id, row.name));
        return false;
      }
      updateOfflineMetadata(row.id, opening.metadata);
      // A whole sync is nothing to wait for in front of an outlet that is open.
      convergeWithServer(row.id, () => openStoreIdOf(useAuthStore.getState()) === row.id).catch((error) => {
        console.warn('[StoreSelectionScreen] The outlet is open, and not yet up to date', error);
      });
      const brought = describe(opening);
      if (brought) await tell(brought);
      // Asked once more, because the notice may have stood for 1.5 seconds and the person may have
      // left.
      if (!isShown) return false;
      await navigateAfterStoreEntry(row.id, router, { memberRole: row.role });
      return true;
    };
    if (isShown) await opener.enter(row, lead).catch((error) => explainOpeningFailure(error, row.id, options.force));
  }

  /** Until the person goes on, or a moment has passed. */
  async function tell(brought: Pick<SnapshotNotice, 'title' | 'message'>): Promise<void> {
    // The button and the timer settle the same promise, and the first one wins. After a press at
    // 400 ms the timer still fires at 1500 ms, with no effect.
    await new Promise<void>((onContinue) => {
      set({ notice: { ...brought, ctaLabel: 'Enter Store', autoContinueDelayMs: NOTICE_MS, onContinue } });
      setTimeout(onContinue, NOTICE_MS);
    });
    set({ notice: null });
  }

  function updateOfflineMetadata(storeId: string, snapshot: BootstrapMetadata): void {
    // Only the matching row is replaced, by a copy with the new snapshot, so a later tap on it
    // takes the short way without a download question.
    const outlets = store.getState().outlets.map((row) => (row.id === storeId ? { ...row, snapshot } : row));
    set({ outlets });
  }

  return {
    store,
    opener,
    start,
    load,
    handleSelectStore,

    async finishPasscodeRotation(): Promise<void> {
      // Taken out and cleared first, so a second call finds nothing to open. A row is then marked
      // as chosen again, since the tap's own mark was released when the passcode was asked for.
      const next = afterRotation;
      afterRotation = null;
      set({ passcodeToChange: null });
      useAuthStore.getState().completeLoginAfterRotation();
      if (next === 'control-centre') router.replace(CONTROL_CENTRE_HOME_HREF);
      else if (next) await whileChosen(next, () => openSelected(next));
    },

    /** Without a new passcode nobody gets in: they are back at the start. */
    async keepPasscode(): Promise<void> {
      set({ passcodeToChange: null });
      await signOutAndLeave();
    },

    dispose(): void {
      isShown = false;
      // Stops the opener as well, since `isShown` alone is only noticed between steps.
      opener.cancel();
      // Who comes back to this address later types their own passcode.
      if (handoff) clearPendingStoreLogin();
    },
  };
}

export type SelectionFlow = ReturnType<typeof createSelectionFlow>;

/**
 * Gives a list so that callers can spread it: without counts nothing is added, not even a
 * separator. Counts of 12, 3 and 40 give "Products: 12 • Customers: 3 • Transactions: 40".
 */
function countsLine({ counts }: BootstrapMetadata): string[] {
  if (!counts) return [];
  const { products, customers, transactions } = counts;
  return [`Products: ${products} • Customers: ${customers} • Transactions: ${transactions}`];
}
