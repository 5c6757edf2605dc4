/*
 * Compares what an outlet's sales, stock movements, customer accounts, cash counts and phones
 * recorded, and returns the mismatches as keyed issues. Control runs through reconcile: it
 * prepares the lookups, reads movements and sales, and packs them with the scope filters into one
 * set of books that the checks read in turn. Their findings are hashed and joined with the latest
 * review under the same key, which tells whether the evidence has moved since. The checks pass
 * nothing to each other, so their order only decides the order of the issues.
 */
import { createHash } from 'node:crypto';
import { addCalendarDay } from '../../../src/lib/dates/calendar-date';
import { businessDateInTimezone, storeLocalDayBounds } from '../../../src/lib/dates/store-timezone';
import { isoWeekdayOfDateKey } from '../../../src/lib/field/workdays';
import { formatShortOrderReference } from '../../../src/lib/orders/order-texts';
import { isPaymentRow } from '../../../src/lib/receivables/credit-balance';
import { countPath, forProduct, MOVEMENTS_ROUTE } from '../../../src/lib/stock/inventory-paths';
import { mapAdjustmentToDocType } from '../../../src/lib/stock/workspace/documents';
import { groupBy } from '../../../src/lib/values/group-by';
import { isTime, type Row, type StoreRow } from '../../data/rows';
import type { Store } from '../../data/store';
import { inPortions } from '../../data/turns';
import { asInput } from '../../http/input';
import { isNothingOf, stockFigure } from '../catalog/products';
import { deviceOverview } from '../device-overview';
import { vanOf } from '../field/vans';
import { zoneOf } from '../outlets';
import { floorOf, roundQuantity } from '../stock/stock';
import { personName } from '../stock/stock-history';
import { cashHeldAt, countsOf, uncountedCash } from './cash-ups';
import { balanceEffect } from './credit';
import { readMoney } from './money-in';
import { CLOSED } from './sales';

export const REVIEWS = 'reconciliation_reviews';
/** Without a period asked for, the week that ends today: that is how vans and tills are settled. */
const SETTLEMENT_DAYS = 7;
const BEST_SELLERS = 5;
const COUNTED_WITHIN_DAYS = 30;

export interface Asked {
  /** Only what this sales rep is answerable for. */
  repId?: string;
  /**
   * First and last business date, both included, as YYYY-MM-DD in the outlet's own timezone.
   * reconcile turns them into moments.
   */
  from: string;
  to: string;
  /** Evidence that whoever asks may not see. */
  hidden?: readonly Evidence[];
}

/**
 * Names the groups of checks that can be withheld. A hidden group is left out of the issues, the
 * scope sentence and the records alike, so a new one needs its place in each of them.
 */
export type Evidence = 'stock' | 'customers' | 'cash';

interface Found {
  /** Stays the same while the fact is the same one, whatever its figures. */
  key: string;
  area: 'stock' | 'customers' | 'money' | 'devices' | 'sales' | 'data';
  kind: 'difference' | 'unknown';
  title: string;
  /** What it is about, a colon, and what was found. */
  detail: string;
  href?: string;
  /** Where it is looked into, in place of `href`: what was reviewed with that isn’t marked as changed. */
  opens?: string;
  /**
   * How far two figures are apart: a quantity for stock, cents for money and customers. Null where
   * no single figure can stand for the issue.
   */
  difference?: number | null;
  evidence?: { id?: string; customerId?: string; at?: string | null }[];
}

/**
 * Both ends are included, so the offsets start from 1. On a Wednesday, ISO weekday 3, "weekly"
 * goes back 1 - 3 = -2 days to Monday. Without a known period it goes back 1 - 7 = -6 days, which
 * makes seven days with today.
 */
export function daysAsked(store: Store, outlet: StoreRow, period: string | null): { from: string; to: string } {
  const to = businessDateInTimezone(store.now(), zoneOf(store, outlet));
  if (period === 'daily') return { from: to, to };
  if (period === 'weekly') return { from: addCalendarDay(to, 1 - isoWeekdayOfDateKey(to)), to };
  if (period === 'monthly') return { from: `${to.slice(0, 7)}-01`, to };
  return { from: addCalendarDay(to, 1 - SETTLEMENT_DAYS), to };
}

