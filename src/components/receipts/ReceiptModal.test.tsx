// @vitest-environment jsdom
import { fireEvent, screen, waitFor } from '@testing-library/react';
import { beforeEach, expect, it, vi } from 'vitest';
import { ActionSheetProvider } from '@/components/overlays/ActionSheet';
import { renderOnDevice } from '@/components/testing';
import { CASH_SALE } from '@/lib/receipts/testing';
import { htmlPrinter } from '@/platform/printers/html-printer';
import { peekCachedPermissionsSync } from '@/services/access/permissions';
import { loadReprintNeededEvents, refreshFiscalEventsForSale } from '@/services/printing/fiscal';
import { withSignedInCashier } from '@/services/session/testing';
import { storeService } from '@/services/sync/store';
import { useAuthStore } from '@/stores/auth-store';
import { postCredit } from '../../../server/books/money/credit';
import { stampDocument } from '../../../server/fiscal/documents';
import { allAnswered, sell, switchEvatOn } from '../../../server/fiscal/testing';
import { TINY } from '../../../server/testing';
import { ChequeSourceReceiptHost } from './ChequeSourceReceiptHost';
import { ReceiptModal } from './ReceiptModal';

const { storeId } = TINY;
const server = withSignedInCashier();
const onClose = vi.fn();
/**
 * Ids of two sales made anew for each test. The second one lets a test tell one sale's stamp from
 * another's.
 */
let sales: [string, string];

// The order matters: e-VAT is on before the sales are made, and the wait comes last, because the
// tests read invoice numbers straight from the server's events.
beforeEach(async () => {
  vi.spyOn(console, 'log').mockImplementation(() => {});
  onClose.mockClear();
  switchEvatOn(server());
  sales = [sell(server()), sell(server())];
  await allAnswered(server());
});

/**
 * Changes the role on the server first and then downloads the store, so the local copy is made
 * after the change. It has to run before a receipt is rendered, as the receipt reads
 * `selectedStore`. The same member plays both roles; only the membership row differs.
 */
async function openOutletAs(role: 'cashier' | 'manager') {
  const { store } = server();
  const member = store.ofOutlet('store_members', storeId).find(({ user_id }) => user_id === TINY.cashier.id);
  store.change({}, (write) => write.put('store_members', { id: member?.id, role }));
  await storeService.downloadAndBootstrapStore(storeId);
  useAuthStore.setState({ selectedStore: await storeService.getLocalStore(storeId) });
}

/**
 * Starts from `CASH_SALE` and ties it to a sale of the test server by its id. `more` is spread
 * last and wins, which is how a test sets `payment_method`. Without `mode` it is the receipt of a
 * sale just made.
 */
const receipt = (id: string, metadata = {}, more = {}, mode?: 'history') => (
  <ActionSheetProvider>
    <ReceiptModal
      visible
      mode={mode}
      transaction={{ ...CASH_SALE, id, store_id: storeId, metadata, ...more }}
      onPrint={() => {}}
      onClose={onClose}
    />
  </ActionSheetProvider>
);

/**
 * Waits for the button, since parts of the receipt appear only after a deferred render or once
 * local data has been read.
 */
const press = async (name: string) => fireEvent.click(await screen.findByRole('button', { name }));
const invoiceOf = (saleId: string) =>
  String(
    server()
      .store.all('fiscal_events')
      .find(({ sale_id }) => sale_id === saleId)?.invoice_number,
  );
const creditNotes = () =>
  server()
    .store.all('fiscal_events')
    .filter(({ doc_type }) => doc_type === 'credit_note');

/**
 * Both clicks go to the same element with nothing awaited in between, so the second tap lands
 * before the first request can be answered.
 */
async function submitCreditNote(amount: string) {
  fireEvent.change(screen.getByLabelText('Amount', { selector: 'input' }), { target: { value: amount } });
  const submit = await screen.findByRole('button', { name: 'Submit credit note' });
  fireEvent.click(submit);
  fireEvent.click(submit);
}

