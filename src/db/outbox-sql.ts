import { kindsThat, outboxKind } from '@/lib/sync/outbox/kinds';
import type { LocalDb } from './driver/types';
import { sqliteInPlaceholders } from './sql-helpers';

/** A row pushed this often waits for a person, not for the sync engine. */
export const MAX_PUSH_ATTEMPTS = 6;

/** Money and sales: an unsent row may be the only record there is, so nobody is offered to discard it. */
export const NO_DISCARD_OUTBOX_TYPES = kindsThat(({ money }) => money !== null);

const CUSTOMER_MONEY_TYPES = kindsThat(({ about }) => about === 'account');

/** What is loaded again from the server after an unsent row of the type was dropped. */
export const DROPPED_ROW_CREDIT_TYPES = kindsThat(({ reloads }) => reloads.includes('credit'));
export const DROPPED_ROW_STOCK_TYPES = kindsThat(({ reloads }) => reloads.includes('stock'));
export const DROPPED_ROW_ORDER_TYPES = kindsThat(({ reloads }) => reloads.includes('order'));
export const DROPPED_ROW_CATALOG_TYPES = kindsThat(({ reloads }) => reloads.includes('catalog'));

export const REFUSED_MONEY_KEEP_SERVER_MESSAGE =
  'This sale or charge was never saved online. Use Try again. Dropping it here would leave it in this phone’s history and totals.';
export const UNCONFIRMED_SAVED_ROW_MESSAGE = 'The server could not confirm the saved record.';

const BRINGS_GOODS = kindsThat(({ goods }) => goods === 'brings');
const MOVES_GOODS = kindsThat(({ goods }) => goods === 'movement');
const ALREADY_SAVED =
  /version conflict|already exists|already saved|already recorded|already synced|duplicate key|newer version|another device saved/i;

const sqlList = (values: readonly string[]): string => values.map((value) => `'${value}'`).join(', ');

/** SQL condition: the outbox row is still on its way to the server. */
export function sqlOutboxStillSending(alias?: string): string {
  const column = (name: string) => (alias ? `${alias}.${name}` : name);
  return `(${column('sync_status')} = 'processing' OR (${column('sync_status')} IN ('pending', 'failed')
    AND COALESCE(${column('retry_policy_reason')}, '') NOT IN ('non_retriable', 'needs_review')
    AND COALESCE(${column('push_attempts')}, 0) < ${MAX_PUSH_ATTEMPTS}))`;
}

/** SQL condition: the same, for rows that change stock. */
export function sqlStockOutboxStillSending(alias?: string): string {
  const column = (name: string) => (alias ? `${alias}.${name}` : name);
  return `(${sqlOutboxStillSending(alias)} AND (${column('entity_type')} IN (${sqlList(MOVES_GOODS)})
    OR (${column('entity_type')} IN (${sqlList(BRINGS_GOODS)})
      AND instr(${column('payload')}, '"adjustment_id"') > 0)))`;
}

/** SQL condition: a money row that the server refused for its version, not yet decided by a person. */
export function sqlUnresolvedMoneyVersionConflict(): string {
  return `(sync_status = 'failed' AND entity_type IN (${sqlList(NO_DISCARD_OUTBOX_TYPES)})
    AND (retry_policy_reason = 'version_conflict'
      OR (retry_policy_reason = 'needs_review' AND conflict_resolution = 'needs_review')))`;
}

/** Where ids are scoped to an outlet, give both forms: the bare id and `<outlet>:<id>`. */
export async function hasStillSendingOutboxIn(
  db: LocalDb,
  entityTypes: readonly string[],
  entityIds: readonly string[],
): Promise<boolean> {
  const types = [...new Set(entityTypes.filter(Boolean))];
  const ids = [...new Set(entityIds.filter(Boolean))];
  if (types.length === 0 || ids.length === 0) return false;
  const row = await db.getFirstAsync<{ open: number }>(
    `SELECT COUNT(*) AS open FROM sync_queue
     WHERE entity_type IN (${sqliteInPlaceholders(types.length)}) AND entity_id IN (${sqliteInPlaceholders(ids.length)})
       AND ${sqlOutboxStillSending()}`,
    [...types, ...ids],
  );
  return (row?.open ?? 0) > 0;
}

export async function hasOpenCreditOutboxForCustomerIn(db: LocalDb, customerId: string): Promise<boolean> {
  if (!customerId) return false;
  const row = await db.getFirstAsync<{ open: number }>(
    `SELECT COUNT(*) AS open FROM sync_queue
     WHERE entity_type IN (${sqlList(CUSTOMER_MONEY_TYPES)}) AND ${sqlOutboxStillSending()}
       AND instr(COALESCE(payload, ''), ?) > 0`,
    [customerId],
  );
  return (row?.open ?? 0) > 0;
}

export interface RefusedRowFacts {
  lastError?: string | null;
  retryPolicyReason?: string | null;
  hasServerCopy?: boolean;
}

/**
 * True when the server refused to create this money record and holds no copy of it: the row on this device is then
 * the only one, and the choice to keep the server's version must not be offered.
 */
export function isRefusedMoneyCreate(entityType: string, operation: string, facts: RefusedRowFacts = {}): boolean {
  if (!['create', 'insert'].includes(operation.toLowerCase())) return false;
  const money = outboxKind(entityType)?.money ?? null;
  if (facts.lastError === UNCONFIRMED_SAVED_ROW_MESSAGE && money) return true;
  // A part of such a record, as what a payment pays, is made anew with it.
  if (money === null || money === 'part') return false;
  if (facts.hasServerCopy || facts.retryPolicyReason === 'version_conflict') return false;
  return !saysAlreadySaved(facts.lastError);
}

/** True for a refusal whose words say that the server has the record. */
export function saysAlreadySaved(error: string | null | undefined): boolean {
  return ALREADY_SAVED.test(error ?? '');
}
