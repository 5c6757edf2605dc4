/*
 * Sells staples to members through the co-op's price book, sets up more partners around the co-op,
 * and marks deferred sales with the buyer's partner. sellToMembers and growPartners find the co-op
 * by its name and write nothing if it isn't in the store. tagOrdersOfMembers goes by the
 * partner_members rows it finds, so the people growPartners adds to the hall are tagged only if
 * they joined before it runs. Invitations and requests are written with the clock turned back.
 */
import { INVITES, JOIN_REQUESTS } from '../books/customers/partner-invites';
import type { Row, StoreRow } from '../data/rows';
import { DEMO_COUPON } from './specials';
import { DAY, type Shop, sell, type Trade } from './trade';

// What makes the partner programme worth looking at: members who bought, a branch, a hall of students with its
// invitation links, and people who wait to be let in.

const BOUGHT_DAYS_AGO = [27, 24, 20, 17, 13, 9, 6, 3];
const NOON = 12 * 60 * 60_000;

const coopOf = ({ store }: Trade): Row | undefined =>
  store.all('partners').find(({ name }) => name === 'Makola Caterers Co-op');

/** Members buy staples by the price book, as often as a kitchen needs them. */
export function sellToMembers(trade: Trade, shop: Shop, today: Date): void {
  const { store, write, random } = trade;
  const coop = coopOf(trade);
  const isMember = (row: Row) => store.having('partner_members', 'customer_id', row.id).length > 0;
  const members = shop.customers.filter(isMember);
  if (!coop || members.length === 0) return;
  const partner = { id: String(coop.id), bookId: String(coop.price_book_id) };
  // Goes by how the shelf text begins, so renaming a shelf in the catalogue can take its products
  // out of these sales.
  const products = shop.products.filter(({ shelf }) => /^(Rice|Cooking oil|Tomato|Water)/.test(shelf));
  for (const daysAgo of BOUGHT_DAYS_AGO) {
    const time = new Date(today.getTime() - daysAgo * DAY + NOON + random.between(0, 90) * 60_000);
    const deal = { customer: random.pick(members), method: random.pick(['cash', 'mobile_money']), leastLines: 3 };
    sell(trade, { ...shop, products }, time, { ...deal, partner });
  }
  // The first transaction paid with the demo coupon. Object() turns missing metadata into an empty
  // object, so such a transaction simply doesn't match.
  const used = store
    .ofOutlet('transactions', shop.outlet.id)
    .find(({ metadata }) => Object(metadata).coupon_code === DEMO_COUPON);
  const coupon = store.all('partner_coupons').find(({ code }) => code === DEMO_COUPON);
  if (!used || !coupon) return;
  // A sale has the id of its transaction, so one id updates both tables and also names the coupon
  // use below.
  for (const table of ['transactions', 'sales']) write.put(table, { id: used.id, partner_id: coop.id });
  write.put('partner_coupon_uses', {
    id: used.id,
    store_id: shop.outlet.id,
    coupon_id: coupon.id,
    customer_id: used.customer_id,
  });
}

export function growPartners(trade: Trade, [main, small]: readonly [Shop, Shop], now: Date): void {
  const { write, random } = trade;
  const { outlet, customers } = main;
  const coop = coopOf(trade);
  if (!coop) return;
  const merchant_id = outlet.merchant_id;
  // Writes a partner and its details under one new id. The given fields are spread last and win
  // over the defaults, which is how the hotel becomes inactive and the branch gets its parent.
  const addPartner = (fields: Row, details: Row): Row => {
    const id = random.id();
    const empty = { price_book_id: null, parent_partner_id: null, minimum_order_cents: 0, notices: null };
    write.put('partner_details', { id, merchant_id, notes: null, delivery: null, ...details });
    return write.put('partners', { id, merchant_id, is_active: true, ...empty, ...fields });
  };
  const join = (partner: Row, people: readonly Row[]) => {
    for (const { id, profile_id } of people)
      write.put('partner_members', {
        id: random.id(),
        merchant_id,
        partner_id: partner.id,
        customer_id: id,
        profile_id,
      });
  };

  // The co-op is there already, so its row is only updated by id, and its details take the same
  // id.
  write.put('partners', { id: coop.id, notices: 'Ask for the co-op card' });
  write.put('partner_details', {
    id: String(coop.id),
    merchant_id,
    kind: 'shop',
    notes: 'Their chairwoman, Mrs. Adjei, orders for all on Mondays.',
    delivery: deliveryFrom(now),
  });
  const branch = addPartner({ name: 'Co-op, Kaneshie branch', parent_partner_id: coop.id }, { kind: 'shop' });
  join(
    branch,
    customers.filter(({ name }) => name === 'Kaneshie Cold Store'),
  );
  addPartner({ name: 'Harmattan Hotel', is_active: false }, { kind: 'hotel' });

  const hall = addPartner({ name: 'Korle Hall Students' }, { kind: 'university' });
  // The fifth to the thirteenth person among the customers, nine in all. The school canteen joins
  // them as a business.
  const students = customers.filter((row) => row.party_type === 'person').slice(4, 13);
  join(hall, [...students, ...customers.filter(({ name }) => name === 'St. Peter School Canteen')]);
  // The hall's link to the small outlet is there but switched off.
  write.put('partner_outlets', { id: random.id(), partner_id: hall.id, store_id: small.outlet.id, is_active: false });
  write.put('partner_coupons', {
    id: random.id(),
    merchant_id,
    partner_id: hall.id,
    code: 'HALL15',
    percent_off: 15,
    max_redemptions: 200,
    starts_at: now.toISOString(),
    ends_at: new Date(now.getTime() + 60 * DAY).toISOString(),
    is_active: true,
    partner_include_sub_partners: true,
    stacks_on_partner_book: false,
  });
  inviteStudents(trade, outlet, hall, now);
}

