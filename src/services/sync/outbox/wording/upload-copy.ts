/*
 * Chooses the sentences, and the actions offered, for a change that sync has stopped sending. The
 * stored error and the retry reason are tested in a chain of cases, and the first match returns,
 * so moving a case changes what people are told and may do. plainLanguagePushError turns an error
 * into one sentence; blockedUploadCopy builds the list line on it, while explainStoppedUpload
 * makes the fuller card by its own chain. The functions keep no state, but some constants are
 * compared by identity or by their whole text after they have been put on a card.
 */
import {
  DROPPED_ROW_CATALOG_TYPES,
  DROPPED_ROW_STOCK_TYPES,
  isRefusedMoneyCreate,
  saysAlreadySaved,
  UNCONFIRMED_SAVED_ROW_MESSAGE,
} from '@/db/outbox-sql';
import { CHEQUE_TAKEN_TWICE_ADVICE, DUPLICATE_CHEQUE_MESSAGE } from '@/lib/receivables/cheque-details';
import { wasAfterAccess } from '@/lib/sync/push/push-rejection';
import { addsRecord, attemptsUsedUp, type QueuedChange, removesCustomer } from './upload-rules';

// What a person reads about a change that stopped on its way. Each list of cases is read from the top.

const includesAny = (text: string, parts: readonly string[]): boolean => {
  // Both sides are lowered, so the codes and phrases in this file may be written in either case
  // when they are matched through here.
  const lowerCase = text.toLowerCase();
  return parts.some((part) => lowerCase.includes(part.toLowerCase()));
};

/** The server's word for a cheque whose payment of debts it could not record. */
const CHEQUE_CLEAR_CONFLICT = 'payment_allocations_credit_sale_uidx';
const ALREADY_DELIVERED = ['fulfillment_superseded', 'fulfillment_already_applied'];
/**
 * Keep the exact case of this code and of those on the next line: isListingCode, whyNotAllowed and
 * blockedUploadCopy look for them with a plain `includes`, which doesn't ignore case.
 */
const NOT_ON_LIST = 'OFF_CATALOG_LISTING';
const KEPT_ON_OLD_LIST = ['OFF_CATALOG_ORIGIN', 'origin_listing_skipped'];
/** Such a code is for support. People read the sentence that stands for it. */
export const isListingCode = (error: string): boolean =>
  [NOT_ON_LIST, ...KEPT_ON_OLD_LIST].some((code) => error.includes(code));

/** Words that only a programmer understands. */
const TECHNICAL_WORDS = [
  'is not defined',
  'undefined is not',
  'cannot read',
  'typeerror',
  'referenceerror',
  'syntaxerror',
  'econn',
  'etimedout',
  '42p0',
  '42703',
  'push_aborted',
  'null is not',
  'unexpected token',
  'json',
];

/** A stored error as one readable sentence; null when there is nothing to say. */
export function plainLanguagePushError(lastError?: string | null, retryPolicyReason?: string | null): string | null {
  // Trimming first makes an error of nothing but spaces count as none, so without a reason the
  // result is null.
  const error = lastError?.trim() ?? '';
  const reason = retryPolicyReason?.trim() ?? '';
  const says = (...parts: string[]) => includesAny(error, parts);

  // Compared as a whole and before the reasons. With needs_review this error would otherwise be
  // returned as it stands, without the advice to check the stock.
  if (error === 'Insufficient stock at location') {
    return 'Online stock at this location is too low for this change. Check the stock and the related sale before retrying. Sync now cannot correct this stock conflict.';
  }
  // For a waiting change a stored error takes precedence, since it may say who has to sign in; the
  // general sentence is for an empty one.
  if (reason === 'gate_b_waiting') {
    return error || 'Waiting to send until the required sign-in or parent record finishes syncing.';
  }
  if (reason === 'auth_required') return error || 'Waiting for an active staff sign-in before sending this change.';
  // Here the stored error is replaced even when there is one.
  if (reason === 'version_conflict' || says('version conflict')) {
    return 'Another device already saved a newer version of this record. Decide under Needs review which of the two stays.';
  }
  if (reason === 'non_retriable' || says('not allowed', 'permission denied')) {
    return error || 'This phone is not allowed to send this change.';
  }
  if (says('end your own shift')) return error;
  if (reason === 'needs_review' || says('needs review')) {
    // Has to come before the general answer of this branch, which would show the raw error with
    // the constraint's name in it.
    if (says(CHEQUE_CLEAR_CONFLICT)) {
      return 'The server could not save this cheque clear. Retry after updating; do not pick a local-vs-online copy for this error.';
    }
    return error || 'This needs a choice under Review before it can upload.';
  }
  if (reason === 'store_not_selling' || says('not accepting')) {
    return error || 'The store is not accepting new orders right now.';
  }
  if (says(...ALREADY_DELIVERED)) return 'The server already has this order at the same or a later delivery stage.';
  // Comes before the last line, which returns the error word for word. An error such as "Price
  // must be above zero" has none of these words and passes through.
  if (says(...TECHNICAL_WORDS)) {
    return 'The server could not accept this change. Retry, or contact support if it keeps failing.';
  }
  return error || null;
}

