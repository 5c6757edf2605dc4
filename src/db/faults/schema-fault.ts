/**
 * A local schema fault is a write that failed because this device's file lacks a table or column. Such outbox rows
 * are parked and given back once the missing piece was added; these are the words in which that is recorded.
 */

/** `sync_queue.retry_policy_reason` of a parked row. */
export const LOCAL_SCHEMA_FAULT_RETRY_REASON = 'local_schema_fault';

/** `app_state`: when a run last added columns. */
export const SCHEMA_LAST_HEAL_AT_KEY = 'schema:last_heal_at';
/** `app_state`: passes in a row that left parked rows alone because nothing was added since they failed. */
export const SCHEMA_FAULT_SKIP_CYCLES_KEY = 'schema:fault_skip_cycles';
/** `app_state`: when the first of those passes was. */
export const SCHEMA_FAULT_STUCK_SINCE_KEY = 'schema:fault_stuck_since';
/** `app_state`: "1" while parked rows count as stuck, else "0". */
export const SCHEMA_FAULT_STUCK_KEY = 'schema:fault_stuck';
/** `app_state`: how many rows were left alone when the budget ran out; for diagnostics. */
export const SCHEMA_FAULT_RECLAIM_WITHOUT_HEAL_KEY = 'schema:fault_reclaim_without_heal';
/** `app_state`: "1" once the person at the till was told. */
export const SCHEMA_FAULT_ATTENTION_RAISED_KEY = 'schema:fault_attention_raised';

/** Rows count as stuck after this many such passes, or after this time. */
export const SCHEMA_FAULT_SKIP_CYCLE_BUDGET = 10;
export const SCHEMA_FAULT_SKIP_MAX_MS = 24 * 60 * 60 * 1000;

export const SCHEMA_FAULT_STUCK_DIVERGENCE_KIND = 'schema_fault_stuck';
export const SCHEMA_FAULT_STUCK_ATTENTION_MESSAGE = 'This till needs an update or repair — one change cannot upload.';

const FAULT_TEXTS = ['no such column', 'no such table', 'has no column named'];

export function isLocalSchemaFaultError(error: unknown): boolean {
  const text = String(error ?? '').toLowerCase();
  return FAULT_TEXTS.some((fault) => text.includes(fault));
}

/** The same test as SQL, over a stored error text. */
export function sqlLastErrorLooksLikeLocalSchemaFault(column = 'last_error'): string {
  return `(${FAULT_TEXTS.map((fault) => `${column} LIKE '%${fault}%'`).join(' OR ')})`;
}

/** SQL that is true for an outbox row when columns were added after it last failed. */
export function sqlHealAppliedSinceRowFailed(table = 'sync_queue'): string {
  const failedAt = `COALESCE(${table}.last_conflict_at, ${table}.client_timestamp, ${table}.created_at, '1970-01-01')`;
  return `EXISTS (
    SELECT 1 FROM app_state heal
    WHERE heal.key = '${SCHEMA_LAST_HEAL_AT_KEY}' AND heal.value IS NOT NULL AND trim(heal.value) <> ''
      AND datetime(heal.value) > datetime(${failedAt})
  )`;
}
