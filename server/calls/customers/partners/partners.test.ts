/*
 * These tests drive the partner calls over HTTP against a freshly started server, with the owner
 * signed in at a till and one partner, The Inn, made before each test. Where no call is used for
 * the setup, rows go straight into the server's store, as giveBook does for a price book. The
 * tests then follow a partner through price books per outlet, repeated requests, memberships,
 * invite links, coupons and till prices. Money is in cents throughout, and most sums rest on cocoa
 * costing 4500 publicly and 4140 in the book.
 */
import { randomUUID } from 'node:crypto';
import { afterEach, beforeEach, expect, it } from 'vitest';
import { type Answer, signIn, TestClient } from '../../../test-client';
import { openSecondOutlet, startTestServer, type TestServer, TINY } from '../../../testing';

const { storeId, merchantId, customerId, catalogId, pieceId, products } = TINY;
const [cocoa] = products;
const at = `/stores/${storeId}/partners`;
/**
 * Spread into each create call, so that a second request with the same name matches the first in
 * the fields by which the server tells a repeat from a name clash.
 */
const FIELDS = { kind: 'hotel', notes: null, notices: null, minimum_order_cents: 0 };

let server: TestServer;
let owner: TestClient;
let inn: Answer;
beforeEach(async () => {
  server = await startTestServer();
  owner = await signIn(server, TINY.owner, { storeId, deviceId: 'till-1' });
  inn = (await owner.post(at, { ...FIELDS, name: 'The Inn' })).data;
});
afterEach(() => server.stop());

/** Cocoa at 41.40 in place of 45.00: 8 % less. */
async function giveBook() {
  // The book has to be in the store before the last step, because the outlet-book call looks it up
  // and stores its id for this outlet.
  server.store.change({}, (write) => {
    write.put('price_books', {
      id: 'inns',
      merchant_id: merchantId,
      catalog_id: catalogId,
      name: 'Inns',
      is_active: true,
    });
    // Ties the book to this outlet. The first test writes such a row for the second outlet as well
    // before it expects the book to be usable there.
    write.put('outlet_price_books', { id: 'inns-here', store_id: storeId, price_book_id: 'inns' });
    const unit = { price_book_id: 'inns', product_id: cocoa.id, uom_id: pieceId };
    write.put('price_book_sell_options', { ...unit, id: 'cocoa', sell_price_cents: 4140 });
  });
  await owner.put(`${at}/${inn.id}/outlet-book`, { price_book_id: 'inns' });
}
/**
 * Reads the partner as one outlet sees it, since the same partner may have a different book at
 * another.
 */
const partnerAt = async (id: string = storeId) => (await owner.get(`/stores/${id}/partners/${inn.id}`)).data.partner;

it('keeps a partner’s book everywhere but where somebody chose none', async () => {
  const { id: other } = openSecondOutlet(server.store);
  await giveBook();
  server.store.change({}, (write) => {
    // Sets the partner's own book, which the second outlet falls back on because nobody has chosen
    // anything there.
    write.put('partners', { id: inn.id, price_book_id: 'inns' });
    write.put('outlet_price_books', { id: 'inns-there', store_id: other, price_book_id: 'inns' });
  });
  // A null sent here is kept as a choice of no book at this outlet. If it merely cleared the
  // outlet's choice, the partner's own book would show through in the next expectation.
  await owner.put(`${at}/${inn.id}/outlet-book`, { price_book_id: null });
  expect(await partnerAt()).toMatchObject({ effective_price_book_id: null, price_book_id: null });
  expect(await partnerAt(other)).toMatchObject({ effective_price_book_id: 'inns', book_usable_at_outlet: true });
});

it('makes one partner of a request that comes twice, and no second one of the same name', async () => {
  // The body equals the one sent in beforeEach, so the answer carries the first partner's id.
  expect((await owner.post(at, { ...FIELDS, name: 'The Inn' })).data.id).toBe(inn.id);
  // Another kind makes this a different request under a taken name, hence a conflict instead of
  // the old partner.
  await expect(owner.post(at, { ...FIELDS, name: 'The Inn', kind: 'shop' })).rejects.toMatchObject({ status: 409 });
  const other = (await owner.post(at, { ...FIELDS, name: 'The Lodge' })).data;
  // Renaming is held to the same rule as creating, among partners with the same parent.
  await expect(owner.patch(`${at}/${other.id}`, { name: 'The Inn' })).rejects.toMatchObject({ status: 409 });
});

