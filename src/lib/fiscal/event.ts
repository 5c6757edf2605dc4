import { filledText, numberOr, readRecord, type ServerRow } from '@/lib/values/server-row';
import { type FiscalMode, normalizeFiscalMode } from './mode';

/** One document on its way to a stamp. The server moves it on; a device only mirrors what it last heard. */
export interface FiscalEvent {
  id: string;
  store_id: string;
  /** "sale", "refund" or "credit_note". */
  doc_type: string;
  sale_id: string | null;
  return_id: string | null;
  credit_note_id: string | null;
  invoice_number: string | null;
  original_invoice_number: string | null;
  /** "queued", "sent", "stamped", "failed" or "callback_needed". */
  status: string;
  mode: string;
  sdc_id: string | null;
  receipt_number: string | null;
  internal_data: string | null;
  signature: string | null;
  mrc: string | null;
  stamped_at: string | null;
  line_item_count: number | null;
  qr_payload: string | null;
  /** The slip was handed over before its stamp came. */
  reprint_needed: boolean;
  last_error: string | null;
}

export interface FiscalEventPick {
  receiptType?: string | null;
  returnId?: string | null;
  creditNoteId?: string | null;
}

export const isReprintFlagged = (flag: unknown): boolean => flag === true || flag === 1;

/** From the server's record or the local row. */
export function readFiscalEvent(row: ServerRow): FiscalEvent {
  return {
    id: String(row.id ?? ''),
    store_id: String(row.store_id ?? ''),
    doc_type: filledText(row.doc_type) ?? 'sale',
    sale_id: filledText(row.sale_id),
    return_id: filledText(row.return_id),
    credit_note_id: filledText(row.credit_note_id),
    invoice_number: filledText(row.invoice_number),
    original_invoice_number: filledText(row.original_invoice_number),
    status: filledText(row.status) ?? 'queued',
    mode: filledText(row.mode) ?? 'simulator',
    sdc_id: filledText(row.sdc_id),
    receipt_number: filledText(row.receipt_number),
    internal_data: filledText(row.internal_data),
    signature: filledText(row.signature),
    mrc: filledText(row.mrc),
    stamped_at: filledText(row.stamped_at),
    line_item_count: row.line_item_count == null ? null : numberOr(row.line_item_count, 0),
    qr_payload: filledText(row.qr_payload),
    reprint_needed: isReprintFlagged(row.reprint_needed),
    last_error: filledText(row.last_error),
  };
}

export const isFiscalStamped = (event?: Pick<FiscalEvent, 'status'> | null): boolean =>
  event?.status.toLowerCase() === 'stamped';

/** A receipt whose stamp is looked for. */
export interface StampedReceipt {
  id: string;
  store_id: string;
  metadata?: unknown;
  payment_reference?: string | null;
}

/** The sale under which a receipt's document stands. That of a return stands under the sale that the goods came from. */
export function fiscalDocumentOf({ id, metadata, payment_reference }: StampedReceipt) {
  const { type, originalTransactionId } = readRecord(metadata) ?? {};
  if (type !== 'return') return { saleId: id };
  return { saleId: filledText(originalTransactionId) ?? filledText(payment_reference) ?? id, returnId: id };
}

type DocumentNumbers = Pick<FiscalEvent, 'doc_type' | 'return_id' | 'invoice_number' | 'original_invoice_number'>;

/** The whole invoice was refunded: with its sale, or because an edited order got another. A return takes back a part. */
export const isTakenBack = (
  { invoice_number }: Pick<FiscalEvent, 'invoice_number'>,
  documents: readonly DocumentNumbers[],
): boolean =>
  invoice_number !== null &&
  documents.some(
    (other) =>
      other.doc_type === 'refund' && other.return_id === null && other.original_invoice_number === invoice_number,
  );

/** A sale may have several documents: its own, refunds and credit notes. */
export function pickFiscalEventForReceipt(
  events: readonly FiscalEvent[],
  { receiptType, returnId, creditNoteId }: FiscalEventPick = {},
): FiscalEvent | null {
  const firstOf = (docType: string) => events.find((event) => event.doc_type === docType);
  const type = receiptType ?? '';
  return (
    (creditNoteId && events.find((event) => event.credit_note_id === creditNoteId)) ||
    (returnId && events.find((event) => event.return_id === returnId)) ||
    ((creditNoteId || /credit/i.test(type)) && firstOf('credit_note')) ||
    ((returnId || /return|refund/i.test(type)) && firstOf('refund')) ||
    events.find((event) => event.doc_type === 'sale' && !isTakenBack(event, events)) ||
    firstOf('sale') ||
    events[0] ||
    null
  );
}

/** The event as a receipt takes it: always with one of the three modes. */
export function normalizeFiscalPrintArtifact(event: FiscalEvent, outletMode?: FiscalMode | null): FiscalEvent {
  return { ...event, mode: normalizeFiscalMode(event.mode || outletMode) ?? 'simulator' };
}
