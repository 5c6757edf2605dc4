import { createStore } from 'zustand/vanilla';
import { confirm, showAlert } from '@/components/overlays/alerts';
import { BLOCKED_DEVICE_MESSAGE } from '@/lib/access/device-access';
import { PASSCODE_LENGTH } from '@/lib/access/passcode-rules';
import { refusedWith } from '@/lib/api/api-error';
import { isAbortError } from '@/lib/async/abort';
import { serverOrDevice } from '@/lib/async/server-or-device';
import { normalizePhoneDigits } from '@/lib/countries/phone';
import { resolvePostLoginDestination, toStoreMembershipSummaries } from '@/lib/landing/post-login';
import { CONTROL_CENTRE_HOME_HREF, STORE_SELECTION_HREF } from '@/lib/landing/routes';
import { isOnline } from '@/lib/network';
import { clearPendingStoreLogin } from '@/lib/session/sign-in-handoff';
import { workspaceModeForMemberRole } from '@/lib/session/workspace-mode';
import { messageOr } from '@/lib/values/error-message';
import { getLocalDeviceAllowlist } from '@/services/access/auth/device-allowlist';
import { getLoginFailureDetails, LOGIN_SUPPORT_CODE, type LoginFailureDetails } from '@/services/api';
import { logoutOrInvalidate } from '@/services/api/session-expiry';
import { triggerForegroundSync } from '@/services/local-write/sync-calls';
import { navigateAfterStoreEntry } from '@/services/session/landing';
import { closeOpenOutlet, forgetUnopenedOutlet } from '@/services/session/open-outlet';
import {
  destinationHref,
  type EntryRouter,
  enterOnlyOutlet,
  listOutletsFromServer,
  listOutletsOnDevice,
  loadMerchantMemberships,
  type OutletRow,
} from '@/services/session/outlet-entry';
import {
  type PasscodeCredentials,
  type SignInOutcome,
  signInOffline,
  signInOnline,
} from '@/services/session/passcode-sign-in';
import { useAuthStore } from '@/stores/auth-store';
import { holdNavigationCheck } from '@/stores/navigation';
import { readSignInPhone, rememberSignInPhone } from './last-phone';
import { createOutletOpener, recoverFromBusyDatabase, STILL_SAVING } from './outlet-opener';
import { mustChangePasscode } from './passcode-rotation';

/** A question or a message in the middle of the screen. */
interface SignInDialog {
  title: string;
  message: string;
  isCredentialIssue: boolean;
}

export interface SignInState {
  step: 'phone' | 'passcode' | 'outlets';
  phone: string;
  passcode: string;
  phoneError: string | null;
  passcodeError: string | null;
  isSigningIn: boolean;
  /** The server keeps the person waiting: they may go on without it. */
  isServerSlow: boolean;
  dialog: SignInDialog | null;
  /** The person is in once they have chosen a new passcode. */
  mustChangePasscode: boolean;
  /** Null until they are known. */
  outlets: OutletRow[] | null;
  /** It is being found out where the person goes, or they are on their way. */
  isRouting: boolean;
}

type ServerAnswer = { outcome: SignInOutcome } | { error: unknown; details: LoginFailureDetails } | 'called-off';

const INITIAL: SignInState = {
  step: 'phone',
  phone: '',
  passcode: '',
  phoneError: null,
  passcodeError: null,
  isSigningIn: false,
  isServerSlow: false,
  dialog: null,
  mustChangePasscode: false,
  outlets: null,
  isRouting: false,
};

const NOT_SYNCED_YET =
  'You appear to be offline and have not synced your login credentials yet. Please connect to the internet to sign in for the first time.';
const NOT_READY =
  'Offline sign-in is not ready on this device yet. Connect to the internet and sign in once to enable offline sign-in.';
const WRONG = 'Wrong number or passcode. Try again.';
const ALSO_OFFLINE = 'You can also try offline sign-in if this device has signed in before.';

/** A network that swallows requests lets them wait for half a minute, with customers in the queue. */
const SLOW_SERVER_MS = 3000;

/** With its country's code, anywhere in the world. */
const LONGEST_PHONE = 15;

