// @vitest-environment jsdom
import { renderHook } from '@testing-library/react';
import { expect, it, vi } from 'vitest';
import type { SyncQueueIndicator } from '@/components/status/use-sync-queue-indicator';
import { withSignedInCashier } from '@/services/session/testing';
import { useAttentionReviewItems } from './use-attention-review-items';

vi.mock('@/components/workspace/use-setup-tasks', () => ({ useSetupTasks: () => [] }));
withSignedInCashier();

it('counts a change that waits for a decision once', () => {
  const sync = { summary: { pending: 0, processing: 0, failed: 1, needsReview: 1 } } as SyncQueueIndicator;
  const { result } = renderHook(() => useAttentionReviewItems('', sync, 0));
  expect(result.current.items.filter(({ category }) => category === 'sync')).toHaveLength(1);
});
