import type { AuthUser } from '@/lib/access/auth-user';
import { parseE164 } from '@/lib/countries/phone';
import type { OnboardingData } from '@/stores/onboarding-store';

/** What the steps to a first outlet needn't ask somebody who is signed in. */
export function firstOutletAnswers(user: AuthUser): Partial<OnboardingData> {
  const { dialCode, countryCode } = parseE164(user.phone);
  return {
    storeIntent: 'create-now',
    isCreatingFirstStore: true,
    existingUserId: user.id,
    skipPhoneVerification: true,
    skipPasscodeCreation: true,
    phoneNumber: user.phone,
    phoneDialCode: dialCode,
    firstName: user.first_name ?? undefined,
    countryCode: user.country_code || countryCode,
  };
}