/** From the phone number to the workspace. One flow lives as long as its screen. */
export function createSignInFlow(router: EntryRouter) {
  const store = createStore<SignInState>(() => INITIAL);
  const opener = createOutletOpener();
  const { getState, setState } = store;
  const set = (change: Partial<SignInState>) => setState(change);
  let isShown = true;
  let isLeaving = false;
  let releaseCheck: (() => void) | null = null;
  let serverCall: AbortController | null = null;
  /** What the new passcode was asked for. */
  let afterRotation: 'outlets' | 'control-centre' = 'outlets';

  function checkPhone(): boolean {
    const phoneError = phoneProblem(getState().phone);
    set({ phoneError });
    return phoneError === null;
  }

  function checkForm(): boolean {
    const passcodeError = passcodeProblem(getState().passcode);
    set({ passcodeError });
    return checkPhone() && passcodeError === null;
  }

  /** Signs in with what was typed. Every way in which that fails ends in a word to the person. */
  async function signIn(): Promise<void> {
    if (getState().isSigningIn || !checkForm()) return;
    clearPendingStoreLogin();
    const { phone, passcode } = getState();
    await holding(() => attempt({ phone: phone.replace(/\s/g, ''), passcode }));
  }

  async function attempt(credentials: PasscodeCredentials): Promise<void> {
    if (!(await busily(isOnline))) {
      console.info('[LoginScreen] Attempting offline login as fallback...');
      const outcome = await busily(() => signInOffline(credentials));
      // The line may have come back since it was last looked for, and the server knows passcodes that this device doesn't.
      const isBack = typeof outcome !== 'string' && (await busily(() => isOnline({ forceProbe: true })));
      if (!isBack) return settleOffline(outcome, credentials, NOT_SYNCED_YET);
    }
    const answer = await busily(() => askServer(credentials));
    if (answer === 'called-off') return tryOffline(credentials);
    if ('outcome' in answer) return follow(answer.outcome, credentials, true);

    const { error, details } = answer;
    if (details.supportCode === LOGIN_SUPPORT_CODE.CANT_REACH_QIVO) {
      console.info('[LoginScreen] CANT_REACH_QIVO — auto-attempting offline login');
      const outcome = await busily(() => signInOffline(credentials));
      if (typeof outcome === 'string' || 'refused' in outcome || outcome.unavailable) {
        return settleOffline(outcome, credentials);
      }
    }
    // The server knows this person's details and said no: no copy on the device may say otherwise.
    const wantsOffline =
      !refusedWith(error, 401, 403, 429) &&
      (await confirm(details.title, `${details.message} ${ALSO_OFFLINE}`, {
        cancelText: 'Try Again',
        confirmText: 'Try Offline',
      }));
    if (wantsOffline) {
      console.info('[LoginScreen] User selected offline sign-in after online error');
      return tryOffline(credentials);
    }
    showDialog(details.title, details.message, details.isCredentialIssue ? WRONG : null);
  }

  async function askServer(credentials: PasscodeCredentials): Promise<ServerAnswer> {
    console.info('[LoginScreen] Attempting online login...');
    try {
      const outcome = await withWayOut((signal) => signInOnline(credentials, signal));
      console.info('[LoginScreen] Online login successful - offline data will be synced automatically');
      return { outcome };
    } catch (error) {
      if (isAbortError(error)) return 'called-off';
      console.warn('[LoginScreen] Online login failed:', error);
      return { error, details: await getLoginFailureDetails(error) };
    }
  }

  /** The call has ended before anything else is tried, so no late answer meets a session that began without it. */
  async function withWayOut<T>(call: (signal: AbortSignal) => Promise<T>): Promise<T> {
    serverCall = new AbortController();
    const timer = setTimeout(() => set({ isServerSlow: true }), SLOW_SERVER_MS);
    try {
      return await call(serverCall.signal);
    } finally {
      clearTimeout(timer);
      serverCall = null;
      set({ isServerSlow: false });
    }
  }

  async function tryOffline(credentials: PasscodeCredentials, otherwise = NOT_READY): Promise<void> {
    await settleOffline(await busily(() => signInOffline(credentials)), credentials, otherwise);
  }

  async function settleOffline(
    outcome: Awaited<ReturnType<typeof signInOffline>>,
    credentials: PasscodeCredentials,
    otherwise = NOT_READY,
  ): Promise<void> {
    if (typeof outcome === 'string') return follow(outcome, credentials, false);
    if ('unavailable' in outcome) return showAlert('Offline Login Not Available', outcome.unavailable ?? otherwise);
    if (outcome.refused === 'locked')
      return showDialog('Too Many Attempts', outcome.message, 'Too many attempts. Wait a little.');
    showDialog('Incorrect Passcode', 'The passcode you entered is incorrect. Please try again.', WRONG);
  }

  /** The navigation check would take the screen away from under somebody who has just been signed in. */
  async function holding(work: () => Promise<void>): Promise<void> {
    releaseCheck ??= holdNavigationCheck();
    try {
      await work();
    } finally {
      const isIn = isLeaving || getState().step === 'outlets' || getState().mustChangePasscode;
      if (!isIn) letNavigationCheckGo();
    }
  }

  /** While it runs the controls are off. */
  async function busily<T>(work: () => Promise<T>): Promise<T> {
    set({ isSigningIn: true });
    try {
      return await work();
    } finally {
      set({ isSigningIn: false });
    }
  }

  function leaveFor(href: string): void {
    isLeaving = true;
    router.replace(href);
  }

  async function endSession(): Promise<void> {
    await logoutOrInvalidate('[LoginScreen] Sign-out failed; ending the session on this device');
    letNavigationCheckGo();
  }

  function letNavigationCheckGo(): void {
    releaseCheck?.();
    releaseCheck = null;
  }

  /** A passcode that was refused is typed anew; otherwise the digits are ready for the next attempt. */
  function showDialog(title: string, message: string, passcodeError: string | null): void {
    set({ dialog: { title, message, isCredentialIssue: passcodeError !== null } });
    if (passcodeError) set({ passcode: '', passcodeError });
  }

  function follow(outcome: SignInOutcome, credentials: PasscodeCredentials, online: boolean): Promise<void> {
    return busily(() => leadOn(outcome, credentials, online));
  }

  async function leadOn(outcome: SignInOutcome, { phone }: PasscodeCredentials, online: boolean): Promise<void> {
    void rememberSignInPhone(phone);
    if (outcome === 'choose-outlet') {
      return leaveFor(`${STORE_SELECTION_HREF}?variant=login${online ? '' : '&offline=1'}`);
    }
    afterRotation = outcome === 'control-centre' ? outcome : 'outlets';
    if (await mustChangePasscode(online)) return set({ mustChangePasscode: true });
    await goOn(online);
  }

  async function goOn(online: boolean): Promise<void> {
    if (afterRotation === 'control-centre') return leaveFor(CONTROL_CENTRE_HOME_HREF);
    // Signing in takes up the outlet of last time. It counts as open only once the device has been checked for it.
    await closeOpenOutlet().catch((error) => {
      console.warn('[LoginScreen] The outlet of last time could not be forgotten', error);
    });
    set({ step: 'outlets' });
    await loadOutlets(online);
  }

  async function loadOutlets(online: boolean): Promise<void> {
    set({ isRouting: true });
    let outlets: OutletRow[];
    try {
      const readDevice = async () => {
        const here = await listOutletsOnDevice();
        return here.length > 0 ? here : null;
      };
      outlets = await (online ? serverOrDevice(listOutletsFromServer(), readDevice) : listOutletsOnDevice());
    } catch (error) {
      console.error('[LoginScreen] Failed to load stores:', error);
      set({ isRouting: false });
      return showAlert('Error', 'Failed to load your stores. Please try again.');
    }
    set({ outlets });
    // Here the job alone decides who belongs in the Control Centre.
    const jobs = outlets.map((outlet) => ({ ...outlet, orgRole: null }));
    const merchants = outlets.length === 0 ? await loadMerchantMemberships() : [];
    if (!isShown) return;
    const destination = resolvePostLoginDestination(
      toStoreMembershipSummaries(jobs),
      getLocalDeviceAllowlist(),
      merchants,
    );
    const only = destination.type === 'auto-enter' && outlets.find(({ id }) => id === destination.storeId);
    if (!only) {
      await Promise.all(outlets.map(({ id }) => forgetUnopenedOutlet(id)));
      return leaveFor(destinationHref(destination));
    }
    await enter(only);
    set({ isRouting: false });
  }

  async function enter(outlet: OutletRow): Promise<void> {
    const { id, name, role, snapshot } = outlet;
    const refuse = (title: string, message: string) => {
      showAlert(title, message);
      return false;
    };
    const lead = async () => {
      console.info('[LoginScreen] handleEnterStore() START', { id, name, isHere: snapshot !== null });
      if (!snapshot && !(await isOnline())) return refuse('Offline', 'Connect to the internet to access this store.');
      const opening = await opener.open(id);
      if (!opening || !isShown) return false;
      if (opening.isBlocked) return refuse('Blocked', BLOCKED_DEVICE_MESSAGE);
      triggerForegroundSync().catch((error) => {
        console.warn('[LoginScreen] Post-login sync failed to start:', error);
      });
      await navigateAfterStoreEntry(id, router, {
        memberRole: role,
        workspaceMode: workspaceModeForMemberRole(role),
      });
      return true;
    };
    await enterOnlyOutlet(id, () => opener.enter(outlet, lead)).catch(async (error) => {
      console.error('[LoginScreen] handleEnterStore() FAILED', error);
      if (await recoverFromBusyDatabase(error, 'login-enter-store')) {
        return showAlert(STILL_SAVING.title, STILL_SAVING.message);
      }
      showAlert('Error', messageOr(error, 'Failed to access store. Please try again.'));
    });
  }

  return {
    store,
    opener,
    signIn,
    enter,

    async start(): Promise<void> {
      isShown = true;
      const last = await readSignInPhone();
      if (last && getState().phone === '') set({ phone: last });
    },

    setPhone: (phone: string) => set({ phone, phoneError: null }),

    continueWithPhone(): void {
      if (checkPhone()) set({ step: 'passcode', passcode: '', passcodeError: null });
    },

    changePhone(): void {
      if (!getState().isSigningIn) set({ step: 'phone', passcode: '', passcodeError: null });
    },

    /** The last digit signs in: nobody in a hurry looks for another button. */
    setPasscode(passcode: string): void {
      if (getState().isSigningIn) return;
      set({ passcode, passcodeError: null });
      if (passcode.length === PASSCODE_LENGTH) void signIn();
    },

    /** Calls the sign-in at the server off, and goes on with the copy on this device. */
    stopWaitingForServer(): void {
      set({ isServerSlow: false });
      serverCall?.abort();
    },

    async reloadOutlets(): Promise<void> {
      if (!getState().isRouting) await loadOutlets(useAuthStore.getState().authMode === 'online');
    },

    closeDialog: () => set({ dialog: null }),

    /** For somebody who proved themselves with a password first. Fails when the PIN doesn't sign them in. */
    async signInWithPin(credentials: PasscodeCredentials): Promise<void> {
      clearPendingStoreLogin();
      // In case the PIN turns out to need a change.
      set({ passcode: credentials.passcode });
      await holding(() => busily(async () => leadOn(await signInOnline(credentials), credentials, true)));
    },

    async passcodeChanged(): Promise<void> {
      set({ mustChangePasscode: false });
      useAuthStore.getState().completeLoginAfterRotation();
      await goOn(true);
    },

    /** Nobody gets in with the old one, after a reload neither. */
    async keepPasscode(): Promise<void> {
      set({ mustChangePasscode: false, passcode: '' });
      await endSession();
    },

    async signOut(): Promise<void> {
      await endSession();
      setState({ ...INITIAL, phone: getState().phone });
    },

    dispose(): void {
      isShown = false;
      opener.cancel();
      // The router names its new route only after this screen has gone. Let go now, and the check would judge the old
      // one, and lead somebody who waits for a shop away from the waiting room.
      setTimeout(letNavigationCheckGo);
    },
  };
}

export type SignInFlow = ReturnType<typeof createSignInFlow>;

function phoneProblem(phone: string): string | null {
  const digits = normalizePhoneDigits(phone);
  if (!digits) return 'Mobile number is required';
  return digits.length < 7 || digits.length > LONGEST_PHONE ? 'Enter a valid mobile number' : null;
}

function passcodeProblem(passcode: string): string | null {
  if (!passcode) return 'Passcode is required';
  return /^\d{6}$/.test(passcode) ? null : 'Passcode must be 6 digits';
}