export interface StoppedUploadAction {
  /**
   * Three actions share 'dont_send', and outbound-list.ts takes them off the cards of records that
   * are never discarded by that id. Another way to give up such a record would need the same id to
   * be caught there.
   */
  id: 'send_again' | 'dont_send' | 'update_phone' | 'drop_removal';
  label: string;
  hint: string;
  confirmTitle: string;
  confirmBody: string;
  confirmAction: string;
}

export const SEND_AGAIN: StoppedUploadAction = {
  id: 'send_again',
  label: 'Try sending again',
  hint: 'Send what is on this phone.',
  confirmTitle: 'Send this again?',
  confirmBody: 'We will try to save this phone’s change online.',
  confirmAction: 'Send again',
};
/**
 * keepsOnlineCopy recognises this very object, not its id. A card has to hold the constant itself;
 * a spread copy of it would be taken for an action that doesn't keep the online copy.
 */
const ALREADY_ONLINE: StoppedUploadAction = {
  id: 'dont_send',
  label: 'Don’t send again',
  hint: 'Online already has it. This phone will stop waiting.',
  confirmTitle: 'Don’t send this again?',
  confirmBody: 'Online already has this. This phone will stop waiting.',
  confirmAction: 'Don’t send',
};
const LEAVE_ON_PHONE: StoppedUploadAction = {
  id: 'dont_send',
  label: 'Leave it on this phone',
  hint: 'Online will not get this update.',
  confirmTitle: 'Leave this only on this phone?',
  confirmBody: 'Online does not have this yet. If you stop, it will not be sent.',
  confirmAction: 'Leave it here',
};
/** Of a customer whom the server has: the next download would bring its version back anyway. */
const GIVE_UP_EDIT: StoppedUploadAction = {
  id: 'dont_send',
  label: 'Don’t send it',
  hint: 'Online stays as it is, without this change.',
  confirmTitle: 'Don’t send this?',
  confirmBody: 'This phone then shows what is saved online.',
  confirmAction: 'Don’t send',
};
const UPDATE_PHONE: StoppedUploadAction = {
  id: 'update_phone',
  label: 'Update this phone',
  hint: 'Sync can send this after the phone is updated.',
  confirmTitle: 'Update this phone?',
  confirmBody: 'This change stays on this phone until the update finishes.',
  confirmAction: 'Update',
};
const STOP_WAITING: StoppedUploadAction = {
  id: 'drop_removal',
  label: 'Stop waiting',
  hint: 'The customer stays online.',
  confirmTitle: 'Stop waiting?',
  confirmBody: 'This phone will stop trying to remove the customer. They stay online.',
  confirmAction: 'Stop waiting',
};

/** Both ways to give a change up carry one id: this one leaves the record to the copy that is online. */
export const keepsOnlineCopy = (action: StoppedUploadAction): boolean => action === ALREADY_ONLINE;

export interface StoppedUpload {
  /** Where the change is now. */
  where: string;
  /**
   * whoMayAllow compares this with whole sentences, so adding words to one of those on a card
   * makes it answer null.
   */
  why: string;
  /**
   * May be empty, as it is for two competing versions: nothing can be picked from the card itself
   * then.
   */
  actions: StoppedUploadAction[];
  /** There is another version online. Whoever decides between the two has to see both first. */
  competes?: true;
}

/** What a sale comes to that the server goes on refusing. A manager needs another way on. */
export const ASK_A_MANAGER = 'ask a manager.';

