/*
 * Prints a day close through the real printer service to a loopback printer and checks the bytes
 * that arrive. The amounts are large and the paper narrow, so that a line that doesn't fit would
 * show.
 */
import { expect, it, onTestFinished, vi } from 'vitest';
import { formatAverage, formatCurrency } from '@/lib/money';
import { networkFind } from '@/lib/printing/finds';
import { computeDayClose } from '@/lib/reports/day-close/totals';
import { startLoopbackPrinter } from '../../../../test/printers/loopback-printer';
import { enhancedPrinterService } from '../printers';
import { printDayCloseReceipt } from './day-close';

vi.mock('@/platform/printers/tcp', async () => ({
  localNetwork: (await import('../../../../test/printers/loopback-printer')).nodeNetwork,
}));

/**
 * The shop's name hides ESC p, the command that opens a cash drawer. It must not survive into the
 * print.
 */
const dayClose = {
  storeName: 'Tiny\x1bp Shop',
  totals: {
    ...computeDayClose({ sales: [], businessDates: ['2026-03-01', '2026-03-31'] }),
    netCents: 123_456_789,
    notSuppliedCents: 123_456_789,
    tender: [{ method: 'mobile_money', cents: 123_456_789, count: 9 }],
  },
  cashExpectedCents: -6000,
  money: (cents: number) => formatCurrency(cents, 'GHS'),
  average: (cents: number, count: number) => formatAverage(cents, count, 'GHS'),
};

it('asks for a printer, then fits the narrow roll, is cut off it, and opens no drawer', async () => {
  // This has to come before a printer is added, as the service is shared by the whole test.
  await expect(printDayCloseReceipt(dayClose)).rejects.toThrow('No printer configured.');

  const printer = await startLoopbackPrinter();
  onTestFinished(() => printer.turnOff());
  const settings = { paperSize: '58mm', enabled: true, isDefault: true, metadata: {} } as const;
  await enhancedPrinterService.addPrinterManual({ ...networkFind(printer.address, printer.port), ...settings });
  await printDayCloseReceipt(dayClose);
  // ESC d 4 feeds four lines and GS V cuts, so the feed must come just before the cut.
  await vi.waitFor(() => expect(printer.received()).toContain('\n\x1bd\x04\x1dV'));
  // A price label before it leaves the printer centring.
  expect(printer.received().startsWith('\x1b@')).toBe(true);

  const lines = printer.received().split('\n');
  expect(lines).toEqual(
    expect.arrayContaining([
      '2026-03-01 - 2026-03-31',
      'Net              GHC1,234,567.89',
      'Not supplied     GHC1,234,567.89',
    ]),
  );
  // At 32 characters a line is full: "Net", 14 spaces and the 15 characters of the amount.
  expect(lines.filter((line) => line.length > 32 || line.includes('\x1bp'))).toEqual([]);
});
