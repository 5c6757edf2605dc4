/*
 * Plays the trade of a shop: tradeDay brings in goods, draws the times of the day's sales and has
 * them sold in order, with a debt paid now and then. A sale starts from a deal, given or drawn,
 * and a basket that is checked against the stock; from these come the totals, the sale, its stock
 * movements and, if something is owed, a row on the customer's account. payDebt later answers such
 * a row with a payment. The functions share one store, one random source and one clock, and the
 * clock has to be set before the rows of a step are written.
 */
import { bookCentsOf, bookPriceOf } from '../books/catalog/price-books';
import { postCredit } from '../books/money/credit';
import { countPurchase, recordSale } from '../books/money/sales';
import { settleOrder } from '../books/orders/settle-order';
import { balanceAt, floorOf, moveStock } from '../books/stock/stock';
import type { Row, StoreRow } from '../data/rows';
import type { Store, Writer } from '../data/store';
import { abbreviationOf, baseUnitOf, type Stocked } from './catalog';
import type { Team } from './people';
import type { Random } from './random';

export interface Trade {
  store: Store;
  write: Writer;
  random: Random;
  /** Moves the time at which rows are written. */
  setClock: (time: Date) => void;
}

export interface Shop {
  outlet: StoreRow;
  team: Team;
  customers: Row[];
  products: readonly Stocked[];
  /** Sales on an ordinary day. */
  busy: number;
}

const MINUTE = 60_000;
export const DAY = 24 * 60 * MINUTE;
const OPENS_AT = 7.5 * 60 * MINUTE;
const MINUTES_OPEN = 690;
/**
 * The rates add up to 20, and three other places count on that: default_tax_rate, the division by
 * 1.2 on sold lines and the division by 20 in shareTax. They have to change together.
 */
const TAXES = [
  { code: 'VAT', name: 'VAT', rate_percent: 15 },
  { code: 'NHIL', name: 'NHIL', rate_percent: 2.5 },
  { code: 'GETFUND', name: 'GETFund', rate_percent: 2.5 },
];

export const TAX_CONFIGURATION = {
  taxes_enabled: true,
  tax_included: true,
  components: TAXES.map((tax) => ({ ...tax, enabled: true })),
  jurisdiction: 'GH',
  default_tax_rate: 20,
};

/** One day of a shop, up to `until`: goods come in before it opens, then people buy, and some pay what they owed. */
export function tradeDay(trade: Trade, shop: Shop, day: Date, until: Date): void {
  // `day` has to be midnight UTC: opening is then 7:30, the last sales fall at about 19:00, and
  // getUTCDay below names the same day.
  const opening = day.getTime() + OPENS_AT;
  // At night that is yet to come, and a count that is made now would leave it out.
  restock(trade, shop, new Date(Math.min(day.getTime() + 6 * 60 * MINUTE, until.getTime())));
  const isSunday = day.getUTCDay() === 0;
  // For a shop with 50 busy sales a Sunday has 20, and a weekday on which 0.4 is drawn has 50 *
  // (0.8 + 0.2) = 50.
  const sales = Math.round(shop.busy * (isSunday ? 0.4 : 0.8 + trade.random.next() * 0.5));
  const times = Array.from({ length: sales }, () => opening + trade.random.between(0, MINUTES_OPEN) * MINUTE);
  // Sorting keeps the rows in the order of time, and lets the loop end at the first sale that lies
  // past `until`.
  for (const time of times.sort((a, b) => a - b)) {
    if (time > until.getTime()) return;
    sell(trade, shop, new Date(time));
    if (trade.random.chance(0.05)) collectDebt(trade, shop, new Date(time + MINUTE));
  }
}

