import { randomUUID } from 'node:crypto';
import { profileKeysOf } from '../../../src/lib/customers/phone';
import { groupBy } from '../../../src/lib/values/group-by';
import type { Row, StoreRow } from '../../data/rows';
import type { Store, Writer } from '../../data/store';
import { isActiveCustomer } from './customers';
import { phoneKeysOf } from './phones';

const profileOf = ({ profile_id }: Row, store: Store): Row | undefined =>
  profile_id ? store.get('customer_profiles', String(profile_id)) : undefined;

const isUnder = (profile: Row, key: string | null) =>
  key !== null && profileKeysOf(key).includes(String(profile.phone_key));

const keyOfCustomer = (customer: Row, store: Store) => phoneKeysOf(store, String(customer.store_id))(customer.phone);

/** Whom the organisation's outlets know under this key of a number. */
export const profileUnder = (store: Store, merchantId: string, kind: string, key: string | null): Row | undefined =>
  (key ? profileKeysOf(key) : [])
    .flatMap((form) => store.having('customer_profiles', 'phone_key', form))
    .find((row) => row.merchant_id === merchantId && row.kind === kind);

/** For somebody who has shown that the number is theirs. */
export function profileOfPerson(write: Writer, store: Store, outlet: StoreRow, person: Row): Row {
  const key = phoneKeysOf(store, outlet.id)(person.phone);
  const known = profileUnder(store, outlet.merchant_id, 'person', key);
  const news = { merchant_id: outlet.merchant_id, kind: 'person', phone_key: key, display_name: person.name };
  return known ?? write.put('customer_profiles', { id: randomUUID(), ...news });
}

/**
 * Keeps a profile under the number that its customer has now. Under one that they gave up it would stand in the way of whoever
 * has that today. Two profiles never share a number: the second has none.
 */
export function followNumber(write: Writer, store: Store, customer: Row): void {
  const profile = profileOf(customer, store);
  const key = keyOfCustomer(customer, store);
  if (!profile || isUnder(profile, key)) return;
  const isTheirs = (row: Row) =>
    row.id !== profile.id && row.merchant_id === profile.merchant_id && row.kind === profile.kind;
  const others = key ? profileKeysOf(key).flatMap((form) => store.having('customer_profiles', 'phone_key', form)) : [];
  write.put('customer_profiles', { id: profile.id, phone_key: others.some(isTheirs) ? null : key });
}

/** Before, a profile stayed under its first number. */
export function followEarlierNumbers(store: Store): void {
  const holders = groupBy(store.all('customers').filter(isActiveCustomer), (row) => row.profile_id);
  const strays = [...holders.values()].flatMap((customers) => {
    const profile = customers[0] && profileOf(customers[0], store);
    const isLeft = profile?.phone_key && !customers.some((row) => isUnder(profile, keyOfCustomer(row, store)));
    return isLeft ? customers.slice(0, 1) : [];
  });
  if (strays.length > 0) {
    store.change({}, (write) => {
      for (const customer of strays) followNumber(write, store, customer);
    });
  }
}