const ONLY_HERE = 'This change is still only on this phone.';
const SAVED_ONLINE = 'Online already has a saved copy.';
const CHEQUE_UNVERIFIED = 'Whether this cheque clear saved online is unverified.';

/** Of a new record that the server refused there is no copy online, and nobody may be told that there is. */
const isRefusedNewRecord = (change: QueuedChange, error: string): boolean =>
  addsRecord(change) && error !== UNCONFIRMED_SAVED_ROW_MESSAGE && !saysAlreadySaved(error);

/** The card of a change that sync no longer sends, or null while it does. */
export function explainStoppedUpload(
  change: QueuedChange & { entityType: string; operation: string; errorMessage?: string | null },
): StoppedUpload | null {
  // A missing willUpload counts as stopped, so a caller has to pass it for a change that is still
  // going to be sent.
  if (change.willUpload || change.syncStatus === 'processing') return null;
  const error = change.errorMessage ?? '';
  const reason = change.retryPolicyReason;
  const says = (...parts: string[]) => includesAny(error, parts);
  const facts = { lastError: error, retryPolicyReason: reason };
  // An edit or a removal of a customer has a version online to return to. Anything else, a
  // customer created here included, is described as staying on this phone.
  const giveUp = change.entityType === 'customers' && !addsRecord(change) ? GIVE_UP_EDIT : LEAVE_ON_PHONE;

  // Goes before the refused money below, because a charge paid by a cheque already used would get
  // the general advice there instead of the advice about the cheque.
  if (says(DUPLICATE_CHEQUE_MESSAGE)) {
    return {
      where: 'This cheque is still only on this phone.',
      why: CHEQUE_TAKEN_TWICE_ADVICE,
      actions: [SEND_AGAIN],
    };
  }
  // A sale or charge that was refused while being created is offered nothing but sending again.
  // Further down, non_retriable would offer to give it up.
  if (
    (reason === 'needs_review' || reason === 'non_retriable') &&
    isRefusedMoneyCreate(change.entityType, change.operation, facts)
  ) {
    // Lost access is tested first, then the credit limit, and the manager is the last resort. A
    // charge refused as over the credit limit gets the advice to raise the limit or take a
    // payment.
    const way = wasAfterAccess(error)
      ? 'Its cashier had no access any more. The owner can send it.'
      : says('over the credit limit')
        ? 'Have a manager raise the customer’s credit limit, or take a payment from them. Then send it again.'
        : `Try sending it again; if it keeps stopping, ${ASK_A_MANAGER}`;
    return {
      where: 'This sale or charge is still only on this phone.',
      why: `Online refused it, so it was not saved there. ${way}`,
      actions: [SEND_AGAIN],
    };
  }
  // Before the tests of the reason, so a removal stopped by a version conflict or by missing
  // permission still offers to stop waiting and not a choice of copies.
  if (removesCustomer(change)) {
    return { where: 'The customer stays online.', why: whyRemovalStopped(reason), actions: [STOP_WAITING] };
  }
  if (says(...ALREADY_DELIVERED)) {
    return {
      where: 'Online already has this.',
      why: 'This update is the same or older than what is already saved, so Sync stopped. You do not need to send it again.',
      actions: [ALREADY_ONLINE],
    };
  }
  // `competes` goes with the empty actions: the person has to see both versions before one of them
  // is picked.
  if (reason === 'version_conflict' || says('version conflict', 'another device saved', 'newer version')) {
    return {
      where: SAVED_ONLINE,
      why: 'This phone has a different change, so Sync stopped instead of overwriting what is online.',
      actions: [],
      competes: true,
    };
  }
  // Must precede the general needs_review case, which would offer to keep the online copy although
  // nobody knows whether the clear was saved.
  if (reason === 'needs_review' && says(CHEQUE_CLEAR_CONFLICT)) {
    return {
      where: CHEQUE_UNVERIFIED,
      why: 'The server rejected the clear while recording how the cheque pays debts. Keep this row in the upload queue and try sending again. Do not discard it or pick a local-vs-online copy for this error.',
      actions: [SEND_AGAIN],
    };
  }
  // A new record that was refused skips this case, as it has no online copy to choose. An
  // inventory change refused with "Insufficient stock at location" passes on to the last card,
  // which says that online does not have it yet.
  if (reason === 'needs_review' && !isRefusedNewRecord(change, error)) {
    const card = {
      where: SAVED_ONLINE,
      why: 'Sync stopped and is waiting for you to choose which copy to keep.',
    };
    // One that was refused for its content has no other version to compete with.
    if (error === UNCONFIRMED_SAVED_ROW_MESSAGE) return { ...card, actions: [], competes: true };
    // Reached when the error isn't the one about an unconfirmed saved row, so both keeping the
    // online copy and sending again are offered.
    return { ...card, actions: [ALREADY_ONLINE, SEND_AGAIN] };
  }
  // The listing codes are enough without a reason: an error of OFF_CATALOG_LISTING alone leads
  // here. Sending again isn't offered, just giving the change up.
  if (reason === 'non_retriable' || says(NOT_ON_LIST, ...KEPT_ON_OLD_LIST)) {
    return { where: 'This change was not sent.', why: whyNotAllowed(error), actions: [giveUp] };
  }
  // These phrases are about the phone's own tables. An error like "column x of relation y does not
  // exist" contains none of them and is matched as the server's problem in the next case.
  if (reason === 'local_schema_fault' || says('no such column', 'no such table', 'has no column named')) {
    return {
      where: ONLY_HERE,
      why: 'Sync stopped because this phone needs an update before it can send it. Online does not have it yet.',
      actions: [UPDATE_PHONE],
    };
  }
  if (
    reason === 'server_fault' ||
    says('42P08', '42703', 'could not determine data type') ||
    /\bcolumn\b.+does not exist/i.test(error)
  ) {
    return {
      where: ONLY_HERE,
      why: 'Sync stopped because the online system had a problem saving it. Online does not have it yet. It will try again on its own.',
      actions: [SEND_AGAIN, giveUp],
    };
  }
  // Catches the cheque conflict when no earlier reason has claimed it, for instance when the error
  // is stored with no reason. As above, giving up is not offered.
  if (says(CHEQUE_CLEAR_CONFLICT)) {
    return {
      where: CHEQUE_UNVERIFIED,
      why: attemptsUsedUp(change)
        ? 'Sync stopped after several rejections while recording how the cheque pays debts. Keep this in the queue and try sending again; do not discard it as a copy choice.'
        : 'The server rejected this cheque clear. Keep it in the queue and try sending again.',
      actions: [SEND_AGAIN],
    };
  }
  // The card for whatever matched nothing before it, including new records refused under
  // needs_review. The number of attempts changes the explanation but not the actions.
  return {
    where: ONLY_HERE,
    why: attemptsUsedUp(change)
      ? 'Sync tried several times and online did not accept it, so it stopped. Online does not have it yet.'
      : 'Sync stopped sending this. Online does not have it yet.',
    actions: [SEND_AGAIN, giveUp],
  };
}

