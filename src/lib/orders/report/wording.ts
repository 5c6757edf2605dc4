import { isPartPaidMoneyLabel } from '@/lib/sales/paid-labels';
import { methodName } from '@/lib/sales/tenders';
import { wordOf } from '@/lib/values/words';
import { formatShortOrderReference } from '../order-texts';
import type { OrderReportItem, OrderReportRow } from './row';

export interface RowStatus {
  label: string;
  tone: 'danger' | 'warning' | 'neutral';
}

export const customerNameOf = (row: { customerName: string | null }) => row.customerName?.trim() || 'Walk-in Customer';
export const salespersonOf = (row: { cashierName: string | null }) => row.cashierName?.trim() || 'Unassigned';
export const referenceOf = (saleId: string) => formatShortOrderReference(saleId) || saleId;
/**
 * Accepts false, so a caller can write `condition && text` for a part that may be absent.
 */
export const joinFacts = (...facts: (string | null | undefined | false)[]) => facts.filter(Boolean).join(' · ');
export const customerLabelOf = (row: OrderReportRow) => joinFacts(customerNameOf(row), row.customerPhone);

export const unitLabelOf = (line: Pick<OrderReportItem, 'selectedUomAbbreviation' | 'selectedUomName'>) =>
  (line.selectedUomAbbreviation || line.selectedUomName || '').trim();

/**
 * "ready_for-delivery" becomes "Ready For Delivery". Only first letters are raised and the others
 * keep their case; a blank status reads "Unknown".
 */
export const formatReportStatusLabel = (status?: string | null): string =>
  status
    ?.trim()
    .replace(/[_-]+/g, ' ')
    .replace(/\b\w/g, (letter) => letter.toUpperCase()) || 'Unknown';

export function formatReportMethodLabel(method?: string | null): string {
  // Hyphens become underscores before the lookup, so both spellings of a method find the same
  // name. The "N/A" given here is the text that orderReturnsListSubtitle leaves out.
  return methodName(wordOf(method).replaceAll('-', '_'), 'tile') || 'N/A';
}

export const orderReturnsListSubtitle = (institution: string | null, date: string, method: string): string =>
  joinFacts(institution?.trim(), date.trim(), method !== 'N/A' && method.trim());

export function orderReturnsTrailingMeta(row: OrderReportRow): RowStatus {
  const status = wordOf(row.paymentStatus);
  const own: RowStatus = { label: row.displayStatusLabel.trim() || 'Paid', tone: 'neutral' };
  // Comes before the payment tests, so a cancelled sale whose payment failed keeps its own label.
  if (row.isReturn || row.displayStatusKey === 'cancelled') return own;
  if (status === 'failed' || status === 'declined') return { label: 'Failed', tone: 'danger' };
  if (isPartPaidMoneyLabel(row.moneyStatusLabel)) return { label: 'Partial', tone: 'warning' };
  if (['pending', 'processing', 'unpaid', 'awaiting'].includes(status)) return { label: 'Unpaid', tone: 'warning' };
  // Matching the ending takes in longer words such as "partially_refunded" too.
  return status.endsWith('refunded') ? { ...own, label: row.moneyStatusLabel } : own;
}

export function salesPerspectivesTrailingMeta(row: OrderReportRow): RowStatus {
  const label = row.moneyStatusLabel.trim();
  // "failed" counts anywhere in the label, the other two only as the whole label. This goes first,
  // so even a closed sale shows such trouble.
  if (/failed|^disputed$|^cheque bounced$/i.test(label)) return { label, tone: 'danger' };
  const isClosed = row.isReturn || row.displayStatusKey === 'cancelled' || row.paymentStatus === 'refunded';
  // Funds received settle a sale only if nothing is still due on the account; null and 0 both mean
  // nothing due, while 500 leaves the warning.
  if (isClosed || (row.storeFundsReceived && !row.linkedDueCents))
    return { label: label || 'Received', tone: 'neutral' };
  return { label: label || 'Outstanding', tone: 'warning' };
}

/** The method is left out where the status says it already. */
export const ticketStatusLine = (status: string, method: string): string =>
  joinFacts(status, !status.toLowerCase().includes(method.toLowerCase()) && method);

/**
 * Until the date is locked, a proposed date goes before the expected one; once locked, the
 * proposal is ignored.
 */
export const deliveryDateOf = (row: OrderReportRow) =>
  row.deliveryDateLocked ? row.expectedDeliveryAt : (row.proposedDeliveryAt ?? row.expectedDeliveryAt);

/**
 * Shows the first thing still open: the date, then the fee, then its payment. The display status
 * appears only when all three are settled.
 */
export function deliveryTrailingMeta(row: OrderReportRow): RowStatus {
  if (!row.deliveryDateLocked) return { label: 'Needs confirm', tone: 'warning' };
  if (row.shippingCents <= 0 || row.deliverySettlement === 'unset') return { label: 'Fee unset', tone: 'warning' };
  return isFeeToCollect(row)
    ? { label: 'Fee unpaid', tone: 'warning' }
    : { label: row.displayStatusLabel, tone: 'neutral' };
}

export const isFeeToCollect = (row: OrderReportRow): boolean =>
  row.deliverySettlement === 'store_collect' && row.deliveryPaymentStatus === 'unpaid' && row.shippingCents > 0;