it('asks before somebody changes partner, and makes nobody a member twice', async () => {
  const club = (await owner.post(at, { ...FIELDS, name: 'The Club' })).data;
  // By default nobody is moved; a test passes move or keep_both in `how` to override that.
  const add = (partner: Answer, how = {}) =>
    owner.post(`${at}/${partner.id}/members`, { customer_id: customerId, move: false, ...how });
  expect(await add(inn)).toMatchObject({ data: { created: true } });
  expect(await add(inn)).toMatchObject({ data: { created: false } });
  // The refusal names the present partner, so that whoever asks can decide whether to move the
  // customer or keep both.
  await expect(add(club)).rejects.toMatchObject({
    status: 409,
    body: { code: 'PARTNER_MEMBERSHIP_EXISTS', current_partner_id: inn.id, current_partner_name: 'The Inn' },
  });
  // The move says which partner the customer leaves, and the counts below show one membership
  // moved and not two.
  await add(club, { move: true, move_from_partner_id: inn.id });
  // The list is sorted by name and the array has to match in order, so The Club stands first
  // although it was made later.
  expect((await owner.get(at)).data.partners).toMatchObject([
    { name: 'The Club', member_count: 1 },
    { name: 'The Inn', member_count: 0 },
  ]);
  // With keep_both the customer joins The Inn again without having to leave The Club.
  await add(inn, { keep_both: true });
  expect(await partnerAt()).toMatchObject({ member_count: 1 });
});

it('lets people in by a link: as many as it says, each once, and only whom the shop approves', async () => {
  // One use and a required approval together show when a use is reserved and when it is counted.
  const invite = { partner_id: inn.id, requires_approval: true, max_uses: 1 };
  const link = (await owner.post(`${at}/invites`, invite)).data;
  expect((await fetch(link.url)).headers.get('content-type')).toContain('text/html');
  // The visitor never signs in; the invite in the link and the code sent to the phone are what
  // they have to show.
  const visitor = new TestClient(server.url);
  const path = `/marketplace/partner-invites/${new URL(link.url).searchParams.get('invite')}`;
  // A code has to be asked for before joining, and it is read from the last message the server
  // sent, so two joins must not run at the same time.
  const join = async (name: string, phone: string) => {
    await visitor.post(`${path}/code`, { phone });
    return visitor.post(`${path}/join`, { name, phone, code: server.messages.at(-1)?.code });
  };
  const shown = async () => (await owner.get(`${at}/invites`)).data.invites[0];
  // No code was requested for this phone yet, so a made-up one gets a 400 and leaves no request
  // behind.
  await expect(
    visitor.post(`${path}/join`, { name: 'Eve', phone: '0201112223', code: '000000' }),
  ).rejects.toMatchObject({
    status: 400,
  });
  expect(await join('Efua Sam', '0201112223')).toMatchObject({ status: 'waiting' });
  // The same number in international form is the same person: pending_requests stays at 1 below.
  expect(await join('Efua Sam', '+233 20 111 2223')).toMatchObject({ status: 'waiting' });
  // The one use is taken by a request that is still waiting, so a second person is refused while
  // use_count is still 0.
  await expect(join('Kojo Late', '0201112224')).rejects.toMatchObject({ status: 409 });
  expect(await shown()).toMatchObject({ use_count: 0, pending_requests: 1, status: 'active' });

  const [request] = (await owner.get(`${at}/join-requests`)).data.requests;
  const approve = () => owner.post(`${at}/join-requests/${request.id}/approve`);
  await approve();
  // Approving twice gives the same answer and counts one use, as the next line shows.
  expect(await approve()).toMatchObject({ data: { status: 'approved' } });
  expect(await shown()).toMatchObject({ use_count: 1, pending_requests: 0, status: 'used_up' });
  const { members } = (await owner.get(`${at}/${inn.id}/members`)).data;
  expect(members).toMatchObject([{ name: 'Efua Sam', phone: '+233201112223' }]);
  // By it the organisation's other outlets know a member.
  const profile = server.store.all('customer_profiles').find((row) => row.display_name === 'Efua Sam');
  // The fallback 'none' makes the check fail when no profile is found, where undefined could match
  // a missing id.
  expect(server.store.all('partner_members').at(-1)).toMatchObject({ profile_id: profile?.id ?? 'none' });
  // A used-up link still answers a person who is a member already, and takes no further use for
  // it.
  expect(await join('Efua Sam', '0201112223')).toMatchObject({ status: 'joined' });
  await owner.post(`${at}/invites/${link.id}/disable`);
  await expect(visitor.get(path)).rejects.toMatchObject({ status: 409 });
});

