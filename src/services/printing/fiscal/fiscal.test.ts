/*
 * Follows a fiscal stamp from the test server's store, through the till's local database, to the
 * bytes a printer receives. The tests sell straight into that store, let the server finish with
 * allAnswered, and then call the same functions the till uses. The device learns of a stamp by
 * asking for a receipt, by a sync cycle or by a realtime event, and several tests depend on which
 * of these has run. Faults are set just before the call they are meant for, so the order of lines
 * matters.
 */
import { beforeEach, expect, it, onTestFinished, vi } from 'vitest';
import { networkFind } from '@/lib/printing/finds';
import { CASH_SALE } from '@/lib/receipts/testing';
import { withSignedInCashier } from '@/services/session/testing';
import { runSyncCycle } from '@/services/sync/background-sync/engine';
import { onFiscalUpdate } from '@/services/sync/realtime/direct-writes/fiscal';
import { storeService } from '@/services/sync/store';
import { localDataEvents } from '@/stores/local-data-events';
import { usePermissionDeniedStore } from '@/stores/permission-denied-store';
import { allAnswered, sell, switchEvatOn } from '../../../../server/fiscal/testing';
import { TINY } from '../../../../server/testing';
import { startLoopbackPrinter } from '../../../../test/printers/loopback-printer';
import { enhancedPrinterService } from '../printers';
import { reprintSaleReceipt, reprintStampedSlips } from '../receipts';
import {
  createFiscalCreditNote,
  isGhanaEvatOn,
  loadFiscalArtifactForReceipt,
  loadLocalFiscalEventForSale,
  loadTillFiscalBadge,
  markFiscalReprintDone,
  notePrintedSlip,
  upsertLocalFiscalEvent,
} from '.';

// Vitest lifts this call above the imports, so the printer code gets the Node network from its
// first load. The factory imports it dynamically because the static imports have not run by then.
vi.mock('@/platform/printers/tcp', async () => ({
  localNetwork: (await import('../../../../test/printers/loopback-printer')).nodeNetwork,
}));

const { storeId } = TINY;
const server = withSignedInCashier();
const SALE_CALL = /\/fiscal\/sales\//;
/**
 * Old enough for the server to count the stamp of such a sale as late and mark its slip for a
 * reprint.
 */
const AN_HOUR_AGO = new Date(Date.now() - 3_600_000).toISOString();

beforeEach(async () => {
  vi.spyOn(console, 'log').mockImplementation(() => {});
  // Must come before the download: isGhanaEvatOn reads only the device's copy of the settings.
  switchEvatOn(server());
  await storeService.downloadAndBootstrapStore(storeId);
});

it('has e-VAT on by the synced settings, and only in Ghana', async () => {
  // Without a country, the one stored with the outlet decides. 'NG' overrides it and gives false
  // before the settings are read.
  expect([await isGhanaEvatOn(storeId), await isGhanaEvatOn(storeId, 'NG')]).toEqual([true, false]);
});

it('asks for a stamp until it has it, keeps it for when the server is gone, and wakes no screen', async () => {
  const heard = vi.fn();
  onTestFinished(localDataEvents.subscribe(({ tables }) => tables.includes('fiscal_events') && heard()));
  // Holds the stamp back for 300 ms, so the first request finds the event still without a QR
  // payload.
  server().services.fiscal.next({ kind: 'delay', ms: 300 });
  const request = { id: sell(server()), store_id: storeId };
  const pending = await loadFiscalArtifactForReceipt(request);
  expect(pending).toMatchObject({ qr_payload: null });
  await allAnswered(server());

  // One refused call makes the loader fall back on the row it kept, which is still the pending one
  // although the server has the stamp by now. The fault is then used up, and the next call brings
  // the stamp.
  server().faults.next(SALE_CALL, { kind: 'status', status: 500 });
  expect(await loadFiscalArtifactForReceipt(request)).toEqual(pending);
  const stamped = await loadFiscalArtifactForReceipt(request);
  expect(stamped).toMatchObject({ status: 'stamped', line_item_count: 1 });
  // From here on no call is answered, so an equal result can only come from the device.
  server().faults.always(SALE_CALL, { kind: 'no-answer' });
  expect(await loadFiscalArtifactForReceipt(request)).toEqual(stamped);
  expect(heard).not.toHaveBeenCalled();
});

