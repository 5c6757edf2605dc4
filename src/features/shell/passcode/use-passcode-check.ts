import { useState } from 'react';
import { digitsOnlyPasscode, PASSCODE_LENGTH } from '@/lib/passcode-rules';

export interface PasscodeCheck {
  passcode: string;
  problem: string | null;
  isBusy: boolean;
  /** Takes what was typed; the last digit starts the check. */
  enter: (typed: string) => void;
  submit: () => void;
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

  const enter = (typed: string) => {
    if (isBusy) return;
    const entered = digitsOnlyPasscode(typed);
    setPasscode(entered);
    setProblem(null);
    if (entered.length === PASSCODE_LENGTH && entered !== passcode) void run(entered);
  };
  return { passcode, problem, isBusy, enter, submit: () => void run(passcode) };
}
