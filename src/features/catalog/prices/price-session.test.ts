/*
 * Runs whole price sessions against a test server and compares the prices stored there with the
 * progress the session reports. A test usually picks products, loads their units, sets a rule or
 * types prices, reviews and saves, in that order. Between those steps prices are changed behind
 * the session's back or an answer is dropped, to show that a rise is worked out from the right
 * price and applied once. The products are written again before each test.
 */
import { beforeEach, expect, it } from 'vitest';
import '@/services/session';
import { withSignedInCashier } from '@/services/session/testing';
import { keptIn, useKeptPricesStore } from '@/stores/kept-prices';
import { TINY } from '../../../../server/testing';
import { bookPrices, catalogPrices } from './editors';
import { costsOf, PriceSession, reviewOf } from './price-session';

const { merchantId, catalogId, storeId, pieceId, boxId } = TINY;
const server = withSignedInCashier();
/**
 * Turns 1000 into 1100. Applied twice it would give 1210, so a doubled rise shows up in the stored
 * price.
 */
const TEN_PERCENT = { kind: 'percent', direction: 'increase', percent: 10 } as const;
const productIds = Array.from({ length: 300 }, (_, n) => `p${n}`);
const price = (id: string) => server().store.get('products', id)?.price_cents;
/**
 * Writes past the session, as a colleague would: rows that were loaded earlier don't learn of it.
 */
const setPrice = (id: string, price_cents: number) =>
  server().store.change({}, (write) => write.put('products', { id, price_cents }));

// These products get a base unit and no other, so each one loads as a single row with the key
// "p0:" and the piece's id.
beforeEach(() => {
  server().store.change({}, (write) => {
    write.put('store_members', { id: TINY.cashier.memberId, role: 'owner' });
    for (const id of productIds)
      write.put('products', {
        id,
        merchant_id: merchantId,
        catalog_id: catalogId,
        name: id,
        base_uom_id: pieceId,
        price_cents: 1000,
      });
  });
});

/**
 * Returns the getter and not a state, since the store replaces its state on each change; now()
 * then reads what holds after the latest step.
 */
async function picked(session: PriceSession, mode: 'all' | 'single', ids = productIds) {
  session.pick(ids);
  expect(await session.load(mode)).toBe(true);
  return session.state.getState;
}

it('raises no price twice, whoever changes one meanwhile and whichever answer gets lost', async () => {
  const session = new PriceSession(catalogPrices(merchantId));
  const now = await picked(session, 'all');
  session.setOp(TEN_PERCENT);
  session.review();
  // Comes after the load, so the session still works with 1000 and would send 1100 for p7.
  setPrice('p7', 2000);
  // The server carries out the call and only its answer is dropped. The session counts those units
  // as failed although p0 is already at 1100.
  server().faults.next(/price-update/, { kind: 'answer-lost' }, 1);
  await session.save();
  expect(now().progress).toMatchObject({ saved: 100, failed: 200, conflicts: 0 });
  expect([price('p0'), price('p7'), price('p299')]).toEqual([1100, 2000, 1100]);

  // Only what failed is sent again, and the 100 saved before are added to the count. A conflict at
  // the very price whose answer was lost is the session's own, so it is repeated with a fresh
  // token. p7 stands at 2000, not at 1100, and stays a conflict.
  await session.retry();
  expect(now().progress).toMatchObject({ saved: 299, failed: 0, conflicts: 1 });
  // The reload finds 1500 and moves the pin of p299 there, so the rule neither raises it again nor
  // sets it back to 1100.
  setPrice('p299', 1500);
  await session.reviewConflicts();
  const changed = reviewOf('catalog', now()).filter(({ state }) => state === 'changed');
  expect(changed).toMatchObject([{ row: { product_id: 'p7' }, start_cents: 2000, proposed_cents: 2200 }]);
  expect([now().issuesOnly, [...now().conflicts]]).toEqual([true, [`p7:${pieceId}`]]);
  // In this mode the reset returns to the pins of what was saved, not to an empty map. Without
  // them the rule would run again on the prices already raised.
  session.resetReview();
  await session.save();
  expect(productIds.map(price)).toEqual(productIds.map((id) => ({ p7: 2200, p299: 1500 })[id] ?? 1100));
  expect(session.hasEdits()).toBe(false);
});

it('goes back to a review with what failed, and works nothing out from a price that was saved after all', async () => {
  const session = new PriceSession(catalogPrices(merchantId));
  const now = await picked(session, 'all', ['p0', 'p1']);
  session.setOp(TEN_PERCENT);
  session.review();
  server().faults.next(/price-update/, { kind: 'answer-lost' }, 1);
  await session.save();
  // Both results are errors, so neither product is in the list to be reloaded and the rows still
  // say 1000. The next save therefore sends 1100 again instead of 1210.
  await session.reviewConflicts();
  await session.save();
  expect([now().progress.saved, price('p0'), price('p1')]).toEqual([2, 1100, 1100]);
});

it('works a changed rule out from the price of before, though the first one was saved without an answer', async () => {
  const session = new PriceSession(catalogPrices(merchantId));
  const now = await picked(session, 'all', ['p0', 'p1']);
  // Doesn't load in between, so the second rule starts from the same rows as the first.
  const save = async (percent: number) => {
    session.setOp({ ...TEN_PERCENT, percent });
    session.review();
    await session.save();
  };
  server().faults.next(/price-update/, { kind: 'answer-lost' }, 1);
  await save(10);
  setPrice('p1', 3000);
  // Both units are sent as 1200, worked out from 1000. p0 stands at 1100, the price whose answer
  // was lost, and is overwritten; p1 stands at 3000, which this session never sent, and is left
  // alone.
  await save(20);
  expect([price('p0'), price('p1'), now().progress.conflicts]).toEqual([1200, 3000, 1]);
});

