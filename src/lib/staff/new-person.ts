import { isRepeatedDigitPasscode, PASSCODE_LENGTH, REPEATED_DIGIT_PASSCODE_MESSAGE } from '@/lib/access/passcode-rules';

/** Somebody without an account, as typed by whoever hires them. */
export interface NewPersonDraft {
  firstName: string;
  lastName: string;
  passcode: string;
  /** The passcode typed again, where that is asked. */
  repeated: string;
}

export const EMPTY_PERSON: NewPersonDraft = { firstName: '', lastName: '', passcode: '', repeated: '' };

interface Problem {
  title: string;
  message: string;
}

/** Why an outlet can't take this person on yet. */
export function newMemberProblem({ firstName, lastName, passcode, repeated }: NewPersonDraft): Problem | null {
  if (!firstName || !lastName || !passcode) return { title: 'Missing fields', message: 'Please fill in all fields.' };
  if (passcode !== repeated) return { title: 'Passcode mismatch', message: 'Passcodes do not match.' };
  return passcodeProblem(passcode, 'Invalid passcode');
}

/** The same for the organisation, which doesn't ask for the passcode twice. */
export function newHireProblem({ firstName, lastName, passcode }: NewPersonDraft): Problem | null {
  if (!firstName.trim() || !lastName.trim()) {
    return { title: 'Name required', message: 'Enter first and last name for a new staff member.' };
  }
  return passcodeProblem(passcode, 'Passcode');
}

function passcodeProblem(passcode: string, title: string): Problem | null {
  if (passcode.length !== PASSCODE_LENGTH) return { title, message: 'Passcode must be 6 digits.' };
  return isRepeatedDigitPasscode(passcode) ? { title, message: REPEATED_DIGIT_PASSCODE_MESSAGE } : null;
}
