/*
 * Turns the untyped body of a handshake response into a `HandshakeAnswer`, so that later code
 * needn't check shapes again. `readHandshakeAnswer` reads each field by itself: a value of the
 * wrong type becomes null, an empty collection or a dropped entry, and doesn't spoil the rest of
 * the answer. Only a body that isn't a record is refused as a whole.
 */
import { isRecord } from '@/lib/values/guards';
import { filledText, numberOr, type ServerRow } from '@/lib/values/server-row';
import type { RequiredShape } from './fingerprint';

/** What heals a device, the most urgent first. */
export const DEVICE_ACTIONS = [
  'update_app',
  'repair_device',
  'upgrade_outlet',
  'wait_for_owner',
  'refresh_device',
] as const;
export type DeviceAction = (typeof DEVICE_ACTIONS)[number];

/**
 * Matches exactly, so an action that this build doesn't know becomes null instead of reaching code
 * that can't handle it.
 */
export const readDeviceAction = (value: unknown): DeviceAction | null =>
  DEVICE_ACTIONS.find((action) => action === value) ?? null;

export interface HealthReason {
  code: string;
  /** For the person at the device. */
  message: string;
  /**
   * Passed on unchecked; whoever reads it must test its type first.
   */
  detail?: unknown;
}

export interface HandshakeDrift {
  /** "remote_vs_local": the device's tables differ from the contract. The others ask for a newer application. */
  kind: string;
  upgrade_message?: string | null;
}

/** The server's answer to a handshake, as far as this device reads it. What it doesn't say is absent or null. */
export interface HandshakeAnswer {
  /** False when the server itself can't serve the contract now; `reason` says why. */
  ok?: boolean;
  reason?: string | null;
  recommended_action?: DeviceAction | null;
  device_action?: DeviceAction | null;
  health_reasons?: readonly HealthReason[];
  client?: { drift?: HandshakeDrift | null; client_shape_version?: string | null };
  drift_from_lock?: HandshakeDrift | null;
  sync_features?: {
    oplog_changefeed?: boolean | null;
    sales_native_oplog?: boolean | null;
    commerce_sales_phase?: string | null;
  };
  stock_authority?: string | null;
  store_protocol_version?: number | null;
  min_client_schema_version?: string | null;
  min_client_shape_version?: string | null;
  required_shape_version?: string | null;
  required_shape?: RequiredShape;
  outbox_author_token?: string | null;
}

/** Null for a body that is no answer to a handshake at all. */
export function readHandshakeAnswer(body: unknown): HandshakeAnswer | null {
  // An empty record is still an answer: `{}` gives `ok: true`, because only an explicit false
  // counts as a refusal, with no reasons and no required tables.
  if (!isRecord(body)) return null;
  const client = recordOr(body.client);
  const features = recordOr(body.sync_features);
  // NaN stands for "not given", since a numeric fallback such as 0 could be mistaken for a version
  // that was sent. It becomes null below.
  const protocol = numberOr(body.store_protocol_version, Number.NaN);
  return {
    ok: body.ok !== false,
    reason: filledText(body.reason),
    recommended_action: readDeviceAction(body.recommended_action),
    device_action: readDeviceAction(body.device_action),
    health_reasons: Array.isArray(body.health_reasons) ? body.health_reasons.filter(isHealthReason) : [],
    client: { drift: readDrift(client.drift), client_shape_version: versionText(client.client_shape_version) },
    drift_from_lock: readDrift(body.drift_from_lock),
    sync_features: {
      oplog_changefeed: flagOrNull(features.oplog_changefeed),
      sales_native_oplog: flagOrNull(features.sales_native_oplog),
      commerce_sales_phase: filledText(features.commerce_sales_phase),
    },
    stock_authority: filledText(body.stock_authority),
    store_protocol_version: Number.isNaN(protocol) ? null : protocol,
    min_client_schema_version: versionText(body.min_client_schema_version),
    min_client_shape_version: versionText(body.min_client_shape_version),
    required_shape_version: versionText(body.required_shape_version),
    required_shape: readRequiredShape(body.required_shape),
    outbox_author_token: filledText(body.outbox_author_token),
  };
}

/**
 * Lets nested fields be read without a check at each level: a missing parent gives undefined
 * fields, not an exception.
 */
const recordOr = (value: unknown): ServerRow => (isRecord(value) ? value : {});

/**
 * Keeps "not said" apart from false. Nothing is coerced, so 1 or "true" gives null as well.
 */
const flagOrNull = (value: unknown): boolean | null => (typeof value === 'boolean' ? value : null);

/**
 * Versions may come as numbers or text; 7 becomes "7", so callers compare text only.
 */
const versionText = (value: unknown): string | null => (typeof value === 'number' ? String(value) : filledText(value));

/**
 * Used as a filter: one malformed reason is left out and the others stay.
 */
const isHealthReason = (reason: unknown): reason is HealthReason =>
  isRecord(reason) && typeof reason.code === 'string' && typeof reason.message === 'string';

/**
 * Without a non-empty `kind` there is no drift, even if an upgrade message was sent.
 */
function readDrift(drift: unknown): HandshakeDrift | null {
  const { kind, upgrade_message } = recordOr(drift);
  return typeof kind === 'string' && kind ? { kind, upgrade_message: filledText(upgrade_message) } : null;
}

/**
 * Table and column names survive malformed rules. A table whose rules are null keeps an empty
 * `required_columns`, and a column with `types: ['TEXT', 5]` keeps `['TEXT']`. If `types` isn't a
 * list, the column stays with an empty one.
 */
function readRequiredShape(shape: unknown): RequiredShape {
  const tables = Object.entries(recordOr(shape)).map(([table, rules]) => {
    const columns = Object.entries(recordOr(recordOr(rules).required_columns)).map(([column, rule]) => {
      const { types } = recordOr(rule);
      const known = Array.isArray(types) ? types.filter((type) => typeof type === 'string') : [];
      return [column, { types: known }] as const;
    });
    return [table, { required_columns: Object.fromEntries(columns) }] as const;
  });
  return Object.fromEntries(tables);
}
