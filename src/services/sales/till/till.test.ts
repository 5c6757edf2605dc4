/*
 * Checks what a sale costs, when it may be paid, and how it survives restarts, payments and being
 * parked. A case writes rows into the local database, rings goods up through the cart store, and
 * compares the state that results. The stores outlive a case, so the hook before each one signs
 * in, rewrites the price rows and empties both the cart and the parked list. A change in the
 * database reaches the cart only by a lookup: a case either applies the catalogue itself and
 * asserts at once, or leaves that to the background pricing and polls until the price has arrived.
 */
import { afterEach, beforeEach, describe, expect, it, onTestFinished, vi } from 'vitest';
import { getLocalDb } from '@/db';
import { withDbTransaction } from '@/db/db-queue';
import { notePaidCart } from '@/db/marks/paid-carts';
import type { PartnerPricing } from '@/lib/cart/records';
import { changedLines, toPricingLine } from '@/lib/checkout/pricing-lines';
import { toTransactionItem } from '@/lib/checkout/transaction-items';
import { lineTotalCents } from '@/lib/money/line-total';
import { spreadTargetTotalAcrossLines } from '@/lib/pricing/agreed-price';
import { localDateString } from '@/lib/pricing/partner-book';
import { resolveStoreTaxConfig } from '@/lib/tax';
import { keyValueStore } from '@/platform/storage/key-value';
import { productService } from '@/services/catalog/product-service';
import { loadPartnerPriceBookForCustomer } from '@/services/customers/partner-pricing';
import { paymentService } from '@/services/sales/tenders';
import { signInAt, withNewTill } from '@/services/session/outlet-entry/testing';
import { useAuthStore } from '@/stores/auth-store';
import { flushTillPersist, openSaleFor, takeCartTo, useCartStore, useParkedTillStore } from '@/stores/cart';
import { EMPTY_CART } from '@/stores/cart/cart-store';
import { dropPaidCarts } from '@/stores/cart/paid-carts';
import { PARKED_TILLS_STORAGE_KEY } from '@/stores/cart/parked-tills';
import { restoreCart } from '@/stores/cart/stored-cart';
import { localDataEvents } from '@/stores/local-data-events';
import { CART_STORAGE_KEY, getTill } from '@/stores/till';
import { TINY } from '../../../../server/testing';
import { startPartnerPricingSync } from './partner-pricing-sync';
import { startTill } from './start';
import { pauseLiveTill, resumeParkedTill } from './till-session';

const { storeId, customerId, merchantId, owner } = TINY;
const milk = TINY.products[0].id;
/**
 * This is the getter and not a snapshot: call it again after each change, since a state object
 * that was kept would show the old lines.
 */
const cart = useCartStore.getState;
/**
 * Takes several statements in one string, which the fixtures below rely on. Values are pasted in
 * as they are, so texts must bring their own SQL quotes.
 */
const run = async (sql: string) => (await getLocalDb()).execAsync(sql);
/**
 * Unit prices in the order of the lines, not line totals: ten pieces at 90 show as [90].
 */
const prices = () => cart().items.map((line) => line.price_cents);
const APPROVAL = { approverUserId: owner.id, approverName: 'Ama', approvedAt: '2026-03-05T10:00:00Z' };

withNewTill();
/**
 * Does nothing until the hook below has started the pricing, so that the clean-up can call it even
 * when the set-up failed halfway.
 */
let stopPricing = () => {};

/** A piece is 1.00, or 0.90 from ten on; a carton of 12 is 11.00; by weight a kilo is 0.50. */
beforeEach(async () => {
  // The sign-in comes first because parking needs a user and an outlet: without them a pause is
  // refused with 'no-context'.
  await signInAt(storeId);
  // The second tier is a decoy: it would sell pieces for 1 cent from two on, but belongs to the
  // b2c channel. Nine pieces at 900 show that the till goes by the b2b tier only. The kilo counts
  // as 1.1 pieces, which the case about the van's stock needs.
  await run(`DELETE FROM product_uom_stacks; DELETE FROM product_price_tiers;
    INSERT INTO global_units (id, name) VALUES ('pc', 'Piece'), ('ctn', 'Carton'), ('kg', 'Kilogram');
    UPDATE products SET base_uom_id = 'pc', price_cents = 100;
    INSERT INTO product_uom_stacks (id, product_id, uom_id, conversion_factor, sell_price_cents, is_fractional)
      VALUES ('1', '${milk}', 'ctn', 12, 1100, 0), ('2', '${milk}', 'kg', 1.1, 50, 1);
    INSERT INTO product_price_tiers (id, product_id, uom_id, channel, min_quantity, unit_price_cents)
      VALUES ('1', '${milk}', 'pc', 'b2b', 10, 90), ('2', '${milk}', 'pc', 'b2c', 2, 1)`);
  useCartStore.setState({ ...EMPTY_CART, storeId });
  useParkedTillStore.getState().clearAllSessions();
  // Started only after the cart has been emptied, so that it doesn't begin with the customer of
  // the case before.
  stopPricing = startPartnerPricingSync();
});
// A sync that went on would answer the next case's customer changes as well, beside the one
// started for it. Restoring the mocks gives the key-value store its real setItem back.
afterEach(() => {
  stopPricing();
  vi.restoreAllMocks();
});

/**
 * Reads the catalogue anew on each call, so a line is rung up at the prices and unit rules that
 * the database holds at that moment, not at those of the set-up. Without a quantity one unit is
 * added.
 */
async function add(uomId: string, quantityToAdd?: number): Promise<void> {
  const product =
    (await productService.loadRegisterCatalog(storeId)).find(({ id }) => id === milk) ?? expect.unreachable();
  cart().addToCart({
    product,
    sellOption: product.sell_options?.find(({ uom_id }) => uom_id === uomId),
    quantityToAdd,
  });
}

/**
 * Turns '2 × 500, 1 × 1000' into two lines, of 2 at 500 and 1 at 1000. The text of a line is also
 * its id, so the same line must not stand twice in one string: the prices come back in a map by
 * id.
 */