function whyRemovalStopped(reason: string | null | undefined): string {
  if (reason === 'non_retriable') return 'Sync stopped because this phone is not allowed to delete customers.';
  if (reason === 'server_fault') return 'Sync stopped because the online system could not remove this customer.';
  return 'Sync stopped and is not sending this removal.';
}

function whyNotAllowed(error: string): string {
  // Lost access is looked for before the listing codes, and the general refusal is what remains
  // when neither is found.
  if (wasAfterAccess(error)) return HAD_NO_ACCESS;
  if (error.includes(NOT_ON_LIST)) {
    return 'Sync stopped because this product is not on this outlet’s list, so it was not turned on here.';
  }
  if (KEPT_ON_OLD_LIST.some((code) => error.includes(code))) {
    return 'Sync stopped because this product stayed on its previous list and was not added here.';
  }
  return NOT_ALLOWED;
}

/**
 * This and the next sentence do double duty: they are shown on the card and are also how
 * whoMayAllow tells the two cases apart, so their texts must differ.
 */
const NOT_ALLOWED = 'Sync stopped because this phone is not allowed to send this change.';
const HAD_NO_ACCESS = 'Sync stopped because whoever made this change had no access any more.';

/** Whoever made the change may not, or no longer. These can send it all the same, and stand behind it. */
export function whoMayAllow({ why }: StoppedUpload): 'The owner' | 'An owner or manager' | null {
  // Whole sentences are compared. The card for a refused sale or charge builds its own text about
  // lost access, so for that card the answer is null.
  if (why === HAD_NO_ACCESS) return 'The owner';
  return why === NOT_ALLOWED ? 'An owner or manager' : null;
}

