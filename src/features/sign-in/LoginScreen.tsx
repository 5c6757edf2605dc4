/*
 * Runs the whole way in and shows one step at a time. The sign-in flow's store decides between
 * phone, passcode and outlets, while the detour through a password is kept in local state and
 * covers the phone and passcode steps as long as it lasts. Both ways end in the same flow, which
 * signs in with a phone and a PIN and then moves to the outlets. The modals for dialogs, a forced
 * passcode change, sign-up and a forgotten password lie over whichever step is showing.
 */
import { useRouter } from 'expo-router';
import { useEffect, useState } from 'react';
import { useStore } from 'zustand';
import { ChangePasscodeModal } from '@/components/account/ChangePasscodeModal';
import { ForgotPasswordPanel } from '@/components/account/ForgotPasswordPanel';
import { Sheet } from '@/components/kit';
import { showAlert } from '@/components/overlays/alerts';
import { ConfirmModal } from '@/components/overlays/ConfirmModal';
import { showSuccessToast } from '@/components/overlays/toast';
import { useModalDismissControls } from '@/components/overlays/use-modal-dismiss-controls';
import { isRecord } from '@/lib/values/guards';
import { useOnboardingStore } from '@/stores/onboarding-store';
import { DemoSignupModal } from './DemoSignupModal';
import { EntryFrame } from './EntryFrame';
import { FinishWithPinPanel } from './FinishWithPinPanel';
import { OutletsStep } from './OutletsStep';
import { PasscodeStep } from './PasscodeStep';
import { PasswordSignInPanel } from './PasswordSignInPanel';
import { PhoneStep } from './PhoneStep';
import type { AccountIdentity } from './password-identity';
import { SlideIn } from './SlideIn';
import { createSignInFlow } from './sign-in-flow';

/** The way in with a password: first the password, then the PIN of the till. */
type PasswordWay = { step: 'password' } | { step: 'pin'; token: string; phone: string; password: string };

