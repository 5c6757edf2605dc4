/*
 * Reads the rows behind a sale's timeline from the local database and shapes them into ledger
 * rows, stamps, milestones, undo facts and sync states. The stamps come first in practice, because
 * the milestones take their batch id and delivery times from them and a cancellation's undo is
 * built from the record they carry. JSON columns are turned into records before their fields are
 * picked, and absent values mostly end as null. Only the batch read catches its own failure; the
 * other queries let theirs reach the caller.
 */
import { withLocalDb } from '@/db';
import { returnedSaleIdSql, returnsTableSql, standingReturnSql } from '@/db/sale-sql';
import { chunkList } from '@/db/sql-helpers';
import { codCollectedTenderFromSource } from '@/lib/orders/cod-tender';
import { PACKED_BEFORE_EDIT_MESSAGE } from '@/lib/orders/order-texts';
import type { UndoFacts } from '@/lib/orders/timeline/core-steps';
import { isOfType, type LedgerRows, saleCancelMeta } from '@/lib/orders/timeline/ledger';
import type { FulfillmentMilestone, LedgerTimelineRow } from '@/lib/orders/timeline/records';
import { foldQueueRows, type QueueStateRow } from '@/lib/orders/timeline/sync-states';
import { signedCents, wholeCents } from '@/lib/sales/cents';
import { parseTransactionMetadata } from '@/lib/sales/transaction-metadata';
import { readRecord } from '@/lib/values/server-row';
import { trimmedText } from '@/lib/values/words';

type Text = string | null;

/**
 * The argument is a table alias placed directly into the SQL, so it must be a fixed name and not
 * input. A missing last name leaves only the first without a trailing space, and two missing names
 * give NULL instead of an empty string.
 */
const nameOf = (user: string) =>
  `NULLIF(TRIM(COALESCE(${user}.first_name, '') || ' ' || COALESCE(${user}.last_name, '')), '')`;

/** A row that was set to 0, as what it took back stands again, has nothing to tell. */
export async function loadLedgerTimelineRows(saleId: string): Promise<LedgerTimelineRow[]> {
  // The left join keeps a row whose recorder has no user row, with a null actorName. Ordering by
  // id after the time gives rows with the same time a stable order.
  const rows = await withLocalDb((db) =>
    db.getAllAsync<LedgerTimelineRow>(
      `SELECT ct.id, COALESCE(ct.created_at, '') AS createdAt, ct.amount_cents AS amountCents, COALESCE(ct.type, '') AS type,
         ct.cheque_details AS chequeDetails, ct.notes, ${nameOf('u')} AS actorName
       FROM credit_transactions ct LEFT JOIN users u ON u.id = ct.recorded_by
       WHERE ct.transaction_id = ? AND ct.deleted_at IS NULL AND ct.amount_cents <> 0 ORDER BY ct.created_at, ct.id`,
      [saleId],
    ),
  );
  return rows.map((row) => ({ ...row, amountCents: signedCents(row.amountCents) }));
}

/** The sale's cheques that are spread over debts by shares. */
export async function loadSplitSaleChequeIds(ledgerRows: LedgerRows): Promise<Set<string>> {
  const ids = ledgerRows.filter((row) => isOfType(row, 'cheque')).map(({ id }) => id);
  // Without cheques there is nothing to look up, so the query is skipped.
  if (ids.length === 0) return new Set();
  // The ids travel as one JSON array, so their number doesn't change the SQL, and ?1 lets both
  // halves of the union share that single parameter. UNION also merges a cheque found in both
  // tables. The table name is inserted as text and comes only from the two literals below.
  const from = (table: string) => `SELECT credit_transaction_id AS id FROM ${table}
    WHERE credit_transaction_id IN (SELECT value FROM json_each(?1)) AND deleted_at IS NULL AND status <> 'reversed'`;
  const split = await withLocalDb((db) =>
    db.getAllAsync<{ id: string }>(`${from('payment_allocations')} UNION ${from('payment_balance_allocations')}`, [
      JSON.stringify(ids),
    ]),
  );
  return new Set(split.map(({ id }) => id));
}

