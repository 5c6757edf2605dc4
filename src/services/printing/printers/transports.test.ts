import { afterEach, beforeEach, describe, expect, it, onTestFinished, vi } from 'vitest';
import { ESCPOS } from '@/constants/printing';
import { classicFind, desktopQueueFind, networkFind } from '@/lib/printing/finds';
import type { DiscoveredPrinter } from '@/lib/printing/printer';
import type { BleCentral } from '@/platform/printers/ble-central';
import type { Terminal } from '@/platform/printers/terminal';
import {
  bleStandIn,
  bridgeStandIn,
  browserBluetoothStandIn,
  deviceModuleStandIn,
  serialPortStandIn,
} from '../../../../test/printers/stand-ins';

/**
 * The order matters: vi.doMock isn't hoisted and affects only later imports, and the terminal has
 * to carry the device's traits before the service is loaded and initialized.
 */
async function start(device: Partial<Terminal> = {}, bleCentral: BleCentral | null = null) {
  vi.doMock('@/platform/printers/ble-central', () => ({ bleCentral }));
  Object.assign((await import('@/platform/printers/terminal')).terminal, device);
  const printing = await import('.');
  await printing.enhancedPrinterService.initialize();
  return { ...printing, service: printing.enhancedPrinterService };
}

// Without this, a later import would return the same service instance, with the printers and links
// of the test before.
beforeEach(() => vi.resetModules());
afterEach(() => vi.unstubAllGlobals());

describe('Web Serial', () => {
  const MODEL = { usbVendorId: 0x1a86, usbProductId: 1 };

  it('tells two printers of one model apart, and saves each once', async () => {
    // Both ports report the same ids, so only the port itself can tell the printers apart. The
    // second one opens at another speed, which makes its record easy to recognise.
    const [left, right] = [serialPortStandIn(MODEL), serialPortStandIn(MODEL, { opensAt: 19_200 })];
    const picks = [left.port, right.port, right.port];
    vi.stubGlobal('navigator', {
      serial: { requestPort: async () => picks.shift(), getPorts: async () => [left.port, right.port] },
    });
    const { service } = await start();
    // Loops over a copy because each pairing shifts an entry off picks; looping over the array
    // itself would stop after two rounds instead of three.
    for (const _ of [...picks]) await service.pairUsbSerialPrinter();
    // Three picks give two records: the second pick of the right printer updates the one it has.
    expect(service.getPrinters().map(({ metadata }) => metadata.baudRate)).toEqual([9600, 19_200]);

    // The printer paired last is the default. With its link closed, the print has to find the
    // right port again between two of one model.
    await service.disconnect(service.getDefaultPrinter()?.id ?? '');
    await service.print('x'.repeat(1200));
    // 1200 bytes go out as 512 + 512 + 176.
    expect(right.seen.chunks.map((chunk) => chunk.length)).toEqual([512, 512, 176]);
    expect(left.seen.chunks).toEqual([]);
  });

  it('sends nothing to another device when the printer is unplugged', async () => {
    const [printer, scale] = [serialPortStandIn(MODEL), serialPortStandIn({ usbVendorId: 7 })];
    const ports = [scale.port, printer.port];
    vi.stubGlobal('navigator', { serial: { requestPort: async () => printer.port, getPorts: async () => ports } });
    const { service, forceReconnectPrinter, getPrinterConnectionState } = await start();
    await service.disconnect((await service.pairUsbSerialPrinter())?.id ?? '');
    // getPorts hands out this same array, so from now on the browser reports only the scale.
    ports.pop();
    expect(await forceReconnectPrinter()).toBe(false);
    expect(getPrinterConnectionState().needsUserGesture).toBe(true);
    // The scale's port mustn't even have been opened, let alone written to.
    expect(scale.seen.baudRate).toBe(0);
  });
});

