/*
 * Names the ways in which money can settle and gives each code its title, icon and tender. A
 * ledger row is turned into a code by settlementModeForLedgerRow, and resolveTimelineSettlement
 * looks that code up in the registry. The registry is built once when the module loads, and its
 * order matters, since modeOfTender takes the first entry with a given tender. A code that isn't
 * registered resolves to the fallback payment instead of failing.
 */
import { signedCents } from '@/lib/sales/cents';
import { TENDERS, type TenderId, tendersThat } from '@/lib/sales/tenders';
import { wordOf } from '@/lib/values/words';
import type { SignedRow } from './ledger';

// Every way in which a step can settle money. A code that isn't here shows as a payment, and is never hidden.

const ICONS = {
  cash: 'cash-outline',
  card: 'card-outline',
  wallet: 'wallet-outline',
  tag: 'pricetag-outline',
  gift: 'gift-outline',
  bank: 'business-outline',
  undo: 'arrow-undo-outline',
  alert: 'alert-circle-outline',
  swap: 'swap-horizontal-outline',
  link: 'link-outline',
  wait: 'time-outline',
  lock: 'lock-closed-outline',
  done: 'checkmark-circle-outline',
} as const;

export type SettlementIcon = (typeof ICONS)[keyof typeof ICONS] | (typeof TENDERS)[TenderId]['icon'];

export interface SettlementModeEntry {
  label: string;
  icon: SettlementIcon;
  category: string;
  showsOnTimeline: boolean;
  /**
   * Left out for modes that belong to no tender; resolveTimelineSettlement then reports
   * GENERIC_TENDER_KEY.
   */
  tenderKey?: string;
}

const mode = (label: string, icon: keyof typeof ICONS, category: string, tenderKey?: string): SettlementModeEntry => ({
  label,
  icon: ICONS[icon],
  category,
  showsOnTimeline: true,
  tenderKey,
});

/**
 * A null money key becomes undefined because a default in destructuring replaces undefined alone.
 * Null would pass through resolveTimelineSettlement as the tender key.
 */
const paidBy = (id: TenderId): SettlementModeEntry => {
  const { names, icon, money } = TENDERS[id];
  return { label: names.order, icon, category: 'tender', showsOnTimeline: true, tenderKey: money ?? undefined };
};

/**
 * Keyed by the type of a ledger row. The registry adds the prefix, so 'debit' is found as
 * 'ledger.debit', the form that settlementModeForLedgerRow returns. A type added here also joins
 * CREDIT_LEDGER_TYPES.
 */
const LEDGER_MODES = {
  credit: mode('Store credit', 'wallet', 'tender', 'store_credit'),
  debit: mode('Charge', 'alert', 'charge'),
  payment: mode('Cash', 'cash', 'tender', 'cash'),
  mobile_money: paidBy('mobile_money'),
  cheque: paidBy('cheque'),
  adjustment: mode('Adjustment', 'swap', 'charge'),
};

export const CREDIT_LEDGER_TYPES = Object.keys(LEDGER_MODES);

/** The tender of money that counts toward nothing. */
export const GENERIC_TENDER_KEY = 'payment_generic';

const FALLBACK_CODE = 'fallback.payment';
const FALLBACK = mode('Payment', 'cash', 'fallback', GENERIC_TENDER_KEY);

export const GENERIC_PAYMENT_LABEL = FALLBACK.label;
export const GENERIC_PAYMENT_ICON = FALLBACK.icon;

