/*
 * Takes the passcode of the chosen member, signs them in and opens the outlet. The last digit
 * starts this by itself. When the passcode is due for a change, the modal comes in between, and
 * the outlet opens in a second attempt after it succeeds. Both attempts share one guard, one
 * progress text, which also blocks the keypad and the way back, and one place that turns a failure
 * into words.
 */
import { Redirect, router, useLocalSearchParams } from 'expo-router';
import { useRef, useState } from 'react';
import { ChangePasscodeModal } from '@/components/account/ChangePasscodeModal';
import { ForgotPasscode } from '@/components/account/ForgotPasscode';
import { PasscodeEntry } from '@/components/account/PasscodeEntry';
import { useIsInFront } from '@/components/data/in-front';
import { Hint } from '@/components/kit/Words';
import { useSafeBackHandler } from '@/components/navigation/safe-back';
import { PASSCODE_LENGTH } from '@/lib/access/passcode-rules';
import { ApiError, refusedWith } from '@/lib/api/api-error';
import { SOMETHING_ELSE_ANSWERED } from '@/lib/sync/cycle/cycle-words';
import { messageOr } from '@/lib/values/error-message';
import { isNetworksOwnPage, isServerUnreachableError } from '@/services/api/login-failure';
import { unreachableError } from '@/services/api/request';
import { logoutOrInvalidate } from '@/services/api/session-expiry';
import { enterOutletAndNavigate } from '@/services/session/outlet-entry';
import { loginAtSharedTill } from '@/services/session/sign-in';
import { useAuthStore } from '@/stores/auth-store';
import { EntryFrame } from '../EntryFrame';
import { StepHeading } from '../StepHeading';

const STORE_LOGIN_HREF = '/(auth)/store-login';
const WRONG_PASSCODE = 'Incorrect passcode';

/** Who is locked out, suspended or without a network would go on typing a passcode that is right. */
function explain(error: unknown): string {
  // A 401 on a page from the network has to fall through to the next check, or a passcode that is
  // right would be called wrong.
  if (refusedWith(error, 401)) return WRONG_PASSCODE;
  // What stands before a server that is down has a page for that.
  if (error instanceof ApiError && isNetworksOwnPage(error))
    return isServerUnreachableError(error) ? unreachableError().message : SOMETHING_ELSE_ANSWERED;
  return messageOr(error, WRONG_PASSCODE);
}

/** The next person at the till must not find a session that never got in. */
const endSession = () => logoutOrInvalidate('[StorePasscode] Sign-out failed; ending the session on this device');

export function StorePasscodeScreen() {
  const { memberId, memberName, storeName } = useLocalSearchParams<Record<string, string>>();
  const goBack = useSafeBackHandler(STORE_LOGIN_HREF);
  const isInFront = useIsInFront();
  const [passcode, setPasscode] = useState('');
  const [status, setStatus] = useState<string | null>(null);
  const [error, setError] = useState<string | null>(null);
  /** The outlet that opens once the passcode has been changed. */
  const [rotatesFor, setRotatesFor] = useState<string | null>(null);
  // A ref changes at once. Two calls from the same render would both read the old value of a state
  // and both go ahead.
  const isWorking = useRef(false);
  // Stands below the last hook, because React needs the same hooks in the same order at each
  // render.
  if (!memberId) return <Redirect href={STORE_LOGIN_HREF} />;

  // A call that comes while another runs is dropped, not queued. Failures are caught here, so the
  // lines after the catch run either way and callers need not wait for the promise.
  const attempt = async (work: () => Promise<void>) => {
    if (isWorking.current) return;
    isWorking.current = true;
    await work().catch((failure) => {
      setError(explain(failure));
      setPasscode('');
    });
    setStatus(null);
    isWorking.current = false;
  };
  const openTill = async (storeId: string) => {
    setStatus('Opening till…');
    const onProgress = ({ message }: { message: string }) => setStatus(message);
    // Passed on after the session has ended, so that attempt can still say why the till did not
    // open.
    await enterOutletAndNavigate({ storeId, storeName, router, onProgress }).catch(async (failure) => {
      await endSession();
      throw failure;
    });
  };
  const handleLogin = async (digits: string) => {
    setStatus('Signing in…');
    const { storeId, mustRotate } = await loginAtSharedTill(memberId, digits);
    // This attempt ends without an open outlet; keeping the store's id is what brings up the
    // modal.
    if (mustRotate) setRotatesFor(storeId);
    else await openTill(storeId);
  };
  // Gets the whole entry each time, not one digit. ForgotPasscode reports here as well, so its
  // digits are treated like typed ones.
  const type = (digits: string) => {
    setPasscode(digits);
    setError(null);
    if (digits.length === PASSCODE_LENGTH) void attempt(() => handleLogin(digits));
  };
  // The modal takes the typed digits as the current passcode, so they are kept until it closes and
  // cleared on both ways out.
  const endRotation = () => {
    setRotatesFor(null);
    setPasscode('');
  };

  return (
    <EntryFrame>
      <StepHeading
        title={memberName || 'Enter your passcode'}
        subtitle={storeName}
        onBack={status ? undefined : goBack}
      />
      <PasscodeEntry
        digits={passcode}
        error={error}
        isBusy={status !== null}
        isCovered={rotatesFor !== null || !isInFront}
        onChange={type}
        hint={<Hint>Enter your passcode</Hint>}
        whileBusy={<Hint>{status}</Hint>}
      />
      <ForgotPasscode disabled={status !== null} onReset={type} />
      {rotatesFor ? (
        <ChangePasscodeModal
          visible
          hideCurrentPasscode
          currentPasscode={passcode}
          onClose={() => {
            endRotation();
            void endSession();
          }}
          onSuccess={() => {
            // Clearing the state doesn't touch the rotatesFor of this render, so the call below
            // still has the outlet to open.
            endRotation();
            useAuthStore.getState().completeLoginAfterRotation();
            void attempt(() => openTill(rotatesFor));
          }}
        />
      ) : null}
    </EntryFrame>
  );
}