const linesOf = (text: string) =>
  text.split(', ').map((line) => {
    const [quantity = 0, unitPriceCents = 0] = line.split(' × ').map(Number);
    return { id: line, quantity, unitPriceCents };
  });

/**
 * Applies the catalogue as soon as it is read, so a case can assert right after awaiting this,
 * without the background pricing of startTill.
 */
const reprice = async () => cart().applyCatalogPrices(await productService.loadRegisterCatalog(storeId));

/**
 * One id serves the partner, its book, the outlet's link to the book, the carton's price and the
 * membership, so 'School' can name each of them. A second call with another id makes the same
 * customer a member of two partners. validTo is raw SQL: a date needs its own quotes, as in
 * "'2001-01-01'".
 */
const joinPartner = (id: string, cartonCents: number, validTo = 'NULL') =>
  run(`INSERT INTO price_books (id, valid_to) VALUES ('${id}', ${validTo});
    INSERT INTO outlet_price_books (id, store_id, price_book_id) VALUES ('${id}', '${storeId}', '${id}');
    INSERT INTO price_book_sell_options (id, price_book_id, product_id, uom_id, sell_price_cents) VALUES ('${id}', '${id}', '${milk}', 'ctn', ${cartonCents});
    INSERT INTO partners (id, name, price_book_id) VALUES ('${id}', '${id}', '${id}');
    INSERT INTO partner_members (id, partner_id, merchant_id, customer_id) VALUES ('${id}', '${id}', '${merchantId}', '${customerId}')`);

/**
 * The local date, not the UTC one, so that a book valid for this single day covers the present
 * moment near midnight too.
 */
const TODAY = localDateString();
/** The customer is a member of a part of the school, which has no book of its own. */
const SUB_PARTNER = `INSERT INTO partners (id, name, parent_partner_id) VALUES ('Hostel', 'Hostel', 'School');
  UPDATE partner_members SET partner_id = 'Hostel'`;

