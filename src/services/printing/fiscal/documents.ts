import {
  type FiscalEvent,
  type FiscalEventPick,
  normalizeFiscalPrintArtifact,
  pickFiscalEventForReceipt,
  readFiscalEvent,
} from '@/lib/fiscal/event';
import { isOnline } from '@/lib/network';
import { isRecord } from '@/lib/values/guards';
import { ApiError, apiClient, underKey } from '@/services/api';
import { loadLocalFiscalEventForSale, loadLocalFiscalEventsForSale, upsertLocalFiscalEvent } from './local-events';
import { getOutletFiscalMode } from './outlet';
import { fiscalPath } from './paths';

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

/** What the server knows of the sale; else, whatever went wrong, what this device last heard. */
export async function refreshFiscalEventsForSale(storeId: string, saleId: string): Promise<FiscalEvent[]> {
  const fetched = await fetchAndKeepEvents(storeId, saleId).catch(() => []);
  return fetched.length > 0 ? fetched : loadLocalFiscalEventsForSale(storeId, saleId).catch(() => []);
}

/** A stamp that is here already never changes, so it serves without a connection. */
export async function loadFiscalArtifactForReceipt(
  request: FiscalEventPick & { storeId: string; saleId: string },
): Promise<FiscalEvent | null> {
  const { storeId, saleId } = request;
  const outletMode = await getOutletFiscalMode(storeId);
  const local = await loadLocalFiscalEventForSale(storeId, saleId, request);
  const event =
    local?.status === 'stamped' && local.qr_payload
      ? local
      : pickFiscalEventForReceipt(await refreshFiscalEventsForSale(storeId, saleId), request);
  return event && normalizeFiscalPrintArtifact(event, outletMode);
}

/** Somebody who may not report it has printed the slip all the same: that is no failure. */
export async function markFiscalReprintDone(storeId: string, eventId: string): Promise<void> {
  try {
    const path = fiscalPath(storeId, 'events', eventId, 'reprint-done');
    const answer = await apiClient.post<{ event?: unknown } | undefined>(path, {});
    if (isRecord(answer?.event)) await upsertLocalFiscalEvent(answer.event);
  } catch (error) {
    if (!(error instanceof ApiError && error.statusCode === 403)) throw error;
  }
}

export async function createFiscalCreditNote(
  note: { storeId: string; saleId: string; amountCents: number; reason?: string },
  key: string,
): Promise<void> {
  const body = { sale_id: note.saleId, amount_cents: note.amountCents, reason: note.reason };
  await apiClient.post(fiscalPath(note.storeId, 'credit-notes'), body, underKey(key));
}

export function fiscalApiError(error: unknown): FiscalApiErrorInfo {
  const message = (error instanceof Error && error.message) || 'Fiscal request failed';
  const { code, pending } = (error instanceof ApiError && error.payload) || {};
  return { message, ...(typeof code === 'string' && { code }), ...(typeof pending === 'number' && { pending }) };
}
