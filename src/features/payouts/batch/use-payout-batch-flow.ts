/*
 * Takes a payout from selection to outcome: a review asks the server for a preview, a confirm
 * submits it, and closing clears both. The stored review binds preview, items and key together, so
 * confirming again repeats the same request. Both steps first check for work under way, permission
 * and connection, in that order. After an accepted batch the list is read again, and a failure
 * there leaves the result standing.
 */
import { useState } from 'react';
import { showAlert } from '@/components/overlays/alerts';
import { showWarningToast } from '@/components/overlays/toast';
import { formatCurrency } from '@/lib/money';
import { isOnline } from '@/lib/network';
import { payoutBatchFrom, payoutPreviewFrom } from '@/lib/payouts/answers';
import {
  batchResultMessage,
  batchResultTitle,
  confirmItems,
  type PayoutBatchPreview,
  type PayoutItem,
  type PayoutResult,
  payoutErrorCopy,
  previewFailureAlert,
  submitFailureToast,
} from '@/lib/payouts/batch-words';
import { messageOr } from '@/lib/values/error-message';
import {
  createPayoutBatchIdempotencyKey,
  payoutPosEscrowBatch,
  previewPayoutPosEscrowBatch,
} from '@/services/sales/online-payments/escrow';
import { showPermissionDenied } from '@/stores/permission-denied-store';
import { usePayoutChecks } from './use-payout-checks';

interface PayoutFlow {
  storeId: string;
  currencyCode: string;
  canPayout: boolean;
  selectedItems: readonly PayoutItem[];
  /** Reads the list again without a word. */
  refresh(): Promise<unknown>;
  /** The server has taken a batch. */
  onPayoutComplete?(): void;
}

/** What is confirmed now, under the key with which the server knows a repeat. */
interface Review {
  preview: PayoutBatchPreview;
  key: string;
  items: readonly PayoutItem[];
}

/** Sends held money to the outlet: the server prices the batch, the person confirms it, and it is paid once. */
export function usePayoutBatchFlow({ storeId, currencyCode, canPayout, selectedItems, ...caller }: PayoutFlow) {
  const [review, setReview] = useState<Review | null>(null);
  const [result, setResult] = useState<PayoutResult | null>(null);
  const [busy, setBusy] = useState<'reviewing' | 'submitting' | null>(null);
  const checks = usePayoutChecks(storeId, caller.refresh);

  /** Also holds up a second press. */
  async function mayGoOn(whenOffline: string): Promise<boolean> {
    if (busy) return false;
    if (!canPayout) {
      showPermissionDenied({ permission: 'payments:payout' });
      return false;
    }
    if (await isOnline()) return true;
    showWarningToast(whenOffline);
    return false;
  }

  async function reviewPayout({ selectAll = false } = {}) {
    // Selecting all needs no selection. Somebody without permission passes this check too, so that
    // `mayGoOn` tells them about the permission instead of asking them to select something.
    if (canPayout && !selectAll && selectedItems.length === 0)
      return showWarningToast('Select at least one payment to pay out.');
    if (!(await mayGoOn('Connect to review and send payouts.'))) return;
    setBusy('reviewing');
    const answer = await previewPayoutPosEscrowBatch({ storeId, selectAll, items: selectedItems });
    setBusy(null);
    if (answer.success && answer.preview) {
      const preview = payoutPreviewFrom(answer.preview);
      // Fixed at the time of the review, so a selection changed afterwards doesn't alter what is
      // confirmed.
      const items = confirmItems(preview, selectedItems);
      // The key is made once for each review, not for each press. Reviewing again therefore starts
      // a new payout.
      return setReview({ preview, items, key: createPayoutBatchIdempotencyKey() });
    }
    const { title, message } = previewFailureAlert(answer);
    showAlert(title, message);
    await readAgainAfter(answer.code);
  }

  /** The refusal asks for it, and not every screen can be pulled down. */
  async function readAgainAfter(code: unknown) {
    if (payoutErrorCopy(code).action !== 'refresh') return;
    // Only logged, because the person has already been told of the refusal itself.
    await caller.refresh().catch((error) => console.warn('[Payouts] The list could not be read again', error));
  }

  async function confirmPayout() {
    // A result blocks a further submit of the same review. A failed submit sets none, so the
    // button can be pressed again.
    if (!review || result || !(await mayGoOn('Connect to confirm this payout.'))) return;
    const { preview, key, items } = review;
    setBusy('submitting');
    // Sends along what the person was shown: a preview of 7000 cents goes out with 7000 as the
    // expected amount, next to the profile it was made for.
    const answer = await payoutPosEscrowBatch({
      storeId,
      idempotencyKey: key,
      expectedProfileId: preview.payout_profile_id,
      expectedAmountCents: preview.amount_cents,
      items,
    });
    setBusy(null);
    // With the same key the next press can't pay a second time.
    if (!answer.success || !answer.batch) {
      showWarningToast(submitFailureToast(answer));
      return readAgainAfter(answer.code);
    }
    const batch = payoutBatchFrom(answer.batch);
    const money = (cents: number) => formatCurrency(cents, currencyCode);
    setResult({ title: batchResultTitle(batch.status), ...batchResultMessage(batch, preview.destination, money) });
    // Paid and failed are final, so there is nothing left to check; any other status starts the
    // checks.
    if (!['paid', 'failed'].includes(batch.status)) checks.start();
    // The result is already set here, so an error from the callback or the refresh ends in a
    // warning and doesn't undo it. If the callback throws, the refresh is skipped.
    try {
      caller.onPayoutComplete?.();
      await caller.refresh();
    } catch (error) {
      console.warn('[Payouts] The payout stands, but the list could not be read again', error);
      showWarningToast(messageOr(error, 'The list could not be refreshed.'));
    }
  }

  function close() {
    // Drops the key along with the preview, so the next payout has to begin with a review.
    setReview(null);
    setResult(null);
  }

  return {
    preview: review?.preview ?? null,
    result,
    isReviewing: busy === 'reviewing',
    isSubmitting: busy === 'submitting',
    reviewPayout,
    confirmPayout,
    close,
  };
}

/**
 * Taken from what the hook returns, so the sheet's `flow` prop follows each change made there.
 */
export type PayoutBatchFlow = ReturnType<typeof usePayoutBatchFlow>;