/** Whatever runs low is bought by the pack. */
function restock({ store, write, random, setClock }: Trade, { outlet, team, products }: Shop, time: Date): void {
  setClock(time);
  const floor = floorOf(store, outlet.id) ?? '';
  // One id for the whole round, so that all products brought in together refer to the same
  // delivery.
  const delivery = random.id();
  for (const product of products) {
    const size = product.pack?.size ?? 12;
    const least = Math.max(size, 24);
    const onFloor = balanceAt(store, outlet.id, product.id, floor);
    // A product without an inventory row was never stocked here: it gets its opening stock
    // whatever the floor holds.
    const isNew = store.get('inventory', `${outlet.id}:${product.id}`) === undefined;
    if (!isNew && onFloor >= least) continue;
    // Fills up to twice the least, and a few packs more. With packs of 12 and 10 pieces left,
    // least is 24, so ceil(38 / 12) = 4 packs are needed; if 2 more are drawn, 72 pieces come in.
    const packs = Math.ceil((least * 2 - onFloor) / size) + random.between(1, 4);
    moveStock(write, store, {
      id: random.id(),
      storeId: outlet.id,
      productId: product.id,
      change: packs * size,
      type: isNew ? 'received' : 'consignment',
      reason: isNew ? 'Opening stock' : 'Delivery',
      reference: { type: isNew ? 'opening' : 'consignment', id: delivery },
      by: team.storekeeper,
    });
  }
}

interface Deal {
  /**
   * Undefined for somebody who buys without being known. A deal that leaves money owed needs a
   * customer, as the debt is written to their account.
   */
  customer: Row | undefined;
  method: string;
  /** Booked for delivery: its goods stay until it is packed. */
  isOrder?: boolean;
  /**
   * A lower bound for the draws, not for the lines: a product drawn twice counts once, and one
   * that is out of stock drops out.
   */
  leastLines?: number;
  /** Half is paid at the till, and the rest goes on the account. */
  isPartPaid?: boolean;
  coupon?: { code: string; percent_off: number };
  /** Whose member it is, and by which price book they buy. */
  partner?: { id: string; bookId: string };
  /** Sold on a sales rep's visit, out of their van. */
  visit?: { id: string; vanId: string };
}

/** What the ledger says of a sale that isn't paid at the till. */
const CHARGE_NOTES = new Map([
  ['on_account', 'On account sale'],
  ['cheque', 'Cheque sale'],
]);

function anyDeal({ random }: Trade, { customers }: Shop): Deal {
  const customer = random.chance(0.45) ? random.pick(customers) : undefined;
  // Goods on account go to known businesses here, never to a customer who wasn't picked.
  if (customer?.party_type === 'business' && random.chance(0.5)) return { customer, method: 'on_account' };
  return { customer, method: random.pick(['cash', 'cash', 'cash', 'mobile_money', 'mobile_money', 'card']) };
}

/**
 * Without a deal one is drawn. Returns undefined, with nothing written but the clock moved, if no
 * product in the basket is in stock.
 */
