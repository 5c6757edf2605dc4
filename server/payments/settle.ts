/*
 * Carries a provider payment from pending to its end and books the money it brought. Whoever asks
 * for a payment gets it as it stands; once its waiting time has passed, the asking itself ends it
 * or takes the money. The money then makes a new sale, pays an existing one or is spread over a
 * customer's debts. What belongs on an account goes through a ledger row that is shared out to
 * sales, while other money is noted on the sale itself. The steps share one writer, and later ones
 * look the sale up again to see how it was settled.
 */
import { randomUUID } from 'node:crypto';
import { isEarlierBalanceLineId } from '../../src/lib/receivables/earlier-balance';
import { storeCreditAppliedNote } from '../../src/lib/sales/sale-charge';
import { shortSupplyCentsOf } from '../../src/lib/sales/sale-due';
import { redeemCoupon } from '../books/customers/partner-coupons';
import { isOnAccount, noteIfCredit, openOn, planOntoDebts, putShare } from '../books/money/allocations';
import { postCredit } from '../books/money/credit';
import { holdPayment } from '../books/money/escrow';
import { noteJobException } from '../books/money/job-exceptions';
import { countPurchase, recordSale } from '../books/money/sales';
import { notesOf, type OrderNotes } from '../books/orders/notes';
import { settleOrder } from '../books/orders/settle-order';
import type { Row } from '../data/rows';
import type { Store, Writer } from '../data/store';
import { asInput } from '../http/input';
import { WALLET_ANSWERS_AFTER_MS, walletAnswer } from './wallets';

export const PAYMENTS = 'provider_payments';

export const endPayment = (write: Writer, payment: Row, status: string, message: string): Row =>
  write.put(PAYMENTS, { id: payment.id, status, message });

/**
 * Books nothing: no sale, ledger row or escrow is touched. The status also leaves 'pending', so
 * asking again can't apply the money after all.
 */
const flagPayment = (write: Writer, payment: Row): Row =>
  endPayment(
    write,
    payment,
    'double_payment_flagged',
    'This payment was received but not applied. It is flagged for a refund by hand. Do not charge again.',
  );

/** Whoever leaves a prompt or a card page can't pay there later. */
const LASTS_MS = 30 * 60_000;

/** The payment as it stands when somebody asks: with its wallet's answer, and at its end once nobody pays any more. */
export function asItStands(store: Store, payment: Row): Row {
  // A payment that has ended is returned unchanged, so asking repeatedly takes its money only
  // once.
  if (payment.status !== 'pending') return payment;
  const age = store.now().getTime() - Date.parse(String(payment.created_at));
  // A card is charged on its own page.
  const answer = payment.method === 'mobile_money' ? walletAnswer(String(payment.phone)) : 'hangs';
  // A wallet that approves is still pending after 1,500 ms and is booked when somebody asks at
  // 2,000 ms or later. One that hangs, and a card, wait the full 1,800,000 ms.
  if (age < (answer === 'hangs' ? LASTS_MS : WALLET_ANSWERS_AFTER_MS)) return payment;
  return store.change({}, (write) => {
    switch (answer) {
      case 'approves':
        return takeMoney(write, store, payment);
      case 'declines':
        return endPayment(write, payment, 'failed', 'The customer did not approve the prompt');
      case 'pays-twice':
        return flagPayment(write, payment);
      // A card gets here as 'hangs' too, so this function can only let it fail, never take its
      // money.
      case 'hangs':
        return endPayment(write, payment, 'failed', 'Nobody paid in time.');
    }
  });
}

/**
 * A paid, voided or cancelled sale owes nothing, which makes takeMoney flag a payment for it
 * instead of booking it.
 */
export const stillOwed = (store: Store, sale: Row): number =>
  sale.buyer_payment_status === 'paid' || ['voided', 'cancelled'].includes(String(sale.lifecycle_status))
    ? 0
    : openOn(store, sale);

/** The provider has the money: it pays a new sale, one that exists, or a customer's account. */
export function takeMoney(write: Writer, store: Store, payment: Row): Row {
  const amountCents = Number(payment.amount_cents);
  // The order has to be tested first: its payment also has a sale_id, the one that the new sale
  // will get, and the next branch would look for a sale that doesn't exist yet.
  if (payment.order) {
    makeSale(write, store, payment);
  } else if (payment.sale_id) {
    const sale = store.get('sales', String(payment.sale_id));
    // With 4,000 cents open, a payment of 5,000 is flagged as a whole and not even 4,000 of it is
    // applied. One of 3,000 goes through as a part payment.
    if (!sale || stillOwed(store, sale) < amountCents) return flagPayment(write, payment);
    paySale(write, store, sale, moneyOf(payment));
  } else if (payment.pays_account) {
    payDebts(write, store, payment, postPayment(write, store, payment, moneyOf(payment)));
  }
  const isHeld = payment.method === 'mobile_money';
  if (isHeld && payment.sale_id) write.put('sales', { id: payment.sale_id, payment_ref: payment.id });
  if (isHeld) holdPayment(write, store, payment);
  // Comes after the sale is settled, because it acts only on a sale that already counts as paid.
  if (isHeld && payment.sale_id) nameWallet(write, store, String(payment.sale_id));
  return endPayment(write, payment, 'paid', isHeld ? 'Payment received and held in escrow.' : 'Payment received.');
}

