import { type HoldSeries, holdSecondsSql } from '@/lib/sync/outbox/hold-series';
import { ALLOCATION_PARENT_WAIT_REASON } from '@/lib/sync/outbox/outbox-row';
import { GATE_B_BACKOFF_SECONDS_SQL, GATE_B_WAITING_REASON } from '@/lib/sync/push/gate-b';

// A held row is passed over until its time has run out, counted from its last refusal.

/** The parent may come from another till that is offline: soon at first, then every hour. */
export const ALLOCATION_PARENT_BACKOFF_SECONDS_SQL = holdSecondsSql([30, 30, 60, 120, 300, 600, 1800, 3600]);

/** For a row that was refused by the very outlet it belongs to. */
const OWN_OUTLET_HOLDS: HoldSeries = [30, 30, 60, 120, 300, 600, 1800, 1800, 3600];

/** A refusal without a readable time is long past. */
const SECONDS_SINCE_REFUSAL_SQL = `COALESCE((julianday('now') - julianday(last_conflict_at)) * 86400, 1e9)`;

/** A refusal in the future comes from a clock that was wrong: nothing waits for it. */
const withinHoldSql = (secondsSql: string) =>
  `(${SECONDS_SINCE_REFUSAL_SQL} >= -5 AND ${SECONDS_SINCE_REFUSAL_SQL} < ${secondsSql})`;

export const WAITS_FOR_PARENT_SQL = `(retry_policy_reason IS '${ALLOCATION_PARENT_WAIT_REASON}'
  AND ${withinHoldSql(ALLOCATION_PARENT_BACKOFF_SECONDS_SQL)})`;

export const WAITS_AT_GATE_B_SQL = `(retry_policy_reason IS '${GATE_B_WAITING_REASON}'
  AND ${withinHoldSql(GATE_B_BACKOFF_SECONDS_SQL)})`;

export const WAITS_AFTER_OWN_REFUSAL_SQL = withinHoldSql(holdSecondsSql(OWN_OUTLET_HOLDS));
