/*
 * Collects a new passcode in two rounds and passes it on once both agree. The variable first holds
 * the accepted first entry and so tells which round is running; digits holds the entry in
 * progress.
 */
import { useState } from 'react';
import { PasscodeEntry } from '@/components/account/PasscodeEntry';
import { useIsInFront } from '@/components/data/in-front';
import { SignupStack, SignupText } from '@/components/signup';
import { isEasyPasscode, newPasscodeError, PASSCODE_LENGTH } from '@/lib/access/passcode-rules';

interface NewPasscodeProps {
  onChosen: (passcode: string) => void;
  isBusy?: boolean;
}

/** Asks twice: a slip of the finger here would lock the owner out tomorrow. */
export function NewPasscode({ onChosen, isBusy = false }: NewPasscodeProps) {
  const isInFront = useIsInFront();
  const [first, setFirst] = useState<string | null>(null);
  const [digits, setDigits] = useState('');
  const [error, setError] = useState<string | null>(null);

  const type = (typed: string) => {
    const isWhole = typed.length === PASSCODE_LENGTH;
    // Also computed for a partial entry, which always differs, but used only for a whole one.
    const mismatch =
      first !== null && typed !== first ? 'The two were not the same. Choose your passcode again.' : null;
    const problem = isWhole ? (mismatch ?? newPasscodeError(typed)) : null;
    setError(problem);
    // A whole entry empties the field for the next round, whatever its outcome.
    setDigits(isWhole ? '' : typed);
    if (!isWhole) return;
    // A good first entry is kept. A problem in either round, or a match in the second, resets to
    // null, so a mismatch starts again from the first round.
    setFirst(problem || first ? null : typed);
    // Here first is still the value from this render, since setFirst takes effect with the next
    // one.
    if (first && !problem) onChosen(typed);
  };
  const hint =
    first && isEasyPasscode(first)
      ? 'That one is easy to guess. You can change it later.'
      : 'Keep it to yourself. It works offline too.';

  return (
    <PasscodeEntry
      digits={digits}
      error={error}
      isBusy={isBusy}
      isCovered={!isInFront}
      onChange={type}
      hint={<SignupText centred>{hint}</SignupText>}
    >
      {(passcode) => (
        <SignupStack gap={12}>
          <SignupText tone="strong" centred aria-live="polite">
            {first ? 'Enter it once more' : 'Choose your passcode'}
          </SignupText>
          {passcode}
        </SignupStack>
      )}
    </PasscodeEntry>
  );
}
