/*
 * Turns a signed-in user into answers for the onboarding store, so that the phone and passcode
 * steps can be skipped; the first outlet adds its own flag and dial code to the common set.
 */
import type { AuthUser } from '@/lib/access/auth-user';
import { phoneIn, toE164 } from '@/lib/countries/phone';
import type { OnboardingData } from '@/stores/onboarding-store';

/** What the steps to an outlet needn't ask somebody who is signed in. */
export function knownAnswers(user: AuthUser): Partial<OnboardingData> {
  // Without a national number phoneNumber stays undefined. An empty country_code also gives way to
  // the country phoneIn settles on.
  const phone = phoneIn(user.country_code, user.phone);
  return {
    storeIntent: 'create-now',
    existingUserId: user.id,
    skipPhoneVerification: true,
    skipPasscodeCreation: true,
    phoneNumber: phone.nationalNumber ? toE164(phone) : undefined,
    firstName: user.first_name ?? undefined,
    countryCode: user.country_code || phone.countryCode,
  };
}

export const firstOutletAnswers = (user: AuthUser): Partial<OnboardingData> => ({
  ...knownAnswers(user),
  isCreatingFirstStore: true,
  phoneDialCode: phoneIn(user.country_code, user.phone).dialCode,
});
