import { wordOf } from '@/lib/values/words';
import { customerPhoneKey } from '../phone';

type Text = string | null;

/** A customer of the outlet, or with `row` an earlier row of the same file. */
export interface Candidate {
  row?: number;
  name?: Text;
  phone?: Text;
  email?: Text;
  town?: Text;
  address?: Text;
}

export interface DuplicateMatch {
  kind: 'phone' | 'email' | 'name_no_contact' | 'similar_name';
  candidate: Candidate;
}

/** Word order and punctuation don't make another name. One in another script is compared whole. */
const nameKeyOf = (name?: Text) =>
  wordOf(name)
    .split(/[^a-z0-9\u00C0-\u024F]+/)
    .filter(Boolean)
    .sort()
    .join(' ') || wordOf(name);

const GENERIC_NAMES = ['', 'customer', 'walk in', 'walk in customer', 'cash', 'cash customer', 'unknown', 'n a'].map(
  nameKeyOf,
);

export const isGenericName = (name?: Text): boolean => GENERIC_NAMES.includes(nameKeyOf(name));

const placeKeyOf = ({ town, address }: Candidate) =>
  [town, address]
    .map((text) =>
      wordOf(text)
        .replace(/[^a-z0-9]+/g, ' ')
        .trim(),
    )
    .join('|');

export class CustomerDuplicateIndex {
  private readonly byPhone = new Map<string, Candidate>();
  private readonly byEmail = new Map<string, Candidate>();
  private readonly byName = new Map<string, Candidate[]>();

  constructor(
    customers: readonly Candidate[] = [],
    private readonly country = 'GH',
  ) {
    for (const customer of customers) this.add(customer);
  }

  add(customer: Candidate): void {
    const phone = customerPhoneKey(customer.phone, this.country);
    const email = wordOf(customer.email);
    const name = nameKeyOf(customer.name);
    if (phone && !this.byPhone.has(phone)) this.byPhone.set(phone, customer);
    if (email && !this.byEmail.has(email)) this.byEmail.set(email, customer);
    if (!GENERIC_NAMES.includes(name) && !this.byName.get(name)?.push(customer)) this.byName.set(name, [customer]);
  }

  findPhone = (phone?: Text) => this.byPhone.get(customerPhoneKey(phone, this.country) ?? '') ?? null;

  findEmail = (email?: Text) => this.byEmail.get(wordOf(email)) ?? null;

  findBareAtLocation = (row: Candidate) =>
    this.namesakes(row).find((other) => this.isBare(other) && placeKeyOf(other) === placeKeyOf(row)) ?? null;

  find(row: Candidate): DuplicateMatch | null {
    const match = (kind: DuplicateMatch['kind'], candidate?: Candidate | null) =>
      candidate ? { kind, candidate } : null;
    const namesakes = this.namesakes(row);
    return (
      match('phone', this.findPhone(row.phone)) ??
      match('email', this.findEmail(row.email)) ??
      match('name_no_contact', this.isBare(row) ? namesakes.find(this.isBare) : null) ??
      match('similar_name', namesakes[0])
    );
  }

  isBare = ({ phone, email }: Candidate) => !customerPhoneKey(phone, this.country) && !wordOf(email);

  private namesakes = (row: Candidate) => this.byName.get(nameKeyOf(row.name)) ?? [];
}

export function describeDuplicate({ kind, candidate }: DuplicateMatch): string {
  const contact = candidate.phone || candidate.email;
  const named = `"${candidate.name}"${contact ? ` (${contact})` : ''}`;
  const who = candidate.row ? `row ${candidate.row} ${named} in this file` : `existing customer ${named}`;
  return {
    phone: `Phone already used by ${who}.`,
    email: `Email already used by ${who}.`,
    name_no_contact: `Same name as ${who}, and neither has a phone or email. Check it is not the same shop.`,
    similar_name: `Possible duplicate: same name as ${who}. Different contact details — check it is not the same person.`,
  }[kind];
}
