/*
 * Tells a list of tickets what their customers' accounts already pay of them. The linked ledger
 * rows come first and decide which tickets are still owing. Then come the dues of those customers
 * and, for the ones whose balance has to be spread, their other sales, since cover can't be shared
 * out fairly over the listed tickets alone. Cover is worked out once, the money of edited orders
 * is moved into copies of the ledgers, and cover is worked out again only if that gave new
 * ledgers. The queries here only read.
 */
import { type ReadDb, withLocalDb } from '@/db';
import type { CustomerRow, SaleRow } from '@/db/schema/rows';
import { chunkList } from '@/db/sql-helpers';
import { isWalkInCustomer } from '@/lib/customers/walk-in';
import { customerDueCents } from '@/lib/receivables/customer-due';
import { ORDER_EDITED_NOTE } from '@/lib/receivables/payment-notes';
import { wholeCents } from '@/lib/sales/cents';
import {
  type SalesCoverTicket,
  type SalesTicketCover,
  salesCreditCoverByTicket,
  salesTicketCountsAsOutstanding,
} from '@/lib/sales/cover';
import { creditAppliedCentsFromMetadata } from '@/lib/sales/part-paid';
import { isSaleExcludedFromOutstanding, storeFundsStatusToState } from '@/lib/sales/sale-money';
import { readRecord } from '@/lib/values/server-row';
import { customersNeedingDueCover } from './debt-lines';
import { loadSaleLinkedLedgerBySale, type SaleLedgers } from './sale-ledger';

/** What the customers' accounts say of the tickets. */
export async function loadSalesMoney(storeId: string, tickets: readonly SalesCoverTicket[]) {
  const ledgers = await loadLedgers(tickets);
  const owing = tickets.filter((ticket) => salesTicketCountsAsOutstanding(ticket, ledgers));
  // A ticket with no customer is dropped by the empty array, so it asks for no due.
  const { dueById, walkInIds } = await loadSalesCustomerDue(owing.flatMap(({ customerId }) => customerId ?? []));
  const needingCover = new Set(await withLocalDb((db) => customersNeedingDueCover(db, [...dueById.keys()])));
  // A payment that names no sale goes to the customer's oldest, which may lie before the listed days.
  const listed = new Set(tickets.map(({ id }) => id));
  const theirs = await withLocalDb((db) => loadSalesCoverTickets(db, storeId, [...needingCover]));
  // Listed tickets are taken out because they are read again here, and one that stood in the list
  // twice would draw on the same balance twice.
  const others = theirs.filter(({ id }) => !listed.has(id));
  const allLedgers = new Map([...ledgers, ...(await loadLedgers(others))]);
  const open = [...owing, ...others];
  // Both passes share the tickets, dues and customers; only the ledgers differ between them.
  const coversBy = (known: SaleLedgers) => salesCreditCoverByTicket(open, known, dueById, needingCover);
  const covers = coversBy(allLedgers);
  const paid = await withMoneyOfEditedOrders(open, allLedgers, covers);
  // The same map handed back means nothing was moved, so identity alone decides whether the first
  // covers still hold.
  return { ledgers: paid, covers: paid === allLedgers ? covers : coversBy(paid), dueById, walkInIds };
}

/**
 * What a paid order brought before it was edited to less is its customer's, and pays their oldest sales. The balance says
 * so and no share does: without this it would have come in for no sale.
 */