describe('what a line costs', () => {
  // The statement ends inside its SET list, so a case can append another column, as the one with
  // price_cents = 70 does. It has no WHERE and therefore discounts the whole catalogue.
  const discount = (from: string, to: string) =>
    `UPDATE products SET discount_price_cents = 80, discount_start_date = '${from}', discount_end_date = '${to}'`;

  // Nine pieces at 100 and ten at 90 both come to 900. 0.29 kg at 50 is 14.5 and must give 15,
  // though in floating point the product falls just below 14.5 and plain rounding would give 14.
  // Five cartons are cut to the three allowed, 3 × 1100 = 3300, whereas two where three are
  // required bring nothing into the cart.
  it.each([
    ['nine pieces', '', 'pc', 9, 900],
    ['ten pieces, by their tier', '', 'pc', 10, 900],
    ['two cartons', '', 'ctn', 2, 2200],
    ['0.29 kg, rounded half up', '', 'kg', 0.29, 15],
    ['2.3 pieces, which are three', '', 'pc', 2.3, 300],
    ['a piece on discount', discount('2001-01-01', '2999-01-01'), 'pc', 1, 80],
    [
      'a piece that is cheaper than its discount',
      `${discount('2001-01-01', '2999-01-01')}, price_cents = 70`,
      'pc',
      1,
      70,
    ],
    ['a piece after its discount', discount('2001-01-01', '2002-01-01'), 'pc', 1, 100],
    ["a carton, which doesn't get the piece's discount", discount('2001-01-01', '2999-01-01'), 'ctn', 1, 1100],
    ['more cartons than one line may hold', 'UPDATE product_uom_stacks SET max_sell_quantity = 3', 'ctn', 5, 3300],
    ['fewer cartons than must be taken', 'UPDATE product_uom_stacks SET min_sell_quantity = 3', 'ctn', 2, 0],
  ])('%s', async (_name, sql, uomId, quantity, total) => {
    // The rules must be in the database before the goods are added, because add reads the
    // catalogue only once.
    if (sql) await run(sql);
    await add(uomId, quantity);
    expect(cart().getTotal()).toBe(total);
  });

  it('follows the catalogue, but not during a payment', async () => {
    await add('pc');
    await add('ctn');
    await run("UPDATE products SET price_cents = 120; DELETE FROM product_uom_stacks WHERE uom_id = 'ctn'");
    // From here the payment holds the sale still: neither the new book, the new catalogue nor
    // another customer may change what is being paid.
    cart().setPaymentProcessing(true);
    cart().setPartnerPricing({ prices: { [`${milk}:pc`]: 10 } } as unknown as PartnerPricing);
    await reprice();
    cart().setCheckout({ customerId, customerName: 'Somebody else' });
    expect([prices(), cart().checkout]).toEqual([[100, 1100], EMPTY_CART.checkout]);
    // The book is taken away again while the payment still runs, so its price of 10 must not show
    // up afterwards. What counts at the end of the payment is the last state: no book, and the
    // catalogue with 120.
    cart().setPartnerPricing(null);
    cart().setPaymentProcessing(false);
    // The held-back catalogue takes effect by itself when processing ends; nothing reprices here.
    expect(cart().items).toMatchObject([{ price_cents: 120 }, { unavailable_reason: 'No longer sold here' }]);
    // Counts the piece alone, which went from 100 to 120. The carton can't be sold any more, but
    // its price hasn't changed.
    expect(cart().priceUpdateNotice).toMatchObject({ count: 1, seq: 1 });
  });

  it("is the partner's price for a member, once it is clear which partner's", async () => {
    await joinPartner('School', 1000);
    await add('ctn');
    cart().setCheckout({ customerId });
    // The book is read from the database after the customer was set, so the price follows a little
    // later and has to be waited for.
    await vi.waitFor(() => expect(prices()).toEqual([1000]));
    cart().setCheckout({ customerId: null });
    // Asserted without waiting: leaving the customer must drop the partner's price at once, or a
    // walk-in could still pay it.
    expect(prices()).toEqual([1100]);

    // With two memberships the till can't tell which book applies, even though one of them has
    // ended, so it asks for a choice.
    await joinPartner('Expired', 900, "'2001-01-01'");
    cart().setCheckout({ customerId });
    await vi.waitFor(() => expect(cart().partnerChoiceRequired).toBe(true));
    cart().setSalePartnerId('School');
    await vi.waitFor(() => expect(prices()).toEqual([1000]));
    // A chosen partner whose book ended in 2001 gives no price of its own, so the carton is back
    // at the public 1100.
    cart().setSalePartnerId('Expired');
    await vi.waitFor(() => expect(prices()).toEqual([1100]));
  });

  it('stays as agreed only for that customer and up to that quantity', async () => {
    const agree = () =>
      cart().applyAgreedPrices(
        [{ id: `${milk}:pc`, unitPriceCents: 70, priorUnitPriceCents: 100, unitCostCents: null }],
        APPROVAL,
      );
    // Nobody is chosen yet, and an agreed price has to belong to a customer, so this first
    // agreement leaves the price at 100.
    await add('pc', 3);
    agree();
    expect(prices()).toEqual([100]);
    cart().setCheckout({ customerId });
    agree();
    // The agreement was made for three pieces. Two are within it and keep 70, even through a new
    // catalogue; four go beyond it and cost 100 again.
    cart().updateQuantity(`${milk}:pc`, 2);
    await reprice();
    expect(prices()).toEqual([70]);
    cart().updateQuantity(`${milk}:pc`, 4);
    expect(prices()).toEqual([100]);
    agree();
    // The approval must go together with the price, or it would stand on a sale that holds no
    // agreed price any more.
    cart().setCheckout({ customerId: null });
    expect([prices(), cart().agreedPriceApproval]).toEqual([[100], null]);
  });

  it('goes by its unit as that is now, an agreed one too', async () => {
    cart().setCheckout({ customerId });
    await add('ctn');
    const agreed = { id: `${milk}:ctn`, unitPriceCents: 1000, priorUnitPriceCents: 1100, unitCostCents: null };
    cart().applyAgreedPrices([agreed], APPROVAL);
    // The agreed 1000 has to stay while the unit's rules change beneath it. Half a carton is now
    // allowed and holds 0.5 × 6 = 3 pieces; with the old factor it would take 6 from the stock.
    await run("UPDATE product_uom_stacks SET conversion_factor = 6, is_fractional = 1 WHERE uom_id = 'ctn'");
    await reprice();
    cart().updateQuantity(`${milk}:ctn`, 0.5);
    expect(cart().items).toMatchObject([{ price_cents: 1000, quantity: 0.5, base_quantity: 3 }]);
  });

  it('is looked up anew whatever screen is open, also after a night', async () => {
    await add('pc');
    await add('ctn');
    await run("UPDATE products SET price_cents = 120; DELETE FROM product_uom_stacks WHERE uom_id = 'ctn'");
    // The prices changed before the till started and nothing here applies the catalogue, so
    // startTill must look it up on its own. The function it returns is handed over as the
    // clean-up.
    onTestFinished(startTill());
    const isSold = () => cart().items.map((line) => !line.unavailable_reason);
    // The carton has left the catalogue, so it keeps its last price of 1100 and is marked as
    // unavailable instead of vanishing from the sale.
    await vi.waitFor(() =>
      expect([prices(), isSold()]).toEqual([
        [120, 1100],
        [true, false],
      ]),
    );
    await run('UPDATE store_products SET is_active = 0');
    // Announces the change as a pull from the server would, naming the table that it touched.
    localDataEvents.emit({ source: 'background-sync', reason: 'pull', tables: ['store_products'] });
    await vi.waitFor(() => expect(isSold()).toEqual([false, false]));
  });

  it('is the full one again once its discount has ended', async () => {
    // Only the date and the intervals are faked. Other timers keep running, so that waits which
    // depend on them don't stand still.
    vi.useFakeTimers({ toFake: ['Date', 'setInterval', 'clearInterval'], now: Date.parse('2026-03-05T10:00:00Z') });
    onTestFinished(() => void vi.useRealTimers());
    await run(discount('2026-03-01', '2026-03-05T18:00:00Z'));
    onTestFinished(startTill());
    await add('pc');
    expect(prices()).toEqual([80]);
    // The discount ended at 18:00 the day before. Setting the clock fires no timer, so the minute
    // after it is advanced as well to let an interval come round. No row changes and no event is
    // sent: time alone must end the discount.
    vi.setSystemTime('2026-03-06T08:00:00Z');
    vi.advanceTimersByTime(60_000);
    await vi.waitFor(() => expect(prices()).toEqual([100]));
  });

  it("is the new one when it rose while another line's was agreed", async () => {
    await add('pc');
    await add('ctn');
    cart().setCheckout({ customerId });
    // The prices as they were when the agreeing began: 100 and 1100. The piece then rises to 120
    // behind them.
    const opened = cart().items.map((line) => toPricingLine(line, null));
    await run('UPDATE products SET price_cents = 120');
    await reprice();
    const priced = opened.map((line) => (line.unitPriceCents === 1100 ? { ...line, unitPriceCents: 1000 } : line));
    // Only lines that differ from the opening prices are handed on, here the carton. Were the
    // piece sent along with its old 100, it would be held at that price as if somebody had agreed
    // to it.
    cart().applyAgreedPrices(changedLines(priced, opened), APPROVAL);
    expect(prices()).toEqual([120, 1000]);
  });

  it('is the new one when it rose while the line was agreed, and the agreement ends', async () => {
    onTestFinished(startTill());
    await add('pc');
    cart().setCheckout({ customerId });
    const agreed = { id: `${milk}:pc`, unitPriceCents: 70, priorUnitPriceCents: 100, unitCostCents: null };
    cart().applyAgreedPrices([agreed], APPROVAL);
    await run('UPDATE products SET price_cents = 120');
    await reprice();
    // A second piece goes beyond the one that was agreed, which ends the agreement. The price must
    // then come from the catalogue, 120, and not from the 100 that was noted as the prior price.
    await add('pc');
    await vi.waitFor(() => expect(prices()).toEqual([120]));
  });

  it.each([
    [80, 90],
    [80, 70],
  ])('is the lower of a discount of %i and a tier of %i, whichever was worked out last', async (ofOne, ofTen) => {
    // Ten pieces cost min(80, 90) = 80 in the first case and min(80, 70) = 70 in the second.
    // Ringing up, repricing and adding an eleventh must agree on that, as the price would
    // otherwise jump depending on which came last.
    await run(`${discount('2001-01-01', '2999-01-01')};
      UPDATE product_price_tiers SET unit_price_cents = ${ofTen} WHERE id = '1'`);
    await add('pc', 10);
    const rungUp = prices();
    await reprice();
    const repriced = prices();
    await add('pc');
    const lower = [Math.min(ofOne, ofTen)];
    expect([rungUp, repriced, prices()]).toEqual([lower, lower, lower]);
    // Nine pieces lose the tier but not the discount, so both cases end at 80.
    cart().updateQuantity(`${milk}:pc`, 9);
    expect(prices()).toEqual([ofOne]);
  });

  it('follows a tier that changed before the line reached it', async () => {
    await add('pc');
    await run("UPDATE product_price_tiers SET unit_price_cents = 95 WHERE id = '1'");
    await reprice();
    // One and nine make ten, which reaches the tier. It must count as 95, not as the 90 it was
    // when the line began.
    await add('pc', 9);
    expect(prices()).toEqual([95]);
  });

  it('is that of its quantity and of the present book when an agreement ends', async () => {
    // The prior price is passed in so that it can be outdated on purpose: each agreement below
    // ends where that price no longer applies.
    const agree = (uomId: string, priorUnitPriceCents: number) =>
      cart().applyAgreedPrices(
        [{ id: `${milk}:${uomId}`, unitPriceCents: 70, priorUnitPriceCents, unitCostCents: null }],
        APPROVAL,
      );
    await joinPartner('School', 1000);
    await joinPartner('Hotel', 1050);
    await add('pc', 10);
    await add('ctn');
    cart().setCheckout({ customerId });
    cart().setSalePartnerId('School');
    await vi.waitFor(() => expect(prices()).toEqual([90, 1000]));
    agree('ctn', 1000);
    cart().setSalePartnerId('Hotel');
    // Waits for the book itself and not for a price: the pieces cost 90 with either book, and the
    // carton has an agreed price.
    await vi.waitFor(() => expect(cart().partnerPricing?.partnerId).toBe('Hotel'));
    // The second carton ends the agreement for one. It falls to Hotel's 1050, not to the 1000 of
    // School that was noted as prior.
    await add('ctn');
    expect(prices()).toEqual([90, 1050]);

    cart().setCheckout({ customerId: 'of-no-partner' });
    await vi.waitFor(() => expect(cart().partnerPricing).toBeNull());
    agree('pc', 90);
    // Two pieces are within the agreed ten, so this alone ends nothing. Leaving the customer does,
    // and then the price is that of two pieces, 100, and not the 90 that ten had cost.
    cart().updateQuantity(`${milk}:pc`, 2);
    cart().setCheckout({ customerId: null });
    expect(prices()).toEqual([100, 1100]);
  });

  // A partner's price needs an unbroken chain: membership, partner, its parent, the outlet's link
  // and the book. Each case breaks one link, and the loader must then return null, which leaves
  // the public price.
  it.each([
    ['a partner that is switched off', 'UPDATE partners SET is_active = 0'],
    [
      'a partner that is off at this outlet',
      `INSERT INTO partner_outlets (id, partner_id, store_id, is_active) VALUES ('1', 'School', '${storeId}', 0)`,
    ],
    ["another merchant's partner", "UPDATE partner_members SET merchant_id = 'other'"],
    ['a book that is switched off', 'UPDATE price_books SET is_active = 0'],
    ['a book that has not begun', "UPDATE price_books SET valid_from = '2999-01-01'"],
    ['a book that this outlet does not use', 'DELETE FROM outlet_price_books'],
    ['a book of another catalogue', "UPDATE stores SET catalog_id = 'a'; UPDATE price_books SET catalog_id = 'b'"],
    ['a book that was deleted', 'UPDATE price_books SET deleted_at = 1'],
    ['a partner that was deleted', 'UPDATE partners SET deleted_at = 1'],
    ['a membership that has ended', 'UPDATE partner_members SET deleted_at = 1'],
    ["a membership of somebody else's profile", "UPDATE partner_members SET profile_id = 'theirs'"],
    ['a parent that is switched off', `${SUB_PARTNER}; UPDATE partners SET is_active = 0 WHERE id = 'School'`],
  ])('is the public one with %s', async (_name, sql) => {
    await joinPartner('School', 1000);
    await run(sql);
    expect(await loadPartnerPriceBookForCustomer(await getLocalDb(), { storeId, customerId })).toBeNull();
  });

  // The first case shows that both ends of a book's validity count. Where undefined is expected,
  // there still is a book, only without a price for the carton; that differs from the null of the
  // cases above.
  it.each([
    ['on the only day of its book', `UPDATE price_books SET valid_from = '${TODAY}', valid_to = '${TODAY}'`, 1000],
    [
      'who joined at another outlet',
      "UPDATE customers SET profile_id = 'p'; UPDATE partner_members SET customer_id = 'there', profile_id = 'p'",
      1000,
    ],
    [
      'of a partner that is no longer off at this outlet',
      `INSERT INTO partner_outlets (id, partner_id, store_id, is_active, deleted_at) VALUES ('1', 'School', '${storeId}', 0, 1)`,
      1000,
    ],
    ["by the parent's book", SUB_PARTNER, 1000],
    [
      "by the parent's book for this outlet",
      `${SUB_PARTNER}; INSERT INTO partner_outlets (id, partner_id, store_id, price_book_id) VALUES ('1', 'School', '${storeId}', 'Hotel')`,
      1050,
    ],
    ['for what has left the book', 'UPDATE price_book_sell_options SET deleted_at = 1', undefined],
    ['for a pack that is no longer sold', 'UPDATE product_uom_stacks SET deleted_at = 1', undefined],
  ])('is the right one for a member %s', async (_name, sql, cents) => {
    await joinPartner('Hotel', 1050);
    // Hotel stays as a partner and a book that the outlet uses, but without members. The customer
    // then belongs to School alone, and Hotel's 1050 appears only where a case points to its book.
    await run('DELETE FROM partner_members');
    await joinPartner('School', 1000);
    // The minimum is set before the case's own SQL. Hostel is inserted after that and gets none
    // itself, so its 3000 must come from the parent.
    await run(`UPDATE partners SET minimum_order_cents = 3000; ${sql}`);
    const pricing = await loadPartnerPriceBookForCustomer(await getLocalDb(), { storeId, customerId });
    expect(pricing?.prices[`${milk}:ctn`]).toBe(cents);
    // usesParentBook is expected in every case that makes Hostel the customer's partner, also
    // where the outlet has given the parent a different book.
    expect(pricing).toMatchObject({ usesParentBook: sql.includes(SUB_PARTNER), effectiveMinimumOrderCents: 3000 });
  });

  it('holds the tax of an outlet that has one rate and no components', async () => {
    await add('ctn');
    // The tax is contained in the price: 1100 × 10 / 110 = 100. With no components to divide it
    // among, the whole amount stands under the single code TAX.
    const tax = resolveStoreTaxConfig({ tax_included: 1, tax_rate: 10, country_code: 'NG' });
    expect(cart().items.map((line) => toTransactionItem(line, tax, null, 'GHS'))).toMatchObject([
      { tax_cents: 100, metadata: { tax_components: [{ code: 'TAX', cents: 100 }] } },
    ]);
  });

  // In the first case 2999 comes down to 2500, and 2 × 416 + 834 + 3 × 278 is exactly that. XOF
  // has no smaller unit, so its prices are multiples of 100: 2.35 × 67600 = 158860 counts as
  // 158900, which makes 190000 with the 31100.
  it.each([
    ['2 × 500, 1 × 1000, 3 × 333', 2500, 'GHS', [416, 834, 278]],
    ['1 × 1000, 3 × 700', 2000, undefined, [645, 452]],
    ['2 × 50000, 1 × 100000, 3 × 33300', 250_100, 'XOF', [41_700, 83_300, 27_800]],
    ['2.35 × 70500, 1 × 32500', 190_000, 'XOF', [67_600, 31_100]],
  ])('comes down with the others, %s, to an agreed total of %i %s', (cart, target, currency, prices) => {
    // Here cart and prices are the row's own text and numbers, not the helpers of the same names.
    // The result is compared in the order of the lines.
    expect([...spreadTargetTotalAcrossLines(linesOf(cart), target, currency).values()]).toEqual(prices);
  });

  // Three equal pieces can't make 2000000: 666666 each gives 1999998, one more each gives 2000001.
  // For 600 pieces a price of 1166 would give away 500, while 1167 comes to 700200, only 100 off.
  // With 24 and 7 pieces, rounded prices give 31008; two less on each of the seven makes 30994,
  // one less on each of the 24 only 30984.
  it.each([
    ['all of it where a line can take the rest', '2 × 2750000, 1 × 1800000', 7_100_000, 7_100_000],
    ['a little less where none can', '3 × 750000', 2_000_000, 1_999_998],
    ['as little less as any line can make it', '24 × 1300, 7 × 900', 31_000, 30_994],
    ['the nearest where hundreds of pieces would give much away', '600 × 1250', 700_100, 700_200],
  ])('leaves nobody owing a kobo of an agreed total: %s', (_, cart, agreed, total) => {
    const lines = linesOf(cart);
    const prices = spreadTargetTotalAcrossLines(lines, agreed, 'NGN');
    // Adds up what each line really comes to in this currency, since the rounding of the lines
    // decides whether the agreed total is met.
    const totals = lines.map(({ id, quantity }) => lineTotalCents(prices.get(id) ?? 0, quantity, 'NGN'));
    expect(totals.reduce((sum, cents) => sum + cents, 0)).toBe(total);
  });
});

