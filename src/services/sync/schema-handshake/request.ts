import { withLocalDb } from '@/db';
import { withUnbrickRetry } from '@/db/faults/unbrick-local-sqlite';
import { setOplogChangefeedCapability } from '@/db/marks/oplog-cursor';
import { LOCAL_SCHEMA_VERSION, MIRRORED_ENSURES_SHAPE_VERSION } from '@/db/migrations';
import { rememberOutboxAuthorFromHandshake } from '@/lib/access/outbox-author-token-storage';
import { secureStorage } from '@/lib/access/secure-storage';
import { ApiError } from '@/lib/api/api-error';
import { buildStoreProtocolHeaders } from '@/lib/sync/store-protocol';
import { filledText } from '@/lib/values/server-row';
import { apiClient } from '@/services/api';
import { syncService } from '@/services/sync/outbox';
import { setCommerceSalesAggregatePhase, setSalesNativeOplogCapability } from '@/services/sync/sales-healer-gate';
import { storeService } from '@/services/sync/store';
import {
  invalidateBootstrapFreshness,
  isLocalProtocolStale,
  persistStoreProtocolVersion,
  promptProtocolQuickFixIfNeeded,
} from '@/services/sync/store-protocol';
import { type HandshakeAnswer, readHandshakeAnswer } from './answer';
import {
  checkLocalCapability,
  computeLocalFingerprint,
  type LocalCapability,
  type LocalFingerprint,
} from './fingerprint';
import { type DeviceAction, healthFromHandshakeResponse, isUpdateRequiredKind } from './health';
import { reconcileLocalSchemaIfDrifted, runLocalSchemaReconciliation } from './reconcile';

const PATH = '/sync/schema-handshake';
const TIMEOUT_MS = 30_000;

export interface HandshakeInput {
  token: string | null;
  deviceId: string | null;
  /** The open outlet. */
  storeId: string | null;
  /** Runs the local migrations first, so that a column still missing is one that they can't add. */
  forceLocalSchemaReconcile?: boolean;
  signal?: AbortSignal;
}

export interface SchemaHandshakeResult {
  /** The device may sync under the current contract. */
  ok: boolean;
  /** Sync must wait until the device was updated, or the server was. */
  blockSync: boolean;
  /** Why it is not ok. */
  reason: string | null;
  /** Absent when the server gave no answer to go by. */
  response?: HandshakeAnswer;
  effectiveRecommendedAction: DeviceAction | 'none';
  localCapability: LocalCapability;
}

/** Asks, takes over what the server says of the outlet, mends the local tables if need be, and judges the device. */
export async function requestHandshake(input: HandshakeInput): Promise<SchemaHandshakeResult> {
  const { storeId, signal } = input;
  if (input.forceLocalSchemaReconcile) {
    await runLocalSchemaReconciliation('forced by a repair', { signal, ignoreCooldown: true });
  }
  const before = await readLocalShape();
  const { answer, failure } = await ask(input, before);
  if (answer && !signal?.aborted) await takeOver(answer, storeId);
  const hasMended = await reconcileLocalSchemaIfDrifted(answer?.client?.drift, before?.introspection, signal);
  return judge({ storeId, answer, failure, local: hasMended ? await readLocalShape() : before });
}

/** Null when this device's storage can't be read. A browser tab that closes interrupts the others, which says nothing of it. */
async function readLocalShape(): Promise<LocalFingerprint | null> {
  try {
    return await withUnbrickRetry('schema-handshake', () => withLocalDb((db) => computeLocalFingerprint(db)));
  } catch (error) {
    console.warn('[schemaHandshake] The local schema could not be read', error);
    return null;
  }
}

interface Asked {
  answer?: HandshakeAnswer;
  /** Why there is no answer. */
  failure?: string;
}

async function ask(
  { token, deviceId, storeId, signal }: HandshakeInput,
  local: LocalFingerprint | null,
): Promise<Asked> {
  const body = {
    device_id: deviceId,
    client_schema_version: LOCAL_SCHEMA_VERSION,
    client_shape_version: MIRRORED_ENSURES_SHAPE_VERSION,
    client_fingerprint: local?.fingerprint ?? null,
  };
  const headers = buildStoreProtocolHeaders({
    ...(token && { Authorization: `Bearer ${token}` }),
    ...(storeId && { 'X-Store-Id': storeId }),
  });
  const options = { skipSessionInvalidation: true, suppressPermissionDenied: true, timeoutMs: TIMEOUT_MS, signal };
  try {
    const answer = readHandshakeAnswer(await apiClient.post(PATH, body, headers, options));
    return answer ? { answer } : { failure: 'invalid_answer' };
  } catch (error) {
    console.warn('[schemaHandshake] The handshake got no answer', error);
    return readRefusal(error);
  }
}

