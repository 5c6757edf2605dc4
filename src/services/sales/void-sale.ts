import type { ReadDb } from '@/db';
import { isInPipelineSql } from '@/db/sale-sql';
import type { SaleRow, TransactionRow } from '@/db/schema/rows';
import { nowIso } from '@/lib/dates/time';
import { stableUuidFromSeed } from '@/lib/ids/stable-ids';
import { formatShortOrderReference } from '@/lib/orders/order-texts';
import { addBaseQuantities, roundBaseQuantity } from '@/lib/quantities/base';
import { chequeStatus } from '@/lib/receivables/credit-balance';
import { ORDER_EDITED_NOTE } from '@/lib/receivables/payment-notes';
import { isDebitRow, isLinkedCollectionRow, openChequeCents } from '@/lib/receivables/sale-debt';
import { sumCents, wholeCents } from '@/lib/sales/cents';
import { DEBT_CLEARED_NOTE_PREFIX } from '@/lib/sales/recording/ledger-rows';
import { STANDINGS } from '@/lib/sales/standings';
import { captureBaseQuantity } from '@/lib/sales/stock-shortfall';
import { isCustomerPaymentRecord, parseTransactionMetadata } from '@/lib/sales/transaction-metadata';
import { unpaidShortSupplyCents } from '@/lib/sales/unpaid-goods';
import {
  claimVoid,
  isVoidStatus,
  releaseVoid,
  returnedBaseFromLine,
  saleCanBeVoided,
  saleRowIsReturn,
  voidLedgerIdSeed,
  voidLedgerReversals,
  voidRestockBase,
  voidStockIdSeed,
  voidUndoId,
} from '@/lib/sales/void-rules';
import { groupBy } from '@/lib/values/group-by';
import { readRecord } from '@/lib/values/server-row';
import { type LocalWrite, requestSync, writeLocally } from '@/services/local-write';
import {
  recordCreditTransaction,
  refreshSalePaidStateForAllocations,
  setAllocationsStatusForCreditTransaction,
  voidCustomerTransaction,
} from '@/services/receivables';
import { cancelCheque } from '@/services/receivables/cheques/corrections';
import { type InventoryAdjustment, writeStockMovements } from '@/services/stock/movements';
import { useAuthStore } from '@/stores/auth-store';
import { readCaptureLines, readTakenStock } from './delivery-stock';
import { queueSaleUpdate, readTillSale } from './recording/push-payload';
import { dropRefusedCharges } from './refused-charges';
import {
  loadSaleChequeLedgerRows,
  readClosedRefunds,
  readLedgerRowsOfSale,
  readReturnedLines,
  readStandingReturns,
} from './returns-history';
import { readStageBeforeVoid, writeStanding } from './write-standing';

type TillSale = TransactionRow & { store_id: string };

/** What the customer is handed back, and what of it had paid older debts, which are owed again. */
export interface VoidedMoney {
  toGiveBackCents: number;
  olderDebtCents: number;
  /** Cheques that are handed back too, and those that go on waiting. */
  chequeBackCents: number;
  chequeKeptCents: number;
}

/**
 * Undoes a till sale as a whole: its goods go back where they came from, and all that it did to the customer's account is
 * reversed. Every id derives from the sale, so that two devices which void it undo it once. A refusal's words are for the
 * person.
 */
export async function voidTransaction(saleId: string): Promise<VoidedMoney> {
  if (!claimVoid(saleId)) throw new Error('This sale is already being voided.');
  try {
    return await writeLocally(
      { reason: 'sale-voided', tables: ['transactions', 'sales'], label: `voidTransaction:${saleId}` },
      async (write) => {
        const sale = await requireVoidableSale(write.db, saleId);
        const voidedBy = useAuthStore.getState().user?.id ?? null;
        const at = nowIso();
        const adjustments = await writeStockMovements(write, await planRestock(write.db, sale, voidedBy));
        await markVoided(write, saleId, voidedBy, at);
        await queueSaleUpdate(write, saleId, { adjustments });
        const paidCents = await readPaidAtCheckout(write.db, sale);
        const account = await reverseAccount(write, sale, voidedBy);
        const cheques = await handBackCheques(write, sale, voidedBy, at);
        return { ...account, ...cheques, toGiveBackCents: paidCents + account.toGiveBackCents };
      },
    );
  } finally {
    releaseVoid(saleId);
  }
}