// A kilo takes 1.1 from the stock, so 3.3 allows three of the four kilos and leaves nothing for
// the piece, which gets no line. In floating point 3.3 / 1.1 falls just below 3, yet exactly 3 is
// expected. An order isn't handed over from the van, so both lines stay whole.
it.each([
  [undefined, [3]],
  ['take_order', [4, 1]],
])('caps by stock only a sale from the van (visit for %s)', async (hubAction, quantities) => {
  await run('UPDATE inventory SET quantity = 3.3; UPDATE inventory_balances SET quantity_base = 3.3');
  // The visit begins before the goods are added, because its kind decides whether they are capped.
  cart().startActiveVisit({ visitId: 'v', customerId, startedAt: '', hubAction });
  await add('kg', 4);
  await add('pc');
  expect(cart().items.map((line) => line.quantity)).toEqual(quantities);
});

it('takes no money for a part of what is sold whole by now, nor for more than may be sold', async () => {
  await add('kg', 1.5);
  // Changes the unit after the line was rung up, brings that to the cart and asks whether the sale
  // may be paid. Null means yes; otherwise the answer is the text for the cashier.
  const setUnit = async (rules: string) => {
    await run(`UPDATE product_uom_stacks SET ${rules} WHERE uom_id = 'kg'`);
    await reprice();
    return paymentService.refusalOfAnyTender();
  };
  expect(await setUnit('is_fractional = 1')).toBeNull();
  expect(await setUnit('is_fractional = 0')).toMatch(/: Sold in whole units only: change the quantity\.$/);
  // Refusing leaves the cart as it was. The cashier has to change the quantity, and two whole
  // units are then accepted without another lookup.
  cart().updateQuantity(`${milk}:kg`, 2);
  expect(await paymentService.refusalOfAnyTender()).toBeNull();
  // The same two units are now one too many. The text may name the minimum or leave it out.
  expect(await setUnit('max_sell_quantity = 1')).toMatch(
    /: Change the quantity: Min 1 · Max 1\.$|: Change the quantity: Max 1\.$/,
  );
});

