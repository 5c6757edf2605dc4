/*
 * Holds the people of the demo and writes them into the store: users with a passcode, their
 * memberships in an outlet, and the customers who buy there. hireTeam goes through TEAMS and calls
 * addUser and joinTeam for each person, while people outside TEAMS are only defined here for other
 * code to add. Ids and made-up values are drawn in turn from the Random passed in, so adding a
 * person or a draw changes those that follow.
 */
import { hashPasscode } from '../auth/passcodes';
import { joinTeam } from '../books/outlets';
import type { Row, StoreRow, UserRow } from '../data/rows';
import type { Writer } from '../data/store';
import type { Random } from './random';

interface Person {
  name: string;
  phone: string;
  passcode: string;
}

/**
 * The line number is padded to two digits and ends the phone number, so 3 becomes 03. Each person
 * needs a line of their own, as people sign in by phone.
 */
const person = (name: string, line: number, passcode: string): Person => ({
  name,
  phone: `+2332400000${String(line).padStart(2, '0')}`,
  passcode,
});

export const OWNER = person('Ama Owusu', 1, '135790');
export const CASHIER = person('Kofi Boateng', 2, '246801');
export const SALES_REP = person('Esi Quaye', 3, '975310');
export const MANAGER = person('Yaw Asante', 4, '314159');
export const STOREKEEPER = person('Kwame Tetteh', 6, '161803');
export const CORNER_CASHIER = person('Kojo Lamptey', 9, '299792');
export const INVITED = person('Abla Kudjoe', 10, '602214');
export const ADMINISTRATOR = person('Adjoa Mensimah', 11, '137035');
export const NEWLY_HIRED = person('Nii Armah Tagoe', 12, '173205');
export const REPS = [person('Mansa Appiah', 13, '223606'), person('Kwesi Badu', 14, '244948')] as const;
export const SUSPENDED = person('Yaw Darkwa', 15, '264575');
export const REMOVED = person('Selasi Agbeko', 16, '316227');

/** Who works where, in which job. */
const TEAMS: readonly [outlet: 'wholesale' | 'corner', role: string, who: Person][] = [
  ['wholesale', 'cashier', CASHIER],
  ['wholesale', 'agent', SALES_REP],
  ['wholesale', 'manager', MANAGER],
  ['wholesale', 'supervisor', person('Abena Darko', 5, '271828')],
  ['wholesale', 'storekeeper', STOREKEEPER],
  ['wholesale', 'team_member', person('Akua Mensah', 7, '577215')],
  ['corner', 'manager', person('Efua Addo', 8, '662607')],
  ['corner', 'cashier', CORNER_CASHIER],
];

export function addUser(write: Writer, random: Random, { name, phone, passcode }: Person, role: string): UserRow {
  const [first = '', last = ''] = name.split(' ');
  const user = write.put('users', {
    id: random.id(),
    username: `${first}.${last}`.toLowerCase(),
    phone,
    email: null,
    first_name: first,
    last_name: last,
    // As who signed up, or was hired: their jobs are their memberships'.
    role: role === 'owner' ? 'owner' : 'staff',
    country_code: 'GH',
    account_kind: 'business',
    is_active: true,
  });
  // The salt is stored next to the hash, because a passcode can be checked only by hashing it with
  // the same salt.
  const salt = random.id().replaceAll('-', '');
  write.put('user_passcodes', {
    user_id: user.id,
    passcode_salt: salt,
    passcode_hash: hashPasscode(salt, passcode),
    algorithm: 'sha256',
    requires_rotation: false,
    last_rotated_at: null,
    updated_by: null,
  });
  return user;
}

/**
 * User ids by job. A storekeeper is always named, but the cashiers can be an empty list and the
 * rep can be undefined.
 */
export interface Team {
  cashiers: string[];
  storekeeper: string;
  rep: string | undefined;
}