it('prints over Web Bluetooth, and finds a printer again that the browser has forgotten', async () => {
  // The two share a name, so only their ids can tell them apart.
  const [kitchen, counter] = [browserBluetoothStandIn('a', 'MTP-2'), browserBluetoothStandIn('b', 'MTP-2')];
  const picks = [kitchen.device, counter.device];
  const requestDevice = async () => picks.shift();
  vi.stubGlobal('navigator', { bluetooth: { requestDevice } });
  const { service } = await start();
  const first = await service.pairWebBluetoothPrinter();
  await service.pairWebBluetoothPrinter();
  picks.push(kitchen.device);
  // toBe wants the very same record object: choosing the kitchen printer again may neither add a
  // record nor replace this one.
  expect(await service.pairWebBluetoothPrinter()).toBe(first);
  // Pairing twice mustn't leave two listeners on one device.
  expect(kitchen.listeners).toHaveLength(1);
  await service.print('x'.repeat(45), { printerId: first?.id });
  // 45 bytes go out as 20 + 20 + 5; 20 is what fits into one write at the smallest Bluetooth LE
  // packet size.
  expect(kitchen.chunks.map((chunk) => chunk.length)).toEqual([20, 20, 5]);
  expect(counter.chunks).toEqual([]);

  // As after a reload of the page.
  const id = first?.id ?? '';
  await service.disconnect(id);
  // No chosen device has this address. So connect can't reach the printer, and pairing by its id
  // isn't cut short as it would be for a device already known.
  await service.updatePrinter(id, { paperSize: '80mm', address: 'forgotten' });
  expect(await service.connect(id)).toBe(false);
  const again = browserBluetoothStandIn('c', 'MTP-2');
  picks.push(again.device);
  await service.pairWebBluetoothPrinter(id);
  await service.print('y', { printerId: id });
  expect(again.chunks).toEqual(['y']);
  // The address moves to the new id and 80mm stays, although a newly paired Bluetooth printer
  // would start with 58mm.
  expect(service.getPrinters()).toMatchObject([{ paperSize: '80mm', address: 'c' }, { address: 'b' }]);
});

