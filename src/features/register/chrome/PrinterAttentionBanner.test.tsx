// @vitest-environment jsdom
import { act, fireEvent, screen, waitFor } from '@testing-library/react';
import { expect, it, vi } from 'vitest';
import { renderOnDevice } from '@/components/testing';
import type { PrinterRecord, PrintJob } from '@/lib/printing/printer';
import { useCartStore } from '@/stores/cart';
import { usePrinterStore } from '@/stores/printer-store';
import { productOf } from '../testing';
import { PrinterAttentionBanner } from './PrinterAttentionBanner';

// The printing code would look for saved printers.
vi.mock('@/services/printing/printers', () => ({
  enhancedPrinterService: { initialize: async () => {}, connect: async () => true },
  printQueue: { retryAll: async () => {} },
}));

// The printer is of type 'device', which counts as connected without any link, so the banner can
// only come from waiting receipts. With goods in the cart and the tiles uncovered, what is shown
// stays frozen in both directions: a new receipt brings no banner, and an emptied queue takes none
// away.
it('moves no tile while a sale is rung up, and speaks up with the payment', () => {
  const waiting = (jobs: Partial<PrintJob>[]) => act(() => usePrinterStore.setState({ jobs: jobs as PrintJob[] }));
  const defaultPrinter = { id: 'p', name: 'Counter', type: 'device' } as PrinterRecord;
  usePrinterStore.setState({ ready: true, defaultPrinter, printers: [defaultPrinter] });
  const view = renderOnDevice(<PrinterAttentionBanner isCovered={false} />);
  act(() => useCartStore.getState().addToCart({ product: productOf('Onions'), sellOption: null, quantityToAdd: 1 }));
  waiting([{ id: '1', status: 'queued' }]);
  expect(screen.queryByText(/waiting to print/)).toBeNull();
  // Covered tiles end the freeze, so the receipt that was queued during the sale is told now.
  view.rerender(<PrinterAttentionBanner isCovered />);
  expect(screen.getByText('1 receipt waiting to print')).toBeTruthy();
  view.rerender(<PrinterAttentionBanner isCovered={false} />);
  // The queue is empty but the cart still has goods, so the banner keeps its place and its old
  // count.
  waiting([]);
  expect(screen.getByText('1 receipt waiting to print')).toBeTruthy();
});

// Both buttons put the situation down as dismissed, and both must let the same situation speak up
// again later.
it.each(['Reconnect printer', 'Dismiss printer alert'])(
  'after “%s” tells of a printer that is off again',
  async (name) => {
    const printer = { id: 'p', name: 'Counter', type: 'network', metadata: {} } as unknown as PrinterRecord;
    const link = (connectedIds: string[]) => act(() => usePrinterStore.setState({ connectedIds }));
    // The stores are shared between the tests, and the first one leaves goods in the cart. Those
    // would freeze the banner before it could appear.
    useCartStore.getState().clearLiveSale();
    usePrinterStore.setState({ ready: true, defaultPrinter: printer, printers: [printer], connectedIds: [], jobs: [] });
    renderOnDevice(<PrinterAttentionBanner isCovered={false} />);
    // Looks again and again until the text is there, because the banner holds an offline printer
    // back for a while before it tells of it.
    const isOff = () => screen.findByText('Printer not connected');
    await isOff();
    fireEvent.click(screen.getByRole('button', { name }));
    await waitFor(() => expect(screen.queryByText('Printer not connected')).toBeNull());
    // Being connected for a moment ends the situation, and that lifts the dismissal. Without this
    // step the second "offline:Counter" would equal the dismissed one and stay hidden.
    link(['p']);
    link([]);
    await isOff();
  },
);