async function requireVoidableSale(db: ReadDb, saleId: string): Promise<TillSale> {
  const till = await readTillSale(db, saleId);
  if (!till) {
    // Card and mobile money are sales of the server's, which the sync brings.
    requestSync();
    throw new Error('This sale is still on its way to this till. Try again in a moment.');
  }
  if (!till.store_id || till.deleted_at) throw new Error('Sale not found');
  const sale = await db.getFirstAsync<SaleRow>('SELECT * FROM sales WHERE id = ?', [saleId]);
  const statuses = [till.payment_status, till.lifecycle_status, sale?.buyer_payment_status, sale?.lifecycle_status];
  if (statuses.some(isVoidStatus)) throw new Error('This sale has already been voided or cancelled.');
  if (!statuses.every(saleCanBeVoided) || (await readStandingReturns(db, saleId)).length > 0)
    throw new Error('Goods of this sale have been returned, so it can no longer be voided.');
  // A void gives back all that was paid.
  if ((await readClosedRefunds(db, saleId)).length > 0)
    throw new Error('Money of this sale has been paid back already. Use “Undo sale” instead.');

  const { raw: metadata, saleChannel } = parseTransactionMetadata(till.metadata);
  const isReturn = saleRowIsReturn(metadata?.type, till.total_cents);
  if (isReturn || isCustomerPaymentRecord({ metadata })) throw new Error('Only a sale can be voided.');
  // Its money and its stock are the marketplace's to give back.
  if (saleChannel.startsWith('marketplace'))
    throw new Error('A marketplace order can’t be voided. Cancel the order instead.');
  return { ...till, store_id: till.store_id };
}

/** Only what really left: nothing of an order that wasn't packed, and of a short pick what was supplied. */
async function planRestock(db: ReadDb, sale: TillSale, voidedBy: string | null): Promise<InventoryAdjustment[]> {
  const taken = await readTakenStock(db, sale.id, readRecord(sale.metadata));
  if (!taken) return [];

  const goods = (await readCaptureLines(db, sale.id)).filter((line) => line.product_id !== line.id);
  const returned = groupBy(await readReturnedLines(db, sale.id), (line) => line.product_id);
  return [...groupBy(goods, (line) => line.product_id)]
    .map(([productId, lines]) => {
      const soldBase = addBaseQuantities(lines.map((line) => captureBaseQuantity(line)));
      const returnedBase = addBaseQuantities((returned.get(productId) ?? []).map(returnedBaseFromLine));
      return {
        id: stableUuidFromSeed(voidStockIdSeed(sale.id, productId)),
        storeId: sale.store_id,
        productId,
        locationId: taken.locationId,
        delta: roundBaseQuantity(voidRestockBase(soldBase, returnedBase)),
        adjustmentType: 'return',
        reason: 'Sale voided',
        adjustedBy: voidedBy,
        referenceType: 'void',
        referenceId: sale.id,
      };
    })
    .filter(({ delta }) => delta > 0);
}

async function markVoided({ db }: LocalWrite, saleId: string, voidedBy: string | null, now: string): Promise<void> {
  const before_void = await readStageBeforeVoid(db, saleId);
  // An open order leaves the queue. A sale that was handed over never was in it, and "cancelled" would put it there.
  const order = await db.runAsync(
    `UPDATE sales SET fulfillment_status = 'cancelled' WHERE id = ? AND ${isInPipelineSql()}`,
    [saleId],
  );
  await writeStanding(db, saleId, STANDINGS.voided, {
    at: now,
    metadata: {
      voided_at: now,
      voided_by: voidedBy,
      before_void,
      ...(order.changes > 0 && { fulfillmentStatus: 'cancelled', fulfillment_status: 'cancelled' }),
    },
    sale: { cancelled_at: now, synced: 0 },
  });
}

