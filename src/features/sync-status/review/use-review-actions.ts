/*
 * Carries out a person's decision on an upload under review. The actions go through the shared
 * `act`, which ignores a second call while a row is busy, shows an error as a toast and, after
 * success, starts a sync. Choosing a side or deciding a payment asks for confirmation first; a
 * plain retry doesn't.
 */
import { confirm } from '@/components/overlays/alerts';
import type { GateRole } from '@/lib/permissions/roles';
import { isCustomerRemovalPayload } from '@/lib/sync/review/customer-merge';
import { type ReviewItem, syncService } from '@/services/sync/outbox';
import { useRowAction } from '../use-row-action';
import type { ReviewChoice } from './explain';

/**
 * Taken from the service's own signature, so the two can't drift apart.
 */
type PaymentChoice = Parameters<typeof syncService.resolveOrphanPayment>[1];

export type ReviewActions = ReturnType<typeof useReviewActions>;

export function useReviewActions(viewer: { userId: string | null; role: GateRole }) {
  const { busyId, act } = useRowAction();
  return {
    busyId,
    retry: ({ id }: ReviewItem) => act(id, () => syncService.retryOutboundUpload(id), { thenSync: true }),

    async choose(item: ReviewItem, side: 'device' | 'server', { label, hint }: ReviewChoice) {
      if (!(await confirm(`${label}?`, hint, { confirmText: 'Confirm' }))) return;
      await act(item.id, () => keep(item, side), { thenSync: true });
    },

    async decidePayment(
      { id }: ReviewItem,
      choice: PaymentChoice,
      words: { label: string; confirmTitle: string; confirmBody: string },
    ) {
      if (!(await confirm(words.confirmTitle, words.confirmBody, { confirmText: words.label }))) return;
      await act(id, () => syncService.resolveOrphanPayment(id, choice, viewer), { thenSync: true });
    },
  };
}

function keep({ id, entityType, operation, localPayload }: ReviewItem, side: 'device' | 'server'): Promise<void> {
  if (side === 'device') return syncService.resolveReviewKeepDevice(id);
  // Siding with the server against a pending customer removal means dropping that removal, which
  // has its own service call; other items take the general one.
  const isRemoval = entityType === 'customers' && isCustomerRemovalPayload(operation, localPayload);
  return isRemoval ? syncService.dropLocalCustomerRemoval(id) : syncService.resolveReviewKeepServer(id);
}
