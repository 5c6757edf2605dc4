/*
 * Decides from the statuses of a row whether it can be paid out, whether somebody must look at it,
 * and which words tell its state. The wording functions share stateOf, which boils the escrow and
 * payout statuses down to flags; they test these in turn, so the first match wins. Selections are
 * sets of keys that join the kind of row with its id: the eligible rows give such a set, and a
 * toggle returns a changed copy.
 */
import { INTERVAL_SELECT_STANDARD_IDS } from '@/lib/dates/interval-select';
import { wordOf } from '@/lib/values/words';

// Money that the server holds for the outlet: a row for each sale, and for each collection on an account.

type Text = string | null;

export interface EscrowPayoutRow {
  id: string;
  saleChannel?: Text;
  escrowStatus?: Text;
  payoutStatus?: Text;
  escrowHoldReason?: Text;
  moneyStatusLabel?: Text;
  metadata?: Readonly<Record<string, unknown>> | null;
}

export const PAYOUT_PAID_OUT_LABEL = 'Paid out';
export const PAYOUT_ACCOUNT_BALANCE_LABEL = 'Ready';
export const PAYOUT_PROCESSING_LABEL = 'Processing';

export const ESCROW_PAYOUT_DATE_PRESETS = INTERVAL_SELECT_STANDARD_IDS;
export const ESCROW_PAYOUT_QUICK_DATE_PRESETS = ['today', 'thisWeek', 'lastWeek', 'thisMonth', 'lastMonth'] as const;
export const ESCROW_PAYOUT_DEFAULT_DATE_PRESET = 'today';
export const ESCROW_PAYOUT_DEFAULT_STATUSES = [
  'processing',
  'packing',
  'packed',
  'out_for_delivery',
  'delivered',
  'others',
] as const;
export const ESCROW_PAYOUT_EMPTY_COPY =
  'No escrow or payout holds for this range. Try another date or filter. Tap a row to open settlement in Orders.';
export const ESCROW_ATTENTION_EMPTY_TITLE = 'Nothing to review';
export const ESCROW_ATTENTION_EMPTY_COPY =
  'No disputed, failed, or blocked holds. Check the payout profile and KYC if money stays held.';

/**
 * Searched for anywhere in the hold reason, in either case: "Waiting for KYC", "payout_profile"
 * and "momo-profile" all match. A match puts a row that is otherwise simply held among those
 * needing attention. Without a g flag the expression keeps no position between tests, so sharing
 * it is fine.
 */
const BLOCKING_REASON = /kyc|(payout|momo)[_\s-]?profile|no[_\s-]?payout|verification/i;

/** The marketplace pays its own sales out. A transfer that failed may be made again. */
export function canPayOutPosEscrowRow(row: EscrowPayoutRow): boolean {
  const [escrow, payout] = [row.escrowStatus?.toLowerCase(), row.payoutStatus?.toLowerCase() ?? ''];
  if (wordOf(row.saleChannel).startsWith('marketplace')) return false;
  // A missing payout status counts like "held" here. "queued" and "processing" aren't in the list,
  // so a transfer already under way isn't offered a second time.
  if (escrow === 'held_in_escrow') return ['held', 'not_ready', ''].includes(payout);
  return escrow === 'release_failed' && payout === 'failed';
}

/** The server has passed it on, and waits for the wallet. */
export const isPayoutUnderWay = ({ escrowStatus, payoutStatus }: EscrowPayoutRow): boolean =>
  escrowStatus?.toLowerCase() === 'release_queued' ||
  ['queued', 'processing'].includes(payoutStatus?.toLowerCase() ?? '');

export function isCollectEscrowRow({ id, metadata }: EscrowPayoutRow): boolean {
  const reference = metadata?.payment_ref ?? metadata?.paymentRef;
  const flags = [metadata?.account_collect, metadata?.payment_only, metadata?.collect_escrow];
  // A flag counts when it is strictly true, so the text "true" doesn't. Without one, the row must
  // be its own payment reference; String lets a numeric reference equal the id, and Boolean keeps
  // an empty reference from matching an empty id.
  return flags.includes(true) || (Boolean(reference) && String(reference) === id);
}

/**
 * The prefix keeps a sale and a collection with the same id apart within one selection.
 */
export const payoutRowSelectionKey = (row: EscrowPayoutRow): string =>
  `${isCollectEscrowRow(row) ? 'collect' : 'goods'}:${row.id}`;

export const selectEligiblePayoutRows = (rows: readonly EscrowPayoutRow[]): Set<string> =>
  new Set(rows.filter(canPayOutPosEscrowRow).map(payoutRowSelectionKey));

export function togglePayoutRowSelection(selection: ReadonlySet<string>, key: string): Set<string> {
  const next = new Set(selection);
  // Set.delete returns whether the key was there, so this one call removes a selected key and also
  // reveals that an absent one has to be added.
  if (!next.delete(key)) next.add(key);
  return next;
}

/**
 * Several flags can be true at once: escrow "disputed" with payout "failed" sets both isDisputed
 * and hasFailed. What is told then depends on the order in which the caller tests them.
 */
function stateOf(row: EscrowPayoutRow) {
  const [escrow, payout] = [wordOf(row.escrowStatus), wordOf(row.payoutStatus)];
  return {
    isDisputed: escrow === 'disputed',
    hasFailed: escrow === 'release_failed' || payout === 'failed',
    isHeldBack: escrow === 'held_manual' || payout === 'on_hold',
    isQueued: escrow === 'release_queued' || payout === 'queued',
    isInEscrow: escrow === 'held_in_escrow',
    isPayoutHeld: payout === 'held',
    ownLabel: row.moneyStatusLabel?.trim() || 'In escrow',
  };
}

export function isEscrowNeedsAttention(row: EscrowPayoutRow): boolean {
  const { isDisputed, hasFailed, isHeldBack } = stateOf(row);
  return isDisputed || hasFailed || isHeldBack || BLOCKING_REASON.test(row.escrowHoldReason ?? '');
}

export function escrowPayoutTrailingMeta(row: EscrowPayoutRow): { label: string; tone: 'danger' | 'warning' } {
  const state = stateOf(row);
  if (state.isDisputed) return { label: 'Disputed', tone: 'danger' };
  if (state.hasFailed) return { label: 'Failed', tone: 'danger' };
  if (state.isInEscrow || state.isHeldBack || state.isPayoutHeld) return { label: 'Held', tone: 'warning' };
  return { label: state.isQueued ? 'Queued' : state.ownLabel, tone: 'warning' };
}

export function escrowPayoutHoldLine(row: EscrowPayoutRow): string {
  const state = stateOf(row);
  if (state.isDisputed) return 'Disputed — needs review';
  if (state.hasFailed) return 'Transfer failed — retry needed';
  if (state.isHeldBack) return 'Held back — needs review';
  if (state.isQueued) return 'Transfer in progress';
  // In none of the states above and not in escrow, the row speaks with the label it came with, or
  // "In escrow" if that is blank.
  if (!state.isInEscrow) return state.ownLabel;
  return canPayOutPosEscrowRow(row) ? 'Held · ready to transfer' : 'Held · paid via marketplace';
}