async function withMoneyOfEditedOrders(
  tickets: readonly SalesCoverTicket[],
  ledgers: SaleLedgers,
  covers: ReadonlyMap<string, SalesTicketCover>,
): Promise<SaleLedgers> {
  const customerOf = new Map(tickets.map(({ id, customerId }) => [id, customerId]));
  // Only cover that rests on a balance lower than the tickets add up to can come from an edited
  // order.
  const covered = [...covers].filter(([, cover]) => cover.adjustment === 'balance_lower');
  if (covered.length === 0) return ledgers;
  const freed = await withLocalDb((db) =>
    db.getAllAsync<{ id: string; cents: number }>(
      `SELECT customer_id AS id, -SUM(amount_cents) AS cents FROM credit_transactions
       WHERE customer_id IN (SELECT value FROM json_each(?)) AND transaction_id IS NULL AND notes = ? AND deleted_at IS NULL
       GROUP BY customer_id`,
      [JSON.stringify(covered.map(([id]) => customerOf.get(id))), ORDER_EDITED_NOTE],
    ),
  );
  // What each customer has left to hand out. The entries that lower a balance are negative, so the
  // query turns the sign of their sum.
  const left = new Map(freed.map(({ id, cents }) => [id, wholeCents(cents)]));
  const paid = new Map(ledgers);
  for (const [id, { coveredCents }] of covered) {
    const [ledger, customerId] = [ledgers.get(id), customerOf.get(id) ?? ''];
    // Money goes out in the order of the covers until it is spent. With 6000 left and covers of
    // 5000 and 3000 for one customer, the first takes 5000 and the second the remaining 1000.
    const cents = Math.min(coveredCents, left.get(customerId) ?? 0);
    if (!ledger || cents === 0) continue;
    left.set(customerId, (left.get(customerId) ?? 0) - cents);
    // A copy, since the first covers were worked out from the old ledger and the caller still
    // holds it. The same cents go into both fields, so the moved part stays a part of the settled
    // credit.
    paid.set(id, {
      ...ledger,
      creditSettledCents: ledger.creditSettledCents + cents,
      movedFromReturnsCents: wholeCents(ledger.movedFromReturnsCents) + cents,
    });
  }
  return freed.length > 0 ? paid : ledgers;
}

export type SalesMoney = Awaited<ReturnType<typeof loadSalesMoney>>;

async function loadLedgers(tickets: readonly SalesCoverTicket[]): Promise<SaleLedgers> {
  const ledgers: SaleLedgers = new Map();
  // Slices of 400 tickets keep the list of ids in one call bounded; they are read one after the
  // other.
  for (const slice of chunkList(tickets, 400)) {
    for (const [id, ledger] of await loadSaleLinkedLedgerBySale(slice.map(({ id }) => id))) ledgers.set(id, ledger);
  }
  return ledgers;
}

async function loadSalesCoverTickets(db: ReadDb, storeId: string, customerIds: string[]): Promise<SalesCoverTicket[]> {
  // CROSS JOIN makes SQLite walk the wanted customers first and look up the sales of each, and the
  // plus sign keeps it from choosing an index on the store instead. An id given twice would bring
  // its sales twice, so callers pass distinct ones.
  const rows = await db.getAllAsync<SaleRow>(
    `SELECT s.* FROM json_each(?) wanted CROSS JOIN sales s ON s.customer_id = wanted.value
     WHERE +s.store_id = ? AND s.deleted_at IS NULL`,
    [JSON.stringify(customerIds), storeId],
  );
  // Gives a stored sale the shape of a listed ticket, so both go through the same cover rules. An
  // excluded sale reads as cancelled whatever its payment status says, and one without a placing
  // time gets 0, the earliest there is.
  return rows.map((row) => ({
    id: row.id,
    customerId: row.customer_id,
    totalCents: wholeCents(row.total_cents),
    amountPaidCents: wholeCents(row.amount_paid_cents),
    creditAppliedCents: creditAppliedCentsFromMetadata(readRecord(row.source)),
    paymentMethod: row.payment_method,
    paymentStatus: isSaleExcludedFromOutstanding({ orderStatus: row.lifecycle_status })
      ? 'cancelled'
      : row.buyer_payment_status,
    orderStatus: row.lifecycle_status,
    fulfillmentStatus: row.fulfillment_status,
    storeFundsReceived: storeFundsStatusToState(row.store_funds_status) === 'paid_out',
    createdAt: row.placed_at ?? 0,
  }));
}

/**
 * Walk-in customers get no due and come back only as ids, so no balance is ever spread over their
 * sales. An id with no customer row is in neither result.
 */
async function loadSalesCustomerDue(customerIds: readonly string[]) {
  const customers = await withLocalDb((db) =>
    db.getAllAsync<Pick<CustomerRow, 'id' | 'name' | 'is_default' | 'credit_balance_cents'>>(
      'SELECT id, name, is_default, credit_balance_cents FROM customers WHERE id IN (SELECT value FROM json_each(?))',
      [JSON.stringify([...new Set(customerIds)])],
    ),
  );
  const named = customers.filter((customer) => !isWalkInCustomer(customer));
  return {
    dueById: new Map(named.map((customer) => [customer.id, customerDueCents(customer.credit_balance_cents)])),
    walkInIds: new Set(customers.filter(isWalkInCustomer).map(({ id }) => id)),
  };
}