const text = (value: unknown) => (typeof value === 'string' ? value : null);
/**
 * JSON keeps the order of the properties, so reordering the fields of an issue changes its hash
 * and makes stored reviews look outdated, even with equal values.
 */
const hashOf = (value: unknown) => createHash('sha256').update(JSON.stringify(value)).digest('hex').slice(0, 24);

/**
 * Table and column pairs that reconcile prepares before any check runs. bestSellers reads sale
 * lines by sale, and customerIssues reads credit rows by customer; a new lookup by column in a
 * check belongs here too.
 */
const LOOKED_UP = [
  ['inventory_adjustments', 'store_id'],
  ['sales', 'store_id'],
  ['sale_items', 'sale_id'],
  ['credit_transactions', 'customer_id'],
] as const;

/**
 * Holds what an outlet's devices recorded against itself: what doesn't match, and what can't be told. Everybody who has
 * Home open asks for it after each sale, so it pauses for all other calls.
 */
export async function reconcile(store: Store, outlet: StoreRow, asked: Asked, pause: () => Promise<void>) {
  const timezone = zoneOf(store, outlet);
  const begins = Date.parse(storeLocalDayBounds(asked.from, timezone).startIso);
  // The start of the day after the last one, so the whole of the last day falls inside, also when
  // a clock change makes it 23 or 25 hours long.
  const ends = Date.parse(storeLocalDayBounds(asked.to, timezone).endExclusiveIso);
  // A missing or unreadable time parses to NaN, fails both comparisons and so lies outside every
  // period.
  const isAsked = (time: unknown) => {
    const at = Date.parse(String(time));
    return at >= begins && at < ends;
  };
  // Without a rep everybody's records pass, also those that name no user.
  const isOf = (userId: unknown) => !asked.repId || userId === asked.repId;
  const shows = (evidence: Evidence) => !asked.hidden?.includes(evidence);
  // Stock is checked at one place only. For a rep without a van this is undefined, and no row that
  // names a location matches it.
  const place = asked.repId ? vanOf(store, outlet.id, asked.repId)?.id : floorOf(store, outlet.id);
  for (const [table, column] of LOOKED_UP) await store.prepare(table, column, pause);
  const moves = await readMoves(store, outlet, place, pause);
  const sales: Row[] = [];
  await inPortions(store.ofOutlet('sales', outlet.id), pause, (portion) => {
    for (const sale of portion) if (isSale(sale) && isAsked(sale.placed_at) && isOf(sale.cashier_id)) sales.push(sale);
  });
  // The one object that the checks share. The filters in it are closures over the period and the
  // rep, so the checks needn't know how either was worked out.
  const books = { store, outlet, repId: asked.repId, place, moves, sales, ends, isAsked, isOf, shows };
  // Worked out once, so that the device issues and the list of devices in the answer can't
  // disagree.
  const devices = devicesOf(books);
  const checks = [
    ...(shows('stock') ? [stockIssues, historyIssues] : []),
    ...(shows('customers') ? [customerIssues, paymentIssues] : []),
    ...(shows('cash') ? [moneyIssues, custodyIssues] : []),
    () => deviceIssues(devices),
    receiptIssues,
  ];
  const found: Found[] = [];
  for (const check of checks) {
    await pause();
    // The defaults come first, so a check overrides them just by naming the field. They are filled
    // in before hashing, which gives an issue without a difference the same shape each time.
    for (const issue of await check(books, pause)) found.push({ difference: null, evidence: [], ...issue });
  }
  await pause();
  // Read after the last pause, so a review saved while the checks ran is still taken into account.
  const reviews = latestReviews(store, outlet);
  // `opens` is taken out before hashing, while `href` stays in. Moving the place where an issue is
  // looked into therefore leaves its review current, but another `href` would mark it as changed.
  const revision = Object.fromEntries(found.map(({ opens: _, ...issue }) => [issue.key, hashOf(issue)]));
  // Puts `opens` in place of `href` only now that the hashes are made, and attaches the review if
  // there is one. A review whose stored hash differs from today's is marked as changed, not
  // dropped.
  const issues = found.map(({ opens, ...issue }) => {
    const review = reviews.get(issue.key);
    return {
      ...issue,
      ...(opens && { href: opens }),
      ...(review && {
        review: {
          ...{ status: review.status, reason: review.reason, at: review.reviewed_at },
          changed: review.evidence !== revision[issue.key],
        },
      }),
    };
  });
  return {
    storeId: outlet.id,
    /** The evidence of each issue, so that a review is out of date only once its own has moved. */
    revision,
    range: { from: asked.from, to: asked.to, timezone },
    scope: scopeOf(books),
    changedSinceReview: issues.some((issue) => issue.review?.changed),
    issues,
    devices,
    records: recordsOf(books),
  };
}