describe('the desktop shell', () => {
  it('finds its queues, and gives bytes to the thermal one and a page to the office printer', async () => {
    const { bridge, seen } = bridgeStandIn(['XP-80C', 'Office Laser', 'Fax']);
    vi.stubGlobal('electronAPI', bridge);
    const { service } = await start();
    const finds: DiscoveredPrinter[] = [];
    await (await import('./setup/discovery')).printerDiscovery.startDiscovery((find) => finds.push(find));
    // Three queues give two finds: the fax is left out, and the source tells the raw queue from
    // the system printer.
    expect(finds.map(({ source }) => source)).toEqual(['electron_raw', 'electron_system']);

    for (const find of finds)
      await service.print(`${ESCPOS.BOLD_ON}<₵5>`, { printerId: (await service.addPrinter(find)).id });
    // The raw queue gets the bold command untouched and the currency sign as a plain C. The page
    // keeps the sign, loses the command and has its angle brackets escaped.
    expect(seen.raw).toEqual([['XP-80C', `${ESCPOS.BOLD_ON}<C5>`]]);
    expect(seen.html[0]).toContain('<body>&lt;₵5&gt;</body>');
  });

  it('prints on a network printer, and believes a shell that answers with a record', async () => {
    const tcpPrint = vi.fn(async () => ({ ok: true }));
    vi.stubGlobal('electronAPI', { ...bridgeStandIn().bridge, tcpPrint });
    const { service } = await start();
    await service.addPrinter(networkFind('10.0.0.9'));
    // Without the offline queue, a failed write reaches the caller as a rejection, which the
    // second half of this test relies on.
    expect(await service.print('receipt', { queueIfOffline: false })).toMatchObject({ success: true });
    // An object is truthy even when it says ok: false, so the answer's field has to be read and
    // not just the answer.
    tcpPrint.mockResolvedValue({ ok: false });
    await expect(service.print('lost', { queueIfOffline: false })).rejects.toThrow('Electron TCP print write failed');
  });

  it('asks no network printer whether it is there while it prints', async () => {
    // now counts the calls under way and atOnce keeps the highest count. The timer holds each call
    // open for a moment, so a check that overlapped the print would raise it to 2.
    let [now, atOnce] = [0, 0];
    const tcpPrint = async () => {
      now += 1;
      atOnce = Math.max(atOnce, now);
      await new Promise((end) => setTimeout(end));
      now -= 1;
      return true;
    };
    vi.stubGlobal('electronAPI', { ...bridgeStandIn().bridge, tcpPrint });
    const { service } = await start();
    await service.addPrinter(networkFind('10.0.0.9'));
    await service.print('first');
    const { printerConnectionManager } = await import('./connections');
    await Promise.all([service.print('second'), printerConnectionManager.performHealthChecks()]);
    expect(atOnce).toBe(1);
  });

  it('answers a receipt without a printer with the dialog, not with "printed"', async () => {
    vi.stubGlobal('electronAPI', bridgeStandIn().bridge);
    const { service } = await start();
    const layout = { format: (paper: string) => ({ escpos: paper, html: paper }) };
    // dialogOnly is what tells this success from a receipt that was printed.
    expect(await service.printLayout(layout)).toMatchObject({ success: true, dialogOnly: true });
    await expect(service.printLayout(layout, { queueIfOffline: false })).rejects.toThrow('No printer configured');
  });

  it('moves a thermal printer that was saved as a system printer to its raw queue', async () => {
    const { service } = await start();
    const office = desktopQueueFind({ name: 'Counter' });
    // Only the shown name changes to that of a thermal printer; the queue is still called Counter,
    // and the raw record must point there.
    if (office) await service.addPrinter({ ...office, name: 'POS-58' });
    // start() has initialized the service already with an empty list, so it takes this second run
    // to move the record.
    await service.initialize(true);
    expect(service.getPrinters()).toMatchObject([
      { type: 'usb', metadata: { transport: 'electron-raw', systemName: 'Counter' } },
    ]);
  });

  it('shows the cart to the customer until the screen is unplugged', async () => {
    const { bridge, seen } = bridgeStandIn();
    vi.stubGlobal('electronAPI', bridge);
    const display = await start();
    const warn = vi.fn();
    display.installCustomerDisplayMirror(warn);
    await display.enableCustomerDisplay();
    expect(seen.displayed.at(-1)).toMatchObject({ mode: 'idle', storeName: 'Welcome' });

    const nothing = () => {};
    // The till arrives after the display was turned on, so the mirror has to notice it later and
    // leave the idle screen.
    (await import('@/stores/till')).provideTill({
      lines: () => [{ name: 'Rice', quantity: 2.5, price_cents: 199 }],
      storeId: () => null,
      hasLines: () => true,
      isMidSale: () => true,
      subscribe: () => nothing,
      setStoreId: nothing,
      park: async () => {},
      repointCustomer: nothing,
      flush: async () => {},
    });
    // 2.5 × 199 is 497.5 cents, shown as 498. The update comes on its own time, hence the wait.
    await vi.waitFor(() => expect(seen.displayed.at(-1)).toMatchObject({ mode: 'cart', totalCents: 498 }));
    seen.unplugDisplay();
    await vi.waitFor(() => expect(warn).toHaveBeenCalledWith('Second monitor disconnected. Dual monitor turned off.'));
    // Unplugging has to switch the setting off as well, not just warn.
    expect(await display.isCustomerDisplayEnabled()).toBe(false);
  });
});