function deliveryFrom(now: Date): Row {
  // The next Tuesday in UTC, or today if it is one. On a Thursday, day 4, (2 - 4 + 7) % 7 gives 5
  // days. Adding 7 keeps the remainder from going negative late in the week.
  const day = new Date(now.getTime() + ((2 - now.getUTCDay() + 7) % 7) * DAY);
  return {
    weekdays: [2, 5],
    interval_weeks: 1,
    anchor_date: day.toISOString().slice(0, 10),
    cutoff_days_before: 1,
    cutoff_time: '17:00',
    address_line1: 'Makola Market, Gate 3',
    address_line2: null,
    city: 'Accra',
    region: 'Greater Accra',
    digital_address: 'GA-183-8164',
    latitude: 5.5466,
    longitude: -0.2069,
  };
}

/** A link in each state, and two people who opened the first. */
function inviteStudents({ write, random, setClock }: Trade, outlet: StoreRow, hall: Row, now: Date): void {
  const at = (days: number) => new Date(now.getTime() + days * DAY).toISOString();
  // In order: expired, used up, switched off, and open but with approval needed. The open one has
  // to stay last, because the join requests below take the last id.
  const links: Row[] = [
    { label: 'Flyer of the first week', use_count: 3, expires_at: at(-20), requires_approval: false },
    { label: 'Hall committee', use_count: 2, max_uses: 2, requires_approval: false },
    { label: 'Old group chat', use_count: 1, disabled_at: at(-8), requires_approval: false },
    { label: 'Poster in the porter’s lodge', use_count: 3, max_uses: 100, expires_at: at(25), requires_approval: true },
  ];
  const ids = links.map((link, index) => {
    // The links are made 30, 23, 16 and 9 days ago, so each is older than the date on which it
    // expired or was disabled.
    setClock(new Date(now.getTime() - (30 - 7 * index) * DAY));
    const invite = { id: random.id(), store_id: outlet.id, partner_id: hall.id, token: random.id() };
    // The nulls come first, so that a link with its own limit or expiry keeps it.
    return write.put(INVITES, { max_uses: null, expires_at: null, ...link, ...invite }).id;
  });
  const waiting = [
    ['Akua Sarpong', '+233244318852'],
    ['Mawuli Dzokoto', '+233207719034'],
  ];
  for (const [index, [name, phone]] of waiting.entries()) {
    // The first request came 5 hours ago, the second 2 hours ago.
    setClock(new Date(now.getTime() - (5 - 3 * index) * 60 * 60_000));
    const request = { id: random.id(), store_id: outlet.id, partner_id: hall.id, invite_id: ids.at(-1) };
    write.put(JOIN_REQUESTS, { ...request, name, phone, status: 'pending' });
  }
  // Whatever is written after this gets the present time again.
  setClock(now);
}

/** Students who ordered for later did so as members. */
export function tagOrdersOfMembers({ store, write }: Trade, outlet: StoreRow): void {
  for (const { id, customer_id, source } of store.ofOutlet('sales', outlet.id)) {
    // Sales without a customer can't belong to a member. Object() lets a sale without a source
    // pass through the test as one that isn't deferred.
    if (!customer_id || Object(source).fulfillment_mode !== 'deliver_later') continue;
    // A customer with several memberships is tagged with the first one found.
    const [member] = store.having('partner_members', 'customer_id', customer_id);
    if (member) write.put('sales', { id, partner_id: member.partner_id });
  }
}
