/*
 * Works out what to tell somebody who adds a customer, before saving and after a failed save. The
 * functions fetch and store nothing: the caller gathers the facts about a phone number and gets
 * back a tagged decision, or hands over a caught error and gets back text to show. Both results
 * are unions, so the caller switches on the action or kind before it reads the other fields.
 */
import { OfflineReadOnlyError } from '@/lib/session/session-policy';
import type { PartyType } from './customer';
import type { CustomerCardKind } from './form-input';
import { customerPhoneKey, DUPLICATE_PHONE_MESSAGE, normalizeDefaultCountry } from './phone';

// Whether a number belongs to somebody whom the merchant knows already, and why a new customer wasn't saved.

type Text = string | null | undefined;

export const SAME_OUTLET_PHONE_MESSAGE = DUPLICATE_PHONE_MESSAGE;

/**
 * A minimum, counted in digits alone: "24 123 4567" has 9 and is enough for GH. It doesn't show
 * that the number is complete.
 */
export const isNationalNumberReadyForProfileLookup = (nationalNumber: string, country?: Text): boolean =>
  nationalNumber.replace(/\D/g, '').length >= (normalizeDefaultCountry(country) === 'GH' ? 9 : 8);

/**
 * The filter drops a missing merchant name without leaving a double space: "Ama is already a
 * customer. Add them here?"
 */
export const addCustomerProfilePromptMessage = (displayName: string, merchantName: Text): string =>
  `${[`${displayName.trim()} is already a`, merchantName?.trim(), 'customer'].filter(Boolean).join(' ')}. Add them here?`;

/**
 * The key can be null only with 'skip'.
 */
export type AddCustomerProfileDecision =
  | { action: 'skip' | 'duplicate'; phoneKey: string | null }
  | { action: 'prompt'; phoneKey: string; profileId: string; displayName: string; message: string };

interface KnownOfPhone {
  partyType: PartyType;
  cardKind?: CustomerCardKind;
  phoneKey?: Text;
  merchantId?: Text;
  merchantName?: Text;
  sameOutletPhoneDuplicate: boolean;
  /**
   * May hold deleted profiles and those of other merchants; the decision passes over them.
   */
  profiles: readonly {
    id: string;
    merchant_id: string;
    phone_key: Text;
    kind: string;
    display_name: Text;
    deleted_at?: Text;
  }[];
  outletProfileIds: readonly string[];
}

/**
 * The order of the checks matters. A business card is still tested for a duplicate in the outlet,
 * but leaves before the offer to add a known person.
 */
export function decideAddCustomerProfilePrompt(known: KnownOfPhone): AddCustomerProfileDecision {
  const phoneKey = known.phoneKey || null;
  const isBusiness = known.cardKind === 'business';
  if (!phoneKey || (!isBusiness && known.partyType !== 'person')) return { action: 'skip', phoneKey };
  if (known.sameOutletPhoneDuplicate) return { action: 'duplicate', phoneKey };
  // The stored key goes through customerPhoneKey first, while known.phoneKey is compared as it
  // stands, so the caller must pass it in that form already. Without a merchantId nothing matches.
  const profile = known.profiles.find(
    ({ merchant_id, phone_key, kind, deleted_at }) =>
      merchant_id === known.merchantId && customerPhoneKey(phone_key) === phoneKey && kind === 'person' && !deleted_at,
  );
  if (isBusiness || !profile) return { action: 'skip', phoneKey };
  // The outlet has this profile already, so offering to add it would be pointless.
  if (known.outletProfileIds.includes(profile.id)) return { action: 'duplicate', phoneKey };
  const displayName = profile.display_name ?? '';
  const message = addCustomerProfilePromptMessage(displayName, known.merchantName);
  return { action: 'prompt', phoneKey, profileId: profile.id, displayName, message };
}

export interface ReadOnlyBlockCopy {
  title: string;
  message: string;
  tips: readonly string[];
}

const WRONG_CLOCK: ReadOnlyBlockCopy = {
  title: "Check this device's date and time",
  message: "New records are paused until the app can sync because this device's clock or time zone doesn't match.",
  tips: [
    "Turn on 'Set time automatically' and 'Set time zone automatically' in your device settings.",
    'Make sure the time zone is your local one (for example Accra, UTC+0).',
    'Then tap Sync and try again.',
  ],
};

const NOT_SYNCED: ReadOnlyBlockCopy = {
  title: 'View only until sync works',
  message:
    'This device has been offline for a while or sync has not finished. You can look around, but new records stay paused until sync succeeds.',
  tips: [
    'Connect to the internet.',
    'Tap Sync and wait until it finishes.',
    'Try again.',
    'If it continues, contact your manager.',
  ],
};

/**
 * Any other reason, null included, gets the general advice about syncing.
 */
export const describeReadOnlyBlock = (reason: Text): ReadOnlyBlockCopy =>
  reason === 'clock_skew' ? WRONG_CLOCK : NOT_SYNCED;

export const formatReadOnlyBlockMessage = ({ message, tips }: ReadOnlyBlockCopy): string =>
  [message, '', ...tips.map((tip, at) => `${at + 1}. ${tip}`)].join('\n');

export const ADD_CUSTOMER_GENERIC_ERROR = 'Failed to create customer. Please try again.';
export const ADD_CUSTOMER_PHONE_CHECK_ONLINE =
  "Couldn't check this phone number online. Check your internet and try again.";

export type AddCustomerCreateError =
  | { kind: 'read_only'; alertTitle: string; alertMessage: string; copy: ReadOnlyBlockCopy }
  | { kind: 'already_exists' | 'phone_check' | 'generic'; message: string };

/**
 * The class is tested first, and the reason counts only there. Other errors are told apart by
 * phrases in their message, so rewording one where it is thrown turns it into the generic error
 * here.
 */
export function resolveAddCustomerCreateError(error: unknown, reason: Text): AddCustomerCreateError {
  if (error instanceof OfflineReadOnlyError) {
    const copy = describeReadOnlyBlock(reason);
    return { kind: 'read_only', alertTitle: copy.title, alertMessage: formatReadOnlyBlockMessage(copy), copy };
  }
  // Something thrown that isn't an Error has no message to search and ends as generic.
  const said = error instanceof Error ? error.message : '';
  if (said.includes('already exists')) {
    // A clash over an e-mail or a name is shown in its own words; any other is taken to be about
    // the phone.
    return { kind: 'already_exists', message: /e-?mail|name/i.test(said) ? said : DUPLICATE_PHONE_MESSAGE };
  }
  return said.includes('Unable to verify phone uniqueness')
    ? { kind: 'phone_check', message: ADD_CUSTOMER_PHONE_CHECK_ONLINE }
    : { kind: 'generic', message: ADD_CUSTOMER_GENERIC_ERROR };
}
