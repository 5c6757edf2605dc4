/*
 * Records what a customer pays: money as a ledger row with shares on sales, and store credit as
 * shares alone. A settlement opens one local write, spends the credit, records the money unless
 * its key is already in the ledger, and then refreshes the sales that credit paid. A plain payment
 * can open its own write or join that of its caller. Checks and the choice of sales come before
 * the ledger row, because that row moves the balance. The preview takes the same road to the debts
 * but writes nothing.
 */
import type { ReadDb } from '@/db';
import type { CreditTransactionRow } from '@/db/schema/rows';
import type { ChequeDetails } from '@/lib/receivables/cheque-details';
import { customerDueCents, validatePaymentAgainstCustomerDue } from '@/lib/receivables/customer-due';
import { asOldestFirstDebt, inTurnFor } from '@/lib/receivables/debt-lines';
import { addedToCreditNote, noteCarriesPaymentKey, paymentIdempotencyNote } from '@/lib/receivables/payment-notes';
import { balanceAfterMoneyPayment, type ShareLine, usableLines } from '@/lib/receivables/settlement';
import {
  formatPaymentBreakdownPlain,
  type MoneyFormatter,
  paymentFromSaleNote,
} from '@/lib/sales/allocation/breakdown-text';
import {
  type AllocationLine,
  applyPaymentOldestFirst,
  buildOldestFirstAllocationLines,
  debtsPayableByPayment,
} from '@/lib/sales/allocation/oldest-first';
import { wholeCents } from '@/lib/sales/cents';
import { COD_NO_CHEQUE_MESSAGE } from '@/lib/sales/cod';
import { isCodPaymentMethodName } from '@/lib/sales/payment-methods';
import { survivorOf } from '@/services/customers/move-rows';
import { type LocalWrite, writeLocally } from '@/services/local-write';
import { localDataEvents } from '@/stores/local-data-events';
import { listUnpaidCustomerOrders } from './debt-lines';
import { type PaymentType, recordCreditTransaction, type WrittenLedgerRow } from './ledger';
import { insertUseCreditAllocations } from './shares/store-credit';
import { insertPaymentAllocationRowsInTxn, persistPaymentAllocations, refreshPaidSales } from './shares/write';

export const PAYMENT_WRITE_TABLES = [
  'customers',
  'credit_transactions',
  'payment_allocations',
  'payment_balance_allocations',
  'use_credit_allocations',
  'sales',
  'transactions',
];

/**
 * Names all the payment tables, whichever of them changed, and writes nothing itself.
 */
export function emitPaymentWrite(reason: string): void {
  localDataEvents.emit({ source: 'local-write', reason, tables: PAYMENT_WRITE_TABLES });
}

interface Payer {
  customerId: string;
  storeId: string;
  recordedBy?: string | null;
  visitId?: string | null;
}

/**
 * What the customer hands over, as a positive amount. The sign is turned only when the ledger row
 * is written.
 */
interface Money {
  /** Above 0. */
  amountCents: number;
  type: PaymentType;
  chequeDetails?: ChequeDetails | null;
}

export interface CustomerPayment extends Payer, Money {
  notes?: string | null;
  /** Without any, the oldest debts are paid. */
  allocationLines?: readonly ShareLine[];
  /**
   * Set, the shares go in through insertPaymentAllocationRowsInTxn instead of
   * persistPaymentAllocations, and the paid state of the sales is left to the caller.
   */
  skipPaidRefresh?: boolean;
}

/**
 * One ledger row, and its shares on the debts that it pays. What is left over stands as store credit. A cheque gets no
 * shares: it is split when it clears.
 */
