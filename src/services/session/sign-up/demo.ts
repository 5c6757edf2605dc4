import type { PhoneValue } from '@/lib/countries/phone';
import { nowIso } from '@/lib/dates/time';
import { generatePassword, generateUsername } from '@/lib/onboarding/account-rules';
import { useAuthStore } from '@/stores/auth-store';
import {
  DEMO_USER_ID,
  MOCK_DEMO_DATA,
  onboardingData,
  updateOnboardingData,
  useOnboardingStore,
} from '@/stores/onboarding-store';
import { signedOut } from '@/stores/session-state';
import { phoneAnswers } from './account';

// The steps for whoever only looks around: no server hears of them.

export function verifyDemoPhone(phone: PhoneValue): void {
  const { otp, phoneVerificationToken, phoneVerificationExpiresAt } = MOCK_DEMO_DATA;
  updateOnboardingData({
    ...phoneAnswers(phone),
    isDemo: true,
    otp,
    phoneVerificationToken,
    phoneVerificationExpiresAt,
    phoneVerifiedAt: nowIso(),
  });
}

export function registerDemoAccount(firstName: string): void {
  const phone = onboardingData().phoneNumber ?? MOCK_DEMO_DATA.phoneNumber ?? '';
  const username = generateUsername(firstName, phone);
  updateOnboardingData({ firstName, username, password: generatePassword(), existingUserId: DEMO_USER_ID });
  // Somebody who is really signed in stays who they are.
  if (useAuthStore.getState().isAuthenticated) return;
  const user = { id: DEMO_USER_ID, username, first_name: firstName, phone, account_kind: 'business', role: 'owner' };
  useAuthStore.setState({ user, isAuthenticated: true, isLoading: false, error: null });
}

/** Nothing made up may stay: a real account would get the demo's passcode. */
export function leaveDemo(): void {
  useOnboardingStore.getState().reset();
  if (useAuthStore.getState().user?.id === DEMO_USER_ID) useAuthStore.setState(signedOut);
}
