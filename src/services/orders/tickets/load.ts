/*
 * Turns stored sales into tickets. The queue and the single ticket differ only in how they find
 * their sales: both drop the voided ones and pass the rest to one function that gathers lines,
 * fees and debts for all of them together. The sources it returns know nothing of the viewer's
 * rights, which come in when the ticket is built. Most figures may be missing from a source, and
 * then count as unknown, not as zero.
 */
import { type ReadDb, withLocalDb } from '@/db';
import { isPosOriginatedSale } from '@/lib/orders/stage-change';
import { buildTicket, type TicketSource } from '@/lib/orders/tickets/build';
import { shortSupplyOf, unsuppliedMoneyOf } from '@/lib/orders/tickets/money';
import type { FulfilmentTicket, TicketViewer } from '@/lib/orders/tickets/types';
import { isDebitRow } from '@/lib/receivables/sale-debt';
import { wholeCents } from '@/lib/sales/cents';
import { isCodPaymentMethodName } from '@/lib/sales/payment-methods';
import { isStoreCreditAppliedDebit } from '@/lib/sales/sale-charge';
import { openChequeCents, owedBeforeChequesCents } from '@/lib/sales/sale-due';
import { mapItemRow, type SalesRecord } from '@/lib/sales/sale-record';
import { isVoidStatus } from '@/lib/sales/void-rules';
import { readSaleLedgers } from '@/services/receivables/sale-ledger';
import { readCodAmounts, readDeliveryFees } from '@/services/sales/collect/cod-amounts';
import { salesService } from '@/services/sales/records';
import { readItemRowsBySale } from '@/services/sales/records/sale-records';

// Tickets are read from this device alone, in the same few statements for one as for a whole queue.

export const TICKET_QUEUE_LIMIT = 80;

interface TicketQuery {
  storeId: string;
  /**
   * The id is enough to find the sales; the rights are needed only by buildTicket.
   */
  viewer: Pick<TicketViewer, 'userId'>;
  excludeSettled?: boolean;
  onlyMine?: boolean;
  /**
   * Has an effect only together with onlyMine.
   */
  includeUnassigned?: boolean;
  customerId?: string;
  limit?: number;
}

/**
 * A void in either status is enough to drop the sale.
 */
const isStanding = (record: SalesRecord) => ![record.fulfillmentStatus, record.lifecycleStatus].some(isVoidStatus);

export async function loadQueueSources(query: TicketQuery): Promise<TicketSource[]> {
  const {
    storeId,
    viewer,
    onlyMine,
    customerId,
    excludeSettled = true,
    includeUnassigned = true,
    limit = TICKET_QUEUE_LIMIT,
  } = query;
  const records = await salesService.getSalesRecords({
    storeId,
    customerId,
    limit,
    fulfilmentQueueOnly: true,
    excludeSettledClean: excludeSettled,
    excludeCancelled: true,
    ...(onlyMine && { cashierId: viewer.userId, includeUnassigned }),
  });
  // Filtered after the limit was applied, so fewer than `limit` may come back.
  return sourcesOf(records.filter(isStanding));
}

/** Null for a sale that is unknown or cancelled. */
export async function loadTicketSource(storeId: string, saleId: string): Promise<TicketSource | null> {
  const record = await salesService.getSaleDetail(storeId, saleId);
  return (record && isStanding(record) && (await sourcesOf([record]))[0]) || null;
}

export const loadFulfilmentQueue = async (query: TicketQuery & { viewer: TicketViewer }): Promise<FulfilmentTicket[]> =>
  (await loadQueueSources(query)).map((source) => buildTicket(source, query.viewer));

export async function loadFulfilmentTicket(of: { storeId: string; saleId: string; viewer: TicketViewer }) {
  const source = await loadTicketSource(of.storeId, of.saleId);
  return source && buildTicket(source, of.viewer);
}

/** Of those orders that came short. */
export async function readUnsuppliedMoney(storeId: string, saleIds: readonly string[]) {
  const sources = await Promise.all(saleIds.map((saleId) => loadTicketSource(storeId, saleId)));
  // Sales that are unknown or cancelled drop out, so the result can be shorter than saleIds and
  // must not be matched to it by position.
  return sources.flatMap((source) => (source ? [unsuppliedMoneyOf(source.record, source)] : []));
}

/**
 * Gives one source for each record, in the order of the records.
 */