/** By the key of their issue. */
const latestReviews = (store: Store, outlet: StoreRow): Map<unknown, Row> =>
  new Map(
    store
      .ofOutlet(REVIEWS, outlet.id)
      .sort((a, b) => Number(a.number) - Number(b.number))
      .map((review) => [review.issue_key, review]),
  );

/**
 * A name without evidence beside it can't be hidden and is listed for everybody. The order here is
 * the order in the sentence.
 */
const COVERED: readonly (readonly [string, Evidence?])[] = [
  ['stock', 'stock'],
  ['cash', 'cash'],
  ['customers', 'customers'],
  ['sales'],
  ['phones'],
];

/** What isn't looked at must not pass for clean. */
function scopeOf({ store, repId, shows }: Books): string {
  const covered = COVERED.filter(([, evidence]) => !evidence || shows(evidence)).map(([name]) => name);
  // With cash hidden for a whole outlet, this gives "stock, customers, sales and phones", and the
  // sentence becomes "Stock, customers, sales and phones of the whole outlet."
  const names = new Intl.ListFormat('en-GB').format(covered);
  const whose = repId ? (personName(store, repId) ?? 'one sales rep') : 'the whole outlet';
  return `${names.charAt(0).toUpperCase()}${names.slice(1)} of ${whose}.`;
}

interface Books {
  store: Store;
  outlet: StoreRow;
  repId?: string;
  /** A rep answers for their van, everybody else for the floor. */
  place: unknown;
  moves: Moves;
  /** Those asked for. */
  sales: readonly Row[];
  /**
   * In milliseconds, and the first moment that no longer belongs to the period.
   */
  ends: number;
  isAsked(time: unknown): boolean;
  isOf(userId: unknown): boolean;
  shows(evidence: Evidence): boolean;
}

const live = (row: Row) => !row.deleted_at;
/**
 * Keeps deleted sales and those taken back as a whole out of the figures. A return passes, as it
 * is a sale record of its own.
 */
const isSale = (row: Row) => live(row) && !CLOSED.includes(String(row.lifecycle_status));

/** A van's count says so itself; one of the floor is known by its reference. */
const kindOf = (row: Row) => (row.adjustment_type === 'count' ? 'count' : mapAdjustmentToDocType(row));

/**
 * Measured in elapsed time from now, not in calendar days and not from the period asked for. An
 * unreadable time counts as not recent.
 */
const isRecent = (store: Store, time: unknown): boolean =>
  Date.parse(String(time)) >= store.now().getTime() - COUNTED_WITHIN_DAYS * 86_400_000;

interface Moves {
  /**
   * Counts at this place from any time. Whoever uses them narrows them to the period first.
   */
  counts: Row[];
  /** What all movements of a product add up to. */
  sums: ReadonlyMap<unknown, number>;
  /** The recorded stock at the moment of these movements: what is sold while the checks run isn't missing from them. */
  balances: readonly Row[];
  /** Products that have been here for longer than a count holds, without one since. Opening stock is a count. */
  uncounted: ReadonlySet<unknown>;
}

