/*
 * Writes a longer past for the people around two shops, by moving the clock back and then writing
 * the rows that belong to that day. growTeam first lets reps and other members join, has fillBooks
 * share out the customers, and then changes access and hires two people. fillBooks moves the same
 * clock, up to three days ago, so growTeam has to set it again before its next writes. The reps
 * travel between the two as an array, and the rep numbers in BOOKS are positions in it.
 */
import { hire, setAdmin } from '../auth/organisation-members';
import { accessColumns } from '../auth/roles';
import { handOver, openCover } from '../books/customers/customer-owners';
import { recommendDelete } from '../books/customers/customers';
import { assignVan, createVan } from '../books/field/vans';
import { joinTeam } from '../books/outlets';
import { packColumns } from '../books/role-packs';
import type { MemberRow, Row } from '../data/rows';
import { ADMINISTRATOR, addCustomer, addUser, NEWLY_HIRED, REMOVED, REPS, SUSPENDED } from './people';
import { DAY, type Shop, type Trade } from './trade';

/** Whose book a shop is in, and where it stands, in steps of about 11 m north and east of the wholesale shop. */
const BOOKS: readonly [shop: string, rep: 0 | 1 | 2, north: number, east: number][] = [
  ['Blessed Hands Chop Bar', 0, 14, 9],
  ['Madina Provisions', 0, 22, -6],
  ['Sunrise Bakery', 0, 35, 12],
  ['Hilltop Guest House', 0, 48, 27],
  ['Nima Mini Mart', 0, 61, 15],
  ['Good Shepherd Clinic', 0, 40, -21],
  ['Okaishie Drinks Depot', 0, 9, -17],
  ['St. Peter School Canteen', 1, -12, 24],
  ['Kaneshie Cold Store', 1, -25, 11],
  ['Labadi Beach Kiosk', 1, -38, 33],
  ['Auntie Mary Catering', 1, -19, -14],
  ['Tudu Station Store', 1, 6, 31],
  ['Spintex Car Wash Shop', 2, -7, -36],
  ['Ashaiman Retail Stores', 2, 17, -42],
  ['Rawlings Park Mini Mart', 2, 3, 12],
];
const STEP = 0.0001;

/**
 * Picked by position in growTeam: the first goes to a cashier of the small shop, the second to a
 * team member of the main one.
 */
const PACKS = [
  { name: 'Counter lead', description: 'Puts sales right at the counter', role_ids: ['discounts', 'returns'] },
  { name: 'Stock helper', description: null, role_ids: ['counts', 'deliveries'] },
];

/** More people around the shops: two further sales reps with their customers, and somebody for every state of access. */
export function growTeam(trade: Trade, [main, small]: readonly [Shop, Shop], now: Date): void {
  const { store, write, random, setClock } = trade;
  const { outlet } = main;
  const { merchant_id: merchantId, owner_id: by } = outlet;
  const daysAgo = (days: number) => setClock(new Date(now.getTime() - days * DAY));
  const join = (person: (typeof REPS)[number], role: string): MemberRow => {
    const user = addUser(write, random, person, role);
    return joinTeam(write, { storeId: outlet.id, userId: user.id, role, invitedBy: by }, random.id);
  };

  daysAgo(75);
  const reps = REPS.map((person) => join(person, 'agent'));
  reps.forEach((rep, index) => {
    // The van names pair with REPS by position, so a further rep needs a further name here.
    assignVan(write, store, rep, { action: 'create', name: ['Van GW 3310', 'Van GE 715'][index] });
  });
  createVan(write, store, outlet.id, { name: 'Van GR 771', userId: null });
  const former = [join(SUSPENDED, 'cashier'), join(REMOVED, 'storekeeper')];
  // The rep whom the main shop already has comes first, so 0 in BOOKS means that one, and 1 and 2
  // those who have just joined.
  fillBooks(trade, main, [String(main.team.rep), ...reps.map((rep) => rep.user_id)], daysAgo);

  daysAgo(20);
  const packs = PACKS.map((pack) =>
    write.put('merchant_role_packs', { id: random.id(), merchant_id: merchantId, ...pack }),
  );
  givePack(trade, small, 'cashier', packs[0]);
  givePack(trade, main, 'team_member', packs[1]);
  const status = ['suspended', 'revoked'] as const;
  // The order of `former` decides: the cashier is suspended, with a reason, and the storekeeper is
  // revoked.
  former.forEach((member, index) => {
    const access = accessColumns(status[index] ?? 'active', store.now().toISOString());
    const suspension_reason = index === 0 ? 'Two drawers short in one week' : null;
    write.put('store_members', { id: member.id, ...access, suspension_reason });
  });

  daysAgo(2);
  const hireInto = (person: typeof NEWLY_HIRED) => {
    const userId = addUser(write, random, person, 'staff').id;
    hire(write, { merchantId, userId, by }, true);
    return userId;
  };
  // The argument is worked out first, so the person is hired before becoming an administrator.
  setAdmin(write, store, { merchantId, userId: hireInto(ADMINISTRATOR), by }, true);
  hireInto(NEWLY_HIRED);
  // Without this, whatever is written next would still be dated two days back.
  setClock(now);
}

