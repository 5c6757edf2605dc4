/*
 * Marks orders delivered, one at a time or in a run, and words the outcome for the person who
 * asked. Each order gets the visit fields from `atRunningVisit`, goes through `changeOrderStage`,
 * and comes back as delivered or blocked. A run sorts these results into lists, from which the
 * summary text is built.
 */
import { nowIso } from '@/lib/dates/time';
import { formatShortOrderReference } from '@/lib/orders/order-texts';
import { ORDER_CANCELLED_MESSAGE } from '@/lib/orders/stage-change';
import { COD_UNPAID_DELIVERY_MESSAGE } from '@/lib/sales/cod';
import { DeliverySaleStockShortError } from '@/lib/sales/stock-shortfall';
import { atRunningVisit } from './at-visit';
import { changeOrderStage, isServerRefusal, type StageChange } from './change-stage';
import { type CodActor, CodDeliveryBlockedError, codRefusalFromServer } from './cod-gate';

export interface Blocked {
  status: 'blocked';
  /** Only "cod" is mended by collecting money. */
  reason: 'cod' | 'refused';
  message: string;
  /** Null when the server refused. */
  owedCents: number | null;
}

const refused = (message: string): Blocked => ({ status: 'blocked', reason: 'refused', message, owedCents: null });

/** What stands in the way of this one order is a result, so that a run over many goes on. Other failures are thrown. */
export async function tryStageChange(change: StageChange): Promise<Blocked | { status: 'done'; queued: boolean }> {
  try {
    const result = await changeOrderStage(change);
    // A change that was not applied for another reason, such as an order already delivered, counts
    // as done, so delivering twice succeeds.
    if (!result.applied && result.stage === 'cancelled') return refused(ORDER_CANCELLED_MESSAGE);
    return { status: 'done', queued: change.isPos || result.enqueued };
  } catch (error) {
    if (error instanceof CodDeliveryBlockedError)
      return { ...refused(error.message), reason: 'cod', owedCents: error.decision.owedCents };
    // Asked before the general refusal, which would lose the "cod" reason if it matched first. The
    // amount owed stays null here, as only the device's own check supplies it.
    const unpaid = codRefusalFromServer(error);
    if (unpaid) return { ...refused(unpaid.message), reason: 'cod' };
    if (isServerRefusal(error) || error instanceof DeliverySaleStockShortError) return refused(error.message);
    throw error;
  }
}

interface Deliverer extends Omit<CodActor, 'overrideReason'> {
  storeId: string;
  actorId: string | null;
}

export type MarkDeliveredResult = Blocked | { status: 'delivered'; queued: boolean };

export async function markOrderDelivered(
  request: Deliverer & Pick<StageChange, 'saleId' | 'isPos' | 'isFollower' | 'deliveredAt'>,
): Promise<MarkDeliveredResult> {
  const { saleId, storeId, actorId, isPos, isFollower, deliveredAt = nowIso() } = request;
  const result = await tryStageChange({
    saleId,
    storeId,
    actorId,
    isPos,
    isFollower,
    deliveredAt,
    stage: 'delivered',
    guard: { kind: 'advance_only' },
    ...(await atRunningVisit({ saleId, storeId, stage: 'delivered' })),
  });
  return result.status === 'done' ? { status: 'delivered', queued: result.queued } : result;
}

export interface SkippedOrder extends Pick<Blocked, 'reason' | 'message'> {
  saleId: string;
  code: string;
}

export function skippedOrder(saleId: string, { reason, message }: Blocked): SkippedOrder {
  return { saleId, code: formatShortOrderReference(saleId), reason, message };
}

export interface BulkDeliveredResult {
  delivered: string[];
  queued: string[];
  skipped: SkippedOrder[];
}

export async function markOrdersDelivered({
  saleIds,
  isPos,
  ...actor
}: Deliverer & { saleIds: readonly string[]; isPos(saleId: string): boolean }): Promise<BulkDeliveredResult> {
  // One moment for the whole run, so its orders share the same delivery time.
  const deliveredAt = nowIso();
  const run: BulkDeliveredResult = { delivered: [], queued: [], skipped: [] };
  // One after another. An error that `tryStageChange` rethrows ends the run without a result,
  // though orders before it keep their new stage.
  for (const saleId of saleIds) {
    // True once an earlier order in the list is not a till order: for till, marketplace, till this
    // gives false, false, true. A repeated id gets the answer of its first place.
    const isFollower = saleIds.slice(0, saleIds.indexOf(saleId)).some((id) => !isPos(id));
    const result = await markOrderDelivered({ ...actor, saleId, isPos: isPos(saleId), isFollower, deliveredAt });
    if (result.status === 'blocked') run.skipped.push(skippedOrder(saleId, result));
    else run.delivered.push(saleId);
    // These ids stand in `delivered` too, so the two lists must not be added up.
    if (result.status === 'delivered' && result.queued) run.queued.push(saleId);
  }
  return run;
}

/** "2 skipped (AB12CD, 34EF56): why". */
export function skippedText(skipped: readonly SkippedOrder[]): string {
  const messages = [...new Set(skipped.map(({ message }) => message))];
  // Differing messages that are all about unpaid cash on delivery give way to one general
  // sentence. A single shared message is kept as it is.
  const areUnpaid = messages.length > 1 && skipped.every(({ reason }) => reason === 'cod');
  const codes = skipped.map(({ code }) => code).join(', ');
  return `${skipped.length} skipped (${codes}): ${areUnpaid ? COD_UNPAID_DELIVERY_MESSAGE : messages.join(' ')}`;
}

export function bulkDeliveredSummary({
  delivered,
  skipped,
}: BulkDeliveredResult): { title: string; message: string } | null {
  // Null means there is nothing to tell, which includes an empty run.
  if (skipped.length === 0) return null;
  return {
    title: delivered.length > 0 ? 'Some orders were not delivered' : 'Not delivered',
    message: `${delivered.length} marked delivered. ${skippedText(skipped)}`,
  };
}
