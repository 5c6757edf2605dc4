import { expect, it } from 'vitest';
import { useDocumentPrintStore } from './document-print-store';

const state = () => useDocumentPrintStore.getState();

it('never prints without a dialog on a printer that nobody named', () => {
  state().setA4Silent(true);
  expect(state().a4Silent).toBe(false);
  state().setA4Printer(' Office ', '');
  state().setA4Silent(true);
  expect(state()).toMatchObject({ a4PrinterName: 'Office', a4PrinterLabel: 'Office', a4Silent: true });
  state().setA4Printer('  ', 'Office');
  expect(state()).toMatchObject({ a4PrinterName: null, a4PrinterLabel: null, a4Silent: false });
});

it('goes back to the default of a kind', () => {
  state().setTarget('grn', 'receipt');
  expect(state().targets).toEqual({ grn: 'receipt' });
  state().setTarget('grn', null);
  expect(state().targets).toEqual({});
});
