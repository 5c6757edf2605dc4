import { useRef, useState } from 'react';
import { showAlert } from '@/components/overlays/alerts';
import { emptyPhoneIn, hasMobileLength, isE164, type PhoneValue, toE164 } from '@/lib/countries/phone';
import { EMPTY_PERSON, type NewPersonDraft } from '@/lib/staff/new-person';
import { messageOr } from '@/lib/values/error-message';
import { type KnownPerson, staffService } from '@/services/session/staff';

type SearchResult = { found: true; user: KnownPerson } | { found: false };

/** Finds somebody by phone number, or takes down who they are when nobody has that number. */
export function usePersonForm(countryCode: string | null | undefined) {
  const [phone, setPhoneValue] = useState(() => emptyPhoneIn(countryCode));
  const [result, setResult] = useState<SearchResult | null>(null);
  const [person, setPerson] = useState(EMPTY_PERSON);
  const [isSearching, setIsSearching] = useState(false);
  const searched = useRef('');

  /** What was found belongs to the number that was searched for. */
  const setPhone = (value: PhoneValue) => {
    setPhoneValue(value);
    if (toE164(value) === searched.current) return;
    searched.current = '';
    setResult(null);
  };

  const search = async () => {
    const number = toE164(phone);
    if (isSearching) return;
    const refuse = () => showAlert('Phone number', 'Enter the whole phone number.');
    if (!isE164(number)) return refuse();
    searched.current = number;
    setIsSearching(true);
    try {
      const { found, user } = await staffService.searchUserByPhone(number);
      if (searched.current !== number) return;
      if (found && user) setResult({ found: true, user });
      // Whoever has an account is found by the number it has; somebody new could never sign in with half of one.
      else if (hasMobileLength(phone)) setResult({ found: false });
      else refuse();
    } catch (error) {
      showAlert('Could not search', messageOr(error, 'Something went wrong. Please try again.'));
    } finally {
      setIsSearching(false);
    }
  };

  return {
    phone,
    setPhone,
    search,
    isSearching,
    result,
    found: result?.found ? result.user : null,
    person,
    setPerson: (change: Partial<NewPersonDraft>) => setPerson((known) => ({ ...known, ...change })),
    e164: toE164(phone),
  };
}

export type PersonForm = ReturnType<typeof usePersonForm>;

export function knownPersonName({ firstName, lastName, username }: KnownPerson): string {
  return firstName && lastName ? `${firstName} ${lastName}` : username;
}
