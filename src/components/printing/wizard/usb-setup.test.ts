import { expect, it, onTestFinished, vi } from 'vitest';
import { enhancedPrinterService as service } from '@/services/printing/printers';
import { serialPortStandIn } from '../../../../test/printers/stand-ins';
import { createUsbSetup, OWN_SETTINGS } from './usb-setup';

it('adds a second printer of the same model, and leaves the first as it was set up', async () => {
  const MODEL = { usbVendorId: 0x0416, usbProductId: 1 };
  const [first, second] = [serialPortStandIn(MODEL), serialPortStandIn(MODEL)];
  // `getPorts` hands out this same array, so a later push makes the second port visible to the
  // page.
  const plugged = [first.port];
  vi.stubGlobal('navigator', { serial: { getPorts: async () => plugged, requestPort: async () => second.port } });
  onTestFinished(() => void vi.unstubAllGlobals());
  const setup = createUsbSetup();
  const phase = () => setup.store.getState().now;
  await setup.detect();
  expect(phase()).toMatchObject({ phase: 'testing' });
  const [own] = service.getPrinters();
  // Moves the record away from the first test configuration, so that connecting again must start
  // with `OWN_SETTINGS`.
  await service.updatePrinter(own?.id ?? '', { paperSize: '58mm', profileId: 'xprinter_58' });

  // The only candidate is saved by now, so detection stops at the list instead of connecting.
  await setup.detect();
  expect(phase()).toMatchObject({ phase: 'ports' });
  const [saved] = setup.store.getState().found?.candidates ?? [];
  if (saved) await setup.connect(saved);
  expect(phase()).toMatchObject({ phase: 'testing', configIndex: OWN_SETTINGS });
  plugged.push(second.port);
  await setup.pick();
  expect(phase()).toMatchObject({ phase: 'testing' });
  expect(second.seen.chunks.join('')).toContain('TEST');
  // The empty object accepts any second record, but the array must still have exactly two.
  expect(service.getPrinters()).toMatchObject([{ id: own?.id, paperSize: '58mm', profileId: 'xprinter_58' }, {}]);
});

it('opens the whole list at the second press for somebody who looked long at the first', async () => {
  const { port, seen } = serialPortStandIn({ usbVendorId: 0xabcd, usbProductId: 7 });
  const requestPort = vi.fn(async (_options: { filters?: unknown }) => port);
  // The queued answers are used in order: a closed list, a refusal because the user gesture has
  // run out, then the port.
  requestPort.mockRejectedValueOnce(new DOMException('No port selected by the user.', 'NotFoundError'));
  requestPort.mockRejectedValueOnce(new DOMException('Must be handling a user gesture.', 'SecurityError'));
  vi.stubGlobal('navigator', { serial: { getPorts: async () => [], requestPort } });
  onTestFinished(() => void vi.unstubAllGlobals());
  const setup = createUsbSetup();
  await setup.pick();
  // Ending in 'ports' and not 'help' shows that the service returned no printer instead of
  // throwing.
  expect(setup.store.getState().now).toMatchObject({ phase: 'ports' });
  await setup.pick();
  expect(requestPort.mock.lastCall).toEqual([{}]);
  expect(setup.store.getState().now).toMatchObject({ phase: 'testing' });
  expect(seen.chunks.join('')).toContain('TEST');
});
