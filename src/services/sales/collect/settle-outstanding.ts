/*
 * Works out what a sale still owes and takes money for it after checkout. readDebt sorts sales
 * into two kinds, and both the screen's figures and the settlement rest on it. Debts that stand on
 * the account are paid by a customer payment spread over allocation lines, which may be partial.
 * Other sales go to the cash-on-delivery collection, which takes the full amount and marks them
 * paid. A settlement reads the sale, checks the request and records the money inside one local
 * write.
 */
import { type ReadDb, withLocalDb } from '@/db';
import { nowIso } from '@/lib/dates/time';
import { areGoodsToCome, isPaidAtTheDoor } from '@/lib/orders/fulfillment-stages';
import { isLedgerDebtSaleMethod, ledgerDebtSaleOwedFromSnapshot } from '@/lib/receivables/sale-debt';
import type { AllocationLine } from '@/lib/sales/allocation/oldest-first';
import { signedCents } from '@/lib/sales/cents';
import {
  COD_CHEQUE_NOT_CLEARED_MESSAGE,
  COD_NO_CHEQUE_MESSAGE,
  COD_ON_ACCOUNT_NOT_AVAILABLE_MESSAGE,
} from '@/lib/sales/cod';
import { isOnAccountPaymentMethod } from '@/lib/sales/payment-methods';
import { isSaleMarkedPaid, outstandingFromSaleRow } from '@/lib/sales/sale-due';
import { trimmedText, wordOf } from '@/lib/values/words';
import { type LocalWrite, writeLocally } from '@/services/local-write';
import { recordCustomerPaymentWithAllocations, resolveDefaultAllocationLines } from '@/services/receivables';
import { readSaleLedgers } from '@/services/receivables/sale-ledger';
import { runningVisitId } from '@/stores/cart';
import { deliveryFeeOf, readCollectable, readDeliveryRemaining } from './cod-amounts';
import { collectCodAndMarkPaidLocally } from './collect-cod';
import {
  readSalePaymentRow,
  requireCollectableSale,
  SALE_NOT_FOUND_MESSAGE,
  type SalePaymentRow,
  saleIsClosedForCollection,
} from './payment-row';

export interface SettlementRequest {
  saleId: string;
  storeId: string;
  /** By default all that the sale owes. */
  amountCents?: number | null;
  /** What the person was told that it owes. */
  shownCents?: number;
  settlementMethod?: string | null;
  /**
   * When left out, it means cash for a collection at the door and an ordinary payment on the
   * account.
   */
  collectType?: 'payment' | 'mobile_money' | 'cheque' | null;
  chequeDetails?: {
    cheque_number: string;
    bank_code: string;
    photo_url?: string | null;
    cheque_date?: string;
    due_date?: string;
  } | null;
  notes?: string | null;
  recordedBy?: string | null;
  /** In place of paying the customer's oldest debts first. */
  allocationLines?: readonly AllocationLine[] | null;
}

interface Settled {
  /** The customer's due moved. */
  creditPaymentRecorded: boolean;
  /**
   * For a collection this is what the sale owed, even if more was asked for. For a payment on
   * account it is the amount asked for.
   */
  amountCents: number;
  /**
   * Stays false for a cheque, and for a payment that puts less on this sale than it owed.
   */
  fullySettled: boolean;
  /** The ledger row, for the account receipt. */
  creditTransaction: Awaited<ReturnType<typeof recordCustomerPaymentWithAllocations>> | null;
}

export type SettlementResult = Settled & { paymentMethod: string; customerId: string | null };

interface SaleDebt {
  owedCents: number;
  /**
   * Where the ledger gives the rest of the debt, that rest decides, and otherwise the sale's own
   * paid marks do.
   */
  isPaid: boolean;
  /** Sold on account, or the rest of a part payment or of a cheque sale: only a customer payment takes that off. */
  standsOnAccount: boolean;
}

/**
 * Tries the ledger first, then the on-account reading, then what can be collected. The order
 * matters, because standsOnAccount picks the way the money is recorded.
 */