export function LoginScreen() {
  const router = useRouter();
  // One flow for the life of the screen; a new one on each render would lose the typed phone and
  // passcode.
  const [flow] = useState(() => createSignInFlow(router));
  const { step, phone, passcode, dialog, mustChangePasscode, isSigningIn } = useStore(flow.store);
  // Null means the way by phone and passcode. The token and password exist only in the 'pin' step,
  // so going back to 'password' drops them.
  const [passwordWay, setPasswordWay] = useState<PasswordWay | null>(null);
  // Whose password is being reset. It also opens the sheet, which shows while this isn't null.
  const [forgetful, setForgetful] = useState<AccountIdentity | null>(null);
  const [isSigningUp, setIsSigningUp] = useState(false);

  // The password can set a new PIN: it must not wait here for whoever comes after a sign-out.
  if (step === 'outlets' && passwordWay) setPasswordWay(null);
  // Closing the passcode modal without a change also ends the password way, so its token and
  // password are dropped before the flow goes on.
  const keepPasscode = () => {
    setPasswordWay(null);
    void flow.keepPasscode();
  };

  useEffect(() => {
    void flow.start();
    // The flow is disposed of when the screen goes away, so start and dispose come in pairs.
    return flow.dispose;
  }, [flow]);

  const startOnboarding = (isDemo: boolean) => {
    const { enableDemoMode, reset } = useOnboardingStore.getState();
    // Has to come before enableDemoMode: the other way round, the reset would run over the demo
    // mode just switched on.
    reset();
    if (isDemo) enableDemoMode();
    setIsSigningUp(false);
    router.push('/(auth)/country');
  };

  // Takes the server's answer as unknown and checks each part before use. It is called inside the
  // try of PasswordSignInPanel, so the error thrown for a missing token appears there as a failed
  // sign-in, and the person stays on the password step.
  const finishPassword = (answer: unknown, password: string) => {
    const { token, user } = isRecord(answer) ? answer : {};
    // The account's own phone wins. When the answer has none, the number from the phone step is
    // used for signing in with the PIN.
    const own = isRecord(user) && typeof user.phone === 'string' ? user.phone : '';
    if (typeof token !== 'string') throw new Error('The server accepted the password but gave no token');
    // Whoever has gone back meanwhile stays there.
    setPasswordWay((way) => way && { step: 'pin', token, password, phone: own || phone });
  };

  const resetPassword = (identity: AccountIdentity) => {
    // With neither an email nor a phone from the panel, the number from the phone step stands in.
    // If that is empty as well, nothing opens and the alert asks for one.
    const known = identity.email || identity.phone ? identity : { phone };
    if (known.email || known.phone) setForgetful(known);
    else showAlert('Forgot password?', 'Enter the email or phone on your account first.');
  };

  // Decides two things: the banner shows on this step, and there is nothing to go back to from it.
  const isFirstStep = step === 'phone' && !passwordWay;
  // One step back from wherever the person is. The outlets come first, where back means calling
  // off an opening. In the password way it goes from PIN to password and from password to the
  // phone step; otherwise it goes from the passcode to the phone.
  const goBack = () => {
    if (step === 'outlets') flow.opener.cancel();
    else if (passwordWay) setPasswordWay(passwordWay.step === 'pin' ? { step: 'password' } : null);
    else flow.changePhone();
  };
  // Who signs in isn't interrupted; an outlet on its way can be called off.
  const isBusy = isSigningIn && step !== 'outlets';
  useModalDismissControls({ visible: !isFirstStep, disabled: isBusy, onDismiss: goBack });

  // The outlets are checked first, so a finished sign-in shows them even before the password way
  // is cleared. The two SlideIn elements have different keys, so React mounts the second anew and
  // the PIN step slides in as well.
  return (
    <EntryFrame withBanner={isFirstStep}>
      {step === 'outlets' ? (
        <OutletsStep flow={flow} />
      ) : passwordWay?.step === 'password' ? (
        <SlideIn key="password">
          <PasswordSignInPanel onSignedIn={finishPassword} onForgot={resetPassword} onCancel={goBack} />
        </SlideIn>
      ) : passwordWay ? (
        <SlideIn key="pin">
          <FinishWithPinPanel
            token={passwordWay.token}
            password={passwordWay.password}
            onPinReady={(pin) => flow.signInWithPin({ phone: passwordWay.phone, passcode: pin })}
            onCancel={goBack}
          />
        </SlideIn>
      ) : step === 'passcode' ? (
        // It doesn't slide in: the first digits would miss their keys.
        <PasscodeStep flow={flow} isCovered={dialog !== null || mustChangePasscode} />
      ) : (
        <PhoneStep
          flow={flow}
          onUsePassword={() => setPasswordWay({ step: 'password' })}
          onUseStoreCode={() => router.push('/(auth)/store-login')}
          onCreateAccount={() => setIsSigningUp(true)}
        />
      )}

      {dialog ? (
        <ConfirmModal
          visible
          title={dialog.title}
          message={dialog.message}
          confirmText="OK"
          confirmStyle={dialog.isCredentialIssue ? 'destructive' : 'default'}
          onConfirm={flow.closeDialog}
        />
      ) : null}
      <ChangePasscodeModal
        hideCurrentPasscode
        visible={mustChangePasscode}
        currentPasscode={passcode}
        onClose={keepPasscode}
        onSuccess={() => void flow.passcodeChanged()}
      />
      <DemoSignupModal
        visible={isSigningUp}
        onEnterDemo={() => startOnboarding(true)}
        onNormalSignup={() => startOnboarding(false)}
        onCancel={() => setIsSigningUp(false)}
      />
      <Sheet scroll visible={forgetful !== null} onClose={() => setForgetful(null)} title="Reset password">
        {forgetful ? (
          <ForgotPasswordPanel
            {...forgetful}
            onCancel={() => setForgetful(null)}
            onComplete={() => {
              // Closes only the sheet. The password step beneath is still there, ready for the new
              // password.
              setForgetful(null);
              showSuccessToast('Password changed. Sign in with the new one.');
            }}
          />
        ) : null}
      </Sheet>
    </EntryFrame>
  );
}