/** Else the money of an order that was to be paid at the door would count as cash, once it has arrived. */
function nameWallet(write: Writer, store: Store, id: string): void {
  const sale = store.get('sales', id);
  // A part payment changes nothing here; the wallet payment that completes the sale does.
  if (sale?.payment_method !== 'cod' || sale.buyer_payment_status !== 'paid') return;
  const collected = { cod_collected_tender: 'mobile_money', cod_unsupplied_cents: shortSupplyCentsOf(sale) };
  write.put('sales', { id, source: { ...asInput(sale.source), ...collected } });
}

function makeSale(write: Writer, store: Store, payment: Row): void {
  // Whatever isn't taken out here goes into the sale's header as it is, so a new field on the
  // order ends up on the sale unless it is named in this list.
  const { lines, delivers_later, location_id, warehouse_id, coupon_code, pos_partner_benefit_validation, ...figures } =
    asInput(payment.order);
  const coupon = { coupon_code, coupon_discount_cents: figures.discount_cents, pos_partner_benefit_validation };
  const id = String(payment.sale_id);
  const storeId = String(payment.store_id);
  const customer = store.get('customers', String(payment.customer_id));
  const items = (Array.isArray(lines) ? lines : []).map((line): Row => ({ ...asInput(line), id: randomUUID() }));
  // What the payment doesn't cover came from store credit: a total of 10,000 with 7,500 paid gives
  // 2,500.
  const creditApplied = Number(figures.total_cents) - Number(payment.amount_cents);
  const mode = delivers_later ? 'deliver_later' : 'take_now';
  const handedOver = !customer || customer.is_default ? 'delivered' : 'not_required';
  // Stock moves only for goods taken now, where a base_quantity of 3 becomes a change of -3. The
  // payment's id is the idempotency key, which ties the sale to its payment.
  const sale = recordSale(write, store, {
    header: {
      ...figures,
      id,
      store_id: storeId,
      cashier_id: payment.cashier_id,
      customer_id: payment.customer_id,
      payment_method: payment.method,
      payment_status: 'completed',
      payment_ref: payment.id,
      created_at: store.now().toISOString(),
      metadata: {
        amountReceivedCents: payment.amount_cents,
        creditApplied,
        ...(coupon_code && coupon),
        fulfillment_mode: mode,
        fulfillment_status: delivers_later ? 'placed' : handedOver,
        source: {
          type: 'pos',
          platform: 'pos',
          channel: figures.visit_id ? 'field' : 'in_store',
          fulfillment_mode: mode,
          ...(typeof warehouse_id === 'string' && {
            fulfillment_source_type: 'warehouse',
            fulfillment_source_location_id: warehouse_id,
          }),
        },
      },
    },
    lines: items,
    movements: (delivers_later ? [] : items).map((line) => ({
      adjustment_id: randomUUID(),
      product_id: line.product_id,
      location_id,
      quantity_change: -Number(line.base_quantity),
    })),
    idempotencyKey: String(payment.id),
  });
  countPurchase(write, store, sale);
  // The sale is recorded by now and its money received, so a coupon that fails doesn't undo it.
  // The fault is noted against the cashier's membership at this outlet.
  const couponFault = redeemCoupon(write, store, sale, coupon);
  const seller = store.ofOutlet('store_members', storeId).find(({ user_id }) => user_id === payment.cashier_id);
  if (couponFault && seller) noteJobException(write, store, sale, items, seller, couponFault);
  if (creditApplied <= 0) return;
  // A debit is positive and raises what the customer owes; payments are posted as negative
  // amounts.
  postCredit(write, store, {
    id: randomUUID(),
    store_id: storeId,
    customer_id: payment.customer_id,
    transaction_id: id,
    type: 'debit',
    amount_cents: creditApplied,
    notes: storeCreditAppliedNote(String(id)),
    recorded_by: payment.cashier_id,
  });
}

