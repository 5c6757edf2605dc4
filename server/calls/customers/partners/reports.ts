/*
 * Answers four calls about what partners' members bought: totals and single lines, each for till
 * sales and for orders. `find` picks the sales by partner, outlet, kind and day, and lineOf turns
 * one into its figures, first taking out goods that never came and then working out the savings on
 * the rest. Totals are sums over the same lines, so both views rest on one calculation.
 */
import { businessDateInTimezone } from '../../../../src/lib/dates/store-timezone';
import { formatShortOrderReference } from '../../../../src/lib/orders/order-texts';
import { bookSavingsCents } from '../../../../src/lib/pricing/book-savings';
import { isVoided } from '../../../../src/lib/reports/sale-rules';
import { unpaidShortSupplyCents } from '../../../../src/lib/sales/unpaid-goods';
import { saleRowIsReturn } from '../../../../src/lib/sales/void-rules';
import { atNamedOutlet, ownRow } from '../../../auth/access';
import { partnersOf } from '../../../books/customers/partners';
import { isClosed, standingReturnsOf } from '../../../books/money/undo';
import { zoneOf } from '../../../books/outlets';
import { isFigure, type Row } from '../../../data/rows';
import { asInput } from '../../../http/input';
import { optionalDay, queryInput } from '../../../http/query';
import type { Call, Router } from '../../../http/router';
import type { Services } from '../../../services';

/**
 * Caps the list of lines but not the totals, which tell through is_partial that the list is
 * shorter than what was found.
 */
const MOST_LINES = 500;

/**
 * A value that is no figure counts as 0, so one incomplete row can't turn a whole sum into NaN.
 */
const cents = (value: unknown) => (isFigure(value) ? value : 0);

/** What is brought to the customer later is an order; the rest was sold and handed over at the till. */
const isOrder = (sale: Row) =>
  asInput(sale.source).fulfillment_mode === 'deliver_later' || /^(marketplace|online)/.test(String(sale.channel));

