import type { BadgeTone } from '@/components/kit';
import type { FulfillmentBatch } from '@/lib/orders/batches';
import { countOfOrders } from '@/lib/orders/order-texts';
import { wordOf } from '@/lib/values/words';

const STATUSES: ReadonlyMap<string, { label: string; tone: BadgeTone }> = new Map([
  ['processing', { label: 'Processing', tone: 'primary' }],
  ['packing', { label: 'Packing', tone: 'warning' }],
  ['packed', { label: 'Packed', tone: 'success' }],
  ['closed', { label: 'Closed', tone: 'neutral' }],
  ['cancelled', { label: 'Cancelled', tone: 'danger' }],
]);

export const warehouseBatchBadge = (status: string | null | undefined): { label: string; tone: BadgeTone } =>
  STATUSES.get(wordOf(status)) ?? { label: wordOf(status) || 'Unknown', tone: 'neutral' };

export const warehouseBatchMetaLine = (batch: FulfillmentBatch): string =>
  `${countOfOrders(batch.order_count ?? 0)} · ${batch.assigned_to_name || batch.assigned_to_username || 'Assigned'}`;