async function sourcesOf(records: readonly SalesRecord[]): Promise<TicketSource[]> {
  if (records.length === 0) return [];
  const ids = records.map(({ id }) => id);
  const isCod = (record: SalesRecord) => isCodPaymentMethodName(record.paymentMethod);
  // A sale is in the CoD group or in this one, never in both, so the fallbacks from `cod` to
  // `owed` below can't mix two answers. A sale in neither has its debt left unknown.
  const atTheTill = records.filter((record) => !isCod(record) && isPosOriginatedSale(record));
  return withLocalDb(async (db) => {
    const items = await orNothing('the lines', readItemRowsBySale(db, ids));
    // This read has no fallback: if it fails, the whole load fails.
    const orderRows = await loadLocalOrderRows(db, ids);
    const cod = await orNothing(
      'CoD remaining due',
      readCodAmounts(
        db,
        records.filter(isCod).map(({ id }) => id),
      ),
    );
    const owed = await orNothing('what a till order still owes', loadPosOwed(db, atTheTill));
    const shortIds = records.filter((record) => shortSupplyOf(record) > 0).map(({ id }) => id);
    const short = await orNothing('the refunds of short orders', readSaleLedgers(db, shortIds));
    const fees = await orNothing('the delivery fees', readDeliveryFees(db, ids));
    // Undefined stands for a figure that wasn't read or doesn't apply. posOwedCents is null
    // instead when the sale isn't marked as paid by the buyer.
    return records.map((record) => ({
      record,
      items: (items.get(record.id) ?? []).map(mapItemRow),
      localOrderRow: orderRows.get(record.id),
      collectCapCents: cod.get(record.id)?.collectCapCents ?? owed.get(record.id)?.askedCents,
      codRemainingCents: cod.get(record.id)?.remainingCents,
      posOwedCents: record.buyerPaid ? owed.get(record.id)?.askedCents : null,
      accountOwedCents: cod.get(record.id)?.collectCapCents ?? owed.get(record.id)?.accountCents,
      unsuppliedRefundCents: short.get(record.id)?.unsuppliedRefundCents,
      deliveryFeeCents: fees.get(record.id),
      waitingChequeCents: owed.get(record.id)?.chequeCents,
    }));
  });
}

/** A ticket with a figure unknown is better than no queue: each write reads what it needs again. */
const orNothing = <Value>(what: string, read: Promise<Map<string, Value>>) =>
  read.catch((error) => {
    console.warn(`[fulfilment-ticket] Could not read ${what}`, error);
    // Every lookup in an empty map gives undefined, so one failed read leaves its figure unknown
    // for all the sales of this load, and the other figures stand.
    return new Map<string, Value>();
  });

async function loadLocalOrderRows(db: ReadDb, ids: readonly string[]) {
  // The ids travel as one JSON parameter, so the statement stays the same for any number of them.
  // A sale without an order row is simply absent from the map.
  const rows = await db.getAllAsync<{ id: string } & NonNullable<TicketSource['localOrderRow']>>(
    'SELECT id, shipping_cents, expected_delivery_at FROM orders WHERE id IN (SELECT value FROM json_each(?))',
    [JSON.stringify(ids)],
  );
  return new Map(rows.map((row) => [row.id, row]));
}

/** Later payments stand in the customer's account, not on the sale. */
async function loadPosOwed(db: ReadDb, records: readonly SalesRecord[]) {
  const ledgers = await readSaleLedgers(
    db,
    records.map(({ id }) => id),
  );
  const owedOf = (record: SalesRecord) => {
    // Booked means that the account carries a debt for this sale; a debit for store credit that
    // was used doesn't count as one.
    const isBooked = ledgers.get(record.id)?.rows.some((row) => isDebitRow(row) && !isStoreCreditAppliedDebit(row));
    // A sale marked as paid counts as money received only if no debt was booked for it.
    const storeFundsReceived = record.buyerPaid && !isBooked;
    const dueCents = owedBeforeChequesCents({ ...record, storeFundsReceived }, ledgers);
    const ledger = ledgers.get(record.id);
    // Capped at the debt, so a cheque for more than is due can't push the asked amount below zero.
    const chequeCents = Math.min(dueCents, openChequeCents(ledger?.rows));
    // A debt on the account doesn't fall with a short supply, but those goods aren't asked for at the counter.
    const missingCents = isBooked ? wholeCents(shortSupplyOf(record) - (ledger?.unsuppliedRefundCents ?? 0)) : 0;
    // An order of 4000 on account with half missing asks for 4000 - 0 - 2000 = 2000, while the
    // account still carries 4000. Once the missing half is refunded, the debt is 2000 and nothing
    // is missing any more: 2000 - 0 - 0, again 2000. With an open cheque of 1000 on 4000 it asks
    // for 3000.
    return {
      askedCents: wholeCents(dueCents - chequeCents - missingCents),
      accountCents: isBooked ? dueCents : null,
      chequeCents,
    };
  };
  return new Map(records.map((record) => [record.id, owedOf(record)]));
}
