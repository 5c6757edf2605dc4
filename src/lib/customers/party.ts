/**
 * Tells persons from institutions among customers, and picks the name, employer and badge to show
 * for them. Blank texts count as missing, so the next choice takes their place.
 */
type Text = string | null;

interface Party {
  party_type?: Text;
  name?: Text;
  institution_name?: Text;
  employer_institution_name?: Text;
}

export const isInstitutionParty = (customer: Party): boolean => customer.party_type === 'institution';

/**
 * No type counts as a person. Any type besides "person" and "institution" fails both tests, and so
 * gets a plain name, no employer and no badge.
 */
export const isPersonParty = (customer: Party): boolean => !customer.party_type || customer.party_type === 'person';

export const getCustomerDisplayName = (customer: Party): string =>
  isInstitutionParty(customer)
    ? customer.institution_name?.trim() || customer.name?.trim() || 'Institution'
    : customer.name?.trim() || 'Customer';

export const getCustomerEmployerLabel = (customer: Party): string | null =>
  (isPersonParty(customer) && customer.employer_institution_name?.trim()) || null;

export const getCustomerPartyBadge = (customer: Party): string | null =>
  isInstitutionParty(customer) ? 'Institution' : null;
