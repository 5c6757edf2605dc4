import { normalizePhoneDigits, type PhoneValue, toE164 } from '@/lib/countries/phone';
import { nowIso } from '@/lib/dates/time';
import { generatePassword, generateUsername } from '@/lib/onboarding/account-rules';
import type { AccountKind, StoreIntent } from '@/lib/onboarding/steps';
import { authService } from '@/services/access/auth';
import { seedOfflinePasscodeAfterLogin } from '@/services/access/offline-passcode';
import { ApiError, apiClient } from '@/services/api';
import { useAuthStore } from '@/stores/auth-store';
import { recordMeaningfulActivity } from '@/stores/last-activity';
import { onboardingData, updateOnboardingData, useOnboardingStore } from '@/stores/onboarding-store';
import { registered } from '@/stores/session-state';
import { forgetAwaitingPasscode, isAwaitingPasscode, noteAwaitingPasscode } from './awaiting-passcode';

// From a phone number to an account. Each step keeps what it learns in the onboarding store.

const RESEND_SECONDS = 60;
const UNVERIFIED = {
  phoneVerificationToken: undefined,
  phoneVerificationExpiresAt: undefined,
  phoneVerifiedAt: undefined,
};

const post = <T>(path: string, body: object) =>
  apiClient.post<T | undefined>(path, body, undefined, { withoutSession: true });

export const phoneAnswers = (phone: PhoneValue) => ({
  phoneNumber: toE164(phone),
  phoneCountryCode: phone.countryCode,
  phoneDialCode: phone.dialCode,
  phoneNationalNumber: normalizePhoneDigits(phone.nationalNumber),
});

/** A new code voids whatever an earlier one proved. */
export async function startPhoneVerification(phone: PhoneValue, isDemo: boolean): Promise<'sent' | 'taken'> {
  const answer = await post<{ available?: boolean }>('/auth/check-phone', { phone: toE164(phone) });
  if (answer?.available !== true) return 'taken';
  updateOnboardingData({ ...phoneAnswers(phone), isDemo, otp: undefined, ...UNVERIFIED });
  await sendCode();
  return 'sent';
}

/** Gives the seconds until another may be asked for. */
export async function sendCode(): Promise<number> {
  const { phoneNumber, isDemo = false } = onboardingData();
  const answer = await post<{ retryAfterSeconds?: number }>('/auth/send-otp', { phone: phoneNumber, isDemo });
  const otpRetryAfterSeconds = answer?.retryAfterSeconds ?? RESEND_SECONDS;
  updateOnboardingData({ otpRetryAfterSeconds });
  return otpRetryAfterSeconds;
}

export async function verifyCode(code: string): Promise<void> {
  const proof = await post<{ verification_token?: string; expires_at?: string }>('/auth/verify-otp', {
    phone: onboardingData().phoneNumber,
    code,
  });
  if (!proof?.verification_token) throw new ApiError('The code could not be checked. Please try again.');
  updateOnboardingData({
    phoneVerificationToken: proof.verification_token,
    phoneVerificationExpiresAt: proof.expires_at,
    phoneVerifiedAt: nowIso(),
  });
}

/** The phone number has to be proved (again) before there can be an account. */
export class PhoneUnverifiedError extends Error {}

/** Makes the account and signs it in. */
export async function registerAccount(firstName: string): Promise<void> {
  // The password of an earlier try: by it the server knows a registration again whose answer was lost.
  const { phoneNumber = '', countryCode, phoneVerificationToken, password = generatePassword() } = onboardingData();
  const username = generateUsername(firstName, phoneNumber);
  updateOnboardingData({ firstName, password });
  if (!phoneVerificationToken) throw new PhoneUnverifiedError('Verify your phone number before creating your account.');
  try {
    const { user } = await authService.register({
      phone: phoneNumber,
      username,
      password,
      country_code: countryCode,
      first_name: firstName,
      otp_verification_token: phoneVerificationToken,
      defer_profile_completion: true,
    });
    await noteAwaitingPasscode(user.id);
    useAuthStore.setState(registered(user));
    void recordMeaningfulActivity();
    updateOnboardingData({ username: user.username });
  } catch (error) {
    console.error('Registration error:', error);
    if (!(error instanceof ApiError) || error.statusCode === 409) throw error;
    if (error.statusCode !== 403 && !error.message.includes('verified')) throw error;
    updateOnboardingData(UNVERIFIED);
    throw new PhoneUnverifiedError(
      error.message || 'Your phone verification expired. Please verify your number again.',
    );
  }
}

/** The page was loaded anew since the passcode was chosen, and an account without one lets its owner in nowhere. */
export class PasscodeForgottenError extends Error {}

/** Gives the account its passcode and its kind. Of an account that has a passcode, the server takes only that one. */
export async function completeAccount(storeIntent: StoreIntent, accountKind: AccountKind): Promise<void> {
  const { firstName = '', passcode = '', countryCode } = onboardingData();
  const { user, setUser } = useAuthStore.getState();
  if (!useOnboardingStore.getState().isDemoMode) {
    if (!passcode && user && (await isAwaitingPasscode(user.id))) throw new PasscodeForgottenError();
    await authService.completeOnboarding({ firstName, passcode, countryCode, accountKind });
    // A reload locks the page from now on, and the lock asks only this device.
    if (user && passcode) await seedOfflinePasscodeAfterLogin({ user, passcode }).then(forgetAwaitingPasscode);
    // By the time of a store it may have been changed, and the store's steps would bring it back.
    if (storeIntent !== 'create-now') updateOnboardingData({ passcode: undefined });
  }
  updateOnboardingData({ storeIntent, accountKind });
  if (user) setUser({ ...user, account_kind: accountKind, first_name: firstName || user.first_name });
}
