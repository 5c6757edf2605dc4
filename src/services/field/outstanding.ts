import { withLocalDb } from '@/db';
import { sqliteInPlaceholders } from '@/db/sql-helpers';
import { serverOrDevice } from '@/lib/async/server-or-device';
import {
  EMPTY_FIELD_REP_OUTSTANDING,
  type FieldRepOutstanding,
  fieldRepOutstandingFromCustomerBalances,
} from '@/lib/field/outstanding';
import type { CollectionDue } from '@/lib/receivables/follow-up/collections-due';
import { wholeCents } from '@/lib/sales/cents';
import { kindsThat } from '@/lib/sync/outbox/kinds';
import { isRecord } from '@/lib/values/guards';
import { filledText } from '@/lib/values/server-row';
import { apiClient } from '@/services/api';
import { OPEN_ROW_SQL } from '@/services/local-write';
import { listCollectionsDue } from '@/services/receivables/debtors';

/** A change of one of these can move a balance. */
export const OUTSTANDING_TABLES = [
  ...['sales', 'transactions', 'orders', 'customers', 'credit_transactions', 'customer_service_covers'],
];

const MONEY_ENTITIES = kindsThat(({ about, money }) => money !== null && about !== 'drawer');

/** Null when the server didn't answer with a list. */
export async function fetchFieldRepOutstandingFromServer(storeId: string): Promise<CollectionDue[] | null> {
  try {
    const answer = await apiClient.get<{ data?: { customers?: unknown } }>(
      `/stores/${encodeURIComponent(storeId)}/customers/outstanding`,
      undefined,
      // A rep's home asks it by itself, also once more while the job changes.
      { suppressPermissionDenied: true },
    );
    const customers = answer?.data?.customers;
    if (!Array.isArray(customers)) return null;
    return customers.filter(isRecord).flatMap((row): CollectionDue[] => {
      const [customerId, dueCents] = [filledText(row.id) ?? '', wholeCents(row.due_cents)];
      const age = { openSince: null, oldestUnpaidAt: null, ageDays: null, ageLabel: 'Age unknown' };
      return dueCents > 0 ? [{ customerId, name: filledText(row.name) ?? 'Customer', dueCents, ...age }] : [];
    });
  } catch {
    return null;
  }
}

const hasUnsentMoney = async (): Promise<boolean> =>
  (await withLocalDb((db) =>
    db.getFirstAsync(
      `SELECT 1 FROM sync_queue WHERE entity_type IN (${sqliteInPlaceholders(MONEY_ENTITIES.length)})
         AND ${OPEN_ROW_SQL} LIMIT 1`,
      MONEY_ENTITIES,
    ),
  )) !== null;

/** As on the server, only a sales rep is limited to a book of their own. */
const seesWholeOutlet = async (storeId: string, userId: string): Promise<boolean> =>
  (await withLocalDb((db) =>
    db.getFirstAsync("SELECT 1 FROM store_members WHERE store_id = ? AND user_id = ? AND role <> 'agent'", [
      storeId,
      userId,
    ]),
  )) !== null;

/**
 * The server's list, unless it still asks for what was collected here and hasn't been sent. `later` gets it when it comes
 * after this device's.
 */
export async function loadFieldRepOutstanding(
  rep: { storeId: string; agentUserId: string },
  later: (outstanding: FieldRepOutstanding) => void = () => {},
): Promise<FieldRepOutstanding> {
  const [storeId, userId] = [rep.storeId.trim(), rep.agentUserId.trim()];
  if (!storeId || !userId) return EMPTY_FIELD_REP_OUTSTANDING;
  const readDevice = async () => {
    const salesRepViewerId = (await seesWholeOutlet(storeId, userId)) ? null : userId;
    return listCollectionsDue(storeId, new Date(), { salesRepViewerId });
  };
  const dues = (await hasUnsentMoney())
    ? await readDevice()
    : await serverOrDevice(
        fetchFieldRepOutstandingFromServer(storeId).then((known) => known ?? readDevice()),
        readDevice,
        async (known) => {
          // What was collected while the server thought about it isn't in its answer.
          if (!(await hasUnsentMoney())) later(fieldRepOutstandingFromCustomerBalances(known));
        },
      );
  return fieldRepOutstandingFromCustomerBalances(dues);
}