async function readMoves(store: Store, outlet: StoreRow, place: unknown, pause: () => Promise<void>): Promise<Moves> {
  const counts: Row[] = [];
  const sums = new Map<unknown, number>();
  const [earlier, counted] = [new Set<unknown>(), new Set<unknown>()];
  // Balances and adjustments are both fetched before the first pause, so they describe the same
  // moment. An await between the two would let a sale slip in and show up as a gap in the history.
  const balances = store.ofOutlet('inventory_balances', outlet.id).filter((row) => row.location_id === place);
  await inPortions(store.ofOutlet('inventory_adjustments', outlet.id), pause, (portion) => {
    for (const row of portion) {
      if (row.location_id !== place) continue;
      // Adds up movements of every kind and age, since a balance is the result of the whole
      // history. Limiting this to the period would make historyIssues report nearly everything
      // that moved before.
      sums.set(row.product_id, (sums.get(row.product_id) ?? 0) + Number(row.quantity_change));
      const kind = kindOf(row);
      if (kind === 'count') counts.push(row);
      // An old movement proves that the product has been here for long enough; only a recent count
      // or opening clears it. A product that first came ten days ago is in neither set and isn't
      // reported.
      if (!isRecent(store, row.created_at)) earlier.add(row.product_id);
      else if (kind === 'count' || kind === 'opening') counted.add(row.product_id);
    }
  });
  const uncounted = new Set([...earlier].filter((productId) => !counted.has(productId)));
  return { counts, sums, balances, uncounted };
}

/**
 * `href` is the part that is hashed with the issue, `opens` the link that is finally shown.
 */
const movementsOf = (productId: unknown) => ({
  href: `/product/${productId}`,
  opens: forProduct(MOVEMENTS_ROUTE, String(productId)),
});

/** One for each count, however many products differed. What a later count found again isn't missing any more. */
function countIssues({ store, moves, isAsked }: Books, nameOf: (productId: unknown) => string): Found[] {
  // The newest has to come first, because the grouping below takes the first row of each product
  // as its last count. Comparing as text works for ISO times written in the same form.
  const newestFirst = moves.counts
    .filter((row) => isAsked(row.created_at))
    .sort((a, b) => String(b.created_at).localeCompare(String(a.created_at)));
  // Nets the counts of a product within the period. If one found 5 fewer and the next 5 more, the
  // sum is 0 and nothing is reported; with 5 fewer and then 2 more, -3 remains, and it hangs on
  // the later count.
  const ofProducts = [...groupBy(newestFirst, (row) => row.product_id).values()].flatMap(([last, ...earlier]) => {
    const change = roundQuantity([last, ...earlier].reduce((sum, row) => sum + Number(row?.quantity_change), 0));
    return last && !isNothingOf(store, last.product_id, change) ? [{ row: last, change }] : [];
  });
  // Products counted under one reference become one issue. A row without a reference stands alone
  // under its own id.
  const ofCounts = groupBy(ofProducts, ({ row }) => String(row.reference_id ?? row.id));
  return [...ofCounts].flatMap(([countId, lines]): Found[] => {
    const [first, ...others] = lines;
    if (!first) return [];
    // Used in the text and as the difference only if a single product is left. Quantities of
    // different products can't be added up, so several give null.
    const { change } = first;
    const productId = first.row.product_id;
    const name = nameOf(productId);
    return [
      {
        ...{ key: `count:${countId}`, area: 'stock', kind: 'difference' },
        title: 'Physical count differs from recorded stock',
        detail:
          others.length > 0
            ? `${name} and ${others.length} more: the count found other quantities than were recorded.`
            : `${name}: the count found ${stockFigure(store, productId, Math.abs(change))} ${change < 0 ? 'fewer' : 'more'} than was recorded.`,
        ...movementsOf(productId),
        difference: others.length > 0 ? null : change,
        evidence: lines.slice(0, 20).map(({ row }) => ({ id: String(row.id), at: text(row.created_at) })),
      },
    ];
  });
}

