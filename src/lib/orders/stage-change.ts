import { isVoidStatus } from '@/lib/sales/void-rules';
import { trimmedText, wordOf } from '@/lib/values/words';
import { buildLockedDeliveryMetadata, buildProposedDeliveryMetadata } from './delivery-metadata';
import { type FulfillmentStage, parseStage } from './fulfillment-stages';

// What a new stage makes of an order's records. The device and the local server go by the same rules.

type Fields = Readonly<Record<string, unknown>>;

export const ORDER_CANCELLED_MESSAGE = 'This order was cancelled.';

export function readCurrentStage(salesFulfillmentStatus: unknown, metadata: Fields): FulfillmentStage {
  return parseStage(
    trimmedText(salesFulfillmentStatus) ??
      trimmedText(metadata.fulfillmentStatus) ??
      trimmedText(metadata.fulfillment_status),
  );
}

export type OrderStanding = FulfillmentStage | 'cancelled';

/** A cancel or a void counts from whichever record has heard of it. */
export function standingOf(records: {
  sale?: { fulfillment_status?: unknown; lifecycle_status?: unknown } | null;
  order?: { fulfillment_status?: unknown; status?: unknown } | null;
  till?: { payment_status?: unknown } | null;
  metadata: Fields;
}): OrderStanding {
  const { sale, order, till, metadata } = records;
  const words = [
    sale?.fulfillment_status,
    sale?.lifecycle_status,
    order?.fulfillment_status,
    order?.status,
    till?.payment_status,
  ];
  if (words.some(isVoidStatus)) return 'cancelled';
  return readCurrentStage(trimmedText(sale?.fulfillment_status) ?? order?.fulfillment_status, metadata);
}

/** A stage doesn't bring a returned sale back. */
export function lifecycleAt(stage: FulfillmentStage, before: unknown): string {
  const word = wordOf(before);
  if (word && word !== 'open' && word !== 'completed') return word;
  return stage === 'delivered' ? 'completed' : 'open';
}

export interface StageStep {
  stage: FulfillmentStage;
  deliveredAt?: string;
  expectedDeliveryAt?: string | null;
  /** What `expectedDeliveryAt` is; by default the metadata's dates stay. */
  deliveryDate?: { kind: 'unchanged' | 'proposed' | 'locked' };
}

const DATE_WRITERS = { proposed: buildProposedDeliveryMetadata, locked: buildLockedDeliveryMetadata };

export function metadataAt(
  metadata: Fields,
  { stage, deliveredAt, expectedDeliveryAt, deliveryDate }: StageStep,
): Record<string, unknown> {
  const kind = deliveryDate?.kind ?? 'unchanged';
  return {
    ...(expectedDeliveryAt && kind !== 'unchanged' ? DATE_WRITERS[kind](metadata, expectedDeliveryAt) : metadata),
    ...(deliveredAt && { deliveredAt, delivered_at: deliveredAt }),
    fulfillmentStatus: stage,
    fulfillment_status: stage,
  };
}

export const batchKeys = ({ id, code }: { id: string; code?: string | null }) => ({
  fulfillmentBatchId: id,
  fulfillment_batch_id: id,
  ...(code && { fulfillmentBatchCode: code, fulfillment_batch_code: code }),
});

const MOBILE_MONEY = ['mobile_money', 'momo', 'mtn', 'mtn-gh', 'vodafone', 'vodafone-gh', 'airteltigo', 'tigo-gh'];
const ESCROW_STATES = [
  'held_in_escrow',
  'held_manual',
  'funds_captured',
  'awaiting_buyer_confirmation',
  'release_queued',
  'released',
  'release_failed',
  'disputed',
  'refunded',
];

/** Mobile money always passes through escrow, whatever an answer says. */
export function escrowStatusForOrder(
  proposedStatus: unknown,
  order: { payment_method?: unknown; escrow_status?: unknown; payment_confirmed_at?: unknown },
): string {
  const proposed = trimmedText(proposedStatus);
  const isMobileMoney = MOBILE_MONEY.includes(wordOf(order.payment_method));
  if (proposed && !(isMobileMoney && wordOf(proposed) === 'not_applicable')) return proposed;
  const stored = wordOf(order.escrow_status);
  if (ESCROW_STATES.includes(stored)) return stored;
  if (isMobileMoney) return order.payment_confirmed_at ? 'held_in_escrow' : 'awaiting_payment';
  return stored || 'not_applicable';
}

/** A till order is changed on the device and synced; a marketplace order is changed at the server first. */
export const isPosOriginatedSale = (sale: { saleChannel?: string | null } | null | undefined): boolean =>
  !wordOf(sale?.saleChannel).startsWith('marketplace');
