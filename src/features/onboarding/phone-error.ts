import { isE164, normalizePhoneDigits, type PhoneValue, toE164 } from '@/lib/countries/phone';

/** Undefined for a number that can be dialled. */
export function phoneError(phone: PhoneValue, whenEmpty: string): string | undefined {
  if (!normalizePhoneDigits(phone.nationalNumber)) return whenEmpty;
  return isE164(toE164(phone)) ? undefined : 'That phone number looks invalid. Double-check the digits.';
}