/** The part that no row of the customer's ledger tells. */
async function readPaidAtCheckout(db: ReadDb, { id, total_cents }: TillSale): Promise<number> {
  const rows = await readLedgerRowsOfSale(db, id);
  if (rows.some(isDebitRow)) {
    const charged = rows.filter((row) => isDebitRow(row) || row.notes === ORDER_EDITED_NOTE);
    const restCents = sumCents(charged, (row) => row.amount_cents ?? 0);
    return wholeCents((total_cents ?? 0) - wholeCents(restCents));
  }
  const sale = await db.getFirstAsync<SaleRow>('SELECT * FROM sales WHERE id = ?', [id]);
  // Such an order reads as paid whole, also where some of it was missing and nobody paid for that.
  const askedCents = wholeCents(total_cents) - (sale ? unpaidShortSupplyCents(sale, sale.source) : 0);
  return Math.min(wholeCents(sale?.amount_paid_cents), askedCents);
}

/** One that is at the bank stays, and so does one that was written for more than this sale. */
async function handBackCheques(write: LocalWrite, sale: TillSale, userId: string | null, at: string) {
  const cheques = { chequeBackCents: 0, chequeKeptCents: 0 };
  for (const cheque of await loadSaleChequeLedgerRows(sale.id, write.db)) {
    const cents = openChequeCents([cheque]);
    const isHere = (chequeStatus(cheque.cheque_details) ?? 'pending') === 'pending';
    if (!isHere || cents > (sale.total_cents ?? 0)) {
      cheques.chequeKeptCents += cents;
      continue;
    }
    const reason = `Sale #${formatShortOrderReference(sale.id)} voided`;
    await cancelCheque(write, cheque.id, { userId, reason, undoId: voidUndoId(sale.id, at) });
    cheques.chequeBackCents += cents;
  }
  return cheques;
}

/** What the customer paid on the sale later stays on their account, as credit. */
async function reverseAccount(write: LocalWrite, sale: TillSale, voidedBy: string | null) {
  const { id: saleId, store_id: storeId, customer_id: customerId } = sale;
  const money = { toGiveBackCents: 0, olderDebtCents: 0 };
  if (!customerId) return money;
  await dropRefusedCharges(write, saleId);
  const rows = await readLedgerRowsOfSale(write.db, saleId);
  for (const { originalId, amountCents, notes } of voidLedgerReversals(rows)) {
    const id = stableUuidFromSeed(voidLedgerIdSeed(originalId));
    if (rows.some((row) => row.id === id)) continue;
    await recordCreditTransaction(write, customerId, storeId, amountCents, 'adjustment', {
      id,
      transactionId: saleId,
      notes,
      recordedBy: voidedBy,
      skipCustomerSync: true,
    });
    const original = rows.find((row) => row.id === originalId);
    if (amountCents <= 0 || !original) continue;
    await takeBackShares(write, originalId, storeId);
    if (!isLinkedCollectionRow(original)) continue;
    money.toGiveBackCents += amountCents;
    if (original.notes?.startsWith(DEBT_CLEARED_NOTE_PREFIX)) money.olderDebtCents += amountCents;
  }
  await voidCustomerTransaction(write, customerId, storeId, sale.total_cents ?? 0);
  return money;
}

/** Money that is handed back no longer pays the older sales that it went to, also where the server has called them paid. */
async function takeBackShares(write: LocalWrite, paymentId: string, storeId: string): Promise<void> {
  const shares = await write.db.getAllAsync<{ sale_id: string; amount_cents: number }>(
    `SELECT sale_id, amount_cents FROM payment_allocations
     WHERE credit_transaction_id = ? AND status = 'applied' AND deleted_at IS NULL`,
    [paymentId],
  );
  await setAllocationsStatusForCreditTransaction(write, paymentId, 'reversed', storeId, { onlyFromStatus: 'applied' });
  if (shares.length === 0) return;
  await write.db.runRowsAsync(
    `UPDATE sales SET buyer_payment_status = 'unpaid', store_funds_status = 'not_received',
       amount_paid_cents = MAX(0, amount_paid_cents - ?) WHERE id = ? AND buyer_payment_status = 'paid'`,
    shares.map((share) => [share.amount_cents, share.sale_id]),
  );
  await refreshSalePaidStateForAllocations(
    storeId,
    shares.map((share) => share.sale_id),
    { tx: write.tx },
  );
}
