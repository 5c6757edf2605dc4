/*
 * Builds the metadata stored with a sale from the checkout's record. The visit id is settled
 * first, because it also decides the channel and can decide where the goods came from. Several
 * fields are read and written in both camelCase and snake_case, so a change to one spelling has to
 * be made to the other.
 */
import { isRecord } from '@/lib/values/guards';
import { filledText } from '@/lib/values/server-row';
import { toFulfillmentMode } from '../delivery-source';
import type { CheckoutMetadata } from '../tenders';

export interface SaleMetadataInput {
  metadata?: CheckoutMetadata | null;
  fulfillmentStatus?: string | null;
  visitId?: string | null;
  amountReceivedCents?: number;
  totalCents: number;
  changeDueCents?: number;
}

/**
 * Empty text counts as missing here, unlike with ??, while 0 and false are kept.
 */
const firstOf = (...values: unknown[]) => values.find((value) => value !== undefined && value !== null && value !== '');

/**
 * An id at the top level wins over the one nested in source.
 */
export function visitIdFromMetadata(metadata: unknown): string | null {
  if (!isRecord(metadata)) return null;
  return filledText(metadata.visit_id) ?? (isRecord(metadata.source) ? filledText(metadata.source.visit_id) : null);
}

/** The place that the checkout chose to take the goods from. */
export const sourceLocationIdOf = (metadata: CheckoutMetadata): string | null =>
  filledText(metadata.fulfillmentSourceLocationId) ?? filledText(metadata.fulfillment_source_location_id);

/** What is stored with a sale: the checkout's record, with the money taken and where the sale and its goods came from. */
export function buildTransactionMetadata(sale: SaleMetadataInput) {
  const metadata = sale.metadata ?? {};
  const visitId = sale.visitId || visitIdFromMetadata(metadata);
  const status = firstOf(
    sale.fulfillmentStatus,
    metadata.fulfillmentStatus,
    metadata.fulfillment_status,
    'not_required',
  );
  // The record is spread first, so that the values below replace what it held under the same
  // names.
  return {
    ...metadata,
    visit_id: visitId,
    amountReceivedCents: sale.amountReceivedCents ?? sale.totalCents,
    changeDueCents: sale.changeDueCents ?? 0,
    fulfillmentStatus: status,
    fulfillment_status: status,
    source: buildSource(metadata, visitId),
  };
}

function buildSource(metadata: CheckoutMetadata, visitId: string | null): Record<string, unknown> {
  const source = isRecord(metadata.source) ? metadata.source : {};
  const mode = firstOf(metadata.fulfillmentMode, metadata.fulfillment_mode, 'take_now');
  const storedMode = firstOf(source.fulfillment_mode, source.fulfillmentMode, mode);
  // On a visit, goods taken at once count as coming from the agent's bag, even if the record names
  // another source type. Without a visit, or with another mode, this is null and firstOf moves on
  // to the stored type, then to the checkout's, then to floor.
  const van = visitId && toFulfillmentMode(storedMode) === 'take_now' ? 'agent_bag' : null;
  const type = firstOf(metadata.fulfillmentSourceType, metadata.fulfillment_source_type, 'floor');
  const locationId = sourceLocationIdOf(metadata);
  const { cashTenderCents } = metadata;
  // Other keys of an existing source survive the spread. A location chosen at the checkout beats
  // one already in source, whereas a type or mode already there beats the checkout's.
  return {
    ...source,
    type: firstOf(source.type, 'pos'),
    platform: 'pos',
    channel: visitId ? 'field' : firstOf(source.channel, 'in_store'),
    visit_id: visitId,
    fulfillment_mode: storedMode,
    fulfillmentMode: firstOf(source.fulfillmentMode, storedMode),
    fulfillment_source_type: firstOf(van, source.fulfillment_source_type, source.fulfillmentSourceType, type),
    fulfillmentSourceType: firstOf(van, source.fulfillmentSourceType, source.fulfillment_source_type, type),
    fulfillment_source_location_id:
      locationId ?? source.fulfillment_source_location_id ?? source.fulfillmentSourceLocationId ?? null,
    fulfillmentSourceLocationId:
      locationId ?? source.fulfillmentSourceLocationId ?? source.fulfillment_source_location_id ?? null,
    ...(typeof cashTenderCents === 'number' && cashTenderCents > 0 && { cashTenderCents: Math.round(cashTenderCents) }),
  };
}