it('takes money for what was weighed before the till stopped selling by weight', async () => {
  await run(
    `UPDATE products SET base_uom_id = 'kg'; UPDATE product_uom_stacks SET conversion_factor = 1 WHERE uom_id = 'kg'`,
  );
  await add('kg', 1.5);
  // The weight is already in the cart when selling by weight is switched off. That must not block
  // the payment, unlike the change of rules in the case before.
  await run(`UPDATE product_uom_stacks SET pos_enabled = 0 WHERE uom_id = 'kg'`);
  await reprice();
  expect(await paymentService.refusalOfAnyTender()).toBeNull();
});

it("takes no money below a partner's minimum order where the outlet says so", async () => {
  await joinPartner('School', 1000);
  await run('UPDATE partners SET minimum_order_cents = 2000');
  await add('ctn');
  cart().setCheckout({ customerId });
  await vi.waitFor(() => expect(prices()).toEqual([1000]));
  // A minimum of 2000 stands against a sale of 1000, yet alone it doesn't stop the payment: the
  // outlet has to ask for that in its settings.
  expect(await paymentService.refusalOfAnyTender()).toBeNull();
  await run(`INSERT OR REPLACE INTO store_settings (store_id, block_partner_minimum_order) VALUES ('${storeId}', 1)`);
  expect(await paymentService.refusalOfAnyTender()).toBe('The minimum order for School is ₵20.00. Add ₵10.00 more.');
  // Two cartons make 2 × 1000 = 2000, which is exactly the minimum and therefore enough.
  await add('ctn');
  expect(await paymentService.refusalOfAnyTender()).toBeNull();
});

