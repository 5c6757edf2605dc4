import { OfflinePasscodeError } from '@/lib/access/offline-passcode';
import { isMerchantHomeRole } from '@/lib/landing/post-login';
import { rememberPendingStoreLogin } from '@/lib/session/sign-in-handoff';
import { storeChoiceOnDevice, storeChoicesOf } from '@/lib/session/store-choice';
import { messageOr } from '@/lib/values/error-message';
import { useAuthStore } from '@/stores/auth-store';
import { outletToSendFor } from './home-outlet';
import { closeOpenOutlet, forgetUnopenedOutlet } from './open-outlet';

export interface PasscodeCredentials {
  phone: string;
  passcode: string;
}

/**
 * How far a passcode brought somebody. "choose-outlet": nobody is signed in yet, the passcode opens several outlets and
 * waits in the hand-off. "control-centre": an owner or administrator is signed in without any outlet.
 */
export type SignInOutcome = 'signed-in' | 'choose-outlet' | 'control-centre';

/** Signs in at the server. Fails with its refusal, or with the reason why it gave no answer. */
export async function signInOnline(
  { phone, passcode }: PasscodeCredentials,
  signal?: AbortSignal,
): Promise<SignInOutcome> {
  const { login } = useAuthStore.getState();
  try {
    await login(phone, passcode, undefined, signal);
    return 'signed-in';
  } catch (error) {
    const choices = storeChoicesOf(error);
    if (choices.length === 0) throw error;
    const home = await outletToSendFor(choices.filter(({ role }) => isMerchantHomeRole(role)));
    if (!home) {
      rememberPendingStoreLogin({ phone, passcode, offline: false, choices: JSON.stringify(choices) });
      return 'choose-outlet';
    }
    await login(phone, passcode, home.storeId, signal);
    await forgetUnopenedOutlet(home.storeId);
    await closeOpenOutlet();
    return 'control-centre';
  }
}

export type OfflineSignInOutcome =
  | Exclude<SignInOutcome, 'control-centre'>
  /** The passcode was checked and refused, and the person has to know. */
  | { refused: 'locked' | 'invalid'; message: string }
  /** There is nothing on this device to check it against. */
  | { unavailable: string | null };

/** Signs in with what earlier sign-ins left on this device. */
export async function signInOffline({ phone, passcode }: PasscodeCredentials): Promise<OfflineSignInOutcome> {
  const { loginWithOfflinePasscode, setOfflineRecoveryMessage } = useAuthStore.getState();
  try {
    const { passcode: record } = await loginWithOfflinePasscode({ passcode, ...(phone && { phone }) });
    if (!record.requires_rotation) setOfflineRecoveryMessage(null);
    return 'signed-in';
  } catch (error) {
    if (error instanceof OfflinePasscodeError) {
      const { code, message, choices = [] } = error;
      const [first] = choices;
      if (code === 'locked' || code === 'invalid') return { refused: code, message };
      if (code === 'ambiguous' && first) {
        if (first.user.id && first.user.username) {
          useAuthStore.getState().setUser({ ...first.user, phone, role: first.role || 'team_member' });
        }
        const offered = JSON.stringify(choices.map(storeChoiceOnDevice));
        rememberPendingStoreLogin({ phone, passcode, offline: true, choices: offered });
        return 'choose-outlet';
      }
    }
    console.warn('[LoginScreen] Offline login not available:', error);
    return { unavailable: messageOr(error, '').trim() || null };
  }
}