describe('on the device', () => {
  const identity = { brand: 'SUNMI', modelName: 'V2 Pro' };
  const paired = (address: string) => classicFind({ address }, 'paired');

  it('prints on the built-in printer, which stays', async () => {
    const { module, seen } = deviceModuleStandIn();
    const { service } = await start({ identity, printer: module });
    await service.print('receipt');
    expect(seen.prints).toEqual([['built-in', 'receipt']]);
    // Printing needed no addPrinter call: the built-in printer comes with the device, and so it
    // can't be removed.
    await expect(service.removePrinter('device_sunmi')).rejects.toThrow('cannot be removed');
  });

  it('offers no built-in printer in a release without the module', async () => {
    // The device has an identity but no printer module; outside development that must not yield a
    // printer.
    vi.stubGlobal('__DEV__', false);
    expect((await start({ identity })).service.getPrinters()).toEqual([]);
  });

  it('points the one classic link at the printer of each job, and connects anew after a failed write', async () => {
    const { module, seen } = deviceModuleStandIn();
    const { service } = await start({ printer: module }, bleStandIn().central);
    const [till, kitchen] = [await service.addPrinter(paired('AA')), await service.addPrinter(paired('BB'))];
    await service.connect(till.id);
    await service.connect(kitchen.id);
    // The link was last pointed at BB, but the default printer is still AA, so the job has to turn
    // the link back first.
    await service.print('one');
    await service.disconnect(kitchen.id);
    // The next write fails and is reported. “two” can arrive only if the service then connects
    // again instead of reusing the broken link.
    seen.isLinkBroken = true;
    await expect(service.print('lost', { queueIfOffline: false })).rejects.toThrow('Bluetooth write failed');
    await service.print('two');
    expect(seen.prints).toEqual([
      ['AA', 'one'],
      ['AA', 'two'],
    ]);
  });

  it('finds where a Bluetooth LE printer listens, and remembers it', async () => {
    // Both places accept writes of both kinds, so being writable can't decide; the service must
    // still pick the second one.
    const writable = { writeWithResponse: true, writeWithoutResponse: true };
    const { central, writes } = bleStandIn([
      { ...writable, serviceUUID: '00001800', characteristicUUID: '00002a00' },
      { ...writable, serviceUUID: '000018F0', characteristicUUID: '00002AF1' },
    ]);
    const { service } = await start({}, central);
    await service.addPrinter(paired('AA'));
    await service.print('x'.repeat(45));
    expect(writes.map(([to, chunk]) => `${to} ${chunk.length}`)).toEqual(['00002AF1 20', '00002AF1 20', '00002AF1 5']);
    // Reading the list anew shows that the place was saved with the printer and not just kept by
    // the open link.
    await service.reloadPrinters();
    expect(service.getDefaultPrinter()?.characteristicUUID).toBe('00002AF1');
  });

  it('prints a receipt anew after a Bluetooth LE printer that went away amid it', async () => {
    const to = { serviceUUID: '0000ff00', characteristicUUID: '0000ff02' };
    const { central, writes } = bleStandIn([{ ...to, writeWithResponse: false, writeWithoutResponse: true }]);
    const { connect } = central;
    // The first connection gets a write that never settles, like a printer that vanished. The
    // original connect is put back at once, so the next try gets a working link.
    central.connect = async (id) => {
      central.connect = connect;
      return { ...(await connect(id)), write: () => new Promise(() => {}) };
    };
    const { service } = await start({}, central);
    await service.addPrinter(paired('AA'));
    vi.useFakeTimers();
    onTestFinished(() => void vi.useRealTimers());
    // Not awaited, because the job can't end until the faked clock below is moved on.
    void service.print('receipt');
    await vi.advanceTimersByTimeAsync(60_000);
    // The receipt arrives once, over the second connection.
    expect(writes).toEqual([[to.characteristicUUID, 'receipt']]);
  });

  // The columns are the case, the Android API level, the permissions granted and the names found.
  // From level 31 Android has its own permissions for scanning and connecting; before that,
  // scanning depends on location.
  it.each([
    ['allows devices nearby and keeps the location', 31, ['BLUETOOTH_SCAN', 'BLUETOOTH_CONNECT'], ['MTP-2']],
    ['allows an older Android a rough location', 30, ['ACCESS_COARSE_LOCATION'], ['MTP-2']],
    ['allows nothing', 31, [], []],
  ])('looks for Bluetooth printers for whoever %s', async (_who, apiLevel, allowed, found) => {
    const request = async (names: readonly string[]) =>
      Object.fromEntries(names.map((name) => [name, allowed.includes(name) ? 'granted' : 'denied']));
    vi.doMock('@/platform/printers/nearby-permissions', () => ({ nearbyPermissions: { apiLevel, request } }));
    // Reports its printer at once whenever it is called, so an empty result means that the scan
    // wasn't started or its find wasn't passed on.
    const scan: BleCentral['scan'] = async (tell) => {
      tell({ id: 'AA', name: 'MTP-2' });
      return () => {};
    };
    await start({}, { ...bleStandIn().central, scan });
    const finds: DiscoveredPrinter[] = [];
    const { printerDiscovery } = await import('./setup/discovery');
    await printerDiscovery.startDiscovery((find) => finds.push(find), { types: ['bluetooth'], timeout: 0 });
    expect(finds.map(({ name }) => name)).toEqual(found);
  });
});