export function sell(
  trade: Trade,
  shop: Shop,
  time: Date,
  { customer, method, isOrder, leastLines = 1, isPartPaid, coupon, partner, visit } = anyDeal(trade, shop),
): Row | undefined {
  const { store, write, random, setClock } = trade;
  const { outlet, team } = shop;
  setClock(time);
  const at = time.toISOString();
  const id = random.id();
  // An order is packed later, so even on a visit its goods are looked up on the shop floor and not
  // in the van.
  const goodsTaken = basket(trade, shop, leastLines, isOrder ? undefined : visit?.vanId);
  // Book prices go in before anything is added up, so that the coupon and the tax are worked out
  // from what the partner really pays.
  const lines = partner ? goodsTaken.map((line) => atBookPrice(store, line, partner.bookId)) : goodsTaken;
  if (lines.length === 0) return undefined;
  const goods = lines.reduce((sum, line) => sum + line.subtotal_cents, 0);
  const discount = Math.round((goods * (coupon?.percent_off ?? 0)) / 100);
  const total = goods - discount;
  // The tax shrinks with the discount. Goods of 1200 with 200 tax in them and 10 percent off make
  // a total of 1080, of which 200 * 1080 / 1200 = 180 is tax and 900 is the subtotal.
  const subtotal = total - Math.round((lines.reduce((sum, line) => sum + line.tax_cents, 0) * total) / goods);
  const charge = isPartPaid ? 'Partial payment for transaction' : CHARGE_NOTES.get(method);
  // An odd cent falls on the account: of 1001 part paid, 501 is owed and 500 received. A cheque is
  // owed in full on the ledger, although the sale itself is marked completed.
  const owed = isPartPaid ? Math.ceil(total / 2) : charge ? total : 0;
  const cashierId = random.pick(team.cashiers);
  // Stock moves in base units, so one pack of 12 takes off 12. An order passes no movements, and a
  // sale on a visit names the van as the place they leave.
  const sale = recordSale(write, store, {
    header: {
      id,
      store_id: outlet.id,
      cashier_id: cashierId,
      customer_id: customer?.id ?? null,
      ...(visit && { visit_id: visit.id }),
      ...(partner && { partner_id: partner.id, price_book_id: partner.bookId }),
      subtotal_cents: subtotal,
      tax_cents: total - subtotal,
      ...(coupon && { discount_cents: discount }),
      total_cents: total,
      total_amount_cents: total,
      payment_method: method,
      payment_status: method === 'on_account' ? 'pending' : 'completed',
      notes: null,
      metadata: {
        amountReceivedCents: total - owed,
        ...(isPartPaid && { isPartial: true }),
        ...(coupon && { coupon_code: coupon.code, coupon_discount_cents: discount }),
        ...(visit && { visit_id: visit.id }),
        fulfillment_status: isOrder ? 'placed' : 'not_required',
        source: {
          type: 'pos',
          platform: 'pos',
          channel: visit ? 'field' : 'in_store',
          ...(visit && { visit_id: visit.id }),
          ...(isOrder && { fulfillment_mode: 'deliver_later' }),
        },
      },
      tax_breakdown: { pricing_mode: 'inclusive_flat', components: shareTax(total - subtotal) },
      created_at: at,
    },
    lines,
    movements: (isOrder ? [] : lines).map((line) => ({
      adjustment_id: random.id(),
      product_id: line.product_id,
      quantity_change: -line.base_quantity,
      ...(visit && { location_id: visit.vanId }),
    })),
    idempotencyKey: random.id(),
  });
  countPurchase(write, store, sale);
  // collectDebt finds its rows by the start of these notes, "On account sale", so that wording has
  // to stay the same in both places.
  if (charge) {
    postCredit(write, store, {
      id: random.id(),
      customer_id: customer?.id,
      store_id: outlet.id,
      transaction_id: id,
      amount_cents: owed,
      type: 'debit',
      notes: `${charge} ${id}`,
      recorded_by: cashierId,
      created_at: at,
    });
  }
  return sale;
}

function basket({ store, random }: Trade, { outlet, products }: Shop, leastLines: number, vanId?: string) {
  const place = vanId ?? floorOf(store, outlet.id) ?? '';
  // The set keeps a product from being sold on two lines, each of which would be checked against
  // the same stock. `leastLines` must not be above 5.
  const chosen = new Set(Array.from({ length: random.between(leastLines, 5) }, () => random.pick(products)));
  return [...chosen].flatMap((product) => {
    const takesPack = product.pack && product.packId && random.chance(0.25);
    // The quantity counts what the customer picks, and the factor turns it into base units: a pack
    // of 12 is quantity 1 and base quantity 12.
    const factor = takesPack ? (product.pack?.size ?? 1) : 1;
    const quantity = takesPack ? 1 : random.between(1, product.isWeighed ? 12 : 4) * (product.least ?? 1);
    const unit = (takesPack && product.pack?.unit) || baseUnitOf(product);
    // Nobody sells what isn't there.
    if (balanceAt(store, outlet.id, product.id, place) < quantity * factor) return [];
    const price = takesPack ? (product.packPrice ?? product.price) : product.price;
    const total = Math.round(price * quantity);
    // Prices include the tax, so it is taken out of the total: 1200 / 1.2 leaves 1000, and 200 is
    // tax.
    return [
      {
        id: random.id(),
        product_id: product.id,
        product_name: product.name,
        quantity,
        selected_quantity: quantity,
        base_quantity: quantity * factor,
        conversion_factor: factor,
        selected_uom_id: (takesPack ? product.packId : product.pieceId) ?? null,
        selected_uom_name: unit,
        selected_uom_abbreviation: abbreviationOf(unit),
        unit_price_cents: price,
        subtotal_cents: total,
        tax_cents: product.isTaxExempt ? 0 : total - Math.round(total / 1.2),
        price_source: 'public',
        public_unit_price_cents: price,
        metadata: { sku: product.sku, barcode: product.barcode },
      },
    ];
  });
}

