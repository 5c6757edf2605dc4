import { openQuickFixAssistant, type QuickFixKind } from '@/stores/quick-fix-store';
import { DEVICE_ACTIONS, type DeviceAction, type HandshakeAnswer, type HealthReason, readDeviceAction } from './answer';
import type { MissingCapability } from './fingerprint';

export type { DeviceAction, HealthReason } from './answer';

export interface DeviceHealthReport {
  recommended_action: DeviceAction | 'none';
  /** Every finding, also those whose action gave way to a more urgent one. */
  health_reasons: HealthReason[];
}

/** What the device knows of itself and the server can't see. */
export interface ClientHealthSignals {
  localCapabilityFailed?: boolean;
  missing?: readonly MissingCapability[];
  /** A change keeps failing because a table or column is missing here. */
  schemaFaultStuck?: boolean;
  storageFailed?: boolean;
  /** The outlet's data here is older than the way in which the server now shapes it. */
  localProtocolStale?: boolean;
}

const UPDATE_REQUIRED_KINDS = [
  'client_schema_outdated',
  'store_protocol_update_required',
  'stock_authority_update_required',
];
const UPDATE_MESSAGE = 'This app version is too old for the current sync contract. Update the app.';

/** True when only a newer application can go on under the server's contract. */
export const isUpdateRequiredKind = (kind: string | null | undefined): kind is string =>
  UPDATE_REQUIRED_KINDS.includes(kind ?? '');

export function healthFromHandshakeResponse(
  answer: HandshakeAnswer | null | undefined,
  signals: ClientHealthSignals = {},
): DeviceHealthReport {
  const base: DeviceHealthReport = {
    recommended_action: answer?.recommended_action ?? answer?.device_action ?? 'none',
    health_reasons: [...(answer?.health_reasons ?? [])],
  };
  const drift = answer?.client?.drift;
  if (base.recommended_action === 'none' && drift && isUpdateRequiredKind(drift.kind)) {
    base.recommended_action = 'update_app';
    if (!base.health_reasons.some(({ code }) => code === drift.kind)) {
      base.health_reasons.push({ code: drift.kind, message: drift.upgrade_message || UPDATE_MESSAGE });
    }
  }
  return mergeClientHealthSignals(base, signals);
}

export function mergeClientHealthSignals(
  base: DeviceHealthReport | null | undefined,
  signals: ClientHealthSignals = {},
): DeviceHealthReport {
  const reasons = [...(base?.health_reasons ?? [])];
  const actions: (DeviceAction | 'none')[] = [base?.recommended_action ?? 'none'];
  const add = (action: DeviceAction, reason: HealthReason) => {
    actions.push(action);
    reasons.push(reason);
  };

  if (signals.localCapabilityFailed) {
    add('repair_device', {
      code: 'local_capability_failed',
      message: 'This device is missing required local database columns. Repair this device.',
      detail: { missing: signals.missing ?? null },
    });
  }
  if (signals.schemaFaultStuck) {
    add('update_app', {
      code: 'schema_fault_stuck',
      message: 'This till needs an update or repair — one change cannot upload.',
    });
  }
  if (signals.storageFailed) {
    add('repair_device', {
      code: 'storage_failed',
      message: 'Local storage failed. Repair this device (pending uploads are backed up first).',
    });
  }
  // The outlet's upgrade brings new data to every device anyway.
  const isUpgradeAhead = actions.includes('upgrade_outlet') || actions.includes('wait_for_owner');
  if (signals.localProtocolStale && !isUpgradeAhead) {
    add('refresh_device', {
      code: 'local_protocol_stale',
      message: 'Local store protocol is behind the server. Refresh outlet data.',
    });
  }
  const mostUrgent = DEVICE_ACTIONS.find((action) => actions.includes(action));
  return { recommended_action: mostUrgent ?? 'none', health_reasons: reasons };
}

/** The quick fix that carries out the action, or null when there is nothing to do. */
export function mapRecommendedActionToQuickFixKind(action: unknown): QuickFixKind | null {
  return readDeviceAction(action);
}

/** Offers the fix that the report recommends, else the fallback. False when there is none. */
export function openRecommendedQuickFix(
  report: Pick<DeviceHealthReport, 'recommended_action'>,
  { fallback, auto = true }: { fallback?: QuickFixKind; auto?: boolean } = {},
): boolean {
  const kind = mapRecommendedActionToQuickFixKind(report.recommended_action) ?? fallback;
  if (!kind) return false;
  openQuickFixAssistant(kind, { auto });
  return true;
}