it('tells the receipt of a stamp for which it has waited long enough', async () => {
  const sale = { id: sell(server()), store_id: storeId };
  await allAnswered(server());
  // The 3500 ms outlast what a receipt is willing to wait, so the load gives null. The answer is
  // still stored when it arrives, and is then announced.
  server().faults.next(SALE_CALL, { kind: 'slow', ms: 3500 });
  // Subscribed before the load, or the announcement could pass unheard and the test would hang.
  const told = new Promise<void>((resolve) => {
    onTestFinished(localDataEvents.subscribe(({ tables }) => tables.includes('fiscal_events') && resolve()));
  });
  expect(await loadFiscalArtifactForReceipt(sale)).toBeNull();
  await told;
  server().faults.always(SALE_CALL, { kind: 'no-answer' });
  expect(await loadFiscalArtifactForReceipt(sale)).toMatchObject({ status: 'stamped' });
});

it('gives an order that was edited the invoice of what it costs now', async () => {
  const { store } = server();
  const id = sell(server());
  await allAnswered(server());
  const before = Number(store.get('transactions', id)?.total_cents);
  store.change({}, (write) => write.put('transactions', { id, total_cents: before + 2000 }));
  await allAnswered(server());
  const documents = store.all('fiscal_events').map(({ doc_type, amount_cents }) => [doc_type, amount_cents]);
  // An issued invoice is not altered. The old amount is refunded in full and a second sale is
  // invoiced at the new total, 2000 cents higher.
  expect(documents).toEqual([
    ['sale', before],
    ['refund', before],
    ['sale', before + 2000],
  ]);
  const stamp = await loadFiscalArtifactForReceipt({ id, store_id: storeId });
  // The last event is the new invoice. The receipt must carry its number, not that of the one
  // taken back.
  const { invoice_number } = store.all('fiscal_events').at(-1) ?? {};
  expect(stamp).toMatchObject({ doc_type: 'sale', status: 'stamped', invoice_number });
});

it('finds the stamp of each return under the returned sale', async () => {
  const saleId = sell(server());
  await allAnswered(server());
  // Both returns name the same sale, so the sale's id can't tell their stamps apart: return_id has
  // to.
  const returns = ['first', 'second'].map(() => {
    const metadata = { type: 'return', originalTransactionId: saleId };
    return { id: sell(server(), { metadata, total_cents: -1000 }), store_id: storeId, metadata };
  });
  await allAnswered(server());
  const stamps = await Promise.all(returns.map((one) => loadFiscalArtifactForReceipt(one)));
  expect(stamps).toMatchObject(returns.map(({ id }) => ({ doc_type: 'refund', status: 'stamped', return_id: id })));
});

it('issues a credit note once, whatever amount the second try names', async () => {
  const saleId = sell(server());
  await allAnswered(server());
  const { store } = server();
  becomeManager();
  // The note is issued but the till doesn't hear of it, so the first try throws although the
  // server has done the work.
  server().faults.next(/credit-notes/, { kind: 'answer-lost' });
  // Both tries carry the same key. The second therefore gets the 500 of the first back, not its
  // own 700, and no second note is made.
  const issue = (amountCents: number) => createFiscalCreditNote({ storeId, saleId, amountCents }, 'a key');
  await expect(issue(500)).rejects.toThrow();
  expect(await issue(700)).toBe(500);
  expect(store.all('fiscal_events').filter(({ doc_type }) => doc_type === 'credit_note')).toHaveLength(1);
});