function stockIssues(books: Books): Found[] {
  const { store, place, moves } = books;
  const nameOf = (productId: unknown) => text(store.get('products', String(productId))?.name) ?? 'Product';
  const missed = countIssues(books, nameOf);
  // Below zero by more than a rounding remainder. The key holds place and product, so the issue
  // stays the same one while the shortfall grows, and only its hash changes.
  const oversold = moves.balances
    .filter(
      ({ product_id, quantity_base }) =>
        Number(quantity_base) < 0 && !isNothingOf(store, product_id, Number(quantity_base)),
    )
    .map(
      (row): Found => ({
        ...{ key: `below:${place}:${row.product_id}`, area: 'stock', kind: 'difference' },
        title: 'Recorded stock does not cover sales',
        detail: `${nameOf(row.product_id)}: more was sold than was ever recorded as received.`,
        ...movementsOf(row.product_id),
        difference: Number(row.quantity_base),
      }),
    );
  // A rep's answer ends here: products that nobody has counted are only listed for the floor.
  if (books.repId) return [...missed, ...oversold];
  // Where the stock was right, the count changed nothing, but it is noted.
  const isNoted = (productId: string) =>
    isRecent(store, store.get('stock_counts', `${place}:${productId}`)?.count_cutoff);
  // Asks for a balance that isn't nothing, so that nobody is sent to count a product with no
  // recorded stock.
  const isHere = (productId: string) =>
    moves.balances.some(
      (row) => row.product_id === productId && !isNothingOf(store, productId, Number(row.quantity_base)),
    );
  // Only the products sold most in the period are looked at, which keeps the list to five at most.
  const uncounted = bestSellers(books)
    .filter((productId) => moves.uncounted.has(productId) && !isNoted(productId) && isHere(productId))
    .map(
      (productId): Found => ({
        ...{ key: `uncounted:${productId}`, area: 'stock', kind: 'unknown', title: 'Physical stock not checked' },
        detail: `${nameOf(productId)}: sold every day, and not counted for ${COUNTED_WITHIN_DAYS} days.`,
        ...{ href: `/product/${productId}`, opens: countPath(String(place), productId) },
      }),
    );
  return [...missed, ...oversold, ...uncounted];
}

/** What lies at a place is the sum of all that moved there. */
function historyIssues({ store, place, moves }: Books): Found[] {
  return moves.balances.flatMap((row): Found[] => {
    // With 12 recorded and movements of +20, -5 and -4, the sum is 11 and the difference 1. A
    // balance without any movement is compared with 0.
    const difference = roundQuantity(Number(row.quantity_base) - (moves.sums.get(row.product_id) ?? 0));
    if (isNothingOf(store, row.product_id, difference)) return [];
    const name = text(store.get('products', String(row.product_id))?.name) ?? 'Product';
    return [
      {
        ...{ key: `history:${place}:${row.product_id}`, area: 'stock', kind: 'difference' },
        title: 'Stock movement history is incomplete',
        detail: `${name}: what came and went doesn’t add up to the recorded stock.`,
        ...movementsOf(row.product_id),
        difference,
      },
    ];
  });
}

/**
 * Counts sale lines, not quantities: one line of 40 pieces weighs as much as one line of a single
 * piece. Products with equal counts stay in the order in which they were first met.
 */
function bestSellers({ store, sales }: Books): string[] {
  const times = new Map<string, number>();
  for (const sale of sales) {
    for (const line of store.having('sale_items', 'sale_id', String(sale.id))) {
      times.set(String(line.product_id), (times.get(String(line.product_id)) ?? 0) + 1);
    }
  }
  return [...times]
    .sort(([, a], [, b]) => b - a)
    .slice(0, BEST_SELLERS)
    .map(([id]) => id);
}

/**
 * Has to match the note of the credit row letter for letter, or a carried-over balance goes
 * unnoticed.
 */
const OPENING_NOTE = 'Opening balance';

