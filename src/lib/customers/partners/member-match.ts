// No caller yet.

import { customerPhoneKey } from '../phone';
import { DEFAULT_CUSTOMER_NAME } from '../walk-in';

// Whether a record in memory answers a search for members, as the search in the database decides it.

type Text = string | null | undefined;

interface Query {
  text: string;
  phoneKey: string | null;
}

/**
 * Null stands for a query of fewer than two characters after trimming, and both matchers below
 * answer false to it.
 */
function readQuery(query: string, country: Text): Query | null {
  const text = query.trim().toLowerCase();
  return text.length < 2 ? null : { text, phoneKey: customerPhoneKey(text, country) };
}

/**
 * A name matches by containing the text, a phone only by an equal key. Without the null check, a
 * query that has no phone key would match every record whose own key is missing. The stored key
 * goes through customerPhoneKey once more: "GH:241234567" keeps its nine digits and comes out the
 * same.
 */
const matches = ({ text, phoneKey }: Query, names: readonly Text[], key: Text): boolean =>
  names.some((name) => name?.toLowerCase().includes(text)) || (phoneKey !== null && phoneKey === customerPhoneKey(key));

interface Profile {
  merchant_id?: Text;
  kind?: Text;
  display_name?: Text;
  phone_key?: Text;
  deleted_at?: Text;
}

export function profileMatchesQuery(profile: Profile, query: string, merchantId: string, country?: Text): boolean {
  const wanted = readQuery(query, country);
  // A profile without a kind counts as a person.
  const isPerson = !profile.kind || profile.kind === 'person';
  if (!wanted || profile.deleted_at || profile.merchant_id !== merchantId || !isPerson) return false;
  return matches(wanted, [profile.display_name], profile.phone_key);
}

interface CustomerCard {
  name?: Text;
  phone?: Text;
  phone_key?: Text;
  is_active?: boolean | number | null;
  is_default?: boolean | number | null;
  deleted_at?: Text;
}

export function customerCardMatchesQuery(customer: CustomerCard, query: string, country?: Text): boolean {
  const wanted = readQuery(query, country);
  // Only 0 and false switch a card off; a missing is_active leaves it in.
  const isInactive = customer.is_active === 0 || customer.is_active === false;
  const isWalkIn = Number(customer.is_default) === 1 || isNamedWalkIn(customer.name);
  if (!wanted || customer.deleted_at || isInactive || isWalkIn) return false;
  // The phone is also searched as plain text, so a part of it as stored can match where the key
  // needs the whole number.
  return matches(wanted, [customer.name, customer.phone], customer.phone_key);
}

const isNamedWalkIn = (name: Text) => name?.trim().toLowerCase() === DEFAULT_CUSTOMER_NAME.toLowerCase();
