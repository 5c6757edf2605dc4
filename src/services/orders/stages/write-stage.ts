import type { ReadDb } from '@/db';
import { type FulfillmentStage, isAtOrPast, orderStatusForStage } from '@/lib/orders/fulfillment-stages';
import {
  batchKeys,
  escrowStatusForOrder,
  lifecycleAt,
  metadataAt,
  type OrderStanding,
  type StageStep,
  standingOf,
} from '@/lib/orders/stage-change';
import type { StockSourceType } from '@/lib/sales/delivery-source';
import { readRecord } from '@/lib/values/server-row';
import { type LocalWrite, writeLocally } from '@/services/local-write';
import { captureDeliverySaleStock } from '@/services/sales/delivery-stock';
import { type CodActor, CodDeliveryBlockedError, readCodDecision } from './cod-gate';
import { type OrderRecords, type RecordChanges, readOrderRecords, saveOrderRecords } from './records';

/** What the server said of an order that it dispatched. What it leaves out stays as it is. */
interface RemoteEcho {
  escrowStatus?: string | null;
  payoutStatus?: string | null;
  buyerConfirmationRequired?: boolean | number | string | null;
  buyerConfirmedAt?: string | null;
  buyerConfirmedBy?: string | null;
  deliveryConfirmationStatus?: string | null;
  deliveryConfirmationExpiresAt?: string | null;
}

export interface SaleTransitionRequest extends StageStep {
  saleId: string;
  storeId: string;
  actorId?: string | null;
  /** By default the one that goes with the stage. */
  orderStatus?: string;
  guard?: { kind: 'advance_only' };
  /** "none" for a copy of what the server has done already. */
  push: { kind: 'outbox' | 'none' };
  /** Tables to tell the screens of, besides those written. */
  emit?: readonly string[];
  cod?: CodActor;
  metadataPatch?: Record<string, unknown>;
  remoteEcho?: RemoteEcho;
  batch?: { id: string; code?: string | null };
  /** Where the goods leave from, in place of what the sale says. */
  stock?: { locationId?: string | null; sourceType?: StockSourceType | null };
  /** The field visit on which the goods are handed over. */
  fulfillmentVisitId?: string | null;
}

export type SaleTransitionResult = { enqueued: boolean; stockCaptured: boolean } & (
  | { applied: true; to: FulfillmentStage }
  | { applied: false; stage: OrderStanding }
);

export function writeSaleTransition(request: SaleTransitionRequest): Promise<SaleTransitionResult> {
  const label = `saleTransition:${request.stage}:${request.saleId}`;
  return writeLocally({ reason: 'sale-stage-changed', tables: request.emit ?? [], label }, (write) =>
    writeStage(write, request),
  );
}

/**
 * The one way in which an order changes its stage on this device. A cancelled order stays as it is. Fails with
 * `CodDeliveryBlockedError` while money is to be collected, and with `DeliverySaleStockShortError` when goods are missing.
 */
export async function writeStage(write: LocalWrite, request: SaleTransitionRequest): Promise<SaleTransitionResult> {
  const before = await readOrderRecords(write.db, request.saleId);
  if (before.storeId !== request.storeId) throw new Error('Sale not found');
  const standing = standingOf(before);
  if (standing === 'cancelled') return { applied: false, stage: standing, enqueued: false, stockCaptured: false };
  await gateCodDelivered(write.db, request, standing);

  const stockCaptured = await takeStock(write, request, standing);
  if (request.guard && isAtOrPast(standing, request.stage)) {
    return { applied: false, stage: standing, enqueued: false, stockCaptured };
  }
  // Taking the stock has marked the records, and the server must hear of that mark too.
  const stored = stockCaptured ? await readOrderRecords(write.db, request.saleId) : before;
  // Nor does it know on which visit a marketplace order was handed over, which its commerce record says.
  const isOnVisit = Boolean(request.fulfillmentVisitId);
  const enqueued = request.push.kind === 'outbox' || stockCaptured || isOnVisit;
  await saveOrderRecords(write, stored, changesOf(stored, request), {
    queue: enqueued ? (isOnVisit ? 'all' : 'leading') : 'none',
    actorId: request.actorId,
  });
  return { applied: true, to: request.stage, enqueued, stockCaptured };
}

export async function gateCodDelivered(
  db: ReadDb,
  { saleId, stage, cod }: Pick<SaleTransitionRequest, 'saleId' | 'stage' | 'cod'>,
  standing: FulfillmentStage,
): Promise<void> {
  if (stage !== 'delivered' || standing === 'delivered') return;
  const decision = await readCodDecision(db, saleId, cod);
  if (!decision.ok) throw new CodDeliveryBlockedError(decision);
}

/** Goods leave when they are packed, or at the first later step of an order that skipped that. */
async function takeStock(
  write: LocalWrite,
  request: SaleTransitionRequest,
  standing: FulfillmentStage,
): Promise<boolean> {
  const { saleId, storeId, actorId, stage, stock } = request;
  if (!isAtOrPast(stage, 'packed') || standing === 'delivered') return false;
  return (await captureDeliverySaleStock({ saleId, storeId, cashierId: actorId, ...stock }, write)).captured;
}

function changesOf({ order, sale, metadata }: OrderRecords, request: SaleTransitionRequest): RecordChanges {
  const { stage, batch, expectedDeliveryAt, deliveredAt, fulfillmentVisitId, remoteEcho = {} } = request;
  const ofBatch = batch && batchKeys(batch);
  return {
    order: {
      status: request.orderStatus ?? orderStatusForStage(stage),
      fulfillment_status: stage,
      escrow_status: escrowStatusForOrder(remoteEcho.escrowStatus, order ?? {}),
      ...given({ expected_delivery_at: expectedDeliveryAt, delivered_at: deliveredAt }),
      ...echoedColumns(remoteEcho),
    },
    sale: {
      fulfillment_status: stage,
      lifecycle_status: lifecycleAt(stage, sale?.lifecycle_status),
      ...given({ fulfillment_batch_id: batch?.id, fulfillment_visit_id: fulfillmentVisitId }),
      ...(ofBatch && { source: JSON.stringify({ ...readRecord(sale?.source), ...ofBatch }) }),
    },
    metadata: { ...metadataAt(metadata, request), ...ofBatch, ...request.metadataPatch },
  };
}

function echoedColumns({ buyerConfirmationRequired: required, ...echo }: RemoteEcho) {
  return given({
    payout_status: echo.payoutStatus,
    buyer_confirmation_required: required == null ? null : Number(Number(required) === 1),
    buyer_confirmed_at: echo.buyerConfirmedAt,
    buyer_confirmed_by: echo.buyerConfirmedBy,
    delivery_confirmation_status: echo.deliveryConfirmationStatus,
    delivery_confirmation_expires_at: echo.deliveryConfirmationExpiresAt,
  });
}

const given = (columns: Record<string, string | number | null | undefined>): Record<string, string | number> =>
  Object.fromEntries(Object.entries(columns).flatMap(([name, value]) => (value == null ? [] : [[name, value]])));
