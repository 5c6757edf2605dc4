import type { Pin } from '@/lib/location/places';
import {
  type ContactField,
  type CreateCustomerInput,
  type CustomerChanges,
  contactsOf,
  type PartyType,
} from './customer';
import { optionalCustomerCoordinates } from './pin';

// From what somebody typed into a customer's form to what the service takes.

type Text = string | null | undefined;

export type CustomerCardKind = 'person' | 'business';

export const DEFAULT_CUSTOMER_PARTY_TYPE = 'person';

export const customerNamePlaceholder = (partyType: PartyType): string =>
  partyType === 'institution' ? 'Business client display name' : 'Customer name';

export const customerOrgFieldCopy = (partyType: PartyType) =>
  partyType === 'institution'
    ? { label: 'Business client', placeholder: 'Select business client', required: true }
    : { label: 'Employer (optional)', placeholder: 'None', required: false };

export const institutionRequiredForCreate = (partyType: PartyType, institutionId: Text): boolean =>
  partyType === 'institution' && !institutionId;

interface TypedContact extends Partial<Record<ContactField, Text>> {
  name: string;
  latitude?: unknown;
  longitude?: unknown;
}

/** The fields that hold more than blanks, trimmed. */
function filled<Field extends string>(texts: Record<Field, Text>): Partial<Record<Field, string>> {
  const kept: Partial<Record<Field, string>> = {};
  for (const field in texts) if (texts[field]?.trim()) kept[field] = texts[field].trim();
  return kept;
}

const contactOf = (typed: TypedContact) => ({ ...filled(contactsOf(typed)), name: typed.name.trim() });

export interface TypedCustomer extends TypedContact {
  storeId: string;
  cardKind?: CustomerCardKind;
  partyType?: PartyType;
  institutionId?: Text;
  departmentId?: Text;
  createdBy?: Text;
  primaryOwnerId?: Text;
  profileId?: Text;
  businessType?: Text;
  ownerProfileId?: Text;
  ownerName?: Text;
  /** Null is no limit; left out, none is set. */
  creditLimitCents?: number | null;
  paymentTermsDays?: number | null;
}

function partyOf(typed: TypedCustomer): Partial<CreateCustomerInput> {
  const { cardKind, partyType = DEFAULT_CUSTOMER_PARTY_TYPE, institutionId } = typed;
  if (cardKind === 'business') {
    return {
      party_type: 'business',
      kind: 'business',
      business_type: typed.businessType?.trim() || null,
      owner_profile_id: typed.ownerProfileId || null,
      owner_name: typed.ownerName?.trim() || null,
      payment_terms_days: typed.paymentTermsDays ?? null,
    };
  }
  if (partyType === 'institution') return { party_type: partyType, ...filled({ institution_id: institutionId }) };
  const links = {
    employer_institution_id: institutionId,
    department_id: typed.departmentId,
    profile_id: typed.profileId,
  };
  return { party_type: partyType, ...(partyType === 'person' && filled(links)) };
}

export const buildCreateCustomerInput = (typed: TypedCustomer): CreateCustomerInput => ({
  store_id: typed.storeId,
  ...contactOf(typed),
  ...partyOf(typed),
  ...(typed.creditLimitCents !== undefined && { credit_limit_cents: typed.creditLimitCents }),
  created_by: typed.createdBy ?? null,
  primary_owner_id: typed.primaryOwnerId ?? null,
  ...optionalCustomerCoordinates(typed.latitude, typed.longitude),
});

/**
 * A text that was emptied stays as it is stored. A pin is sent only when the form names one, and goes when that is null. A
 * person's institution is their employer.
 */
export function buildUpdateCustomerInput(
  typed: TypedContact & {
    partyType?: PartyType;
    institution_id?: Text;
    department_id?: Text;
    pin?: Pin | null;
  },
): CustomerChanges {
  const { partyType, institution_id: institutionId, department_id, pin } = typed;
  const link = partyType === 'person' ? { employer_institution_id: institutionId } : { institution_id: institutionId };
  return {
    ...contactOf(typed),
    ...(institutionId !== undefined && link),
    ...(department_id !== undefined && { department_id }),
    ...(pin !== undefined && (pin ?? { latitude: null, longitude: null })),
  };
}
