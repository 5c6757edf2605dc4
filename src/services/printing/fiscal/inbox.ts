/*
 * Fetches an outlet's fiscal inbox from the server, filling in what the answer leaves out, and
 * posts single steps for one of its events.
 */
import { emptyTaxPicture, FISCAL_INBOX_STALE_HOURS, type FiscalInbox, type FiscalInboxEvent } from '@/lib/fiscal/inbox';
import { apiClient } from '@/services/api';
import { fiscalPath } from './paths';

// The merchant's view, straight from the server. Nothing here is kept on the device, and every refusal is thrown.

export async function fetchFiscalInbox(storeId: string, sinceHours = FISCAL_INBOX_STALE_HOURS): Promise<FiscalInbox> {
  // Infinity or NaN sends no parameter at all, which leaves the period to the server.
  const query = Number.isFinite(sinceHours) ? `?sinceHours=${sinceHours}` : '';
  const answer = await apiClient.get<Partial<FiscalInbox> | undefined>(fiscalPath(storeId, 'inbox') + query);
  return {
    mode: answer?.mode ?? null,
    enabled: answer?.enabled === true,
    needs_you: answer?.needs_you ?? [],
    in_flight: answer?.in_flight ?? [],
    tax_picture: { ...emptyTaxPicture(), ...answer?.tax_picture },
  };
}

/**
 * Makes one function per step, each posting an empty body. An answer without an event gives null,
 * which is not a failure.
 */
const eventCall = (step: string) => async (storeId: string, eventId: string) => {
  const path = fiscalPath(storeId, 'events', eventId, step);
  return (await apiClient.post<{ event?: FiscalInboxEvent } | undefined>(path, {}))?.event ?? null;
};

export const retryFiscalEvent = eventCall('retry');
export const fetchFiscalCallback = eventCall('callback');
export const markFiscalReprintDone = eventCall('reprint-done');
