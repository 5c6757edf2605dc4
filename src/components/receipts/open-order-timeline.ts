/*
 * Opens a sale's order timeline on top of the current screen.
 */
import { router } from 'expo-router';
import { orderTimelineHref } from '@/lib/orders/timeline-link';

export const openOrderTimeline = (saleId: string, storeId?: string | null): void =>
  router.push(orderTimelineHref(saleId, storeId));
