export type PasscodeRotationStep = 'continue' | 'change-passcode' | 'offline-continue';

/** What follows a sign-in: a passcode that has to be changed can only be changed at the server. */
export function passcodeRotationGate(requiresRotation: boolean, online: boolean): PasscodeRotationStep {
  if (!requiresRotation) return 'continue';
  return online ? 'change-passcode' : 'offline-continue';
}