function customerIssues({ store, outlet, isOf }: Books): Found[] {
  const customers = store.ofOutlet('customers', outlet.id).filter((row) => !row.is_default && live(row));
  return customers
    .filter((customer) => isOf(customer.primary_owner_id))
    .flatMap((customer): Found[] => {
      const rows: Row[] = store.having('credit_transactions', 'customer_id', String(customer.id)).filter(live);
      // Summed over the whole life of the account, not the period, because the stored balance
      // covers all of it as well.
      const owed = rows.reduce((sum, row) => sum + balanceEffect(row), 0);
      // In cents. A stored balance of 5000 against records of 4500 gives 500, so the account shows
      // more than its records explain.
      const difference = Number(customer.credit_balance_cents ?? 0) - owed;
      const opening = rows.filter((row) => row.notes === OPENING_NOTE && !row.transaction_id);
      // If the figures agree, an opening balance is only worth a mention while something is still
      // owed. With an opening of 3000 and a payment of 3000, owed is 0 and the customer drops out.
      if (difference === 0 && (opening.length === 0 || owed <= 0)) return [];
      return [
        {
          ...{ key: `balance:${customer.id}`, area: 'customers', title: 'Customer balance needs checking' },
          kind: difference === 0 ? 'unknown' : 'difference',
          detail: `${customer.name}: ${
            difference === 0
              ? 'part of the balance was carried over from an older book, and no sale here explains it.'
              : 'the balance isn’t what the account’s records add up to.'
          }`,
          href: `/customer/${customer.id}`,
          difference: difference || null,
          evidence: (difference === 0 ? opening : rows).slice(0, 20).map((row) => ({
            ...{ id: String(row.id), customerId: String(customer.id), at: text(row.created_at) },
          })),
        },
      ];
    });
}

function moneyIssues({ store, outlet, isAsked, isOf }: Books): Found[] {
  // A count belongs to the period in which it ended, even if it covers days before that.
  const counts = countsOf(store, outlet.id).filter((row) => isAsked(row.period_end) && isOf(row.seller_user_id));
  const evidenceOfCount = (row: Row) => [{ id: String(row.id), at: text(row.period_end) }];
  const nameOf = (row: Row) => personName(store, row.seller_user_id) ?? 'Somebody';
  const short = counts
    .filter((row) => Number(row.cash_variance_cents) !== 0)
    .map(
      (row): Found => ({
        ...{ key: `cash:${row.id}`, area: 'money', kind: 'difference', title: 'Cash count differs from expected' },
        detail: `${nameOf(row)}: the drawer held ${Number(row.cash_variance_cents) < 0 ? 'less' : 'more'} than was taken.`,
        href: '/cash-up',
        difference: Number(row.cash_variance_cents),
        evidence: evidenceOfCount(row),
      }),
    );
  // The till knew of sales that the server hadn't got when the cash was counted.
  const late = counts
    .filter((row) => row.server_expected_cents != null && row.server_expected_cents !== row.cash_expected_cents)
    .map(
      (row): Found => ({
        ...{ key: `late:${row.id}`, area: 'sales', kind: 'difference', title: 'A sale arrived after this period' },
        detail: `${nameOf(row)}: when the cash was counted, not every sale had been sent yet.`,
        href: '/cash-up',
        difference: Number(row.cash_expected_cents) - Number(row.server_expected_cents),
        evidence: evidenceOfCount(row),
      }),
    );
  // One count can appear in both lists, under `cash:` and under `late:`. If the till expected
  // 20000 and the server knew of 17500, the late difference is 2500, whatever the drawer held.
  return [...short, ...late];
}

/** Cash that somebody took until the end of the range, and no count covers. */
async function custodyIssues({ store, outlet, ends, isOf }: Books, pause: () => Promise<void>): Promise<Found[]> {
  // The end of the range is exclusive, so one millisecond is taken off to stay within the last
  // day. For a range that includes today, now is earlier and wins.
  const moment = new Date(Math.min(ends - 1, store.now().getTime())).toISOString();
  // Read once for the whole outlet and handed to each member's calculation, instead of being read
  // again for everyone.
  const money = await readMoney(store, outlet.id, uncountedCash(store, outlet.id, moment), pause);
  return store
    .ofOutlet('store_members', outlet.id)
    .filter(({ user_id }) => isOf(user_id) && cashHeldAt(store, outlet.id, user_id, moment, money) !== 0)
    .map(
      ({ user_id }): Found => ({
        ...{ key: `custody:${user_id}`, area: 'money', kind: 'unknown' },
        title: 'Cash custody is not fully documented',
        detail: `${personName(store, user_id) ?? 'Somebody'}: cash from sales hasn’t been counted yet.`,
        href: '/cash-up',
      }),
    );
}

