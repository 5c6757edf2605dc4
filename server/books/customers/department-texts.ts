/*
 * Sorts a department's customers into those who get a text and those who are passed over, each of
 * the latter with a reason. People are taken in `byName` order, and the first with a given number
 * gets the text. Deleted customers and those of other outlets appear in neither list.
 */
import { customerPhoneKey, isProfileGradePhone, reachablePhone } from '../../../src/lib/customers/phone';
import type { Row, StoreRow } from '../../data/rows';
import type { Store } from '../../data/store';
import { byName } from '../../http/query';

export const SMS_SLOTS = ['sms_slot_1', 'sms_slot_2', 'sms_slot_3'] as const;

interface Recipient {
  id: string;
  name: string;
  phone: string;
  normalized_phone: string;
}

/** Who of a department's customers gets a text, each number once, and why the others don't. */
export function recipientsOf(store: Store, outlet: StoreRow, departmentId: unknown) {
  const country = typeof outlet.country_code === 'string' ? outlet.country_code : 'GH';
  const recipients: Recipient[] = [];
  const skipped: (Recipient & { reason: string })[] = [];
  const reached = new Map<string | null, string>();
  const people = store
    .having('customers', 'department_id', String(departmentId))
    .filter((row) => row.store_id === outlet.id && !row.deleted_at)
    .sort(byName);
  for (const customer of people) {
    const phone = typeof customer.phone === 'string' ? customer.phone.trim() : '';
    const key = customerPhoneKey(phone, country);
    const person = {
      id: String(customer.id),
      name: String(customer.name ?? ''),
      phone,
      normalized_phone: reachablePhone(phone, country),
    };
    // A customer's own fault comes before a shared number. If Ama and then Esi have the same
    // complete number, Ama is texted and Esi is skipped with "Same number as Ama".
    const reason = reasonToSkip(customer, phone, country) ?? (reached.has(key) && `Same number as ${reached.get(key)}`);
    if (reason) skipped.push({ ...person, reason });
    else {
      recipients.push(person);
      // Only somebody who gets the text claims the number, so a customer who is switched off
      // doesn't keep it from the next one.
      reached.set(key, person.name);
    }
  }
  return { recipients, skipped };
}

function reasonToSkip({ is_active }: Row, phone: string, country: string): string | null {
  // The first reason that fits is the one shown: somebody switched off and without a phone is
  // "Switched off".
  if (is_active === false || is_active === 0) return 'Switched off';
  if (!phone) return 'No phone number';
  return isProfileGradePhone(phone, country) ? null : 'The phone number isn’t complete';
}
