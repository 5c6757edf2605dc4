/*
 * Puts a button on the page that opens a sheet for setting a new passcode. The form goes through
 * three steps: it requests a code for a phone number, exchanges the code for a verification token,
 * and sends that token with the new passcode. A step returns a message when it refuses the input,
 * returns null when it is done, and throws when a call fails. The submit function runs the current
 * step and turns its outcome into the one banner. After the reset the caller gets the new
 * passcode, and then the sheet closes.
 */
import { useState } from 'react';
import { StyleSheet, View } from 'react-native';
import { Banner, Button, Sheet, TextField } from '@/components/kit';
import { Hint } from '@/components/kit/Words';
import { digitsOnlyPasscode, NEW_PASSCODE_RULE, newPasscodeError, PASSCODE_LENGTH } from '@/lib/access/passcode-rules';
import { normalizePhoneDigits } from '@/lib/countries/phone';
import { messageOr } from '@/lib/values/error-message';
import { authService } from '@/services/access/auth';
import { resetForgottenPasscode } from '@/services/access/offline-passcode';

interface ForgotPasscodeProps {
  /** Whose passcode it is. Without it the person says so. */
  phone?: string;
  /** Of the session that waits behind the lock. */
  signedInAs?: { username: string };
  /**
   * Holds back only the button that opens the sheet. A sheet that is already open goes on working.
   */
  disabled?: boolean;
  /** The new passcode holds; now it can be used. */
  onReset: (passcode: string) => void | Promise<void>;
}

/** The way out for somebody who is locked out or doesn't remember: under every pad that asks a person for their own. */
export function ForgotPasscode({ disabled, onReset, ...whose }: ForgotPasscodeProps) {
  const [isOpen, setIsOpen] = useState(false);
  const close = () => setIsOpen(false);
  return (
    <>
      <Button variant="ghost" title="Forgot passcode?" disabled={disabled} onPress={() => setIsOpen(true)} />
      <Sheet scroll overLock visible={isOpen} onClose={close} title="Forgot passcode">
        <ResetForm
          {...whose}
          onClose={close}
          onReset={async (passcode) => {
            // Closes only once the caller is done with the passcode. If onReset rejects, the sheet
            // stays open and the error travels up to submit, which shows it.
            await onReset(passcode);
            close();
          }}
        />
      </Sheet>
    </>
  );
}

type Step = 'request' | 'code' | 'passcode';

const BUTTONS: Readonly<Record<Step, string>> = {
  request: 'Send code',
  code: 'Verify code',
  passcode: 'Save passcode',
};

function ResetForm({ phone: known, signedInAs, onReset, onClose }: ForgotPasscodeProps & { onClose: () => void }) {
  const [step, setStep] = useState<Step>('request');
  // A known number fills the field and locks it, so the code can't be requested for another one
  // from here.
  const [phone, setPhone] = useState(known ?? '');
  const [code, setCode] = useState('');
  const [verificationToken, setVerificationToken] = useState('');
  const [next, setNext] = useState('');
  const [repeated, setRepeated] = useState('');
  const [problem, setProblem] = useState<string | null>(null);
  const [isBusy, setIsBusy] = useState(false);

  const steps: Record<Step, () => Promise<string | null | undefined>> = {
    async request() {
      // Only the length is measured on the normalized digits. The number itself is sent as it
      // stands in the field.
      if (normalizePhoneDigits(phone).length < 7) return 'Enter the mobile number of your account.';
      await authService.requestPasscodeReset(phone);
      // Reached only when the request went through. If it throws, the form stays on this step and
      // the same button tries again.
      setStep('code');
      return null;
    },
    async code() {
      if (code.length !== PASSCODE_LENGTH) return 'Enter the 6-digit code.';
      // Empties the field whatever the reason for the failure, so the next code is typed from
      // scratch. The error is thrown again because submit has to show it, and because the lines
      // below must not move on to the next step.
      const answer = await authService.verifyPasscodeReset(phone, code).catch((error) => {
        setCode('');
        throw error;
      });
      setVerificationToken(answer?.verification_token ?? '');
      setStep('passcode');
      return null;
    },
    async passcode() {
      const wrong = newPasscodeError(next);
      if (wrong) return wrong;
      if (repeated !== next) return 'Passcodes do not match.';
      // The reset has to succeed before onReset is called, as the caller is promised a passcode
      // that already holds.
      await resetForgottenPasscode({ phone, verificationToken, newPasscode: next }, signedInAs);
      await onReset(next);
      return null;
    },
  };
  const submit = async () => {
    // Enter and the button both end here. A second call while a step runs is dropped, so one code
    // isn't sent twice.
    if (isBusy) return;
    setIsBusy(true);
    setProblem(null);
    try {
      // The step is the one from the render in which this function was made. A step that calls
      // setStep therefore doesn't set off the one after it: each press runs one step.
      setProblem((await steps[step]()) ?? null);
    } catch (error) {
      setProblem(messageOr(error, 'That did not work. Check your connection and try again.'));
    }
    setIsBusy(false);
  };

  // Shared by the code and the two passcode fields. Hiding the text is left to the caller, since
  // the code stays readable while the new passcode does not.
  const secret = (label: string, value: string, onChange: (digits: string) => void) => ({
    label,
    value,
    onChangeText: (text: string) => onChange(digitsOnlyPasscode(text)),
    inputMode: 'numeric' as const,
    editable: !isBusy,
    onSubmitEditing: () => void submit(),
  });
  return (
    <View style={styles.form}>
      {step === 'request' ? (
        <>
          <Hint>We will send a 6-digit code by SMS to the number of your account.</Hint>
          <TextField
            label="Mobile number"
            inputMode="tel"
            value={phone}
            editable={!known && !isBusy}
            onChangeText={setPhone}
            onSubmitEditing={() => void submit()}
          />
        </>
      ) : null}
      {step === 'code' ? (
        <>
          <Hint>{`If ${phone} has an account, a code is on its way there.`}</Hint>
          <TextField key="code" autoFocus autoComplete="one-time-code" {...secret('Code', code, setCode)} />
        </>
      ) : null}
      {step === 'passcode' ? (
        <>
          <Hint>{NEW_PASSCODE_RULE}</Hint>
          <TextField
            key="next"
            autoFocus
            secureTextEntry
            autoComplete="off"
            {...secret('New passcode', next, setNext)}
          />
          <TextField secureTextEntry autoComplete="off" {...secret('Repeat new passcode', repeated, setRepeated)} />
        </>
      ) : null}
      {problem ? <Banner tone="danger">{problem}</Banner> : null}
      <Button fullWidth size="lg" title={BUTTONS[step]} loading={isBusy} onPress={() => void submit()} />
      <Button fullWidth variant="ghost" title="Back" disabled={isBusy} onPress={onClose} />
    </View>
  );
}

const styles = StyleSheet.create({ form: { gap: 16 } });