async function readDebt(db: ReadDb, row: SalePaymentRow): Promise<SaleDebt> {
  const snapshot = (await readSaleLedgers(db, [row.id])).get(row.id);
  // Null means that the ledger has no answer for this sale, which is not the same as 0, a debt
  // fully paid. Only null goes on to the readings below.
  const restCents = isLedgerDebtSaleMethod(row.payment_method) ? ledgerDebtSaleOwedFromSnapshot(snapshot) : null;
  if (restCents !== null) return { owedCents: restCents, isPaid: restCents === 0, standsOnAccount: true };
  const standsOnAccount = isOnAccountPaymentMethod(row.payment_method);
  // An on-account sale without such an answer is worked out from its own row together with the
  // snapshot, and it still counts as standing on the account.
  if (standsOnAccount)
    return { owedCents: outstandingFromSaleRow(row, snapshot), isPaid: isSaleMarkedPaid(row), standsOnAccount };
  const { owedCents, bookedCents } = await readCollectable(db, row);
  // Its till's record stays "completed" when money that had paid a part of it is handed back later.
  const marks = bookedCents > 0 ? { ...row, payment_status: null } : row;
  return { owedCents, isPaid: isSaleMarkedPaid(marks), standsOnAccount };
}

export interface SaleToSettle {
  id: string;
  customerId: string | null;
  paymentMethod: string | null;
  outstandingCents: number;
  standsOnAccount: boolean;
  /** An order from the marketplace: its money is the server's to record. */
  isOnline: boolean;
  /** Is paid to the shop as well, and is no part of what the sale owes. */
  deliveryFeeCents: number;
  /** While the goods are still to come, unless it was sold on account or by cheque. */
  isPaidAtTheDoor: boolean;
}

export function loadSaleToSettle(saleId: string): Promise<SaleToSettle | null> {
  return withLocalDb(async (db) => {
    const row = await readSalePaymentRow(db, saleId);
    if (!row) return null;
    const { owedCents, isPaid, standsOnAccount } = await readDebt(db, row);
    // A paid, cancelled or returned sale shows 0 here, whatever debt was read for it.
    const outstandingCents = isPaid || saleIsClosedForCollection(row) ? 0 : owedCents;
    return {
      id: row.id,
      customerId: row.customer_id,
      paymentMethod: row.payment_method,
      outstandingCents,
      standsOnAccount,
      isOnline: row.origin_platform === 'marketplace',
      deliveryFeeCents: deliveryFeeOf(row),
      isPaidAtTheDoor: isPaidAtTheDoor(row.fulfillment_status, row.payment_method),
    };
  });
}

/**
 * A sale that isn't found gives 0 as well, so 0 alone doesn't prove that it was paid.
 */
export const getOutstandingSalePaymentCents = async (saleId: string): Promise<number> =>
  (await loadSaleToSettle(saleId))?.outstandingCents ?? 0;

/** Records money that was taken for a sale after its checkout. A refusal's words are for the person. */
export function settleOutstandingSalePayment(request: SettlementRequest): Promise<SettlementResult> {
  const { saleId } = request;
  return writeLocally(
    { reason: 'sale-payment-settled', tables: [], label: `settleOutstanding:${saleId}` },
    async (write) => {
      const row = await requireCollectableSale(write.db, saleId);
      // A sale of another store gets the same answer as one that doesn't exist.
      if (row.store_id !== request.storeId) throw new Error(SALE_NOT_FOUND_MESSAGE);
      const debt = await readDebt(write.db, row);
      // Only a missing amount stands for the whole debt. An explicit 0 stays 0 and is left for the
      // checks below to judge.
      const requestedCents = signedCents(request.amountCents ?? debt.owedCents);
      await assertSettleable(write.db, row, debt, { ...request, amountCents: requestedCents });
      // A cash-on-delivery order of 6000 goes to collect, while the 4000 left of a part payment
      // goes to payOnAccount.
      const settled = debt.standsOnAccount
        ? await payOnAccount(write, row, debt, request, requestedCents)
        : await collect(write, request, requestedCents);
      return { ...settled, paymentMethod: wordOf(row.payment_method) || 'unknown', customerId: row.customer_id };
    },
  );
}

