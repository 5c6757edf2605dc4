import type { GateRole } from '@/lib/permissions/roles';
import type { SyncAnswer } from '@/lib/sync/cycle/cycle-words';
import { canKeepDeviceCopy } from '@/lib/sync/outbox/queue-access';
import {
  canDecideOrphanPayment,
  isOrphanPaymentReviewItem,
  type OrphanPaymentDetails,
  orphanPaymentCard,
} from '@/lib/sync/review/allocation-review';
import { syncNow } from '@/services/sync/background-sync/sync-now';
import { CATALOG_PERMISSION_DENIED_MESSAGE, type OutboundStatusItem, syncService } from '@/services/sync/outbox';
import {
  ASK_A_MANAGER,
  discardUploadConfirmBody,
  HELD_FOR_OTHER_OUTLET_COPY,
  isListingCode,
  keepsOnlineCopy,
  plainLanguagePushError,
  SEND_AGAIN,
  type StoppedUpload,
  type StoppedUploadAction,
  whoMayAllow,
} from '@/services/sync/outbox/wording/upload-copy';
import {
  canDiscardBlockedOutbound,
  canRetryBlockedOutbound,
  isHeldForOtherOutlet,
} from '@/services/sync/outbox/wording/upload-rules';

/** A change that sync no longer sends by itself, with what a person may do about it. */
export interface StoppedChange {
  /** The outbox row. */
  id: string;
  title: string;
  summary: string | null;
  queuedAt: string | null;
  /** Where it is now. */
  where: string | null;
  why: string;
  /** The server's own words. */
  refusal: string | null;
  choices: StoppedChangeChoice[];
  /** There is another version online: "Needs review" shows both, and lets one replace the other. */
  competes?: true;
  /** The outlet whose "Needs review" that is. */
  storeId?: string | null;
}

export interface StoppedChangeChoice {
  label: string;
  hint: string;
  confirm: { title: string; body: string; action: string };
  /** What stands only on this device is given up. */
  isLoss: boolean;
  /** Gives what there is to say afterwards. Rejects with words for the person. */
  run: () => Promise<SyncAnswer | null>;
}

export interface QueueViewer {
  userId: string | null;
  role: GateRole;
  canManageQueue: boolean;
}

export interface StoppedChangeList {
  changes: StoppedChange[];
  /** There may be more than are listed. */
  isTruncated: boolean;
}

const LIMIT = 50;

/** The stopped changes of one outlet, or of the whole device, those refused longest ago first. */
export async function listStoppedChanges(viewer: QueueViewer, storeId: string | null): Promise<StoppedChangeList> {
  const { items, truncated } = await syncService.listOutboundStatusItems(LIMIT, {
    scopeStoreId: storeId,
    only: 'stopped',
  });
  const payments = items.some(isOrphanPaymentReviewItem) ? await readOrphanPayments() : new Map();
  const changes = items.flatMap((item) => {
    const payment = payments.get(item.id);
    if (payment) return [undecidedPayment(item, payment, viewer)];
    return item.hold ? [stoppedUpload(item, item.hold, viewer)] : [];
  });
  return { changes, isTruncated: truncated };
}

/** What changes wait for that sync goes on offering. Some wait until a certain person signs in, who has to be told. */
export async function listWaitingReasons(storeId: string | null): Promise<string[]> {
  const { items } = await syncService.listOutboundStatusItems(LIMIT, { scopeStoreId: storeId, only: 'waiting' });
  return [...new Set(items.flatMap(({ lastError }) => lastError ?? []))];
}

async function readOrphanPayments(): Promise<Map<string, OrphanPaymentDetails>> {
  const review = await syncService.listNeedsReview(LIMIT);
  return new Map(review.flatMap(({ id, orphanPayment }) => (orphanPayment ? [[id, orphanPayment]] : [])));
}

const TELL_SUPPORT = 'tell support by “Report a problem” in Settings.';
const SENT: SyncAnswer = { tone: 'info', text: 'This change is on its way already.' };