interface Money {
  amountCents: number;
  type: 'payment' | 'mobile_money';
  by: Row[string];
  notes: Row[string];
  /** The field visit on which it was taken, which may be another than that of the sale it pays. */
  visitId: Row[string];
}

const moneyOf = (payment: Row): Money => ({
  amountCents: Number(payment.amount_cents),
  type: 'mobile_money',
  by: payment.cashier_id,
  notes: payment.notes,
  visitId: payment.visit_id,
});

/**
 * The payer is a payment or a sale, as both rows name a store and a customer. A payment of 5,000
 * is posted as -5,000.
 */
const postPayment = (write: Writer, store: Store, payer: Row, money: Money): Row =>
  postCredit(write, store, {
    id: randomUUID(),
    store_id: payer.store_id,
    customer_id: payer.customer_id,
    type: money.type,
    amount_cents: -money.amountCents,
    notes: money.notes ?? null,
    visit_id: money.visitId ?? null,
    recorded_by: money.by,
  });

/** A till sends what a sale puts on the account behind the sale itself. */
function isToComeOnAccount(store: Store, sale: Row): boolean {
  const customer = store.get('customers', String(sale.customer_id));
  return sale.origin_platform === 'pos' && customer !== undefined && !customer.is_default;
}

/** A sale that stands on somebody's account is paid through the ledger, or the account would go on owing it. */
export function paySale(write: Writer, store: Store, sale: Row, money: Money): void {
  // The whole amount is shared to this one sale, so the ledger row doesn't wander to the
  // customer's other debts.
  if (isOnAccount(store, sale) || isToComeOnAccount(store, sale)) {
    putShare(write, postPayment(write, store, sale, money), {
      saleId: String(sale.id),
      amountCents: money.amountCents,
    });
  } else {
    // Adds to what was noted before: 2,000 and then 3,000 make 5,000. Writing the new amount alone
    // would lose the first payment.
    const known = Number(notesOf(sale).paid_at_checkout_cents ?? 0);
    const notes: OrderNotes = { paid_at_checkout_cents: known + money.amountCents };
    write.put('sales', { id: sale.id, ...notes });
  }
  settlePaidSale(write, store, String(sale.id));
}

/** Else the sales that the customer has paid for would be asked for again, one by one. */
function payDebts(write: Writer, store: Store, payment: Row, ledgerRow: Row): void {
  const lines = planOntoDebts(store, ledgerRow);
  for (const line of lines) putShare(write, ledgerRow, line);
  // With no debt to pay, the money stays on the account as a whole.
  if (lines.length === 0) noteIfCredit(write, store, ledgerRow.id);
  // Settling waits until all shares are written. A line for an earlier balance has no sale behind
  // it to settle.
  for (const { saleId } of lines) if (!isEarlierBalanceLineId(saleId)) settlePaidSale(write, store, saleId);
  // This link marks the payment as split, and payDebtsOfEarlierPayments passes over it from then
  // on.
  write.put(PAYMENTS, { id: payment.id, credit_transaction_id: ledgerRow.id });
}

/** Before, money from a wallet went onto the account and paid no sale. */
export function payDebtsOfEarlierPayments(store: Store): void {
  const payments = store.all(PAYMENTS).filter((row) => row.pays_account && row.status === 'paid');
  const unsplit = payments.filter((row) => !row.credit_transaction_id);
  if (unsplit.length === 0) return;
  // Starts with the ledger rows that already belong to a payment, so none of them is matched a
  // second time.
  const taken = new Set(payments.map((row) => row.credit_transaction_id));
  store.change({}, (write) => {
    for (const payment of unsplit) {
      // Nothing links the old rows, so they are matched by customer and amount: a payment of 5,000
      // looks for a row of -5,000.
      const ledgerRow = store
        .having('credit_transactions', 'customer_id', payment.customer_id)
        .filter((row) => row.type === 'mobile_money' && !row.transaction_id && !row.deleted_at && !taken.has(row.id))
        .find((row) => Number(row.amount_cents) === 0 - Number(payment.amount_cents));
      if (!ledgerRow) continue;
      // Two payments of the same amount by one customer thus get a ledger row each.
      taken.add(ledgerRow.id);
      payDebts(write, store, payment, ledgerRow);
    }
  });
}

/**
 * The sale is read after settleOrder, since that decides whether it is paid. A transaction is
 * marked only if one exists under the sale's id.
 */
function settlePaidSale(write: Writer, store: Store, id: string): void {
  settleOrder(write, store, id);
  const isPaid = store.get('sales', id)?.buyer_payment_status === 'paid';
  if (isPaid && store.get('transactions', id)) write.put('transactions', { id, payment_status: 'completed' });
}
