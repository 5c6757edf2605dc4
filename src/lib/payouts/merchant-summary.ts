import type { PayoutSummary } from './batch-words';

// What an organisation's outlets can be paid, side by side.

export interface OutletPayoutEntry {
  store_id: string;
  store_name: string;
  summary: PayoutSummary;
}

export interface MerchantPayoutSummary {
  outlets: readonly OutletPayoutEntry[];
  outlets_not_shown: number;
  currency_code?: string | null;
}

const GATE_NOTES = new Map<unknown, string>([
  ['payout_profile', 'Payout number needs attention'],
  ['payout_hold', 'Payouts paused'],
  ['merchant_kyc_required', 'Verification needed'],
]);

const needsAttention = ({ summary: { failed, gate, available } }: OutletPayoutEntry) =>
  failed.count > 0 || (!gate.ok && available.cents > 0);

export function merchantPayoutTotals({ outlets }: MerchantPayoutSummary) {
  const sum = (centsOf: (summary: PayoutSummary) => number) =>
    outlets.reduce((total, { summary }) => total + centsOf(summary), 0);
  return {
    availableCents: sum(({ available }) => available.cents),
    sendingCents: sum(({ sending }) => sending.cents),
    failedCents: sum(({ failed }) => failed.cents),
    failedCount: sum(({ failed }) => failed.count),
    outletsNeedingAttention: outlets.filter(needsAttention).length,
  };
}

export function outletPayoutRowView(entry: OutletPayoutEntry, money: (cents: number) => string) {
  const { available, sending, failed, gate, payout_number } = entry.summary;
  const isBeingChecked = payout_number.status === 'pending';
  return {
    title: entry.store_name,
    available: money(available.cents),
    sending: money(sending.cents),
    failedLine: failed.count > 0 ? `${failed.count} failed · ${money(failed.cents)}` : null,
    note: (!gate.ok && GATE_NOTES.get(gate.code)) || (isBeingChecked ? 'Payout number being checked' : null),
  };
}

/** The payouts of an outlet open only for who works there. */
export const outletRowTarget = (storeId: string, accessibleStoreIds?: readonly string[] | null) => ({
  canOpen: accessibleStoreIds?.includes(storeId) ?? false,
  route: '/escrow-payout-report' as const,
});