/** Payments that stand in no day's money, and those for a sale that never came. */
function paymentIssues({ store, outlet, isAsked, isOf }: Books): Found[] {
  const nameOf = (row: Row) => text(store.get('customers', String(row.customer_id))?.name) ?? 'A customer';
  const now = store.now().toISOString();
  return store
    .ofOutlet('credit_transactions', outlet.id)
    .filter((row: Row) => live(row) && isOf(row.recorded_by))
    .flatMap((row: Row): Found[] => {
      const about = {
        ...({ area: 'data', kind: 'unknown', href: `/customer/${row.customer_id}` } as const),
        evidence: [{ id: String(row.id), customerId: String(row.customer_id), at: text(row.created_at) }],
      };
      // A time in the future counts as undated too, since no payment can have been made then.
      const isDated = isTime(row.created_at) && Date.parse(row.created_at) <= Date.parse(now);
      // Comes before the test of the period on purpose: without a usable date the payment lies in
      // no period, and would otherwise never be reported.
      if (!isDated && isPaymentRow(row)) {
        const detail = `${nameOf(row)}: a payment has no date that can be right, so no day counts it.`;
        return [{ ...about, key: `undated:${row.id}`, title: 'Payment timing is incomplete', detail }];
      }
      const saleId = text(row.transaction_id);
      // Looks in both tables, as a till sale is written to each of them under the same id.
      const isMissing = saleId && !store.get('sales', saleId) && !store.get('transactions', saleId);
      if (!isMissing || !isAsked(row.created_at)) return [];
      const detail = `${nameOf(row)}: the account names receipt ${formatShortOrderReference(saleId)}, which never arrived.`;
      return [{ ...about, key: `sale:${row.id}`, title: MISSING_SALE, detail }];
    });
}

const MISSING_SALE = 'A saved reference has no matching sale';

/** Receipt numbers that a review gives as its reason, and nobody can look up. */
function receiptIssues({ store, outlet, repId, isAsked }: Books): Found[] {
  if (repId) return [];
  // Goes by the latest review of each issue, so a wrong receipt number disappears from here once a
  // newer review replaces it.
  const named = [...latestReviews(store, outlet).values()]
    .filter((review) => isAsked(review.reviewed_at) && Array.isArray(review.references))
    .flatMap((review) => [review.references].flat().map((reference) => ({ review, reference: String(reference) })));
  if (named.length === 0) return [];
  // Takes sales of any date and state, because a review may well name an older or a voided one.
  // Both sides go through the same formatting, so a full id and its short form meet.
  const receipts = new Set(store.ofOutlet('sales', outlet.id).map(({ id }) => formatShortOrderReference(String(id))));
  return named
    .filter(({ reference }) => !receipts.has(formatShortOrderReference(reference)))
    .map(
      ({ review, reference }): Found => ({
        ...{ key: `receipt:${review.id}:${reference}`, area: 'data', kind: 'unknown', title: MISSING_SALE },
        detail: `Receipt ${reference}: a review names it, and there is no such sale.`,
        evidence: [{ id: String(review.id), at: text(review.reviewed_at) }],
      }),
    );
}