/** A server that doesn't speak with this version any more may refuse the call itself. */
function readRefusal(error: unknown): Asked {
  const reason = error instanceof ApiError ? error.reason : undefined;
  if (!(error instanceof ApiError) || !isUpdateRequiredKind(reason)) return { failure: reason ?? 'handshake_failed' };
  return { answer: { client: { drift: { kind: reason, upgrade_message: filledText(error.payload?.message) } } } };
}

async function takeOver(answer: HandshakeAnswer, storeId: string | null): Promise<void> {
  const { sync_features: features } = answer;
  if (features) {
    setOplogChangefeedCapability(features.oplog_changefeed);
    setSalesNativeOplogCapability(features.sales_native_oplog);
    setCommerceSalesAggregatePhase(features.commerce_sales_phase);
  }
  promptProtocolQuickFixIfNeeded(answer);
  if (!storeId) return;
  try {
    await rememberOutboxAuthorFromHandshake(storeId, await secureStorage.getUserId(), answer.outbox_author_token);
    await noteStoreProtocol(storeId, answer.store_protocol_version);
  } catch (error) {
    console.warn('[schemaHandshake] What the server said of the outlet could not be kept', error);
  }
}

/** A newer protocol counts as this device's own only once the data that it shapes was downloaded. */
async function noteStoreProtocol(storeId: string, serverVersion: number | null | undefined): Promise<void> {
  if (serverVersion === null || serverVersion === undefined) return;
  if (await isLocalProtocolStale(storeId, serverVersion)) await invalidateBootstrapFreshness(storeId);
  else await persistStoreProtocolVersion(storeId, serverVersion);
}

const NOTHING_MISSING: LocalCapability = { ok: true, missing: [] };

async function judge({
  storeId,
  answer,
  failure,
  local,
}: Asked & { storeId: string | null; local: LocalFingerprint | null }): Promise<SchemaHandshakeResult> {
  const localCapability = local
    ? checkLocalCapability(local.introspection, answer?.required_shape ?? {})
    : NOTHING_MISSING;
  const health = healthFromHandshakeResponse(answer, {
    localCapabilityFailed: !localCapability.ok,
    missing: localCapability.missing,
    schemaFaultStuck: await syncService.isLocalSchemaFaultStuck(),
    storageFailed: local === null,
    localProtocolStale: await isOutletDataBehind(storeId, answer?.store_protocol_version),
  });
  const verdict = verdictOn({ answer, failure }, local !== null, localCapability);
  return {
    ok: verdict === null,
    blockSync: verdict?.blockSync ?? false,
    reason: verdict?.reason ?? null,
    response: answer,
    effectiveRecommendedAction: health.recommended_action,
    localCapability,
  };
}

/** An outlet that is still to be downloaded comes in the new shape anyway. */
async function isOutletDataBehind(storeId: string | null, serverVersion: number | null | undefined): Promise<boolean> {
  if (!storeId || !serverVersion) return false;
  // Its own row can be here long before its data.
  const { available, metadata } = await storeService.getLocalStoreStatus(storeId);
  return available && metadata !== null && isLocalProtocolStale(storeId, serverVersion);
}

/**
 * Null when the device may sync. What is wrong with this device alone doesn't keep its sales from the server: a repair
 * wipes nothing before they are there.
 */
function verdictOn(
  { answer, failure }: Asked,
  isStorageReadable: boolean,
  localCapability: LocalCapability,
): { reason: string; blockSync: boolean } | null {
  const driftKind = answer?.client?.drift?.kind;
  if (isUpdateRequiredKind(driftKind)) return { reason: driftKind, blockSync: true };
  if (answer?.ok === false) return { reason: answer.reason ?? 'remote_capability_failed', blockSync: true };
  if (!isStorageReadable) return { reason: 'storage_failed', blockSync: false };
  if (!localCapability.ok) return { reason: 'local_capability_failed', blockSync: false };
  return failure ? { reason: failure, blockSync: false } : null;
}