export async function loadTimelineSyncStates(ids: readonly (string | null | undefined)[]) {
  const rows: QueueStateRow[] = [];
  // Empty ids and duplicates go first, then the rest is queried in groups of at most 300, so 650
  // ids take three queries of 300, 300 and 50. The rows are folded only after the last group, so
  // that states are judged over all of them together.
  for (const chunk of chunkList([...new Set(ids.filter(Boolean))], 300)) {
    const sql = `SELECT entity_id, sync_status, retry_policy_reason FROM sync_queue
      WHERE entity_id IN (SELECT value FROM json_each(?)) AND sync_status IN ('pending', 'failed', 'processing', 'syncing')`;
    rows.push(...(await withLocalDb((db) => db.getAllAsync<QueueStateRow>(sql, [JSON.stringify(chunk)]))));
  }
  return foldQueueRows(rows);
}

type StampColumn =
  | 'updatedAt'
  | 'buyerPaidAt'
  | 'storeFundsReceivedAt'
  | 'fulfillmentBatchId'
  | 'deliveredAt'
  | 'buyerConfirmedAt'
  | 'cancelled_at'
  | 'cancel_reason'
  | 'source'
  | 'metadata';

/** The times in a sale's life that its detail doesn't carry. */
export async function loadSaleStamps(saleId: string) {
  // The one-row subquery makes the sale id the base of the joins, so the order and transaction
  // columns are still found when the sales row is absent. Starting from sales would lose them.
  const row = await withLocalDb((db) =>
    db.getFirstAsync<Record<StampColumn, Text>>(
      `SELECT s.updated_at AS updatedAt, s.buyer_paid_at AS buyerPaidAt, s.store_funds_received_at AS storeFundsReceivedAt,
         s.fulfillment_batch_id AS fulfillmentBatchId, s.cancelled_at, s.cancel_reason, s.source,
         o.delivered_at AS deliveredAt, o.buyer_confirmed_at AS buyerConfirmedAt, t.metadata
       FROM (SELECT ? AS id) wanted LEFT JOIN sales s ON s.id = wanted.id LEFT JOIN orders o ON o.id = wanted.id
         LEFT JOIN transactions t ON t.id = wanted.id`,
      [saleId],
    ),
  );
  const source = readRecord(row?.source);
  const till = readRecord(row?.metadata);
  // The cancellation fields, cancelledAt among them, come from saleCancelMeta. The delivery time
  // is taken from the order first, then from the transaction's metadata, then from the sale's
  // source. The door tender asks the source before the metadata.
  return {
    ...saleCancelMeta(row),
    updatedAt: row?.updatedAt ?? null,
    buyerPaidAt: row?.buyerPaidAt ?? null,
    storeFundsReceivedAt: row?.storeFundsReceivedAt ?? null,
    fulfillmentBatchId: row?.fulfillmentBatchId,
    fulfillmentBatchCode: trimmedText(source?.fulfillment_batch_code),
    deliveredAt: row?.deliveredAt ?? parseTransactionMetadata(till).deliveredAt ?? trimmedText(source?.delivered_at),
    takenBeforeEditCents: signedCents(readRecord(source?.before_edit)?.paid_cents),
    doorTender: codCollectedTenderFromSource(source) ?? codCollectedTenderFromSource(till),
    buyerConfirmedAt: row?.buyerConfirmedAt,
    cancelUndo: readRecord(source?.undo),
    calledOff: readRecord(source?.called_off),
    packedBeforeEditAt: trimmedText(source?.packed_before_edit),
  };
}

/**
 * Everything is optional, so a caller can spread a sale's stamps in whole and add onIssue. A time
 * that is missing only drops its milestone.
 */
interface FulfilmentStamps {
  fulfillmentBatchId?: Text;
  fulfillmentBatchCode?: Text;
  deliveredAt?: Text;
  buyerConfirmedAt?: Text;
  /** By somebody who hadn't heard that it was being handed over. */
  calledOff?: Readonly<Record<string, unknown>> | null;
  packedBeforeEditAt?: Text;
  onIssue?: () => void;
}

/**
 * Null can mean that the sale has no batch id, that the batch isn't on this device or that the
 * read failed. Only the last is reported through onIssue.
 */
