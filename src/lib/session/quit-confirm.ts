export interface QuitReason {
  id: 'sale' | 'parked-carts';
  label: string;
  detail: string;
}

/** What a person would leave undone by quitting now. Nothing of it is lost. */
export function buildQuitConfirmReasons(till: { salePending: boolean; parkedCarts?: number }): QuitReason[] {
  const reasons: QuitReason[] = [];
  if (till.salePending) {
    reasons.push({
      id: 'sale',
      label: 'Active sale in progress',
      detail: 'Finish this sale before quitting, or quit and find it among the paused ones.',
    });
  }
  const parked = till.parkedCarts ?? 0;
  if (parked > 0) {
    reasons.push({
      id: 'parked-carts',
      label: `${parked} parked cart${parked === 1 ? '' : 's'}`,
      detail: 'Quitting signs you out. They wait here until you sign in again.',
    });
  }
  return reasons;
}

export interface QueueCounts {
  pending: number;
  processing: number;
  failed: number;
  needsReview: number;
}

/** Unsent changes in two numbers: those that go by themselves, and those that need a person. */
export function summarizeQuitQueue(counts: QueueCounts): { waiting: number; attention: number } {
  const atLeastNone = (count: number) => Math.max(0, count);
  const failed = atLeastNone(counts.failed);
  const attention = Math.min(failed, atLeastNone(counts.needsReview));
  return { waiting: atLeastNone(counts.pending) + atLeastNone(counts.processing) + failed - attention, attention };
}