/** The first mode of a tender gives that tender its title and icon. */
export const ORDER_TIMELINE_SETTLEMENT_REGISTRY: ReadonlyMap<string, SettlementModeEntry> = new Map([
  ...tendersThat(({ leaves }) => leaves !== 'debt').map((id) => [`method.${id}`, paidBy(id)] as const),
  ...Object.entries({
    'step.store_credit_applied': mode('Store credit', 'wallet', 'tender', 'store_credit'),
    'step.change_to_credit': mode('Change as credit', 'wallet', 'credit', 'change_credit'),
    'step.coupon': mode('Coupon', 'tag', 'promotion', 'coupon'),
    'step.voucher': mode('Voucher', 'gift', 'promotion', 'voucher'),
    'step.bank_transfer': mode('Bank transfer', 'bank', 'tender', 'bank_transfer'),
    'step.refund': mode('Refund', 'undo', 'reversal', 'refund'),
    'step.void_reversal': mode('Void reversal', 'undo', 'reversal', 'refund'),
    'step.cancel_reversal': mode('Charge reversed', 'undo', 'reversal'),
    'step.partial_payment_remainder': mode('Left to pay', 'alert', 'charge'),
    'step.order_edited_adjustment': mode('Order edited', 'swap', 'charge'),
    'settlement.use_credit': mode('Store credit used', 'wallet', 'tender', 'store_credit'),
    'settlement.added_to_credit': mode('Added to credit', 'wallet', 'credit'),
    'provider.paystack': mode('Card', 'card', 'tender', 'card'),
    'adjustment.write_off': mode('Write-off', 'swap', 'charge'),
    'allocation.applied': mode('Account payment', 'link', 'allocation', 'account_applied'),
    'allocation.pending': mode('Account payment pending', 'wait', 'allocation'),
    'allocation.reversed': mode('Payment reversed', 'undo', 'allocation'),
    'funds.released_to_store': mode('Released to store', 'done', 'funds'),
    'funds.held_in_escrow': mode('Held in escrow', 'lock', 'funds'),
    'funds.awaiting_buyer_confirmation': mode('Awaiting buyer', 'wait', 'funds'),
    'funds.queued': mode('Payout queued', 'wait', 'funds'),
    'funds.disputed': mode('Funds disputed', 'alert', 'funds'),
    'funds.failed': mode('Payout failed', 'alert', 'funds'),
    'funds.unpaid': { ...mode('Not received', 'wait', 'funds'), showsOnTimeline: false },
  }),
  ...Object.entries(LEDGER_MODES).map(([type, entry]) => [`ledger.${type}`, entry] as const),
  [FALLBACK_CODE, FALLBACK],
]);

/**
 * Includes modes that are hidden from the timeline, such as 'funds.unpaid', and the fallback
 * itself.
 */
export const POS_SETTLEMENT_MODES = [...ORDER_TIMELINE_SETTLEMENT_REGISTRY.keys()];

/**
 * An unknown code keeps its own name as the mode but takes the look and tender of the fallback:
 * 'provider.other' gives the label 'Payment' with mappedExplicitly false. A blank code becomes
 * 'fallback.payment', which is registered and so counts as mapped.
 */
export function resolveTimelineSettlement(code: unknown) {
  // Spaces around the code are removed, but its case must match the registry.
  const named = String(code ?? '').trim();
  const entry = ORDER_TIMELINE_SETTLEMENT_REGISTRY.get(named);
  const { label, icon, category, tenderKey = GENERIC_TENDER_KEY } = entry ?? FALLBACK;
  return { mode: named || FALLBACK_CODE, label, icon, category, tenderKey, mappedExplicitly: entry !== undefined };
}

/**
 * The test for a key matters: without it, an undefined key would match the first mode that has no
 * tender, and not the fallback.
 */
export const modeOfTender = (key: string | undefined): SettlementModeEntry =>
  [...ORDER_TIMELINE_SETTLEMENT_REGISTRY.values()].find(({ tenderKey }) => key && tenderKey === key) ?? FALLBACK;

export const settlementIconForTenderKey = (key: string | undefined): SettlementIcon => modeOfTender(key).icon;

/**
 * A settlement mode decides alone. If it isn't registered, the fallback icon is used even when
 * tenderKey names a known tender.
 */