it('asks for the rule anew once it was sent, whether or not an answer came', async () => {
  const session = new PriceSession(catalogPrices(merchantId));
  const now = await picked(session, 'all', ['p0']);
  session.setOp(TEN_PERCENT);
  session.review();
  server().faults.next(/price-update/, { kind: 'answer-lost' }, 1);
  await session.save();
  expect([now().progress.failed, price('p0')]).toEqual([1, 1100]);
  // Loading after a send empties the rule, keeping only its kind. The row now holds 1100, so a
  // rule left in place would have asked for 1210.
  await session.load('all');
  session.review();
  expect(session.changes()).toEqual([]);
});

it('sends typed prices and costs together, and leaves out what is excluded', async () => {
  const session = new PriceSession(catalogPrices(merchantId));
  const now = await picked(session, 'single', ['p0', 'p1', 'p2']);
  // Has to match the row keys of the session, as typed texts are looked up by them.
  const key = (id: string) => `${id}:${pieceId}`;
  session.typePrice(key('p0'), '12.50');
  session.typeCost(key('p0'), '7');
  session.typeCost(key('p1'), '8');
  session.typePrice(key('p2'), '9');
  session.review();
  // The two lists overlap in p0: prices were typed for p0 and p2, costs for p0 and p1.
  expect([reviewOf('catalog', now()).length, costsOf(now()).length]).toEqual([2, 2]);
  session.toggleExcluded(key('p2'));
  expect(session.changes()).toEqual([
    expect.objectContaining({ product_id: 'p0', sell_price_cents: 1250, buy_cost_cents: 700 }),
    expect.not.objectContaining({ sell_price_cents: expect.anything() }),
  ]);
  await session.save();
  expect(server().store.get('products', 'p0')).toMatchObject({ price_cents: 1250, cost_cents: 700 });
  expect(server().store.get('products', 'p1')).toMatchObject({ price_cents: 1000, cost_cents: 800 });
  expect(price('p2')).toBe(1000);
  // Text that is no price is stored as NaN. Once p2 is no longer excluded, that one invalid row
  // makes changes() return nothing at all.
  session.editProposed(key('p2'), 'abc');
  session.toggleExcluded(key('p2'));
  expect(session.changes()).toEqual([]);
});

it('fills a price book, and gives a unit back to its public price', async () => {
  server().store.change({}, (write) =>
    write.put('price_books', { id: 'hotels', merchant_id: merchantId, catalog_id: catalogId, name: 'Hotels' }),
  );
  const session = new PriceSession(bookPrices({ merchantId, storeId, bookId: 'hotels' }, () => {}));
  const now = await picked(session, 'all', ['p0', 'p1']);
  session.setOp({ kind: 'percent', direction: 'decrease', percent: 8 });
  session.review();
  await session.save();
  // Rows marked as deleted are skipped, so a price taken out of the book doesn't count.
  const inBook = () =>
    server()
      .store.all('price_book_sell_options')
      .filter((row) => !row.deleted_at)
      .map(({ sell_price_cents }) => sell_price_cents);
  expect(inBook()).toEqual([920, 920]);
  expect(await session.load('single')).toBe(true);
  // In a book an emptied cell is a change of its own: p0 loses its 920 and p1 keeps it. No review
  // is needed before the save, because changes() reads the typed texts directly here.
  session.typePrice(`p0:${pieceId}`, '');
  await session.save();
  expect([now().progress.saved, inBook()]).toEqual([1, [920]]);
});

it('takes the money of the catalog that it changes, and of one at a time', async () => {
  server().store.change({}, (write) => {
    write.put('catalogs', { id: 'lome', merchant_id: merchantId, name: 'Lomé' });
    write.put('stores', {
      ...server().store.get('stores', storeId),
      id: 'lome',
      catalog_id: 'lome',
      currency_code: 'XOF',
    });
    write.put('products', { id: 'p0', catalog_id: 'lome' });
  });
  const session = new PriceSession(catalogPrices(merchantId));
  const now = await picked(session, 'all', ['p0']);
  expect(now().rows).toMatchObject([{ currency_code: 'XOF' }]);
  // Adds to the pick and doesn't replace it, so p0 in XOF and p1 from the other catalog are loaded
  // together and refused.
  session.pick(['p1']);
  expect(await session.load('all')).toBe(false);
});

it('names no piece that was raised before its box, though other boxes had to be sent again', async () => {
  server().store.change({}, (write) => {
    for (const id of ['p0', 'p1'])
      write.put('product_uom_stacks', {
        id: `${id}-box`,
        product_id: id,
        uom_id: boxId,
        conversion_factor: 12,
        allow_selling: true,
        sell_price_cents: 11_000,
      });
  });
  const raise = async (uomId: string, text: string) => {
    // A new session each time, so the one for the boxes knows nothing of what the one for the
    // pieces sent.
    const session = new PriceSession(catalogPrices(merchantId));
    await picked(session, 'single', ['p0', 'p1']);
    for (const id of ['p0', 'p1']) session.typePrice(`${id}:${uomId}`, text);
    session.review();
    return session;
  };
  await (await raise(pieceId, '11')).save();
  const boxes = await raise(boxId, '125');
  // Changed after the boxes were loaded, so p1 runs into a conflict and leaves the retry something
  // to send.
  server().store.change({}, (write) => write.put('product_uom_stacks', { id: 'p1-box', sell_price_cents: 11_500 }));
  await boxes.save();
  // Sends p1 alone. Kept prices are noted just for products in the current call, so the list of p0
  // stays as the first save left it.
  await boxes.retry();
  expect(keptIn(useKeptPricesStore.getState().lists, boxes.editor.keptListKey('p0'))).toEqual([]);
});
