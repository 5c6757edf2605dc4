import { useState } from 'react';
import { PASSCODE_LENGTH } from '@/lib/access/passcode-rules';

/** What a `PasscodeEntry` is given. */
export interface PasscodeCheck {
  digits: string;
  error: string | null;
  isBusy: boolean;
  /** The last digit starts the check. */
  onChange: (digits: string) => void;
  onSubmit: () => void;
}

export interface PasscodeFailure {
  message: string;
  /** The digits may be right: they stay for another try. */
  keepsDigits?: boolean;
}

/** Six digits of the person at the till, and what came of them. `check` rejects when they don't open what they should. */
export function usePasscodeCheck(
  check: (passcode: string) => Promise<void>,
  explain: (error: unknown) => PasscodeFailure,
): PasscodeCheck {
  const [passcode, setPasscode] = useState('');
  const [problem, setProblem] = useState<string | null>(null);
  const [isBusy, setIsBusy] = useState(false);

  const run = async (entered: string) => {
    if (isBusy) return;
    if (entered.length !== PASSCODE_LENGTH) return setProblem('Enter your 6-digit passcode to continue.');
    setIsBusy(true);
    setProblem(null);
    try {
      await check(entered);
    } catch (error) {
      const { message, keepsDigits = false } = explain(error);
      setProblem(message);
      if (!keepsDigits) setPasscode('');
    } finally {
      setIsBusy(false);
    }
  };

  const onChange = (entered: string) => {
    setPasscode(entered);
    setProblem(null);
    if (entered.length === PASSCODE_LENGTH) void run(entered);
  };
  return { digits: passcode, error: problem, isBusy, onChange, onSubmit: () => void run(passcode) };
}