it('gives a member the better of coupon and partner’s price, and counts each use of the coupon', async () => {
  await giveBook();
  await owner.post(`${at}/${inn.id}/members`, { customer_id: customerId });
  // The code belonged to another coupon once.
  const { data: last } = await owner.post(`${at}/${inn.id}/coupons`, { code: 'TERM15', percent_off: 20 });
  // Deleting the 20 % coupon frees its code, so the 15 % one below can take it.
  await owner.delete(`${at}/${inn.id}/coupons/${last.id}`);
  const coupon = { code: 'TERM15', percent_off: 15, max_redemptions: 1 };
  await owner.post(`${at}/${inn.id}/coupons`, coupon);
  await owner.post(`${at}/${inn.id}/coupons`, { code: 'LITTLE', percent_off: 5 });
  const line = { product_id: cocoa.id, selected_uom_id: pieceId, quantity: 2, unit_price_cents: 4140 };
  const preview = (coupon_code: string) =>
    owner.post(`${at}/pos/preview-totals`, { customer_id: customerId, coupon_code, items: [line] });
  // 5 % off 90.00 is 85.50, which is dearer than the 82.80 of the partner's prices, so this coupon
  // has nothing to give.
  await expect(preview('LITTLE')).rejects.toMatchObject({ status: 422 });
  await owner.put(`${at}/${inn.id}/outlet`, { is_active: false });
  await expect(preview('TERM15')).rejects.toMatchObject({
    body: { error: 'This partner is switched off at this outlet.' },
  });
  await owner.put(`${at}/${inn.id}/outlet`, { is_active: true });
  const { data } = await preview('TERM15');
  // 76.50 is 15 % off 90.00.
  expect(data.coupon.discount_cents).toBe(2 * 4140 - 7650);
  // Another till asks for the last use too, before either has sold.
  const { data: elsewhere } = await preview('TERM15');

  // Sells two cocoas with an offer from an earlier preview. Passing another discount than the
  // offer's plays a till that takes off too much.
  const sell = async (discount_cents: number, offer = data) => {
    const id = randomUUID();
    const total_cents = 2 * 4140 - discount_cents;
    const metadata = { ...offer, coupon_code: 'TERM15', coupon_discount_cents: discount_cents };
    const sale = {
      id,
      store_id: storeId,
      customer_id: customerId,
      partner_id: inn.id,
      total_cents,
      discount_cents,
      metadata,
    };
    const transaction = { ...sale, payment_method: 'cash', payment_status: 'completed' };
    const prices = { public_unit_price_cents: 4500, price_source: 'price_book', subtotal_cents: 2 * 4140 };
    const items = [{ ...line, ...prices, id: randomUUID(), base_quantity: 2 }];
    const payload = { transaction, items };
    const row = { entity_type: 'transactions', entity_id: `${storeId}:${id}`, operation: 'create' };
    // The push succeeds whatever the coupon did, because the sale has already happened at the
    // till; doubts are recorded as exceptions.
    expect(await owner.push({ ...row, id, payload })).toMatchObject({ success: true });
    return id;
  };
  await sell(630);
  expect(server.store.all('job_exceptions')).toEqual([]);
  await expect(preview('TERM15')).rejects.toMatchObject({
    status: 422,
    body: { error: 'This coupon has been used up.' },
  });
  // Three ways to go wrong: a genuine offer made before the last use was sold, an offer stretched
  // from 630 to 5000, and an offer that an earlier sale already spent.
  const late = await sell(630, elsewhere);
  const greedy = await sell(5000);
  const repeated = await sell(630);
  expect(server.store.all('job_exceptions')).toMatchObject([
    { id: late, used_up_coupon_cents: 630, wrong_coupon_cents: null },
    { id: greedy, wrong_coupon_cents: 5000 },
    { id: repeated, wrong_coupon_cents: 630 },
  ]);
  const { coupons } = (await owner.get(`${at}/${inn.id}/coupons`)).data;
  // The count reaches 4 despite a maximum of 1, since sales with a doubtful coupon count too.
  expect(coupons).toMatchObject([{ code: 'TERM15', redemption_count: 4 }, { code: 'LITTLE' }]);

  const report = await owner.get(`${at}/sales/report?partner_id=${inn.id}&all_dates=1`);
  // Publicly four sales cost 4 × 9000 = 36,000. The book saves 9000 − 8280 = 720 on each, three
  // coupons take 630 and one takes 5000, which makes 9770 saved and 26,230 paid.
  expect(report.data).toMatchObject({ count: 4, gross_cents: 36_000, savings_cents: 4 * 720 + 3 * 630 + 5000 });
});

it('shows what the till asks: the outlet’s own price, and the book’s', async () => {
  await giveBook();
  server.store.change({}, (write) => {
    const unit = { store_id: storeId, product_id: cocoa.id, uom_id: pieceId };
    // The outlet's own price of 47.00 takes the place of the usual 45.00 as the public price.
    write.put('store_product_sell_options', { ...unit, is_active: true, sell_price_cents: 4700 });
  });
  const prices = async () => (await owner.get(`${at}/${inn.id}/till-prices?product_ids=${cocoa.id}`)).data.rows[0];
  expect(await prices()).toMatchObject({ public_price_cents: 4700, book_price_cents: 4140 });
  // Switching the partner off at the outlet withdraws the book's price and leaves the public one.
  await owner.put(`${at}/${inn.id}/outlet`, { is_active: false });
  expect(await prices()).toMatchObject({ public_price_cents: 4700, book_price_cents: null });
});
