/*
 * Brings the fiscal records on this device up to date when the server announces a change. An event
 * that names a sale has that sale's records refreshed; one with only an id and a status is stored
 * from its own fields. A failure is logged and goes no further.
 */
import { isRecord } from '@/lib/values/guards';
import { filledText } from '@/lib/values/server-row';
import { refreshFiscalEventsForSale, upsertLocalFiscalEvent } from '@/services/printing/fiscal';
import { socketService } from '../socket-service';
import { tellScreens } from './announcement';

/** A stamp doesn't wait for the pull: the customer may still be at the counter. */
export async function onFiscalUpdate(payload: unknown): Promise<void> {
  const { id, store_id, sale_id, status, doc_type, mode, reprint_needed } = isRecord(payload) ? payload : {};
  const storeId = filledText(store_id) ?? socketService.getStoreId();
  const saleId = filledText(sale_id);
  try {
    if (saleId && storeId) await refreshFiscalEventsForSale(storeId, saleId);
    else if (id && status) {
      const said = { store_id: storeId, sale_id, doc_type, mode, reprint_needed };
      // Null and empty fields are left out, but false stays: `reprint_needed: false` is carried
      // into the record.
      const carried = Object.entries(said).filter(([, value]) => value != null && value !== '');
      await upsertLocalFiscalEvent({ ...Object.fromEntries(carried), id, status });
    }
    tellScreens('socket:fiscal:update', ['fiscal_events']);
  } catch (error) {
    console.warn('[RealtimeSync] fiscal:update apply failed', error);
  }
}
