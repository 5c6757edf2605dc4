/*
 * Decides whether a person is offered the undo of a sale and builds the reason step that must be
 * passed before it goes ahead. Roles are first sorted into a few buckets and fulfilment statuses
 * into stages; the permission checks rest on these. The reason step joins two independent results,
 * a valid reason and a sufficient PIN. Everything is computed from the arguments, so a changed
 * choice or a newly entered PIN means calling it again.
 */
import { fulfilmentPipelineBucket } from '@/lib/orders/pipeline-buckets';
import { wordOf } from '@/lib/values/words';
import { UNDO_REASONS, type UndoPinRole } from './sale';
import { canonicalMethod } from './tenders';

// Who may begin an undo, and whose PIN it needs.

const BUCKETS = {
  owner: ['owner'],
  manager: ['manager', 'admin', 'merchant_admin'],
  rep: ['rep', 'agent', 'sales_rep', 'salesrep', 'field_rep'],
  cashier: ['cashier'],
};

/**
 * An unknown or missing role becomes `other`, which gains no rights below.
 */
export function undoActorBucket(role: unknown) {
  const buckets = ['owner', 'manager', 'rep', 'cashier'] as const;
  return buckets.find((bucket) => BUCKETS[bucket].includes(wordOf(role))) ?? 'other';
}

export type UndoStage = 'placed' | 'preparing' | 'out' | 'handed';

export function undoStageOf(fulfillmentStatus: string | null | undefined): UndoStage {
  // Tested before the pipeline buckets so that goods on the road get their own stage. Dashes are
  // evened out: "out-for-delivery" counts too.
  if (['shipped', 'out_for_delivery'].includes(wordOf(fulfillmentStatus).replaceAll('-', '_'))) return 'out';
  const bucket = fulfilmentPipelineBucket(fulfillmentStatus);
  // A status that belongs to no bucket is taken as handed over.
  if (bucket === null) return 'handed';
  return bucket === 'new' ? 'placed' : 'preparing';
}

/**
 * A shift's end counts goods and money, cheques too. An order that holds none of them is called off on any day. One that is
 * on its way holds goods: it is refused at the door while its rep is at work.
 */
export function isOutsideShifts(order: {
  fulfillmentStatus?: string | null;
  paymentMethod?: string | null;
  paidCents: number;
  shiftStartedAt?: string | null;
}): boolean {
  // A cheque binds the order to a shift even while `paidCents` is 0.
  if (order.paidCents > 0 || canonicalMethod(order.paymentMethod) === 'cheque') return false;
  const stage = undoStageOf(order.fulfillmentStatus);
  // An order on its way qualifies only if a shift start is given; one being prepared or handed
  // over never does.
  return stage === 'placed' || (stage === 'out' && Boolean(order.shiftStartedAt));
}

/**
 * Without the right to refund, a sales rep may still undo what they sold in the shift that they are on, and call off what
 * they booked before it.
 */
export function mayOfferUndoSale(check: {
  canRefund: boolean;
  role?: string | null;
  userId?: string | null;
  sellerId?: string | null;
  repShiftStartedAt?: string | null;
  saleAt?: string | null;
  fulfillmentStatus?: string | null;
  paymentMethod?: string | null;
  paidCents: number;
}): boolean {
  if (check.canRefund) return true;
  // The check for an empty `userId` matters: without it, a missing user and a missing seller would
  // be equal and pass.
  if (undoActorBucket(check.role) !== 'rep' || !check.userId || check.userId !== check.sellerId) return false;
  // The shift start goes by another name there, so the spread alone would not carry it over.
  if (isOutsideShifts({ ...check, shiftStartedAt: check.repShiftStartedAt })) return true;
  // A missing date parses to NaN, and any comparison with NaN is false, so the undo is refused. A
  // sale at the very moment the shift began is allowed.
  return Date.parse(check.saleAt ?? '') >= Date.parse(check.repShiftStartedAt ?? '');
}

/**
 * Managers can't enter an owner's PIN, while an owner can enter either.
 */
export function memberMayEnterUndoPin(memberRole: unknown, pinRole: UndoPinRole): boolean {
  const bucket = undoActorBucket(memberRole);
  return bucket === 'owner' || (bucket === 'manager' && pinRole !== 'owner');
}

/**
 * An owner's PIN covers a manager's, not the other way round. With no PIN needed, nothing has to
 * be supplied.
 */
export const pinCoversUndo = (needed?: UndoPinRole | null, supplied?: UndoPinRole | null): boolean =>
  !needed || supplied === 'owner' || supplied === needed;