it("keeps its partner's prices over a restart, without storing the whole book", async () => {
  await joinPartner('School', 1000);
  // Makes a book of 5001 prices: the carton's and 5000 for units that aren't in the cart.
  await run(`WITH RECURSIVE n(i) AS (SELECT 1 UNION ALL SELECT i + 1 FROM n WHERE i < 5000)
    INSERT INTO price_book_sell_options (id, price_book_id, product_id, uom_id, sell_price_cents)
      SELECT i, 'School', '${milk}', 'unit-' || i, 5 FROM n`);
  await add('ctn');
  cart().setCheckout({ customerId });
  await vi.waitFor(() => expect(prices()).toEqual([1000]));
  await flushTillPersist();
  // 5000 prices can't fit into fewer than 5000 characters, so this proves that the book as a whole
  // isn't written with the cart.
  expect(String(await keyValueStore.getItem(CART_STORAGE_KEY)).length).toBeLessThan(5000);

  // With the sync stopped, the price after the restore can come only from what was stored. It must
  // also withstand a new catalogue, which alone would put the carton at 1100.
  stopPricing();
  useCartStore.setState(EMPTY_CART);
  await restoreCart();
  await reprice();
  expect(prices()).toEqual([1000]);
  stopPricing = startPartnerPricingSync();
  // Once the sync runs, the whole book replaces the stored part. Waiting for all 5001 prices makes
  // sure that the change below meets a loaded book.
  await vi.waitFor(() => expect(Object.keys(cart().partnerPricing?.prices ?? {})).toHaveLength(5001));
  await run("UPDATE price_book_sell_options SET sell_price_cents = 900 WHERE uom_id = 'ctn'");
  localDataEvents.emit({ source: 'background-sync', reason: 'pull', tables: ['price_book_sell_options'] });
  await vi.waitFor(() => expect(prices()).toEqual([900]));
});

it("isn't brought back over a sign-out that came first", async () => {
  await add('ctn');
  await flushTillPersist();
  useCartStore.setState(EMPTY_CART);
  // Not awaited on purpose: the sale is cleared while the restore is still reading, and what it
  // reads must not be put back afterwards.
  const restoring = restoreCart();
  cart().clearLiveSale();
  await restoring;
  expect(cart().items).toEqual([]);
});

it('waits for its own cashier when a browser tab wakes up after somebody else has signed in', async () => {
  await add('ctn');
  await flushTillPersist();
  const kofi = useAuthStore.getState().user ?? expect.unreachable();
  useAuthStore.setState({ user: { ...kofi, id: owner.id } });
  // The auth store is shared, so the cashier is put back even when an assertion fails.
  onTestFinished(() => useAuthStore.setState({ user: kofi }));
  useCartStore.setState(EMPTY_CART);
  await restoreCart();
  // The stored sale belongs to the first cashier, so it must not open for the second. It is parked
  // under its owner's id instead of being dropped.
  expect(cart()).toMatchObject({ items: [], storeId: null });
  const waiting = [{ userId: kofi.id, storeId, cart: { items: [{ product_id: milk }] } }];
  expect(useParkedTillStore.getState().sessions).toMatchObject(waiting);
  // Restoring again must not park it a second time: the match also compares the length of the
  // list.
  await restoreCart();
  expect(useParkedTillStore.getState().sessions).toMatchObject(waiting);
});

it('is not back after a crash, live or parked, when it was paid before', async () => {
  // The first round leaves a parked sale, the second a live one, each with a single carton.
  for (const step of [pauseLiveTill, () => {}]) {
    await add('ctn');
    step();
  }
  await flushTillPersist();
  const [parked] = useParkedTillStore.getState().sessions;
  const marks = [cart().mark, parked?.cart.mark].map((mark) => mark ?? expect.unreachable());
  // Each sale has a mark of its own. With a shared one, paying either would remove both.
  expect(new Set(marks).size).toBe(2);
  expect((await dropPaidCarts()).wasLive).toBe(false);

  const db = await getLocalDb();
  // Both sales hold the same goods, so the live lines can stand for what was paid under either
  // mark.
  const all = cart().items;
  for (const mark of marks) await notePaidCart(db, mark, all);
  useCartStore.setState(EMPTY_CART);
  await restoreCart();
  // The restore alone still brings the paid sale back. Only dropPaidCarts compares it with the
  // noted payments, which is why it has to run after a restore.
  expect(cart().items).toHaveLength(1);
  expect((await dropPaidCarts()).wasLive).toBe(true);
  expect([cart().items, useParkedTillStore.getState().sessions]).toEqual([[], []]);
});

