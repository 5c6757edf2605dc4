// @vitest-environment jsdom
import { act, screen } from '@testing-library/react';
import { expect, it, vi } from 'vitest';
import { renderOnDevice } from '@/components/testing';
import type { PrinterRecord, PrintJob } from '@/lib/printing/printer';
import { useCartStore } from '@/stores/cart';
import { usePrinterStore } from '@/stores/printer-store';
import { productOf } from '../testing';
import { PrinterAttentionBanner } from './PrinterAttentionBanner';

// The printing code would look for saved printers.
vi.mock('@/services/printing/printers', () => ({ enhancedPrinterService: { initialize: async () => {} } }));

it('moves no tile while a sale is rung up, and speaks up with the payment', () => {
  const waiting = (jobs: Partial<PrintJob>[]) => act(() => usePrinterStore.setState({ jobs: jobs as PrintJob[] }));
  const defaultPrinter = { id: 'p', name: 'Counter', type: 'device' } as PrinterRecord;
  usePrinterStore.setState({ ready: true, defaultPrinter, printers: [defaultPrinter] });
  const view = renderOnDevice(<PrinterAttentionBanner isCovered={false} />);
  act(() => useCartStore.getState().addToCart({ product: productOf('Onions'), sellOption: null, quantityToAdd: 1 }));
  waiting([{ id: '1', status: 'queued' }]);
  expect(screen.queryByText(/waiting to print/)).toBeNull();
  view.rerender(<PrinterAttentionBanner isCovered />);
  expect(screen.getByText('1 receipt waiting to print')).toBeTruthy();
  view.rerender(<PrinterAttentionBanner isCovered={false} />);
  waiting([]);
  expect(screen.getByText('1 receipt waiting to print')).toBeTruthy();
});