function devicesOf({ store, outlet, isOf }: Books) {
  const recent = deviceOverview(store, outlet);
  const usersOf = (device: Row) =>
    [
      device.usualAccount,
      device.lastAccount,
      ...(Array.isArray(device.otherAccounts) ? device.otherAccounts : []),
    ].flatMap((account) => (account && typeof account === 'object' && 'userId' in account ? [account.userId] : []));
  // A device that names no account is shown to every rep, as nobody can tell whose it is. A shared
  // one is shown to each rep who used it.
  const active = recent
    .filter((device) => usersOf(device).length === 0 || usersOf(device).some(isOf))
    .map((device) => {
      const queue = device.queue ? asInput(device.queue) : null;
      // Failed uploads count as waiting: with 0 pending and 2 failed, the phone still holds 2
      // records that the server lacks.
      const waits = Number(queue?.pending ?? 0) + Number(queue?.failed ?? 0) > 0;
      return {
        id: String(device.deviceId),
        label: text(device.label) || text(device.hardwareLabel) || 'Phone',
        state: queue ? (waits ? 'waiting' : 'reported_empty') : 'no_report',
        lastContact: text(device.lastSeenAt),
        reportedAt: text(queue?.reportedAt),
        pending: queue?.pending ?? null,
        failed: queue?.failed ?? null,
        scope: new Set(usersOf(device)).size > 1 ? 'Shared-device queue' : 'Own queue',
      };
    });
  // Built from the devices before they are filtered by rep. Otherwise a phone left out above as
  // somebody else's could come back below as idle.
  const known = new Set(recent.map((device) => device.deviceId));
  const idle = store
    .ofOutlet('store_devices', outlet.id)
    .filter((device) => !device.deleted_at && !known.has(device.device_id) && isOf(device.last_used_by))
    .map((device) => ({
      ...{ id: String(device.device_id), label: text(device.device_name) || 'Phone', state: 'idle', scope: '' },
      ...{ lastContact: text(device.last_seen_at), reportedAt: null, pending: null, failed: null },
    }));
  return [...active, ...idle];
}

function deviceIssues(devices: ReturnType<typeof devicesOf>): Found[] {
  // Idle phones are listed in the answer but raise no issue.
  const active = devices.filter(({ state }) => state !== 'idle');
  return active.flatMap((device): Found[] => {
    // The key is the same for both kinds of device issue. If a phone goes from waiting to no
    // report, its review is marked as changed; if only the number waiting changes, it isn't, as
    // the text leaves that number out.
    const issue = { key: `device:${device.id}`, area: 'devices', evidence: [] } as const;
    if (device.state === 'waiting') {
      const detail = `${device.label}: sales or other records haven’t been sent yet.`;
      return [{ ...issue, kind: 'unknown', title: 'Device has uploads waiting', detail, evidence: [] }];
    }
    if (device.state === 'reported_empty') return [];
    const detail = `${device.label}: it was used, but hasn’t said what it still holds.`;
    return [{ ...issue, kind: 'unknown', title: 'Device information is incomplete', detail, evidence: [] }];
  });
}

/** What the checks were made on. */
function recordsOf(books: Books) {
  const { store, outlet, moves, sales, isAsked, isOf, shows } = books;
  const counts = countsOf(store, outlet.id).filter((row) => isAsked(row.period_end) && isOf(row.seller_user_id));
  const sum = (rows: readonly Row[], column: string) =>
    rows.reduce((total, row) => total + Number(row[column] ?? 0), 0);
  // One entry for each counted row, not netted by product as in the issues, so a difference that a
  // later count cancelled can still be seen here.
  const counted = moves.counts
    .filter((row) => isAsked(row.created_at))
    .sort((a, b) => String(b.created_at).localeCompare(String(a.created_at)));
  // Hidden evidence leaves its field out altogether, so a reader can tell "not shown" from a sum
  // of 0.
  return {
    // A return lowers the money, and is no sale.
    sales: {
      count: sales.filter((sale) => Number(sale.total_cents) >= 0).length,
      totalCents: sum(sales, 'total_cents'),
    },
    ...(shows('cash') && {
      money: {
        counts: counts.length,
        expectedCents: sum(counts, 'cash_expected_cents'),
        countedCents: sum(counts, 'cash_counted_cents'),
      },
    }),
    ...(shows('stock') && {
      stock: counted.map((row) => ({
        id: String(row.id),
        name: text(store.get('products', String(row.product_id))?.name) ?? 'Product',
        change: Number(row.quantity_change),
        at: text(row.created_at),
      })),
    }),
  };
}