export const HELD_FOR_OTHER_OUTLET_COPY =
  'Held for Control Centre. This change is for another outlet. This till sends it only when that outlet is open, never to a different store.';

/** One line for a stopped change in the list of uploads, or null while it is still sent. */
export function blockedUploadCopy(
  change: QueuedChange & { lastError?: string | null; errorMessage?: string | null },
): string | null {
  // Unlike explainStoppedUpload, this doesn't look at whether the change is being sent right now.
  // toItem in outbound-list.ts leaves out the call for such a row.
  if (change.willUpload) return null;
  const reason = change.retryPolicyReason;
  // An empty lastError falls through to errorMessage, because `||` is used and not `??`.
  const plain = plainLanguagePushError(change.lastError || change.errorMessage, reason);
  // Taken from errorMessage alone, so a caller that passes just lastError never gets the two
  // catalog sentences at the end.
  const codes = change.errorMessage ?? '';

  // Put first so that a change held for another outlet, a customer removal included, is described
  // as held and not as refused.
  if (reason === 'store_session_mismatch') return HELD_FOR_OTHER_OUTLET_COPY;
  if (removesCustomer(change)) {
    if (reason === 'non_retriable') {
      return 'This phone is not allowed to delete customers, so Sync is not sending this removal. Drop it to stop waiting. The customer stays online.';
    }
    if (reason === 'server_fault') {
      return 'The server could not process this customer removal. Drop it to stop waiting; if it keeps coming back, contact support to repair the customer.';
    }
    return 'Sync is not sending this customer removal. Drop it to stop waiting. The customer stays online.';
  }
  // A fixed sentence, whatever the stored error says; `plain` isn't used here.
  if (reason === 'needs_review') return 'This needs a choice under Review before it can upload.';
  if (reason === 'version_conflict') {
    return plain ?? 'Another device saved a newer version. Decide under Needs review.';
  }
  // From here on non_retriable is the one reason left for the lines below. For other reasons a
  // readable error wins, and the attempts decide just the fallback: six failed tries with no
  // stored error give "Sync stopped retrying".
  if (reason !== 'non_retriable') {
    if (!attemptsUsedUp(change)) return plain ?? 'Sync has stopped sending this.';
    return (
      plain ??
      'Sync stopped retrying this change after several failures. Tap Retry on the full sync screen or open Review.'
    );
  }
  // Tested before the last line, since `plain` returns the stored error unchanged for
  // non_retriable and would show the code itself.
  if (codes.includes(NOT_ON_LIST)) {
    return 'This product is not on this outlet’s catalog, so it was not turned on here. Drop this change if you do not need it.';
  }
  if (KEPT_ON_OLD_LIST.some((code) => codes.includes(code))) {
    return 'This product stayed on its previous catalog and was not listed at this outlet.';
  }
  return plain ?? 'This phone is not allowed to send this change, so Sync skips it.';
}

/** Asks before a change is given up. */
export function discardUploadConfirmBody({
  entityType,
  entityLabel,
  operation,
}: {
  entityType: string;
  entityLabel: string;
  operation: string;
}): string {
  // The opening is the same in all cases; what follows depends on where the phone gets its data
  // from afterwards. Stock kinds are tested first, then catalog kinds, then customers.
  const gone = `${entityLabel} will be removed from this phone’s queue and will not be sent.`;
  if (DROPPED_ROW_STOCK_TYPES.some((type) => type === entityType)) {
    return `${gone} This phone then reloads stock from the server, so the count matches what is saved online. If other changes are still waiting to send, the reload happens after they upload.`;
  }
  if (DROPPED_ROW_CATALOG_TYPES.some((type) => type === entityType)) {
    return `${gone} This phone then reloads the product list from the server.`;
  }
  // A customer created on this phone falls through to the last sentence, because it may not exist
  // online. For an edit the wording is borrowed from the action, so the card and this question
  // agree.
  if (entityType === 'customers' && !addsRecord({ entityType, operation })) {
    return `${gone} ${GIVE_UP_EDIT.confirmBody}`;
  }
  return `${gone} The change stays on this phone only.`;
}
