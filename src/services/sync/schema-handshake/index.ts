/*
 * Gives the rest of the application one entry to the schema handshake and keeps a flat summary of
 * the latest one. runSchemaHandshake leaves the work to requestHandshake, then stores the snapshot
 * that getLastSchemaHandshakeSnapshot hands out.
 */
import { MIRRORED_ENSURES_SHAPE_VERSION } from '@/db/migrations';
import { nowIso } from '@/lib/dates/time';
import { type HandshakeInput, requestHandshake, type SchemaHandshakeResult } from './request';

export {
  type ClientHealthSignals,
  type DeviceHealthReport,
  type HealthReason,
  healthFromHandshakeResponse,
  mapRecommendedActionToQuickFixKind,
  mergeClientHealthSignals,
  openRecommendedQuickFix,
} from './health';
export { reconcileLocalSchemaIfDrifted, runLocalSchemaReconciliation } from './reconcile';
export type { HandshakeInput, SchemaHandshakeResult } from './request';

/** The last handshake of this run, for support. */
export interface SchemaHandshakeSnapshot {
  /**
   * When the result was in, not when the call began.
   */
  capturedAt: string;
  ok: boolean;
  blockSync: boolean;
  reason: string | null;
  /**
   * The action that the handshake arrived at in the end, which can differ from the one in the
   * server's answer.
   */
  recommendedAction: string | null;
  driftKind: string | null;
  /**
   * Null means that the server didn't say, which is not the same as false.
   */
  oplogChangefeed: boolean | null;
  salesNativeOplog: boolean | null;
  stockAuthority: string | null;
  minClientSchemaVersion: string | null;
  minClientShapeVersion: string | null;
  clientShapeVersion: string;
  requiredShapeVersion: string | null;
}

/**
 * Lives in memory, so it is null until a first handshake has finished.
 */
let lastSnapshot: SchemaHandshakeSnapshot | null = null;

export function getLastSchemaHandshakeSnapshot(): SchemaHandshakeSnapshot | null {
  return lastSnapshot;
}

/** Asks the server whether this device and it still agree on how the outlet's data is shaped. Never fails. */
export async function runSchemaHandshake(input: HandshakeInput): Promise<SchemaHandshakeResult> {
  const result = await requestHandshake(input);
  // The signal is looked at after the call, so a handshake called off on its way leaves the former
  // snapshot in place too.
  if (!input.signal?.aborted) lastSnapshot = snapshotOf(result);
  return result;
}

/**
 * Works without a response as well: the server's fields become null, and clientShapeVersion falls
 * back to the version built into this application. A drift found for the client goes before
 * drift_from_lock.
 */
function snapshotOf({ response, ...result }: SchemaHandshakeResult): SchemaHandshakeSnapshot {
  return {
    capturedAt: nowIso(),
    ok: result.ok,
    blockSync: result.blockSync,
    reason: result.reason,
    recommendedAction: result.effectiveRecommendedAction,
    driftKind: response?.client?.drift?.kind ?? response?.drift_from_lock?.kind ?? null,
    oplogChangefeed: response?.sync_features?.oplog_changefeed ?? null,
    salesNativeOplog: response?.sync_features?.sales_native_oplog ?? null,
    stockAuthority: response?.stock_authority ?? null,
    minClientSchemaVersion: response?.min_client_schema_version ?? null,
    minClientShapeVersion: response?.min_client_shape_version ?? null,
    clientShapeVersion: response?.client?.client_shape_version ?? MIRRORED_ENSURES_SHAPE_VERSION,
    requiredShapeVersion: response?.required_shape_version ?? null,
  };
}
