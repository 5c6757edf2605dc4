import { calendarYmd } from '@/lib/dates/calendar-date';
import { filledText } from '@/lib/values/server-row';

// The delivery date in a sale's metadata. Readers know either spelling of a key, so both are written.

type Metadata = Readonly<Record<string, unknown>>;

function deliveryFields(status: string, expectedAt: string, proposedAt: string, isLocked: boolean) {
  return {
    fulfillmentStatus: status,
    fulfillment_status: status,
    expectedDeliveryAt: expectedAt,
    expected_delivery_at: expectedAt,
    proposedDeliveryAt: proposedAt,
    proposed_delivery_at: proposedAt,
    deliveryDateLocked: isLocked,
    delivery_date_locked: isLocked,
  };
}

/** Packing proposes a date. */
export function buildProposedDeliveryMetadata(metadata: Metadata, expectedDeliveryAt: string): Record<string, unknown> {
  return { ...metadata, ...deliveryFields('packed', expectedDeliveryAt, expectedDeliveryAt, false) };
}

export const buildPackedDeliveryMetadata = buildProposedDeliveryMetadata;

/** The day is agreed: a packed order is on its way, and the date first proposed is kept beside the new one. */
export function buildLockedDeliveryMetadata(metadata: Metadata, expectedDeliveryAt: string): Record<string, unknown> {
  const proposedAt =
    filledText(metadata.proposedDeliveryAt) ??
    filledText(metadata.proposed_delivery_at) ??
    filledText(metadata.expectedDeliveryAt) ??
    expectedDeliveryAt;
  const current = String(metadata.fulfillmentStatus ?? metadata.fulfillment_status ?? '');
  const status = ['packed', ''].includes(current.toLowerCase()) ? 'shipped' : current;
  return {
    ...metadata,
    ...deliveryFields(status, expectedDeliveryAt, proposedAt, true),
    confirmedDeliveryAt: expectedDeliveryAt,
    confirmed_delivery_at: expectedDeliveryAt,
  };
}

export const formatInputDate = calendarYmd;

/** A typed "YYYY-MM-DD" as the device's midnight; null for a day that the calendar doesn't have. */
export function parseInputDate(text: string): Date | null {
  const [, year, month, day] = (/^(\d{4})-(\d{2})-(\d{2})$/.exec(text.trim()) ?? []).map(Number);
  if (!year || !month || !day) return null;
  const date = new Date(year, month - 1, day);
  return date.getFullYear() === year && date.getMonth() === month - 1 && date.getDate() === day ? date : null;
}