export function hireTeam(write: Writer, random: Random, outlet: StoreRow, kind: 'wholesale' | 'corner'): Team {
  const hired = TEAMS.filter(([where]) => where === kind).map(([, role, who]) => {
    const user = addUser(write, random, who, role);
    // The user has to exist first, as the membership points to their id. random.id is handed over
    // as a function and not called here.
    joinTeam(write, { storeId: outlet.id, userId: user.id, role, invitedBy: outlet.owner_id }, random.id);
    return { role, id: user.id };
  });
  const inJob = (role: string) => hired.filter((one) => one.role === role).map((one) => one.id);
  // The owner stands in for a missing manager, and the manager for a missing storekeeper. The
  // corner shop has neither storekeeper nor agent, so its manager keeps the stock and rep is
  // undefined.
  const [manager = outlet.owner_id] = inJob('manager');
  return { cashiers: inJob('cashier'), storekeeper: inJob('storekeeper')[0] ?? manager, rep: inJob('agent')[0] };
}

const FIRST_NAMES =
  'Adwoa Afia Akosua Ato Baaba Dela Ebo Ekow Elikem Esinam Fiifi Gifty Kobby Kwabena Kweku Maame Mawuli Nana Naa Selorm Senam Yaa Yoofi Zuwera';
const LAST_NAMES =
  'Acheampong Agyeman Amoah Ansah Appiah Arthur Badu Bonsu Dadzie Donkor Frimpong Gyasi Hammond Iddrisu Kuffour Larbi Nartey Ofori Opoku Osei Quansah Sarpong Tagoe Yeboah';
const SHOPS = [
  'Blessed Hands Chop Bar',
  'Madina Provisions',
  'Sunrise Bakery',
  'Hilltop Guest House',
  'Nima Mini Mart',
  'St. Peter School Canteen',
  'Good Shepherd Clinic',
  'Kaneshie Cold Store',
  'Labadi Beach Kiosk',
  'Auntie Mary Catering',
  'Spintex Car Wash Shop',
  'Ashaiman Retail Stores',
];
const TOWNS = 'Makola Osu Madina Nima Tema Adabraka Kaneshie Labone Teshie Achimota Dansoman'.split(' ');

/** Forty-four customers of the wholesale shop and sixteen of the corner shop; a few shops buy on account. */
export function addCustomers(write: Writer, random: Random, outlet: StoreRow, kind: 'wholesale' | 'corner'): Row[] {
  const shops = kind === 'wholesale' ? SHOPS : [];
  // Names are drawn independently, so two customers can share one.
  const people = Array.from({ length: kind === 'wholesale' ? 32 : 16 }, () => {
    return `${random.pick(FIRST_NAMES.split(' '))} ${random.pick(LAST_NAMES.split(' '))}`;
  });
  // Shops come first, so the index tells the two kinds apart: for the wholesale shop 0 to 11 are
  // shops and 12 is the first person. Other demo code picks customers by name or by position, so
  // this order matters.
  return [...shops, ...people].map((name, index) => addCustomer(write, random, outlet, name, index < shops.length));
}

export function addCustomer(write: Writer, random: Random, outlet: StoreRow, name: string, isShop: boolean): Row {
  // One digit and seven more follow the fixed start, so the last nine characters are the number
  // without its country code. The phone_key below is cut from them.
  const phone = `+2332${random.pick(['0', '4', '6', '7'])}${random.between(1_000_000, 9_999_999)}`;
  // The profile belongs to the merchant and the customer to one outlet. It is written first
  // because the customer refers to its id. Only shops get a credit limit and fourteen days to pay.
  const profile = write.put('customer_profiles', {
    id: random.id(),
    merchant_id: outlet.merchant_id,
    kind: isShop ? 'business' : 'person',
    phone_key: `GH:${phone.slice(-9)}`,
    display_name: name,
    credit_limit_cents: isShop ? random.pick([200_000, 500_000, 1_000_000]) : null,
    payment_terms_days: isShop ? 14 : null,
  });
  // Balance and totals start at zero. takeOrders chooses its buyers from those who still owe
  // nothing.
  return write.put('customers', {
    id: random.id(),
    store_id: outlet.id,
    profile_id: profile.id,
    party_type: isShop ? 'business' : 'person',
    name,
    phone,
    town: random.pick(TOWNS),
    is_default: false,
    is_active: true,
    credit_balance_cents: 0,
    total_purchases_cents: 0,
    total_visits: 0,
  });
}
