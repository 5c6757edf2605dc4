import { serverOrDevice } from '@/lib/async/server-or-device';
import { delay } from '@/lib/dates/time';
import {
  type FiscalEvent,
  fiscalDocumentOf,
  isFiscalStamped,
  isTakenBack,
  normalizeFiscalPrintArtifact,
  pickFiscalEventForReceipt,
  readFiscalEvent,
  type StampedReceipt,
} from '@/lib/fiscal/event';
import { isOnline } from '@/lib/network';
import { isRecord } from '@/lib/values/guards';
import { numberOr } from '@/lib/values/server-row';
import { ApiError, apiClient, underKey } from '@/services/api';
import { localDataEvents } from '@/stores/local-data-events';
import { loadLocalFiscalEventsForSale, upsertLocalFiscalEvent } from './local-events';
import { getOutletFiscalMode, isGhanaEvatOn } from './outlet';
import { fiscalPath } from './paths';

const STAMP_WAIT_MS = 3000;
const STAMP_CHECK_MS = 400;

export interface FiscalApiErrorInfo {
  code?: string;
  message: string;
  /** How many documents still wait for their stamp. */
  pending?: number;
}

async function fetchAndKeepEvents(storeId: string, saleId: string): Promise<FiscalEvent[]> {
  if (!(await isOnline())) return [];
  const answer = await apiClient.get<{ events?: unknown } | undefined>(fiscalPath(storeId, 'sales', saleId));
  const records = Array.isArray(answer?.events) ? answer.events.filter(isRecord) : [];
  for (const record of records) await upsertLocalFiscalEvent(record);
  return records.map(readFiscalEvent);
}

/**
 * What the server knows of the sale; else, whatever went wrong, what this device last heard. A stamp that a slow line
 * brings after that is told to the receipt, which has stopped waiting for it.
 */
export async function refreshFiscalEventsForSale(storeId: string, saleId: string): Promise<FiscalEvent[]> {
  const read = () => loadLocalFiscalEventsForSale(storeId, saleId).catch(() => []);
  const stampedBefore = (await read()).filter(isFiscalStamped).length;
  const fetched = await serverOrDevice(fetchAndKeepEvents(storeId, saleId), read, (late) => {
    if (late.filter(isFiscalStamped).length > stampedBefore)
      localDataEvents.emit({ source: 'background-sync', reason: 'late-stamp', tables: ['fiscal_events'] });
  });
  return fetched.length > 0 ? fetched : read();
}

/**
 * The stamp of a sale's or a return's own receipt. One that is here already never changes, so it serves without a
 * connection; an outlet without e-VAT asks nobody.
 */
export async function loadFiscalArtifactForReceipt(receipt: StampedReceipt): Promise<FiscalEvent | null> {
  const { store_id: storeId } = receipt;
  const { saleId, returnId } = fiscalDocumentOf(receipt);
  const own = (events: FiscalEvent[]) =>
    returnId ? events.find((event) => event.return_id === returnId) : pickFiscalEventForReceipt(events);
  const known = await loadLocalFiscalEventsForSale(storeId, saleId);
  const local = own(known);
  const isComplete = local?.status === 'stamped' && local.qr_payload !== null && !isTakenBack(local, known);
  const mayHaveMore = !isComplete && (known.length > 0 || (await isGhanaEvatOn(storeId)));
  const event = mayHaveMore ? own(await refreshFiscalEventsForSale(storeId, saleId)) : local;
  return event ? normalizeFiscalPrintArtifact(event, await getOutletFiscalMode(storeId)) : null;
}

/** For a slip that is printed right after its sale, which may still be on its way to be stamped: that is worth a moment. */
export async function awaitStamp(receipt: StampedReceipt): Promise<FiscalEvent | null> {
  const until = Date.now() + STAMP_WAIT_MS;
  for (;;) {
    const event = await loadFiscalArtifactForReceipt(receipt);
    if (isFiscalStamped(event) || Date.now() >= until || !(await isOnline())) return event;
    await delay(STAMP_CHECK_MS);
  }
}

/** Somebody who may not report it has printed the slip all the same: that is no failure. */
export async function markFiscalReprintDone(storeId: string, eventId: string): Promise<void> {
  try {
    const path = fiscalPath(storeId, 'events', eventId, 'reprint-done');
    const quietly = { suppressPermissionDenied: true };
    const answer = await apiClient.post<{ event?: unknown } | undefined>(path, {}, undefined, quietly);
    if (isRecord(answer?.event)) await upsertLocalFiscalEvent(answer.event);
  } catch (error) {
    if (!(error instanceof ApiError && error.statusCode === 403)) throw error;
  }
}

/** Gives the amount of the note that stands now: under a key that the server knows, that of the first try. */
export async function createFiscalCreditNote(
  note: { storeId: string; saleId: string; amountCents: number; reason?: string },
  key: string,
): Promise<number> {
  const body = { sale_id: note.saleId, amount_cents: note.amountCents, reason: note.reason, idempotency_key: key };
  const path = fiscalPath(note.storeId, 'credit-notes');
  const answer = await apiClient.post<{ event?: { amount_cents?: unknown } } | undefined>(path, body, underKey(key));
  return numberOr(answer?.event?.amount_cents, note.amountCents);
}

export function fiscalApiError(error: unknown): FiscalApiErrorInfo {
  const message = (error instanceof Error && error.message) || 'Fiscal request failed';
  const { code, pending } = (error instanceof ApiError && error.payload) || {};
  return { message, ...(typeof code === 'string' && { code }), ...(typeof pending === 'number' && { pending }) };
}
