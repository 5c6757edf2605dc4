import type { AuthUser } from '@/lib/access/auth-user';
import { emptyPhoneIn, type PhoneValue, parseE164, phoneValueFromTypedText, toE164 } from '@/lib/countries/phone';
import type { OnboardingData } from '@/stores/onboarding-store';

/** A device keeps people's numbers without their plus sign, so only the account's country says which one is meant. */
const phoneOf = ({ phone, country_code: country }: AuthUser): PhoneValue =>
  phone && country ? phoneValueFromTypedText(emptyPhoneIn(country), phone) : parseE164(phone);

/** What the steps to an outlet needn't ask somebody who is signed in. */
export function knownAnswers(user: AuthUser): Partial<OnboardingData> {
  const phone = phoneOf(user);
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
  phoneDialCode: phoneOf(user).dialCode,
});