it('keeps what was rung up beside the goods that a payment paid, live and parked, and still sells it once', async () => {
  await add('pc', 3);
  await add('ctn');
  const open = cart().items;
  pauseLiveTill();
  const [parked = expect.unreachable()] = useParkedTillStore.getState().sessions;
  const { mark } = parked.cart;
  // Puts the same sale on the till while it is still parked. A swap writes a sale to its new place
  // before it leaves the old one, so a stop in between can leave it in both.
  useCartStore.setState({ items: open, mark });
  // Two of the three pieces are paid, so 3 - 2 = 1 piece and the carton remain.
  const paid = [{ product_id: milk, selected_uom_id: 'pc', quantity: 2 }];
  await withDbTransaction((db) => notePaidCart(db, mark ?? '', paid));
  const text = expect.stringMatching(/^Paid: 2 × .*Still to be paid: 1 × .*Paid: 2 × /);
  expect(await dropPaidCarts()).toEqual({ wasLive: true, partPaid: text });
  const [rest = expect.unreachable()] = useParkedTillStore.getState().sessions;
  for (const sale of [cart(), rest.cart]) {
    expect(sale.items.map(({ quantity }) => quantity)).toEqual([1, 1]);
    // The rest gets a new mark, since the old one stands for a finished payment. Both copies share
    // it, so that paying one of them also settles the other.
    expect([sale.mark, sale.mark === mark]).toEqual([rest.cart.mark, false]);
  }
  // A second look must not take the two paid pieces off again, which the old mark would have
  // caused.
  expect(await dropPaidCarts()).toEqual({ wasLive: false, partPaid: null });
});

it('is back after a restart, and follows a merged customer, live and parked', async () => {
  for (const step of [pauseLiveTill, () => {}]) {
    await add('ctn');
    cart().setCheckout({ customerId: 'loser' });
    step();
  }
  // Comes before the flush, so that the stored sale names the remaining customer too; the restore
  // below would otherwise bring 'loser' back.
  getTill()?.repointCustomer('loser', customerId);
  await flushTillPersist();
  useCartStore.setState(EMPTY_CART);
  await restoreCart();
  expect(cart()).toMatchObject({ storeId, qtyByProductId: { [milk]: 1 }, checkout: { customerId } });
  expect(useParkedTillStore.getState().sessions).toMatchObject([{ checkout: { customerId } }]);
});