export const timelineIconForSettlement = (event: { settlementMode?: string; tenderKey?: string }): SettlementIcon =>
  event.settlementMode
    ? resolveTimelineSettlement(event.settlementMode).icon
    : settlementIconForTenderKey(event.tenderKey);

/** The fields by which a step counts under its mode's tender. */
export const settledAs = (settlementMode: string) => ({
  kind: 'tender_payment' as const,
  settlementMode,
  title: resolveTimelineSettlement(settlementMode).label,
  tenderKey: resolveTimelineSettlement(settlementMode).tenderKey,
});

/**
 * The first flag that is set wins, so a row flagged as both a cancel reversal and applied store
 * credit is a cancel reversal.
 */
const FLAG_MODES = [
  ['cancelReversal', 'step.cancel_reversal'],
  ['voidReversal', 'step.void_reversal'],
  ['storeCreditApplied', 'step.store_credit_applied'],
  ['changeToCredit', 'step.change_to_credit'],
  ['partialRemainder', 'step.partial_payment_remainder'],
] as const;

export type LedgerRowSettlementFlags = Partial<Record<(typeof FLAG_MODES)[number][0], boolean>>;

/**
 * Tested from the top, so a note like 'void reversal of voucher' is a void reversal and not a
 * voucher. The patterns are in lower case and have no i flag; they see the note after wordOf has
 * prepared it.
 */
const NOTE_MODES = [
  [/void reversal of/, 'step.void_reversal'],
  [/voucher/, 'step.voucher'],
  [/coupon/, 'step.coupon'],
  [/bank[ _]transfer/, 'step.bank_transfer'],
  [/write[-_]off/, 'adjustment.write_off'],
  [/refund|returned to customer/, 'step.refund'],
  [/use_credit:/, 'settlement.use_credit'],
  [/added_to_credit/, 'settlement.added_to_credit'],
  [/paystack/, 'provider.paystack'],
] as const;

/**
 * Flags from the caller come first, then the words of the note, then the type and sign of the row.
 * A payment of 2000 whose note mentions paystack is therefore 'provider.paystack', and the sign is
 * never looked at.
 */
export function settlementModeForLedgerRow(row: SignedRow, flags: LedgerRowSettlementFlags = {}): string {
  const [type, note] = [wordOf(row.type), wordOf(row.notes)];
  const told = FLAG_MODES.find(([flag]) => flags[flag]) ?? NOTE_MODES.find(([words]) => words.test(note));
  if (told) return told[1];
  // A charge is above 0 in the ledger, so a payment with that sign is money going back: 2000 is a
  // refund, while -2000 goes on to 'ledger.payment'.
  if (type === 'payment' && signedCents(row.amountCents ?? row.amount_cents) > 0) return 'step.refund';
  if (type === 'adjustment' && note.includes('order edited')) return 'step.order_edited_adjustment';
  // A type without a registered mode still gives a code, which resolveTimelineSettlement shows as
  // a plain payment.
  return `ledger.${type || 'unknown'}`;
}

/**
 * Builds a Markdown table straight from the registry, so a new mode appears in it without a change
 * here.
 */
export function formatSettlementCoverageReport(): string {
  const rows = [...ORDER_TIMELINE_SETTLEMENT_REGISTRY].map(
    ([code, { label, category, showsOnTimeline, tenderKey = '—', icon }]) =>
      `| \`${code}\` | ${label} | ${category} | ${showsOnTimeline ? 'yes' : 'no'} | ${tenderKey} | ${icon} |`,
  );
  return [
    '# Order Timeline — POS settlement coverage',
    '',
    '| Mode | Label | Category | Timeline | Tender key | Icon |',
    '|------|-------|----------|----------|------------|------|',
    ...rows,
    '',
    `**Total modes:** ${POS_SETTLEMENT_MODES.length}`,
    '',
    'Unregistered runtime codes fall back to **Payment** (`fallback.payment`) — never hidden.',
  ].join('\n');
}
