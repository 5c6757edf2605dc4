import type { ApiErrorPayload } from '@/lib/api/api-error';
import { isRecord } from '@/lib/values/guards';

/** This device's standing at an outlet. */
export interface DeviceAuthStatus {
  /** Without it, the outlet that was open at the time. */
  storeId?: string;
  isAuthorized: boolean;
  requiresCode: boolean;
  requiresReclaim: boolean;
  isExempt?: boolean;
  policyActive?: boolean;
  /** "device_blocked" marks a blocked device, as does the status "blocked". */
  reason?: string;
  status?: string;
}

export const BLOCKED_DEVICE_MESSAGE = 'This phone was blocked. Ask the owner.';

export const SALES_REPS_OUTLET_UNAVAILABLE_CODE = 'SALES_REPS_OUTLET_UNAVAILABLE';
export const SALES_REPS_OUTLET_UNAVAILABLE_TITLE = 'Sales Rep does not run here';
export const SALES_REPS_OUTLET_UNAVAILABLE_COPY =
  'Sales Rep does not run on this shop outlet. Switch to your trade store, or ask the store admin.';

const INFRASTRUCTURE_DEVICE_REASONS = ['device_unknown', 'device_pending', 'device_blocked', 'device_required'];

/** Refusals of this device that no retry can mend: sync waits until a person acts. */
export const TERMINAL_DEVICE_SYNC_REASONS: readonly string[] = [...INFRASTRUCTURE_DEVICE_REASONS, 'device_allowlist'];

export const MEMBERSHIP_FORBIDDEN_REASONS: readonly string[] = [
  'suspended',
  'revoked',
  'not_member',
  'inactive_status',
];

/** The server's words for somebody who no longer belongs to the outlet. */
const MEMBERSHIP_LOSS_REASONS = ['revoked', 'suspended', 'removed', 'not_member'] as const;
export type MembershipLossReason = (typeof MEMBERSHIP_LOSS_REASONS)[number];

export function isMembershipLossReason(reason: unknown): reason is MembershipLossReason {
  return MEMBERSHIP_LOSS_REASONS.some((known) => known === reason);
}

export function deviceAuthRequiresWall(status: Pick<DeviceAuthStatus, 'reason' | 'status'> | null): boolean {
  return status?.reason === 'device_blocked' || status?.status === 'blocked';
}

/** One outlet's owner blocks a device for that outlet alone. */
export function isDeviceBlockedAt(status: DeviceAuthStatus | null, storeId: string | null | undefined): boolean {
  const isAboutAnother = Boolean(status?.storeId && storeId) && status?.storeId !== storeId;
  return deviceAuthRequiresWall(status) && !isAboutAnother;
}

const textOrEmpty = (value: unknown) => (typeof value === 'string' ? value : '');

/** The device reason of a refused (403) request, or null when it was refused for something else. */
export function deviceDenialReason(error: unknown): string | null {
  if (!isRecord(error) || error.statusCode !== 403) return null;
  const reason = textOrEmpty(error.reason) || (isRecord(error.payload) ? textOrEmpty(error.payload.reason) : '');
  // Reasons that a newer server invents count as well.
  return reason.startsWith('device_') ? reason : null;
}

export function isTerminalDeviceSyncDenial(error: unknown): boolean {
  return deviceDenialReason(error) !== null;
}

/** Tells a refusal about the device, the outlet or sync apart from a missing permission. */
export function isInfrastructureForbidden(path: string, payload?: ApiErrorPayload | null): boolean {
  const route = path.replace(/^\//, '').replace(/\?.*$/s, '');
  if (/^(sync|stores\/[^/]+\/bootstrap)(\/|$)/.test(route)) return true;
  if (INFRASTRUCTURE_DEVICE_REASONS.includes(textOrEmpty(payload?.reason))) return true;
  if (payload?.code === SALES_REPS_OUTLET_UNAVAILABLE_CODE) return true;
  return textOrEmpty(payload?.error ?? payload?.message)
    .toLowerCase()
    .includes('no store associated');
}

export interface AccessNotice {
  permission: string | null;
  title?: string;
  message?: string;
  hint?: string;
}

const GENERIC_REFUSALS = ['forbidden', 'access denied', 'unauthorized'];

/** What the access-restricted notice says about a refused (403) answer. */
export function rbacDeniedNotice(payload?: ApiErrorPayload | null): AccessNotice {
  const message = [payload?.message, payload?.error]
    .map((text) => textOrEmpty(text).trim())
    .find((text) => text !== '' && !GENERIC_REFUSALS.includes(text.toLowerCase()));

  if (payload?.code === SALES_REPS_OUTLET_UNAVAILABLE_CODE) {
    return {
      permission: null,
      title: SALES_REPS_OUTLET_UNAVAILABLE_TITLE,
      message: message ?? SALES_REPS_OUTLET_UNAVAILABLE_COPY,
    };
  }
  if (payload?.code === 'merchant_kyc_required') {
    return {
      permission: null,
      title: 'Verification required',
      message: message ?? 'Business identity verification must be approved before this action.',
      hint: 'This is business identity verification, not your job. The store owner finishes it in Settings. Paying out stays blocked until verification is approved.',
    };
  }
  return { permission: typeof payload?.permission === 'string' ? payload.permission : null, message };
}