// The old number is looked for right after the rerender, without waiting: not even the first
// picture of the new sale may carry it. The last step keeps the stamped sale's id and only marks
// it as an account receipt, so the stamp has to vanish because of that mark.
it("never shows another sale's stamp, nor any on an account receipt", async () => {
  await openOutletAs('cashier');
  const { rerender } = renderOnDevice(receipt(sales[0]));
  await screen.findByText(invoiceOf(sales[0]));
  rerender(receipt(sales[1]));
  expect(screen.queryByText(invoiceOf(sales[0]))).toBeNull();
  await screen.findByText(invoiceOf(sales[1]));
  rerender(receipt(sales[1], { accountReceipt: true }));
  expect(screen.queryByText(/SIMULATOR/)).toBeNull();
});

// The first amount must be turned away with a hint at a goods-back return. The second, "12.5",
// becomes 1250 in `amount_cents` and ₵12.50 in the notice. `toMatchObject` compares the length of
// an array too, so a note from the second tap would fail the last line.
it('issues one credit note for two taps, and none for the whole invoice', async () => {
  await openOutletAs('manager');
  renderOnDevice(receipt(sales[0]));
  await press('Issue credit note');
  await submitCreditNote('1,000');
  await screen.findByText('Use a goods-back return');
  await press('OK');
  await submitCreditNote('12.5');
  await screen.findByText('Amount adjustment submitted for EVAT stamping. ₵12.50 comes off the invoice.');
  expect(creditNotes()).toMatchObject([{ sale_id: sales[0], amount_cents: 1250, reason: null }]);
});

// The first round has to show a failure although the server has taken the note. Unmounting throws
// away the form, so the second round starts afresh, and two rounds of two taps must still leave
// one note.
it('issues a credit note once whose answer got lost, also when the receipt was closed in between', async () => {
  await openOutletAs('manager');
  server().faults.next(/\/credit-notes$/, { kind: 'answer-lost' });
  for (const answer of ['Credit note failed', /₵12.50 comes off the invoice/]) {
    const { unmount } = renderOnDevice(receipt(sales[0]));
    await press('Issue credit note');
    await submitCreditNote('12.5');
    await screen.findByText(answer);
    unmount();
  }
  expect(creditNotes()).toHaveLength(1);
});

// No sale on the server has this id, so there is no fiscal event for it. As a sale just made it
// shows the block all the same; from history the block must go, within the same mounted receipt.
it('waits for no stamp on a receipt from before e-VAT was switched on', async () => {
  await openOutletAs('cashier');
  const earlier = (mode?: 'history') => receipt('from-before', {}, {}, mode);
  const { rerender } = renderOnDevice(earlier());
  await screen.findByText(/SIMULATOR/);
  rerender(earlier('history'));
  expect(screen.queryByText(/SIMULATOR/)).toBeNull();
});

// Two sales meet two faults. The stamp of `soon` comes late but in time for the page, which must
// carry its number. The page of `late` is printed without waiting for a stamp that arrives
// afterwards, so the sale must be listed for a reprint until a stamped page was printed from
// history.
it('puts the stamp on an A4 receipt that is printed right after the sale, or offers it again', async () => {
  const { services, store } = server();
  await openOutletAs('manager');
  const pages: string[] = [];
  vi.spyOn(htmlPrinter, 'print').mockImplementation(async ({ html }) => {
    pages.push(html);
    return 'opened';
  });
  // `pop` empties the list again, so each call starts from zero pages and the length of 1 stands
  // for its own print.
  const printA4 = async (id: string, mode?: 'history') => {
    const { unmount } = renderOnDevice(receipt(id, {}, {}, mode));
    await screen.findByText(/SIMULATOR/);
    await press('More print options');
    fireEvent.click(await screen.findByRole('menuitem', { name: 'Print A4 receipt' }));
    await vi.waitFor(() => expect(pages).toHaveLength(1));
    unmount();
    return pages.pop();
  };
  // Faults are used up in order, so they are set before the sales: the first sale gets the delay
  // and the second the lost answer.
  services.fiscal.next({ kind: 'delay', ms: 1000 }, { kind: 'answer-lost' });
  const [soon, late] = [sell(server()), sell(server())];
  expect(await printA4(soon)).toContain(invoiceOf(soon));
  await printA4(late);
  const event = store.all('fiscal_events').find(({ sale_id }) => sale_id === late);
  // Stamps the second sale on the server by hand. The local data learns of it through the refresh
  // on the next line, which is what puts the sale on the reprint list.
  store.change({}, (write) => event && stampDocument(write, store, event));
  await refreshFiscalEventsForSale(storeId, late);
  expect((await loadReprintNeededEvents(storeId)).map(({ sale_id }) => sale_id)).toEqual([late]);
  expect(await printA4(late, 'history')).toContain(invoiceOf(late));
  // The receipt notes a print without awaiting it, so the list is polled until it is empty.
  await vi.waitFor(async () => expect(await loadReprintNeededEvents(storeId)).toEqual([]));
});