/** What partners' members bought and saved. A sale stands in one of the two reports. */
export function partnerReportCalls(routes: Router, services: Services): void {
  const { store } = services;

  /** What never came, and was refunded or not paid for at the door. What was brought back was bought. */
  const neverBoughtCents = (sale: Row) => {
    // A closed sale has nothing taken off here.
    if (isClosed(sale)) return 0;
    // Only return lines marked notSupplied count; goods brought back by the customer stay bought.
    const refunded = standingReturnsOf(store, sale)
      .flatMap(({ id }) => store.having('transaction_items', 'transaction_id', id))
      .map((line) => asInput(line.metadata))
      .reduce((sum, { notSupplied, valueCents }) => sum + (notSupplied ? cents(valueCents) : 0), 0);
    // Capped at the sale's total, so at most the whole sale drops out.
    return Math.min(cents(sale.total_cents), unpaidShortSupplyCents(sale, sale.source) + refunded);
  };

  /** As the receipt says it: what the coupon took off, and the partner's prices. */
  const savingsOf = (sale: Row, neverBought: number) => {
    const currency = store.get('stores', String(sale.store_id))?.currency_code;
    const lines = store.having('sale_items', 'sale_id', sale.id).filter((line) => !line.deleted_at);
    const savings = cents(sale.discount_cents) + bookSavingsCents(lines, currency);
    // A sale with nothing missing ends here. A total of 0 does too, as the cap above makes
    // neverBought 0, so the division below never has 0 under it.
    if (neverBought === 0) return savings;
    // Scales each line down to its missing part: 3 of 10 missing from a subtotal of 5000 gives
    // 1500. The savings on that part are then taken off.
    const missing = lines.map((line) => {
      const quantity = cents(line.unavailable_selected_quantity);
      return { ...line, quantity, subtotal_cents: (cents(line.subtotal_cents) * quantity) / Number(line.quantity) };
    });
    // The coupon shrinks by the share that never came: with 600 off, a total of 8000 and 2000
    // missing, 150 of it is not counted.
    const coupon = (cents(sale.discount_cents) * neverBought) / cents(sale.total_cents);
    return Math.round(savings - coupon - bookSavingsCents(missing, currency));
  };

  // Shared by totals and lines, so both choose the same sales and ask for the same right.
  function find(call: Call, kind: 'sales' | 'orders') {
    const { outlet } = atNamedOutlet(services, call, 'partners:read');
    const query = queryInput(call);
    const isAll = query.all_dates === '1';
    // all_dates=1 overrides any from and to that came with it.
    const [from, to] = isAll ? [] : [optionalDay(query, 'from'), optionalDay(query, 'to')];
    const zone = zoneOf(store, outlet);
    const partners = query.partner_id
      ? [ownRow(store, outlet, 'partners', query.partner_id, 'partner')]
      : partnersOf(store, outlet.merchant_id);
    const isAsked = (sale: Row) => {
      if (sale.store_id !== outlet.id || sale.deleted_at || isOrder(sale) !== (kind === 'orders')) return false;
      // Returns appear in neither report; they count only through what they refund.
      if (saleRowIsReturn(asInput(sale.source).type, sale.total_cents)) return false;
      // Voided sales vanish altogether, while cancelled orders pass, so that they can be listed.
      if (kind === 'sales' && isVoided({ lifecycleStatus: String(sale.lifecycle_status ?? '') })) return false;
      if (!from && !to) return true;
      // The day is the one in the outlet's time zone, so a sale shortly after midnight there falls
      // on the new day. Both ends of the range are included.
      const day = businessDateInTimezone(new Date(String(sale.placed_at ?? sale.created_at)), zone);
      return (!from || day >= from) && (!to || day <= to);
    };
    const found = partners
      .flatMap((partner) =>
        store
          .having('sales', 'partner_id', partner.id)
          .filter(isAsked)
          .map((sale) => ({ sale, partner })),
      )
      .sort((a, b) => (String(a.sale.placed_at) < String(b.sale.placed_at) ? 1 : -1));
    return { found, outlet };
  }

  // Gross is what the goods received would have cost at public prices: paid, less what never came,
  // plus saved. A sale paid with 7650 after savings of 1350 gives 9000.
  const lineOf = ({ sale, partner }: { sale: Row; partner: Row }) => {
    const neverBought = neverBoughtCents(sale);
    const savings = savingsOf(sale, neverBought);
    return {
      placed_at: sale.placed_at ?? sale.created_at,
      customer_name: sale.customer_id ? (store.get('customers', String(sale.customer_id))?.name ?? null) : null,
      partner_id: partner.id,
      partner_name: partner.name,
      gross_cents: cents(sale.total_cents) - neverBought + savings,
      savings_cents: savings,
    };
  };

  for (const kind of ['sales', 'orders'] as const) {
    routes.get(`/stores/:storeId/partners/${kind}/report`, (call) => {
      const { found, outlet } = find(call, kind);
      // What was cancelled is listed, and counts for nothing.
      const counted = found.filter(({ sale }) => !isVoided({ lifecycleStatus: String(sale.lifecycle_status ?? '') }));
      const lines = counted.map(lineOf);
      return {
        data: {
          count: counted.length,
          customer_count: new Set(counted.map(({ sale }) => sale.customer_id)).size,
          gross_cents: lines.reduce((sum, line) => sum + line.gross_cents, 0),
          savings_cents: lines.reduce((sum, line) => sum + line.savings_cents, 0),
          is_partial: found.length > MOST_LINES,
          currency_code: outlet.currency_code,
        },
      };
    });

    routes.get(`/stores/:storeId/partners/${kind}/lines`, (call) => {
      // The sales are already sorted newest first, so the cap drops the oldest.
      const found = find(call, kind).found.slice(0, MOST_LINES);
      return { data: { lines: found.map((one) => ({ ...refOf(one.sale, kind), ...lineOf(one) })) } };
    });
  }
}

function refOf(sale: Row, kind: 'sales' | 'orders') {
  const ref = formatShortOrderReference(String(sale.id));
  if (kind === 'sales') return { sale_id: sale.id, receipt_number: ref };
  // A cancellation outranks whatever stage the delivery had reached.
  const isCancelled = isVoided({ lifecycleStatus: String(sale.lifecycle_status ?? '') });
  return { order_id: sale.id, order_ref: ref, status: isCancelled ? 'cancelled' : (sale.fulfillment_status ?? null) };
}