function givePack({ store, write }: Trade, { outlet }: Shop, job: string, pack: Row | undefined): void {
  // The first member with that role gets the pack; if there is none, nothing is written.
  const member = store.ofOutlet('store_members', outlet.id).find(({ role }) => role === job);
  if (member && pack) write.put('store_members', { id: member.id, ...packColumns([pack]) });
}

function fillBooks(trade: Trade, { outlet, team }: Shop, reps: string[], daysAgo: (days: number) => void): void {
  const { store, write, random } = trade;
  const by = outlet.owner_id;
  const known = store.ofOutlet('customers', outlet.id);
  const give = (customer: Row, ownerId: string | undefined, reason: string) =>
    handOver(write, store, customer, { ownerId: ownerId ?? null, reason, by: ownerId ?? by });

  const shops = BOOKS.map(([name, rep, north, east], index) => {
    // With 15 shops the claims run from 70 to 56 days ago, all of them after the reps joined at
    // 75.
    daysAgo(70 - index);
    const customer = known.find((row) => row.name === name) ?? addCustomer(write, random, outlet, name, true);
    // 14 steps north add 0.0014 degrees, about 154 m.
    const latitude = Number(outlet.latitude) + north * STEP;
    const longitude = Number(outlet.longitude) + east * STEP;
    write.put('customers', { id: customer.id, latitude, longitude, town: 'Makola' });
    return give(customer, reps[rep], 'Claimed');
  });
  // One shop has changed hands, and two are looked after while their rep is on leave.
  daysAgo(30);
  const [first] = shops.filter((shop) => shop.primary_owner_id === reps[2]);
  if (first) handOver(write, store, first, { ownerId: reps[1] ?? null, reason: 'Closer to her other shops', by });
  daysAgo(3);
  // `shops` holds the rows as they came back from the claims, so the shop that was just handed
  // over is left out by identity and not by its owner.
  const onLeave = shops.filter((shop) => shop.primary_owner_id === reps[2] && shop !== first);
  for (const shop of onLeave) openCover(write, store, shop, { repId: String(team.rep), reason: 'Annual leave', by });
  // A balance of zero and a missing one both pass, so nobody with an open balance is put forward
  // for deletion.
  const gone = known.filter((row) => row.party_type === 'person' && !row.credit_balance_cents).slice(-2);
  const reasons = ['Moved to Kumasi', 'Entered twice: the same person under another number'];
  gone.forEach((customer, index) => {
    recommendDelete(write, store, customer, { reason: reasons[index] ?? '', by: reps[index] ?? by });
  });
}