async function assertSettleable(
  db: ReadDb,
  row: SalePaymentRow,
  debt: SaleDebt,
  request: SettlementRequest & { amountCents: number },
): Promise<void> {
  // The kind of payment is judged before the paid state, so a cheque offered for an order that is
  // already paid gets the words about cheques.
  if (!debt.standsOnAccount && request.settlementMethod === 'on_account')
    throw new Error(COD_ON_ACCOUNT_NOT_AVAILABLE_MESSAGE);
  if (!debt.standsOnAccount && (request.chequeDetails || request.collectType === 'cheque'))
    throw new Error(COD_NO_CHEQUE_MESSAGE);
  if (debt.isPaid) throw new Error('This sale is already marked as paid');
  // An order that owes nothing but has no paid mark yet may pass with an amount of 0, so that it
  // can still be marked paid.
  const owesNothing = !debt.standsOnAccount && debt.owedCents === 0;
  // Nothing is owed on the order itself, yet something remains for the delivery, so it must not be
  // marked paid here.
  if (owesNothing && (await readDeliveryRemaining(db, row))) throw new Error(COD_CHEQUE_NOT_CLEARED_MESSAGE);
  if (!owesNothing && request.amountCents <= 0) throw new Error('Enter a valid amount');
  // It would be booked as cash.
  if (request.collectType === 'cheque' && !request.chequeDetails) throw new Error('Cheque details are required');
}

/**
 * Reports the sale as fully settled without a test of its own, because
 * collectCodAndMarkPaidLocally throws if less than the full debt was asked for.
 */
async function collect(write: LocalWrite, request: SettlementRequest, requestedCents: number): Promise<Settled> {
  const markNotes = trimmedText(request.notes);
  // A negative amount becomes 0, so it is still accepted where 0 is owed: -5 would fail as less
  // than the debt. The default note goes on the ledger row alone, and the sale gets just the notes
  // that were typed.
  const { credit, outstandingCents } = await collectCodAndMarkPaidLocally(write, request.saleId, {
    tender: request.collectType === 'mobile_money' ? 'mobile_money' : 'cash',
    expectedOwedCents: request.shownCents,
    requestedCents: Math.max(0, requestedCents),
    notes: markNotes ?? 'CoD collected from Outstanding',
    markNotes,
    recordedBy: request.recordedBy,
  });
  return {
    creditPaymentRecorded: credit !== null,
    amountCents: outstandingCents,
    fullySettled: true,
    creditTransaction: credit,
  };
}

const DEFAULT_NOTES = {
  payment: 'Payment recorded from Outstanding',
  mobile_money: 'MoMo recorded from Outstanding',
  cheque: 'Cheque recorded from Outstanding',
};

/**
 * Records a customer payment, which may cover other sales too. It writes no paid mark itself, as
 * readDebt takes these debts from the ledger where it can.
 */
async function payOnAccount(
  write: LocalWrite,
  row: SalePaymentRow,
  debt: SaleDebt,
  request: SettlementRequest,
  amountCents: number,
): Promise<Settled> {
  const { storeId, chequeDetails: cheque } = request;
  const customerId = row.customer_id;
  if (!customerId) throw new Error('On-account sales require a customer to update Due');
  // Cheque details win over the collect type: with them the payment is a cheque, even if the type
  // says otherwise.
  const type = cheque ? 'cheque' : (request.collectType ?? 'payment');
  // An empty list counts as no choice, and the default lines are then worked out in the same
  // write, from the data it sees.
  const allocationLines = request.allocationLines?.length
    ? request.allocationLines
    : await resolveDefaultAllocationLines(storeId, customerId, amountCents, {
        cheque: type === 'cheque',
        db: write.db,
        saleId: row.id,
      });
  // The cheque starts as pending and remembers the sale it was given for, and whether that sale's
  // goods were still to come.
  const creditTransaction = await recordCustomerPaymentWithAllocations(
    {
      customerId,
      storeId,
      amountCents,
      type,
      notes: trimmedText(request.notes) ?? DEFAULT_NOTES[type],
      recordedBy: request.recordedBy,
      visitId: runningVisitId(customerId),
      chequeDetails: cheque && {
        ...cheque,
        photo_url: cheque.photo_url || null,
        amount_cents: amountCents,
        for_sale_id: row.id,
        for_unfinished_order: areGoodsToCome(row.fulfillment_status),
        status: 'pending',
        received_at: nowIso(),
      },
      allocationLines,
    },
    write,
  );
  // Just the part that falls on this sale counts. If 1000 goes wholly to an older sale, this is 0,
  // and a debt of 4000 isn't settled.
  const onThisSale = allocationLines.find((line) => line.saleId === row.id)?.amountCents ?? 0;
  // A cheque has its ledger row but leaves the customer's due where it was, so it neither counts
  // as a recorded payment nor settles the sale.
  const isMoney = type !== 'cheque';
  return {
    creditPaymentRecorded: isMoney,
    amountCents,
    fullySettled: isMoney && onThisSale >= debt.owedCents,
    creditTransaction,
  };
}