export async function recordCustomerPaymentWithAllocations(
  payment: CustomerPayment,
  write?: LocalWrite,
): Promise<WrittenLedgerRow> {
  const { customerId, storeId, type, notes, recordedBy, visitId, chequeDetails } = payment;
  // Without a write it opens one and calls itself again with it, so the steps below run once and
  // inside a write. `tables` can be empty, as `touch` names them at the end.
  if (!write) {
    const label = `recordCustomerPaymentWithAllocations:${customerId}`;
    return writeLocally({ reason: 'payment-with-allocations', tables: [], label }, (own) =>
      recordCustomerPaymentWithAllocations(payment, own),
    );
  }

  // Has to come before the ledger row, which would already have lowered the balance that the
  // amount is checked against.
  const dueCents = customerDueCents(await readPayersBalance(write.db, payment));
  const check = validatePaymentAgainstCustomerDue({ ...payment, dueCents });
  if (!check.ok) throw new Error(check.message);

  // Settled before anything is written: a refused cheque throws here, and the default lines come
  // from the debts as they stood before this payment.
  const lines = await linesToPay(write.db, payment);
  const options = { notes, recordedBy, visitId, chequeDetails };
  // Below 0, as the customer owes less: 7000 paid on a balance of 6000 leaves -1000.
  const row = await recordCreditTransaction(
    write,
    customerId,
    storeId,
    -wholeCents(payment.amountCents),
    type,
    options,
  );
  // The shares point at the ledger row by its id and take its time, so they can only follow it.
  const shares = { storeId, customerId, creditTransactionId: row.id, paymentType: type, lines, recordedBy };
  const writeShares = payment.skipPaidRefresh ? insertPaymentAllocationRowsInTxn : persistPaymentAllocations;
  await writeShares(write, { ...shares, createdAt: row.created_at });
  write.touch(PAYMENT_WRITE_TABLES);
  return row;
}

/**
 * A missing customer throws, and so does one of another outlet. A balance that was never set comes
 * back as null, not as an error.
 */
async function readPayersBalance(db: ReadDb, { customerId, storeId }: Payer): Promise<number | null> {
  const customer = await db.getFirstAsync<{ cents: number | null }>(
    'SELECT credit_balance_cents AS cents FROM customers WHERE id = ? AND store_id = ?',
    [customerId, storeId],
  );
  if (!customer) throw new Error('Customer not found');
  return customer.cents;
}

/**
 * A cheque's chosen lines are checked and then dropped. For other money they are taken as they are
 * and not filled up: 7000 with lines for 6000 leaves 1000 as store credit, even if older debts are
 * open.
 */
async function linesToPay(db: ReadDb, payment: CustomerPayment): Promise<ShareLine[]> {
  const chosen = usableLines(payment.allocationLines);
  if (payment.type === 'cheque') {
    await assertChequeLinesSkipCod(db, chosen);
    return [];
  }
  if (chosen.length > 0) return chosen;
  return resolveDefaultAllocationLines(payment.storeId, payment.customerId, payment.amountCents, { db });
}

/**
 * A single sale with cash on delivery among the lines refuses the whole cheque.
 */
export async function assertChequeLinesSkipCod(db: ReadDb, lines: readonly AllocationLine[]): Promise<void> {
  if (lines.length === 0) return;
  const sales = await db.getAllAsync<{ payment_method: string | null }>(
    'SELECT payment_method FROM sales WHERE id IN (SELECT value FROM json_each(?))',
    [JSON.stringify(lines.map((line) => line.saleId))],
  );
  if (sales.some((sale) => isCodPaymentMethodName(sale.payment_method))) throw new Error(COD_NO_CHEQUE_MESSAGE);
}

/**
 * `db` lets a caller inside a write read the debts through it, as linesToPay does. The result may
 * add up to less than the amount when the debts do.
 */
export async function resolveDefaultAllocationLines(
  storeId: string,
  customerId: string,
  amountCents: number,
  { cheque, db, saleId }: { cheque?: boolean; db?: ReadDb /** For which it was taken. */; saleId?: string } = {},
): Promise<AllocationLine[]> {
  const debts = inTurnFor(saleId, await listUnpaidCustomerOrders(storeId, customerId, { db }));
  return buildOldestFirstAllocationLines(debtsPayableByPayment(debts, { cheque }), amountCents);
}

/** Where a payment would go, in lines and in words. */
export async function previewOldestFirstCustomerPayment(payment: {
  storeId: string;
  customerId: string;
  paymentCents: number;
  owedCents: number;
  /** False for a cheque. */
  reducesDue?: boolean;
  /** The sale from which the payment was begun. */
  contextSaleId?: string | null;
  formatMoney: MoneyFormatter;
}): Promise<{ lines: AllocationLine[]; breakdownText: string; contextNote: string | null }> {
  // Only an explicit false means a cheque; left out, the payment counts as money that lowers the
  // due.
  const pendingCheque = payment.reducesDue === false;
  const open = await listUnpaidCustomerOrders(payment.storeId, payment.customerId);
  const debts = debtsPayableByPayment(open, { cheque: pendingCheque }).map(asOldestFirstDebt);
  const plan = applyPaymentOldestFirst({ ...payment, debts });
  // Undefined when no sale was given or when this payment can't pay it, and the note then reckons
  // with 0 remaining.
  const context = debts.find((debt) => debt.saleId === payment.contextSaleId);
  return {
    lines: plan.lines,
    breakdownText: formatPaymentBreakdownPlain(plan, payment.formatMoney, { pendingCheque }),
    contextNote: paymentFromSaleNote({
      ...payment,
      debtsOldestFirst: debts,
      applied: plan.applied,
      contextRemainingBeforeCents: context?.remainingCents ?? 0,
    }),
  };
}