export const isUndoPinHoldReason = (reason: unknown): boolean =>
  reason === UNDO_REASONS.writeOff || reason === UNDO_REASONS.packedManager;

export const UNDO_STEP4_REASONS = [
  { code: 'wrong_item', label: 'Wrong item' },
  { code: 'damaged', label: 'Damaged' },
  { code: 'customer_changed_mind', label: 'Changed mind' },
  { code: 'expired', label: 'Expired' },
  { code: 'other', label: 'Other' },
] as const;

export interface UndoStep4State {
  reasonCode?: string | null;
  otherText?: string;
  plannerReason?: string | null;
  /**
   * When set, it outranks the role that the planner's reason would imply.
   */
  plannerNeedsPin?: UndoPinRole | null;
  needsManagerApproval?: boolean;
  actorRole?: string | null;
  cashNeedsManagerPin?: boolean;
  refundMethod?: string | null;
  paymentMethod?: string | null;
  tenders?: readonly { method: string }[];
  pinSupplied?: UndoPinRole | null;
}

export function undoStep4(state: UndoStep4State) {
  const reasonError = reasonErrorOf(state);
  const { pinRole, pinNotes } = pinNeedOf(state);
  const pinSatisfied = pinCoversUndo(pinRole, state.pinSupplied);
  const reasonOk = reasonError === null;
  // Both are needed: a correct PIN doesn't make up for a missing reason.
  const canKeep = reasonOk && pinSatisfied;
  return {
    title: 'Reason',
    reasons: UNDO_STEP4_REASONS,
    reasonError,
    reasonOk,
    pinRole,
    pinNotes,
    pinSatisfied,
    canKeep,
  };
}

export type UndoReasonStep = ReturnType<typeof undoStep4>;

function reasonErrorOf({ reasonCode, otherText = '' }: UndoStep4State): string | null {
  if (!UNDO_STEP4_REASONS.some(({ code }) => code === reasonCode)) return 'Choose a reason.';
  // Counts letters of any script, not characters: "N/A" has two and is refused as an explanation.
  const letters = otherText.match(/\p{L}/gu)?.length ?? 0;
  return reasonCode === 'other' && letters < 3 ? 'Other needs at least 3 letters.' : null;
}

const ENTERS_PIN = { owner: 'The owner enters their PIN.', manager: 'A manager enters their PIN.' };

function pinNeedOf(state: UndoStep4State): { pinRole: UndoPinRole | null; pinNotes: string[] } {
  const hold = isUndoPinHoldReason(state.plannerReason) ? state.plannerReason : null;
  const pinNotes: string[] = [];
  let pinRole: UndoPinRole | null = null;
  if (hold || state.needsManagerApproval || state.plannerNeedsPin) {
    // Without a role named by the planner, a write-off needs the owner and everything else a
    // manager.
    pinRole = state.plannerNeedsPin ?? (hold === UNDO_REASONS.writeOff ? 'owner' : 'manager');
    // A hold reason doubles as the note shown, in place of the general sentence.
    pinNotes.push(hold ?? ENTERS_PIN[pinRole]);
  }
  // Whoever could approve another's undo proves with their own PIN that it is they who stand at the till.
  const actor = undoActorBucket(state.actorRole);
  if (actor === 'owner' || actor === 'manager') {
    // The need is only ever raised here: a manager undoing a write-off still needs the owner's
    // PIN, while an owner lifts a manager's need to their own.
    pinRole = pinRole === 'owner' ? pinRole : actor;
    if (pinNotes.length === 0) pinNotes.push(ENTERS_PIN[pinRole]);
  }
  const cashNote = cashNoteOf(state);
  // Cash asks for at least a manager, so an owner's need already found stays.
  return cashNote ? { pinRole: pinRole ?? 'manager', pinNotes: [...pinNotes, cashNote] } : { pinRole, pinNotes };
}

function cashNoteOf({ cashNeedsManagerPin, refundMethod, paymentMethod, tenders = [] }: UndoStep4State): string | null {
  if (cashNeedsManagerPin) return 'Cash needs a manager PIN.';
  // The tenders are looked at along with the main method, so cash back on a sale paid part in cash
  // and part by card needs the PIN too.
  const methods = [paymentMethod, ...tenders.map(({ method }) => method)].map(canonicalMethod);
  const isForCashless = refundMethod === 'cash' && (methods.includes('momo') || methods.includes('card'));
  return isForCashless ? 'Cash back on a mobile money or card payment needs a manager PIN.' : null;
}