async function loadBatch({ fulfillmentBatchId, onIssue }: FulfilmentStamps) {
  const id = trimmedText(fulfillmentBatchId);
  if (!id) return null;
  try {
    return await withLocalDb((db) =>
      db.getFirstAsync<Record<'code' | 'assigned_at' | 'picked_at' | 'packed_at', Text>>(
        'SELECT code, assigned_at, picked_at, packed_at FROM fulfillment_batches WHERE id = ? LIMIT 1',
        [id],
      ),
    );
  } catch (error) {
    console.warn('[order-timeline] Could not read fulfilment batch', error);
    onIssue?.();
    return null;
  }
}

export async function loadFulfillmentMilestones(sale: FulfilmentStamps): Promise<FulfillmentMilestone[]> {
  const batch = await loadBatch(sale);
  // The batch's own code wins over the one kept on the sale. Without a batch row the assigned,
  // picked and packed steps have no times and vanish, so the sale's copy shows only when the row
  // exists but has no code.
  const code = trimmedText(batch?.code) ?? trimmedText(sale.fulfillmentBatchCode);
  const inBatch = code ? ` (batch ${code})` : '';
  // Candidates are listed in a fixed order and those with a null or blank time are filtered out at
  // the end. The result keeps this order and isn't sorted by time.
  return [
    { key: 'assigned', title: `Assigned for fulfilment${inBatch}`, at: batch?.assigned_at },
    { key: 'picked', title: `Picked${inBatch}`, at: batch?.picked_at },
    { key: 'packed', title: `Packed${inBatch}`, at: batch?.packed_at, coversStatus: 'packed' },
    { key: 'delivered', title: 'Delivered', at: sale.deliveredAt, coversStatus: 'delivered' },
    {
      key: 'called-off',
      title: 'Called off elsewhere, but handed over',
      at: trimmedText(sale.calledOff?.at),
      detail: trimmedText(sale.calledOff?.reason),
      actorName: trimmedText(sale.calledOff?.by),
    },
    {
      key: 'as-packed',
      title: PACKED_BEFORE_EDIT_MESSAGE,
      at: sale.packedBeforeEditAt,
    },
    { key: 'buyer-confirmed', title: 'Buyer confirmed delivery', at: sale.buyerConfirmedAt },
  ].flatMap(({ at, ...milestone }) => (at?.trim() ? [{ ...milestone, at }] : []));
}

/**
 * Serves cancellations and returns alike: the id is the sale's own for the first and the return's
 * for the second. A refund of 0 becomes null, so no refund and a refund of nothing read the same.
 */
export const undoFactsOf = (saleId: string, at: Text, record: Readonly<Record<string, unknown>>): UndoFacts => ({
  saleId,
  at,
  operatorName: trimmedText(record.operatorName),
  approverName: trimmedText(record.approverName),
  refundLabel: trimmedText(record.refundLabel),
  refundCents: wholeCents(record.refundCents) || null,
});

/** One for each return that stands. An older one names neither people nor refund, and is told by its goods. */
export async function loadSaleReturns(saleId: string): Promise<UndoFacts[]> {
  // The helpers receive the alias back, which has to match the one used in the selected columns.
  // The original sale's id stays a bound parameter.
  const returns = await withLocalDb((db) =>
    db.getAllAsync<{ id: string; created_at: Text; metadata: Text; total_cents: number | null }>(
      `SELECT back.id, back.created_at, back.metadata, back.total_cents FROM ${returnsTableSql('back')}
       WHERE ${returnedSaleIdSql('back')} = ? AND ${standingReturnSql('back')}`,
      [saleId],
    ),
  );
  return returns.map(({ id, created_at, metadata, total_cents }) => {
    const record = readRecord(metadata);
    // Fields at the top of the metadata override the same fields in its nested source, because
    // they are spread last.
    const undo = undoFactsOf(id, created_at, { ...readRecord(record?.source), ...record });
    // The sign is dropped, so a return stored as -2500 shows 2500. These values are used only if
    // no refund label was recorded, and they then replace both label and amount while any names
    // found are kept.
    const goods = { refundLabel: 'Goods returned', refundCents: Math.abs(signedCents(total_cents)) };
    return undo.refundLabel ? undo : { ...undo, ...goods };
  });
}
