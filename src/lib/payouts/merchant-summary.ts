import type { PayoutSummary } from './batch-words';

// What an organisation's outlets can be paid, side by side.

export interface NamedOutlet {
  store_id: string;
  store_name: string;
}

export interface OutletPayoutEntry extends NamedOutlet {
  summary: PayoutSummary;
}

export interface MerchantPayoutSummary {
  outlets: readonly OutletPayoutEntry[];
  /** Their money is no part of the sums. */
  other_currencies?: readonly NamedOutlet[];
  /** Those of other currencies, and those that the person may not see. */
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
  // While a new number is being checked nothing is left to do.
  const code = isBeingChecked && gate.code === 'payout_profile' ? null : gate.code;
  return {
    title: entry.store_name,
    available: money(available.cents),
    sending: money(sending.cents),
    failedLine: failed.count > 0 ? `${failed.count} failed · ${money(failed.cents)}` : null,
    note: (!gate.ok && GATE_NOTES.get(code)) || (isBeingChecked ? 'Payout number being checked' : null),
  };
}

/** The organisation's payouts in a few lines; null while there is nothing to tell. */
export function merchantPayoutsCardView(
  result: { success: true; data: MerchantPayoutSummary } | { success: false; message: string },
  money: (cents: number) => string,
) {
  if (!result.success || result.data.outlets.length === 0) return null;
  const { availableCents, sendingCents, failedCount, outletsNeedingAttention } = merchantPayoutTotals(result.data);
  const notShown = result.data.outlets_not_shown;
  const isWarning = failedCount > 0 || outletsNeedingAttention > 0;
  return {
    title: 'Payouts',
    headline: `${money(availableCents)} ready to pay out`,
    lines: [
      sendingCents > 0 && `${money(sendingCents)} sending`,
      failedCount > 0 && `${failedCount} failed`,
      outletsNeedingAttention > 0 &&
        `${outletsNeedingAttention} ${outletsNeedingAttention === 1 ? 'outlet needs' : 'outlets need'} attention`,
      notShown > 0 && `${notShown} ${notShown === 1 ? 'outlet' : 'outlets'} not shown`,
    ].filter((line) => line !== false),
    tone: isWarning ? ('warning' as const) : ('neutral' as const),
  };
}

/** The payouts of an outlet open only for who works there. */
export const outletRowTarget = (storeId: string, accessibleStoreIds?: readonly string[] | null) => ({
  canOpen: accessibleStoreIds?.includes(storeId) ?? false,
  route: '/escrow-payout-report' as const,
});