type SoldLine = ReturnType<typeof basket>[number];

function atBookPrice(store: Store, line: SoldLine, bookId: string): SoldLine {
  // Looked up by unit as well, so a pack and a single piece can have different prices in the book.
  // Without a price there the line stays at the public one.
  const price = bookCentsOf(bookPriceOf(store, bookId, line.product_id, line.selected_uom_id));
  if (price === null) return line;
  const total = Math.round(price * line.quantity);
  // The old unit price is kept as the public price. Zero tax is the sign of an exempt product
  // here, so it stays zero at the new price.
  return {
    ...line,
    unit_price_cents: price,
    subtotal_cents: total,
    tax_cents: line.tax_cents === 0 ? 0 : total - Math.round(total / 1.2),
    price_source: 'price_book',
    public_unit_price_cents: line.unit_price_cents,
  };
}

/** The last component takes what rounding left over. */
function shareTax(tax: number) {
  let left = tax;
  return TAXES.map((component, index) => {
    // A tax of 50 gives 37.5, rounded to 38, then 6.25, rounded to 6, and the last gets the
    // remaining 6, so the parts still add up to 50.
    const cents = index === TAXES.length - 1 ? left : Math.round((tax * component.rate_percent) / 20);
    left -= cents;
    return { ...component, cents };
  });
}

/** Somebody pays the oldest sale that is still open on their account. */
function collectDebt(trade: Trade, { outlet, team }: Shop, time: Date): void {
  const { store } = trade;
  const paid = new Set(store.ofOutlet('payment_allocations', outlet.id).map((share) => share.sale_id));
  // Takes the first row that fits, so "oldest" rests on rows coming in the order they were
  // written. A sale with any allocation counts as paid, and one from the last nine days is left
  // alone.
  const oldest = store
    .ofOutlet('credit_transactions', outlet.id)
    .find(
      (row) =>
        String(row.notes).startsWith('On account sale') &&
        !paid.has(row.transaction_id) &&
        time.getTime() - Date.parse(String(row.created_at)) > 9 * DAY,
    );
  if (!oldest) return;
  payDebt(trade, oldest, { recorded_by: team.cashiers[0] }, time);
}

/** `debt` is the account's row of a sale, `by` what the payment says of who took it. */
export function payDebt({ store, write, random, setClock }: Trade, debt: Row, by: Row, time: Date): void {
  const { customer_id, store_id, transaction_id, amount_cents } = debt;
  setClock(time);
  const shared = { customer_id, store_id, recorded_by: by.recorded_by, created_at: time.toISOString() };
  // The ledger counts debts as positive and payments as negative: a debt of 5000 is answered by
  // -5000. `by` is spread after the shared columns, so it can add to or replace them, but not the
  // amount or type below it.
  const payment = postCredit(write, store, {
    ...shared,
    id: random.id(),
    ...by,
    transaction_id: null,
    amount_cents: -Number(amount_cents),
    type: random.pick(['payment', 'payment', 'mobile_money']),
    notes: null,
  });
  // The payment itself names no sale; this row ties the two together, with a positive amount, and
  // is what keeps collectDebt from choosing the sale again.
  write.put('payment_allocations', {
    ...shared,
    id: random.id(),
    credit_transaction_id: payment.id,
    sale_id: transaction_id,
    amount_cents,
    status: 'applied',
    server_note: null,
  });
  // Comes last, when both the payment and its allocation are written.
  settleOrder(write, store, String(transaction_id));
}