export interface CustomerSettlement extends Payer {
  /** One for each opening of the form: however often it is saved, the money is recorded once. */
  idempotencyKey: string;
  /** What store credit pays. */
  creditLines?: readonly AllocationLine[];
  money?: (Money & { lines?: readonly AllocationLine[] }) | null;
  userNotes?: string | null;
}

/** Store credit and money stand or fall together: a refused cheque leaves no credit spent. */
export async function recordCustomerSettlement(
  settlement: CustomerSettlement,
): Promise<{ creditTx: null; moneyTx: CreditTransactionRow | null }> {
  const { customerId: payerId, storeId, recordedBy, visitId, userNotes } = settlement;
  // Checked after trimming, as a blank key couldn't tell a second save from a new settlement.
  const key = settlement.idempotencyKey.trim();
  if (!key) throw new Error('Payment could not be saved. Try again.');
  const creditLines = usableLines(settlement.creditLines);
  // An amount of 0 counts as no money, so the credit can still be recorded alone. With neither, it
  // ends before a write is opened.
  const money = settlement.money && settlement.money.amountCents > 0 ? settlement.money : null;
  if (!money && creditLines.length === 0) throw new Error('Nothing to record.');

  const reason = money ? 'payment-with-allocations' : 'use-credit-allocations';
  return writeLocally({ reason, tables: [], label: `recordCustomerSettlement:${payerId}` }, async (write) => {
    // Asked in its turn: a sync may have merged the payer while this waited.
    const customerId = survivorOf(payerId);
    const payer = { customerId, storeId, recordedBy, visitId };
    // Also stops a settlement of credit alone for an unknown customer, which never reaches the
    // check in recordCustomerPaymentWithAllocations.
    const balanceCents = await readPayersBalance(write.db, payer);
    await insertUseCreditAllocations(write, { ...payer, idempotencyKey: key, lines: creditLines });

    // On a second save the row of the first is found and returned, and no money is recorded. The
    // credit step above runs again, with the same key.
    let moneyTx = money && (await findSettlementMoney(write.db, customerId, key));
    if (money && !moneyTx) {
      // Both kinds of note are built from the key. It has to be in the note, because
      // findSettlementMoney looks for it nowhere else.
      const note = onlyAddsCredit(money, balanceCents) ? addedToCreditNote : paymentIdempotencyNote;
      const payment = { ...payer, ...money, notes: note(key, userNotes), allocationLines: money.lines };
      moneyTx = await recordCustomerPaymentWithAllocations(payment, write);
    }
    // Comes after the money, so that a sale paid by both is judged with both: 3000 of credit and
    // 6000 of money make a sale of 9000 paid.
    await refreshPaidSales(
      write,
      storeId,
      creditLines.map((line) => line.saleId),
    );
    return { creditTx: null, moneyTx };
  });
}

/**
 * True for money without chosen lines that takes the balance below 0: 500 on a balance of 0 gives
 * -500, while on 6000 it leaves 5500 and the usual note. A cheque never counts, as it doesn't move
 * the balance yet.
 */
function onlyAddsCredit(money: NonNullable<CustomerSettlement['money']>, balanceCents: number | null): boolean {
  if (money.type === 'cheque' || usableLines(money.lines).length > 0) return false;
  return balanceAfterMoneyPayment({ balanceCents, moneyCents: money.amountCents, moneyMovesBalance: true }) < 0;
}

/**
 * The SQL only narrows the rows down, in any letter case, and noteCarriesPaymentKey decides. A
 * deleted payment isn't found, so its key can record money again.
 */
async function findSettlementMoney(db: ReadDb, customerId: string, key: string): Promise<CreditTransactionRow | null> {
  const rows = await db.getAllAsync<CreditTransactionRow>(
    `SELECT * FROM credit_transactions WHERE customer_id = ? AND deleted_at IS NULL AND instr(LOWER(notes), LOWER(?)) > 0
     ORDER BY created_at`,
    [customerId, key],
  );
  return rows.find((row) => noteCarriesPaymentKey(row.notes, key)) ?? null;
}