// The patterns are anchored at both ends. Without the `$`, the cash case could not tell a longer
// notice from its own.
it.each([
  ['cash', /^Transaction voided successfully. Give the customer ₵45.00 back.$/],
  ['card', /^Transaction voided successfully. Give the customer ₵45.00 back by card yourself, not from the drawer.$/],
])('voids a sale paid by %s when a manager confirms it', async (payment_method, notice) => {
  await openOutletAs('manager');
  renderOnDevice(receipt(sales[0], {}, { payment_method }));
  await screen.findByText(invoiceOf(sales[0]));
  await press('Void this sale');
  await press('Void Transaction');
  await screen.findByText(notice);
  expect(onClose).toHaveBeenCalledOnce();
});

it('offers no void to a cashier who may not do it', async () => {
  await openOutletAs('cashier');
  renderOnDevice(receipt(sales[0]));
  await screen.findByText(invoiceOf(sales[0]));
  // Before the permissions are known, a missing button would prove nothing. Hence the wait for
  // them ahead of the check.
  await waitFor(() => expect(peekCachedPermissionsSync(TINY.storeId, TINY.cashier.id)).toBeTruthy());
  expect(screen.queryByText('Void this sale')).toBeNull();
});

it('opens the receipt behind a cheque with the balance of that day, and closes when there is none', async () => {
  const { store } = server();
  const { customerId } = TINY;
  const entries = [
    { type: 'debit', amount_cents: 9000 },
    { type: 'cheque', amount_cents: -4000, cheque_details: { cheque_number: '77', status: 'cleared' } },
    { type: 'payment', amount_cents: -1000 },
  ];
  store.change({}, (write) => {
    // `day` is just the index: `row-0`, `row-1` and `row-2` lie three, two and one minutes back.
    // At the cheque, `row-1`, the balance is 9000 − 4000 = 5000, shown as GH₵50.00. The later
    // payment of 1000 must not count, or it would read GH₵40.00.
    for (const [day, entry] of entries.entries()) {
      const of = { id: `row-${day}`, store_id: storeId, customer_id: customerId, recorded_by: TINY.cashier.id };
      postCredit(write, store, {
        ...of,
        ...entry,
        created_at: new Date(Date.now() - (3 - day) * 60_000).toISOString(),
      });
    }
  });
  await openOutletAs('cashier');
  const host = (creditTransactionId: string) => (
    <ChequeSourceReceiptHost request={{ kind: 'collection', creditTransactionId, customerId }} onClose={onClose} />
  );
  const { rerender } = renderOnDevice(host('row-1'));
  for (const text of ['Due: GH₵50.00', 'Cheque 77', 'Kofi Boateng']) await screen.findByText(text);
  // No entry has this id, so the host has nothing to show and must close, and do so once.
  rerender(host('gone'));
  await waitFor(() => expect(onClose).toHaveBeenCalledOnce());
});
