import type { LocalDb } from '@/db';
import { writeAppState } from '@/db/app-state';
import type { PulledChange } from '@/db/marks/oplog-cursor';
import { nowIso } from '@/lib/dates/time';
import { filledText } from '@/lib/values/server-row';
import { readOpenCustomerCreditIds } from '@/services/sync/local-store/customers';
import { readWaitingTables } from '@/services/sync/sync-apply/held-rows';
import {
  createSaleItemProjectionBatch,
  flushSaleItemProjectionBatch,
  type SwallowedProjectionError,
} from '@/services/sync/sync-apply/sale-item-projection';
import { type RowRef, readUnsentIndex } from '@/services/sync/sync-apply/unsent-index';
import { showUnsentMoney } from '@/services/sync/sync-apply/unsent-money';
import { type Page, type RowChange, readRowChange } from './row-change';
import { TABLE_RULES } from './tables';

export function readRowChanges(changes: readonly PulledChange[], openStoreId: string | null): RowChange[] {
  return changes.map((change) => readRowChange(change, TABLE_RULES.get(change.table)?.key, openStoreId));
}

export interface PageContext {
  storeId: string | null;
  /** All that came together, in the server's order, where only a part of it is applied. */
  changes?: readonly RowChange[];
  /** The changes come out of the dead letters, whose caller settles them. */
  replaysDeadLetters?: boolean;
}

/** Reads once what all rules need to know. The handle is that of the transaction in which the part is written. */
export async function openPage(
  db: LocalDb,
  part: readonly RowChange[],
  { storeId, changes = part, replaysDeadLetters = false }: PageContext,
): Promise<Page> {
  let openCredit: ReturnType<Page['openCredit']> | undefined;
  return {
    db,
    now: nowIso(),
    storeId,
    changes,
    unsent: await readUnsentIndex(db, rowsBehind(part)),
    waitingTables: replaysDeadLetters ? null : await readWaitingTables(db),
    projection: createSaleItemProjectionBatch(),
    openCredit: () => {
      openCredit ??= readOpenCustomerCreditIds(db);
      return openCredit;
    },
  };
}

/** The rows themselves, and the sales, orders and van counts that they are lines of. */
function* rowsBehind(changes: readonly RowChange[]): Iterable<RowRef> {
  for (const { id, storeId, row } of changes) {
    yield { id, storeId };
    const parentId = filledText(row.sale_id) ?? filledText(row.order_id) ?? filledText(row.settlement_id);
    if (parentId) yield { id: parentId, storeId };
  }
}

/** Marks a sale whose lines could not be put right; the next backfill makes them anew. */
export const salesProjectionRepairKey = (storeId: string, saleId: string): string =>
  `sales_projection_repair:${storeId}:${saleId}`;

const SALE_COPIES = ['sales', 'transactions'];

/** Puts the lines of the sales right that the changes touched, each once. Call it before the commit. */
export async function closePage({ db, projection, storeId, changes }: Page): Promise<void> {
  const sales = new Set(changes.flatMap(({ table, id }) => (SALE_COPIES.includes(table) && id ? id : [])));
  if (storeId && sales.size > 0) await showUnsentMoney(db, storeId, (id) => sales.has(id));
  const failures: SwallowedProjectionError[] = [];
  await flushSaleItemProjectionBatch(db, projection, {
    swallowErrors: true,
    onSwallowed: (swallowed) => failures.push(...swallowed),
  });
  for (const { saleId } of failures) {
    if (storeId) await writeAppState(db, salesProjectionRepairKey(storeId, saleId), '1');
  }
}
