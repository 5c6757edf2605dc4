/*
 * Keeps the add-customer form as one flat record and turns it into the input for creating a
 * customer. newDraft makes the opening record, and isFilledIn sets a later one against it. The
 * number stays as typed text and phoneOf parses it again wherever it is needed, so that the length
 * check, the credit rule and the saved phone start from the same reading. inputOf comes last: it
 * joins the draft with who is adding and with a profile id that was settled before the call.
 */
import { emptyPhoneIn, phoneValueFromTypedText, toE164 } from '@/lib/countries/phone';
import { customerCanHoldCreditLimit, parseCreditLimitInput, parseTermsDaysInput } from '@/lib/customers/credit-limit';
import type { CreateCustomerInput, PartyType } from '@/lib/customers/customer';
import { buildCreateCustomerInput } from '@/lib/customers/form-input';
import { assignCreateOwnership } from '@/lib/customers/owner-book';
import type { OutletPhoneLabel } from '@/lib/customers/phone';
import type { Pin } from '@/lib/location/places';
import { isSame } from '@/lib/values/changes';
import type { OwnerMatch } from '@/services/customers';
import type { Department, Institution } from '@/services/customers/institutions';
import type { SalesRep } from '@/services/session/staff/sales-reps';

/** The new customer as far as the form has them. */
export interface Draft {
  /** Where the outlet is. */
  countryCode: string | null | undefined;
  partyType: PartyType;
  name: string;
  phoneText: string;
  email: string;
  town: string;
  address: string;
  notes: string;
  businessType: string;
  ownerName: string;
  creditLimitText: string;
  termsText: string;
  /**
   * inputOf spreads its fields over the draft's; null spreads nothing.
   */
  pin: Pin | null;
  institution: Institution | null;
  department: Department | null;
  /**
   * The staff member who is to look after the customer, not the owner of a business: that one
   * comes from pickedOwner or phoneMatches.
   */
  salesRep: SalesRep | null;
  /** The outlet's customers who have the number already. */
  phoneMatches: OutletPhoneLabel[];
  ownerMatches: OwnerMatch[];
  pickedOwner: OwnerMatch | null;
  phoneError: string | null;
  formError: string | null;
  isLocating: boolean;
  isSaving: boolean;
}

/** What was looked for in vain is the new customer's number or their name. */
export function newDraft(isField: boolean, countryCode: Draft['countryCode'], searchedFor = ''): Draft {
  // "024 123" goes to phoneText and "Ama 2" to name. An empty search doesn't match, so both fields
  // begin empty.
  const isNumber = /^[+\d\s()-]+$/.test(searchedFor);
  return {
    countryCode,
    partyType: isField ? 'business' : 'person',
    name: isNumber ? '' : searchedFor,
    phoneText: isNumber ? searchedFor : '',
    email: '',
    town: '',
    address: '',
    notes: '',
    businessType: '',
    ownerName: '',
    creditLimitText: '',
    termsText: '',
    pin: null,
    institution: null,
    department: null,
    salesRep: null,
    phoneMatches: [],
    ownerMatches: [],
    pickedOwner: null,
    phoneError: null,
    formError: null,
    isLocating: false,
    isSaving: false,
  };
}

/**
 * A new field that people fill in belongs here too, or isFilledIn misses it. The party type, the
 * matches, the picked owner and the errors don't count. A field that was emptied doesn't either,
 * even if the form opened with text in it.
 */
const FILLED_IN = [
  ...(['name', 'phoneText', 'email', 'town', 'address', 'notes', 'businessType', 'ownerName'] as const),
  ...(['creditLimitText', 'termsText', 'pin', 'institution', 'department', 'salesRep'] as const),
];

/** Holds more than the form began with. */
export const isFilledIn = (draft: Draft, opened: Draft): boolean =>
  FILLED_IN.some((field) => draft[field] && !isSame(draft[field], opened[field]));

/** A number is one of the outlet's country unless it begins with another's code. */
export function phoneOf({ phoneText, countryCode }: Pick<Draft, 'phoneText' | 'countryCode'>) {
  const value = phoneValueFromTypedText(emptyPhoneIn(countryCode), phoneText);
  // Without national digits e164 is the empty string, which lets the lookup in the phone check end
  // early.
  return { ...value, e164: value.nationalNumber ? toE164(value) : '' };
}

/**
 * Measures the national number, without the country code: 6 digits give the first message, 7 to 15
 * pass as null, 16 give the second.
 */
export function phoneLengthError(draft: Draft): string | null {
  const digits = phoneOf(draft).nationalNumber.length;
  if (digits < 7) return 'Phone number is required (min 7 digits)';
  return digits > 15 ? 'Phone number is too long (max 15 digits)' : null;
}

/**
 * inputOf asks this again, so a limit typed before the party type or the number changed isn't sent
 * once the rule fails.
 */
export const canHoldCreditLimit = (draft: Draft): boolean =>
  customerCanHoldCreditLimit({ partyType: draft.partyType, phone: phoneOf(draft).e164 });

/** A business's owner is the person who was picked, or else the one who has its number. */
export const ownerOf = ({
  pickedOwner,
  phoneMatches,
}: Draft): { name: string; profile_id: string | null } | undefined =>
  pickedOwner ?? phoneMatches.find(({ kind, profile_id }) => kind === 'person' && profile_id);

export interface Adder {
  storeId: string;
  userId: string | undefined;
  role: string | null;
  /**
   * Without it inputOf sends no limit and null terms, whatever the draft's texts say.
   */
  mayManageCredit: boolean;
}

export function inputOf(
  draft: Draft,
  { storeId, userId, role, mayManageCredit }: Adder,
  profileId: string | null,
): CreateCustomerInput {
  const ownership = assignCreateOwnership({
    actorUserId: userId,
    actorRole: role,
    pickedOwnerId: draft.salesRep?.userId,
  });
  // The order counts: the pin's fields go over the draft's, and the named ones below win over
  // both. An institution gets the card kind 'person'. An owner name of blanks falls back to the
  // customer's own name.
  return buildCreateCustomerInput({
    ...draft,
    ...draft.pin,
    storeId,
    profileId,
    phone: phoneOf(draft).e164,
    cardKind: draft.partyType === 'business' ? 'business' : 'person',
    institutionId: draft.institution?.id,
    departmentId: draft.department?.id,
    createdBy: ownership.created_by,
    primaryOwnerId: ownership.primary_owner_id,
    ownerProfileId: ownerOf(draft)?.profile_id,
    ownerName: draft.ownerName.trim() || draft.name,
    creditLimitCents:
      mayManageCredit && canHoldCreditLimit(draft) ? parseCreditLimitInput(draft.creditLimitText) : undefined,
    paymentTermsDays: mayManageCredit ? parseTermsDaysInput(draft.termsText) : null,
  });
}