it('takes from a realtime event only what it carried', async () => {
  const saleId = sell(server());
  await allAnswered(server());
  // This event names only the outlet and the sale, yet a QR payload is on the device afterwards.
  await onFiscalUpdate({ store_id: storeId, sale_id: saleId });
  const stamped = await loadLocalFiscalEventForSale(storeId, saleId);
  expect(stamped?.qr_payload).toBeTruthy();
  // The sale_id is null here. If that wiped the kept one, the lookup by sale below would no longer
  // find the row.
  await onFiscalUpdate({ id: stamped?.id, status: 'stamped', sale_id: null, reprint_needed: true });
  expect(await loadLocalFiscalEventForSale(storeId, saleId)).toEqual({ ...stamped, reprint_needed: true });
});

/**
 * Changes the role in the server's store only. The signed-in user stays the same.
 */
function becomeManager() {
  const { store } = server();
  const member = store.ofOutlet('store_members', storeId).find(({ user_id }) => user_id === TINY.cashier.id);
  store.change({}, (write) => write.put('store_members', { id: member?.id, role: 'manager' }));
}

/**
 * Adds a running loopback printer as the enabled default one. The clean-up hooks run in reverse
 * order, so the printer is removed from the service before it is turned off.
 */
async function connectPrinter() {
  const printer = await startLoopbackPrinter();
  onTestFinished(printer.turnOff);
  const saved = { paperSize: '80mm', enabled: true, isDefault: true, metadata: {} } as const;
  const find = networkFind(printer.address, printer.port);
  const { id } = await enhancedPrinterService.addPrinterManual({ ...find, ...saved });
  onTestFinished(async () => void (await enhancedPrinterService.removePrinter(id)));
  return printer;
}

const waiting = async () => (await loadTillFiscalBadge(storeId)).reprintNeeded;

it('a slip whose stamp came late is done with once a manager prints it from a customer or an order', async () => {
  const id = sell(server(), { created_at: AN_HOUR_AGO });
  await allAnswered(server());
  // No receipt was asked for in this test, so it is this cycle that brings the stamped row and its
  // reprint mark to the device.
  await runSyncCycle('manual');
  becomeManager();
  await connectPrinter();
  await reprintSaleReceipt({ ...CASH_SALE, id, store_id: storeId }, { outlet: null, timezone: 'Africa/Accra' });
  // Polled, because the mark may be cleared only after the reprint has returned.
  await vi.waitFor(async () => expect(await waiting()).toBe(0));
});

it('reprints late stamps on a printer only, and never the stamp of a refund', async () => {
  const saleId = sell(server(), { created_at: AN_HOUR_AGO });
  const quickId = sell(server());
  await allAnswered(server());
  await runSyncCycle('manual');
  const refund = { id: 'refund', doc_type: 'refund', status: 'stamped', reprint_needed: true };
  // Written on the device alone. It carries no original_invoice_number, so it doesn't count as
  // taking the sale's invoice back, and the late sale still waits for its reprint.
  await upsertLocalFiscalEvent({ ...refund, store_id: storeId, sale_id: saleId });
  const reprint = () => reprintStampedSlips({ id: storeId }, { timezone: 'Africa/Accra', mayReport: true });

  // A cashier may not report it, and isn't troubled with that.
  await markFiscalReprintDone(storeId, (await loadLocalFiscalEventForSale(storeId, saleId))?.id ?? '');
  expect(usePermissionDeniedStore.getState().visible).toBe(false);
  becomeManager();
  await expect(reprint()).rejects.toThrow('No printer configured');
  // The late sale and the refund. The failed reprint has marked nothing as done, and the quick
  // sale is not counted yet.
  expect(await waiting()).toBe(2);
  // Its stamp was in time, but the cashier quicker.
  await notePrintedSlip(storeId, quickId, false);
  // Noting the quick sale's slip as printed without a stamp adds it to the other two.
  expect(await waiting()).toBe(3);

  const printer = await connectPrinter();
  expect(await reprint()).toBe(2);
  // Both sales were printed, and the refund alone stays in the count.
  expect(await waiting()).toBe(1);
  // The s flag lets the pattern run across lines: goods, seller's TIN and invoice number must
  // arrive in this order.
  await vi.waitFor(() => expect(printer.received()).toMatch(/Cocoa drink.*SELLER TIN: +C123.*INV-\w+/s));
});
