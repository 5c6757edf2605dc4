import { MONTHS } from '@/lib/dates/date-only';
import { formatReportDateTime } from '@/lib/dates/report-date-time';
import { isAtOrPast, parseStage } from './fulfillment-stages';

/** "07 Mar 2026" by the device's clock. What isn't a date stands for itself. */
export function formatDate(value: Date | string | null | undefined): string {
  if (!value) return 'N/A';
  const date = new Date(value);
  if (Number.isNaN(date.getTime())) return String(value);
  return `${String(date.getDate()).padStart(2, '0')} ${MONTHS[date.getMonth()]} ${date.getFullYear()}`;
}

export const formatDateTime = formatReportDateTime;

export function formatShippingOptionLabel(date: Date | string, dayOffset: number): string {
  const day = ['Today', 'Tomorrow'][dayOffset];
  return day ? `${day} · ${formatDate(date)}` : formatDate(date);
}

/** An order's number wherever a person reads one: the end of its id, short enough to call out at a counter. Without the "#". */
export function formatShortOrderReference(orderId: string | null | undefined): string {
  const id = (orderId ?? '').trim();
  return (id.replace(/[^a-z0-9]/gi, '') || id).slice(-6).toUpperCase();
}

const TYPED_REFERENCE = /^#?([0-9a-f]{6}|[0-9a-f]{8}(?:-[0-9a-f]{4}){3}-[0-9a-f]{12})$/i;

/** How the order's id ends, where somebody typed its number or the whole id. Part of a phone number may look the same. */
export const idEndOfReference = (typed: string): string | null => TYPED_REFERENCE.exec(typed.trim())?.[1] ?? null;

export const formatItemQuantity = (quantity: number): string =>
  Number.isFinite(quantity) ? String(Number(quantity.toFixed(4))) : '0';

/** The name of the unit in which a line was ordered. Null for pieces: a stock unit may as well be the carton. */
export function packNameOf(line: {
  conversionFactor: number;
  selectedUomName: string | null;
  selectedUomAbbreviation: string | null;
}): string | null {
  // Either may be stored as an empty text.
  const name = line.selectedUomName || line.selectedUomAbbreviation || null;
  if (line.conversionFactor !== 1) return name ?? `× ${line.conversionFactor}`;
  return ['piece', 'pc', 'pcs'].includes(name?.toLowerCase() ?? '') ? null : name;
}

/** Said only of a place where nobody would look. */
export const fulfilFromText = ({ fulfilFrom }: { fulfilFrom: string | null }): string | null =>
  fulfilFrom && `Fulfil from: ${fulfilFrom}`;

export const PACKED_BEFORE_EDIT_MESSAGE = 'Changed while it was being packed: what was packed counts';

/** For whoever changed the order and whoever packed it, who were both told that all went well. */
export const packedBeforeEditText = (order: { packedBeforeEditAt: string | null; fulfillmentStatus: string | null }) =>
  order.packedBeforeEditAt && !isAtOrPast(parseStage(order.fulfillmentStatus), 'delivered')
    ? PACKED_BEFORE_EDIT_MESSAGE
    : null;

interface OrderedItem {
  productName: string;
  quantity: number;
}

export const formatOrderItemLine = (item: OrderedItem): string =>
  `${item.productName} x${formatItemQuantity(item.quantity)}`;

export function summarizeOrderItems(items: readonly OrderedItem[], limit = 2): string {
  if (items.length === 0) return 'No items';
  const shown = items.slice(0, limit).map(formatOrderItemLine).join(', ');
  return items.length > limit ? `${shown} +${items.length - limit} more` : shown;
}

export const countOfOrders = (count: number, kind = 'order'): string => `${count} ${kind}${count === 1 ? '' : 's'}`;