describe('a parked sale', () => {
  // Gives the id of the parked sale or, if the pause was refused, the reason, so that a caller can
  // compare the result with 'cap'.
  async function park(): Promise<string> {
    await add('ctn');
    const paused = pauseLiveTill();
    return paused.ok ? paused.session.id : paused.reason;
  }

  it("comes back once, with its customer's book, and what was rung up meanwhile is parked", async () => {
    cart().setCheckout({ customerId, customerName: 'Yaw' });
    const id = await park();
    // The book arrives while the sale is parked at 1100, so the 1000 below can come only from the
    // prices being looked up on resuming.
    await joinPartner('School', 1000);
    // Both taps start before either is done. The calls queue up, so the second looks only after
    // the first has taken the sale off the list, and finds nothing.
    const resuming = Promise.all([resumeParkedTill(id), resumeParkedTill(id)]);
    const [product = expect.unreachable()] = await productService.getProducts(storeId);
    // Rung up while the resume is under way. The live till is read only at the moment of the swap,
    // so these goods are parked and not overwritten.
    cart().addToCart({ product });
    expect(await resuming).toMatchObject([{ ok: true, swapped: true }, { reason: 'not_found' }]);
    expect(cart()).toMatchObject({ items: [{ price_cents: 1000 }], checkout: { customerName: 'Yaw' } });
    // One line differs from what it cost when it was paused, 1100 against 1000, and the cashier is
    // told so.
    expect(cart().priceUpdateNotice?.count).toBe(1);
    expect(cart().items[0]?.unavailable_reason).toBeUndefined();
    expect(useParkedTillStore.getState().sessions.map(({ label }) => label)).toEqual(['Walk-in · 1 item']);
  });

  it('from the van is cut down to what the van holds, whatever the floor has', async () => {
    const userId = useAuthStore.getState().user?.id;
    await add('pc', 5);
    // The floor is set to nothing and the van to three, so that the result shows which of them was
    // asked: the floor would leave 0 of the five, the van leaves 3.
    await run(`UPDATE inventory SET quantity = 0; UPDATE inventory_balances SET quantity_base = 0;
      INSERT INTO inventory_locations (id, store_id, location_type, assigned_user_id) VALUES ('van', '${storeId}', 'agent_bag', '${userId}');
      INSERT INTO inventory_balances (id, location_id, product_id, quantity_base) VALUES ('van', 'van', '${milk}', 3);
      INSERT INTO agent_visits (id, store_id, agent_user_id, status) VALUES ('v', '${storeId}', '${userId}', 'active')`);
    cart().startActiveVisit({ visitId: 'v', customerId, startedAt: '' });
    // Pausing keeps the visit running, and it is this visit that makes the resume measure against
    // the van.
    const paused = pauseLiveTill();
    await resumeParkedTill(paused.ok ? paused.session.id : '');
    expect(cart().items).toMatchObject([{ quantity: 3 }]);
  });

  it('paused on a visit leaves the visit on the till, and is sold to the next customer only when somebody agrees', async () => {
    const visit = { visitId: 'v', customerId, customerName: 'Labadi', startedAt: '', hubAction: 'take_order' };
    cart().startActiveVisit(visit);
    cart().setCheckout({ customerId, customerName: 'Labadi' });
    await add('ctn');
    const agreed = { id: `${milk}:ctn`, unitPriceCents: 900, priorUnitPriceCents: 1100, unitCostCents: null };
    cart().applyAgreedPrices([agreed], APPROVAL);
    const paused = pauseLiveTill();
    const id = paused.ok ? paused.session.id : paused.reason;
    // Only the goods leave with the parked sale. The visit and its customer stay, and by
    // themselves they don't count as work that could be parked.
    expect(cart()).toMatchObject({ items: [], activeVisit: { visitId: 'v' }, checkout: { customerName: 'Labadi' } });
    expect(pauseLiveTill()).toEqual({ ok: false, reason: 'empty' });

    cart().startActiveVisit({ visitId: 'w', customerId: 'other', customerName: 'Spintex', startedAt: '' });
    cart().setCheckout({ customerId: 'other', customerName: 'Spintex' });
    const asked = { reason: 'other_customer', was: 'Labadi', now: 'Spintex' };
    // The question comes before anything is changed: the till is still empty, and the sale is
    // still parked for the second call.
    expect([await resumeParkedTill(id), cart().items]).toMatchObject([asked, []]);
    expect(await resumeParkedTill(id, { isConfirmed: true })).toMatchObject({ ok: true, swapped: false });
    // The agreed 900 was for Labadi, so Spintex pays 1100. The visit is the one running now, but
    // the sale remains the order as which it was parked.
    expect(cart()).toMatchObject({
      items: [{ quantity: 1, price_cents: 1100 }],
      activeVisit: { visitId: 'w', hubAction: 'take_order' },
      checkout: { customerId: 'other', customerName: 'Spintex' },
    });
    // The next sale goes the way for which the register was opened.
    cart().clearCart();
    // The visit was started without a hubAction, so resuming noted 'van_sale' as the way it was
    // opened. Clearing the cart goes back to that, and not to the order that was resumed in
    // between.
    expect(cart()).toMatchObject({ activeVisit: { hubAction: 'van_sale' }, checkout: { fulfillmentMode: 'take_now' } });
  });

  it("loses neither sale in a swap that the device can't store", async () => {
    const id = await park();
    await add('pc', 2);
    await flushTillPersist();
    // Set only after the flush, so that both sales were stored properly and the writes of the swap
    // itself are what fails. The live till has changed by then, so the parked list must still
    // follow in memory.
    vi.spyOn(keyValueStore, 'setItem').mockRejectedValue(new Error('The storage is full'));
    await resumeParkedTill(id);
    expect([prices(), useParkedTillStore.getState().sessions.map(({ label }) => label)]).toEqual([
      [1100],
      ['Walk-in · 2 items'],
    ]);
  });

  it('never changes places with a sale that is being paid', async () => {
    const id = await park();
    await add('pc');
    cart().setPaymentProcessing(true);
    const refusal = { ok: false, reason: 'processing' };
    // Both directions are refused, and the piece that is being paid stays on the till.
    expect([pauseLiveTill(), await resumeParkedTill(id), prices()]).toEqual([refusal, refusal, [100]]);
  });

  it('is one of at most eight, and only for who parked it', async () => {
    const first = await park();
    for (let more = 0; more < 7; more++) await park();
    // One and seven make eight, so the ninth is refused and its carton stays on the till.
    expect([await park(), cart().items.length]).toEqual(['cap', 1]);
    // The end of a session asks nobody.
    await getTill()?.park(useAuthStore.getState().user?.id ?? null);
    expect([useParkedTillStore.getState().sessions.length, cart().items.length]).toEqual([9, 0]);
    useAuthStore.setState(({ user }) => ({ user: user && { ...user, id: owner.id } }));
    // The sale is still in the list, but a resume looks only among those of the signed-in user.
    expect(await resumeParkedTill(first)).toEqual({ ok: false, reason: 'not_found' });
  });

  it("is what becomes of one customer's goods when another's sale begins; those of nobody become theirs", async () => {
    const [ama, kofi] = ['Ama', 'Kofi'].map((name) => ({ id: name, name, phone: null }));
    if (!ama || !kofi) return;
    await add('ctn');
    // Null means that nothing was parked: the goods had no customer yet and simply become Ama's.
    // Kofi's sale then finds goods that belong to somebody else and parks them under her name.
    expect([openSaleFor(storeId, ama), cart().items.length]).toEqual([null, 1]);
    expect(openSaleFor(storeId, kofi)).toMatchObject({ label: 'Ama · 1 item' });
    expect(cart()).toMatchObject({ items: [], checkout: { customerId: 'Kofi', customerName: 'Kofi' } });
    await add('pc');
    cart().setPaymentProcessing(true);
    // Null again, but now because the payment holds the till: Kofi stays its customer.
    expect([openSaleFor(storeId, ama), cart().checkout.customerId]).toEqual([null, 'Kofi']);
  });

  it('waits at its own outlet when the till opens at another', async () => {
    await add('ctn');
    // Going to the outlet where the cart already is must change nothing.
    takeCartTo(storeId);
    expect(prices()).toEqual([1100]);
    takeCartTo('other');
    expect([cart().storeId, cart().items]).toEqual(['other', []]);
    expect(useParkedTillStore.getState().sessions).toMatchObject([{ storeId, cart: { items: [{}] } }]);
  });

  it("doesn't push out what another tab has parked", async () => {
    await flushTillPersist();
    const other = { id: 'of-other-tab', storeId, userId: owner.id, cart: {} };
    // Written straight to the storage, as another tab would do it, so the list in this tab's
    // memory doesn't know of it.
    await keyValueStore.setItem(PARKED_TILLS_STORAGE_KEY, JSON.stringify({ state: { sessions: [other] } }));
    const id = await park();
    await flushTillPersist();
    // The flush must join its own sale to the stored list. Writing only what is in memory would
    // lose the other tab's sale.
    expect(useParkedTillStore.getState().sessions.map((session) => session.id)).toEqual([other.id, id]);
  });
});