function stoppedUpload(item: OutboundStatusItem, hold: StoppedUpload, viewer: QueueViewer): StoppedChange {
  const { id, entityLabel: title, updatedHint: summary, createdAt: queuedAt } = item;
  const change = { id, title, summary, queuedAt };
  if (isHeldForOtherOutlet(item)) {
    return { ...change, where: null, why: HELD_FOR_OTHER_OUTLET_COPY, refusal: null, choices: [] };
  }
  const { where } = hold;
  const why = canKeepDeviceCopy(viewer.role) ? hold.why.replace(ASK_A_MANAGER, TELL_SUPPORT) : hold.why;
  if (hold.competes) {
    const advice = canKeepDeviceCopy(viewer.role) ? '' : ' An owner or manager can sign in here and decide.';
    return { ...change, where, why: why + advice, refusal: null, choices: [], competes: true, storeId: item.storeId };
  }
  const who = whoMayAllow(hold);
  const canAllow = who === 'The owner' ? viewer.role === 'owner' : who !== null && canKeepDeviceCopy(viewer.role);
  // Money is never given up, so where that was the only way out it can be sent again instead.
  const isSentAgain = (canAllow || hold.actions.length === 0) && canRetryBlockedOutbound(item);
  const actions = isSentAgain ? [SEND_AGAIN, ...hold.actions] : hold.actions;
  const choices = actions.flatMap((action) => {
    const run = actionOf(item, action, viewer);
    return run ? [choiceOf(item, action, run)] : [];
  });
  const told = [why, adviceFor(who, choices.length > 0, canAllow)].filter(Boolean).join(' ');
  return { ...change, where, why: told, refusal: refusalOf(item, viewer), choices };
}

function adviceFor(who: string | null, hasChoice: boolean, canAllow: boolean): string | null {
  if (canAllow) return 'You can allow it: send it again.';
  if (!hasChoice) return 'Ask an owner or manager what to do with it.';
  return who && `${who} can sign in here and send it again.`;
}

function refusalOf({ lastError, retryPolicyReason, customerRemoval }: OutboundStatusItem, viewer: QueueViewer) {
  // "Your role" was that of whoever made the change.
  if (lastError === CATALOG_PERMISSION_DENIED_MESSAGE && canKeepDeviceCopy(viewer.role))
    return 'Whoever made this change is not allowed to.';
  if (customerRemoval || (lastError && isListingCode(lastError))) return null;
  // Without an error of the server's there still is a sentence for the reason.
  return lastError === plainLanguagePushError(null, retryPolicyReason) ? null : lastError;
}

type Run = StoppedChangeChoice['run'];

/** Null when the viewer may not do this, or can't do it here. */
function actionOf(item: OutboundStatusItem, action: StoppedUploadAction, viewer: QueueViewer): Run | null {
  const { id } = item;
  switch (action.id) {
    case 'send_again':
      return async () => ((await syncService.retryOutboundUpload(id)) ? sendNow() : SENT);
    case 'dont_send':
      if (keepsOnlineCopy(action)) return thenRecount(() => syncService.resolveReviewKeepServer(id));
      if (!canDiscardBlockedOutbound({ ...item, canManageQueue: viewer.canManageQueue })) return null;
      return thenRecount(() => syncService.discardOutboundUpload(id));
    case 'drop_removal':
      return thenRecount(() => syncService.dropLocalCustomerRemoval(id));
    case 'update_phone':
      return async () => {
        const { getUpdateAdapter } = await import('@/services/device/app-updates');
        await getUpdateAdapter().applyUpdate();
        return null;
      };
  }
}

const thenSync =
  (decide: () => Promise<unknown>): Run =>
  async () => {
    await decide();
    return sendNow();
  };

const thenRecount =
  (decide: () => Promise<unknown>): Run =>
  async () => {
    await decide();
    await syncService.publishQueueSummaryToEvents();
    return null;
  };

async function sendNow(): Promise<SyncAnswer | null> {
  await syncService.publishQueueSummaryToEvents();
  return syncNow();
}

function choiceOf(item: OutboundStatusItem, action: StoppedUploadAction, run: Run): StoppedChangeChoice {
  const { label, hint, confirmTitle: title, confirmBody, confirmAction } = action;
  const isLoss = action.id === 'dont_send' && !keepsOnlineCopy(action);
  const body = isLoss ? discardUploadConfirmBody(item) : confirmBody;
  return { label, hint, confirm: { title, body, action: confirmAction }, isLoss, run };
}

function undecidedPayment(item: OutboundStatusItem, payment: OrphanPaymentDetails, viewer: QueueViewer): StoppedChange {
  const card = orphanPaymentCard(payment);
  const mayDecide = canDecideOrphanPayment(viewer.role);
  const choices = card.choices.map((choice) => {
    const { label, hint, confirmTitle, confirmBody } = choice === 'keep_as_credit' ? card.keepAsCredit : card.tryAgain;
    const confirm = { title: confirmTitle, body: confirmBody, action: label };
    const run = thenSync(() => syncService.resolveOrphanPayment(item.id, choice, viewer));
    return { label, hint, confirm, isLoss: false, run };
  });
  return {
    id: item.id,
    title: card.title,
    summary: null,
    queuedAt: item.createdAt,
    where: null,
    why: mayDecide ? card.body : `${card.body} ${card.notAllowed}`,
    refusal: null,
    choices: mayDecide ? choices : [],
  };
}
