/*
 * Runs the whole printing service against loopback printers that listen on real sockets, and
 * compares the bytes they received. Each `openTab` loads the modules afresh, so tabs have their
 * own memory but share one storage map and one set of locks. That lets a test play a restart, or
 * two tabs at work together. Printers are switched off, or made to refuse bytes, to tell a printer
 * that is away from one that fails.
 */
import { afterEach, beforeEach, describe, expect, it, vi } from 'vitest';
import { ESCPOS, QUEUE_CONFIG, STORAGE_KEYS } from '@/constants/printing';
import { rasterImageWidthDots } from '@/lib/printing/escpos-text';
import { networkFind } from '@/lib/printing/finds';
import { type LoopbackPrinter, nodeNetwork, startLoopbackPrinter } from '../../../../test/printers/loopback-printer';

const KICK = '\x1bp';
let storage: Map<string, string>;
let printer: LoopbackPrinter;
let spare: LoopbackPrinter;
let closeTabs: (() => void)[];

/** The application loaded anew, on the same storage and locks. A closed tab hears and does nothing more. */
async function openTab() {
  let isOpen = true;
  // After closing, the promise never settles. A rejection would set off the error handling of a
  // tab that should be gone.
  const whileOpen = <T>(work: () => T) => (isOpen ? Promise.resolve(work()) : new Promise<never>(() => {}));
  const close = () => {
    isOpen = false;
  };
  closeTabs.push(close);
  // Without this the import below would return the modules of the previous tab, with their
  // printers and queue.
  vi.resetModules();
  // `doMock` isn't hoisted and works only on later imports, so all three mocks must stand before
  // the import of the service.
  vi.doMock('@/platform/printers/tcp', () => ({ localNetwork: nodeNetwork }));
  // Keeps the map and locks of this test. `beforeEach` replaces the outer variables, and a
  // leftover tab must not touch those of the next test.
  const own = { storage, locks };
  vi.doMock('@/platform/tabs/web-lock', () => ({
    withWebLock: (name: string, work: () => Promise<unknown>) => whileOpen(() => own.locks(name, work)),
  }));
  vi.doMock('@/platform/storage/key-value', () => ({
    keyValueStore: {
      getItem: async (key: string) => own.storage.get(key) ?? null,
      setItem: async (key: string, value: string) => own.storage.set(key, value),
      removeItem: async (key: string) => own.storage.delete(key),
    },
  }));
  const { enhancedPrinterService: service, printQueue: queue } = await import('.');
  await service.initialize();
  // Adds with `isDefault: false`, yet the first printer of an empty list becomes the default all
  // the same. Many tests below rely on that.
  const add = ({ address, port }: LoopbackPrinter) =>
    service.addPrinterManual({
      ...networkFind(address, port),
      paperSize: '80mm',
      enabled: true,
      isDefault: false,
      metadata: {},
    });
  return { service, queue, add, close };
}

const { createKeyedQueue } = await import('@/lib/async/keyed-queue');
/**
 * Stands in for the browser's locks, and is shared by the tabs of one test.
 */
let locks = createKeyedQueue();

beforeEach(async () => {
  storage = new Map();
  locks = createKeyedQueue();
  closeTabs = [];
  [printer, spare] = await Promise.all([startLoopbackPrinter(), startLoopbackPrinter()]);
});

afterEach(async () => {
  // Tabs close before the printers go off, so that they ask for no more locks during the clean-up.
  for (const close of closeTabs) close();
  await Promise.all([printer.turnOff(), spare.turnOff()]);
});

/** They answer, and take nothing. */
function jamPrinters() {
  // Connecting still works and only writing is refused, so the service sees a printer that it has
  // reached and that then fails. Sockets opened before the jam keep their real `write`.
  const real = nodeNetwork.connect;
  return vi.spyOn(nodeNetwork, 'connect').mockImplementation((...place) => {
    const { socket, opened } = real(...place);
    return { opened, socket: { ...socket, write: () => Promise.reject(new Error('Broken pipe')) } };
  });
}

/**
 * Polls, since bytes may arrive after the print has resolved. The whole text is compared, so a
 * second print or a drawer kick among the bytes fails the test.
 */
const untilPrinted = (on: LoopbackPrinter, bytes: string) => vi.waitFor(() => expect(on.received()).toBe(bytes));

describe('with the printer on', () => {
  it('opens the drawer once, before the first copy', async () => {
    const { service, add } = await openTab();
    const { id } = await add(printer);
    expect(await service.print('₵5\n', { copies: 2, openCashDrawer: true })).toMatchObject({
      success: true,
      printerId: id,
    });
    // One kick, then both copies. The currency sign arrives as a plain C.
    await untilPrinted(printer, `${KICK}\x00\x19\xfaC5\nC5\n`);
  });

  it('shares one connection among prints that start together', async () => {
    const { service, add } = await openTab();
    await add(printer);
    // All three start before there is a connection, so each of them asks for one.
    await Promise.all(['a', 'b', 'c'].map((data) => service.print(data)));
    await untilPrinted(printer, 'abc');
    expect(printer.connections()).toBe(1);
  });

  it('lets another till print once it has looked whether the printer is there', async () => {
    const { service, add } = await openTab();
    const { id } = await add(printer);
    await service.connect(id);
    expect(printer.connections()).toBe(1);
    // `connections` counts those ever opened, `openConnections` those still held. The count
    // falling to 0 shows that the port is free for others.
    await vi.waitFor(() => expect(printer.openConnections()).toBe(0));
  });

  it('draws a QR code no wider than the paper that the name gives away', async () => {
    const { service, add } = await openTab();
    const { id } = await add(printer);
    // The printer was saved with 80mm paper. The 384 dots expected below show that the 58 in the
    // name wins.
    await service.updatePrinter(id, { name: 'POS-58' });
    await service.print(ESCPOS.QR_CODE('code'));
    await vi.waitFor(() => expect(rasterImageWidthDots(printer.received(), 0)).toBe(384));
  });

  it('gives a receipt that fails to another connected printer, but never a drawer kick', async () => {
    const { service, add } = await openTab();
    const [first, second] = [await add(printer), await add(spare)];
    // Connected ahead of the jam: a fallback must be connected already, and its socket must still
    // be able to write.
    await service.connect(second.id);
    const jam = jamPrinters();
    // The kick is refused although the spare is ready, because it goes through `printHereAndNow`.
    await expect(service.openCashDrawer(first.id)).rejects.toThrow('Broken pipe');
    expect(await service.print('receipt')).toMatchObject({ printerId: second.id });
    jam.mockRestore();
    await untilPrinted(spare, 'receipt');
  });
});

describe('with the printer off', () => {
  // Runs after the outer `beforeEach`, so the printer has its port and merely stops listening.
  beforeEach(() => printer.turnOff());

  it('keeps the receipt through a restart and prints it when the printer is back, with the drawer shut', async () => {
    const before = await openTab();
    await before.add(printer);
    expect(await before.service.print('receipt', { openCashDrawer: true })).toMatchObject({
      success: true,
      queued: true,
    });
    await expect(before.service.printTestPage()).rejects.toThrow('Cannot connect to printer');
    // Otherwise two tabs would be after the same job, and the test would show no restart.
    before.close();

    const { queue } = await openTab();
    await printer.turnOn();
    // No one calls `retryAll` here: the queue has to find the job in storage and try again by
    // itself.
    await vi.waitFor(() => expect(queue.getStats()).toMatchObject({ total: 1, completed: 1 }));
    await untilPrinted(printer, 'receipt');
  });

  it('prints the receipts of two tabs once each', async () => {
    const one = await openTab();
    await one.add(printer);
    const two = await openTab();
    await Promise.all([one.service.print('a'), two.service.print('b')]);
    await printer.turnOn();
    // Both tabs go for the same stored jobs at once. The lock must keep a receipt from being
    // printed by each.
    await Promise.all([one.queue.retryAll(), two.queue.retryAll()]);
    expect(two.queue.getStats()).toMatchObject({ total: 2, completed: 2 });
    // Either tab may come first, so the one-letter receipts are sorted before they are compared.
    await vi.waitFor(() => expect([...printer.received()].sort()).toEqual(['a', 'b']));
  });

  it('takes up a job that was cut off, drops one of yesterday, and leaves a failed one until a person asks', async () => {
    const job = { type: 'receipt', priority: 'normal', createdAt: Date.now(), attempts: 1, maxAttempts: 2 };
    // Job 1 was being printed when the tab died, job 2 is one millisecond past its expiry, job 3
    // has used 2 of 2 attempts, and job 4 outranks the rest. None names a printer, so they go to
    // the default.
    const jobs = [
      { ...job, id: '1', data: 'cut off,', status: 'printing' },
      { ...job, id: '2', data: 'old,', status: 'pending', createdAt: Date.now() - QUEUE_CONFIG.JOB_EXPIRY_TIME - 1 },
      { ...job, id: '3', data: 'failed,', status: 'failed', attempts: 2 },
      { ...job, id: '4', data: 'urgent,', status: 'queued', priority: 'high' },
    ];
    // Stored before the tab opens, as a job left by an earlier session would be.
    storage.set(STORAGE_KEYS.PRINT_QUEUE, JSON.stringify(jobs));
    const { queue, add } = await openTab();
    await add(spare);
    await untilPrinted(spare, 'urgent,cut off,');
    await queue.retryAll();
    await untilPrinted(spare, 'urgent,cut off,failed,');
  });

  it('keeps nobody waiting for a printer that is away, and prints each slip once when it is back', async () => {
    const { service, queue, add } = await openTab();
    await add(printer);
    const tries = vi.spyOn(nodeNetwork, 'connect');
    // The first slip tries to connect, fails and is queued. The other seven find a job waiting for
    // that printer and go straight to the queue, so there is one try in all.
    for (const slip of 'abcdefgh') await service.print(slip);
    expect(tries).toHaveBeenCalledTimes(1);
    // Three runs over eight jobs add a single try. An unreachable printer costs no attempt either,
    // so all eight still stand at 0.
    for (let hour = 0; hour < 3; hour += 1) await queue.processQueue();
    expect(tries).toHaveBeenCalledTimes(2);
    expect(queue.getPendingJobs().map(({ attempts }) => attempts)).toEqual(Array(8).fill(0));
    tries.mockRestore();
    await printer.turnOn();
    await queue.retryAll();
    await untilPrinted(printer, 'abcdefgh');
  });

  it('prints what waits for a printer that was replaced on the one that is back', async () => {
    const { service, queue, add } = await openTab();
    await add(printer);
    await service.print('receipt');
    const { id } = await add(spare);
    // The old printer is still the default, so `printerOfJob` alone would stay with it. Naming the
    // spare is what brings the job over.
    await queue.retryAll(id);
    await untilPrinted(spare, 'receipt');
  });

  it('and on a new one that receipts print on now, without being asked, as wide as its paper', async () => {
    const { service, add } = await openTab();
    await add(printer);
    // Queued while the default printer had 80mm paper. The text expected at the end shows that the
    // 58mm form is chosen when it prints.
    await service.printLayout({ format: (paper) => ({ escpos: `receipt of ${paper}`, html: '' }) });
    const { id } = await add(spare);
    await service.updatePrinter(id, { isDefault: true, paperSize: '58mm' });
    // With the new default connected and an error on the old printer, `printerOfJob` gives the job
    // to the new one.
    await service.connect(id);
    await untilPrinted(spare, 'receipt of 58mm');
  });

  it('gives up after the last attempt that reached the printer', async () => {
    const job = {
      id: '1',
      data: 'x',
      priority: 'normal',
      status: 'queued',
      createdAt: Date.now(),
      attempts: 1,
      maxAttempts: 2,
    };
    storage.set(STORAGE_KEYS.PRINT_QUEUE, JSON.stringify([job]));
    const { service, queue, add } = await openTab();
    const { id } = await add(printer);
    await queue.processQueue();
    // The printer was off, so the run left the count at 1 of 2.
    expect(queue.getJob('1')).toMatchObject({ status: 'queued', attempts: 1 });
    await printer.turnOn();
    const jam = jamPrinters();
    // Now the printer is reached and the write breaks. That uses up the second and last attempt,
    // and the job fails for good.
    await service.connect(id);
    await queue.processQueue();
    jam.mockRestore();
    expect(queue.getJob('1')).toMatchObject({ status: 'failed', lastError: 'Broken pipe' });
  });
});

it('keeps the printers that another tab has saved, and always has a default', async () => {
  // Both tabs open before a printer is saved, so neither has the other's printer in memory when it
  // makes its own change.
  const [one, two] = [await openTab(), await openTab()];
  const first = await one.add(printer);
  const second = await two.add(spare);
  await one.service.removePrinter(first.id);
  // A third tab knows only what is stored. It must find the second printer alone, made the default
  // by the removal of the first.
  const { service } = await openTab();
  expect(service.getPrinters()).toMatchObject([{ id: second.id, isDefault: true }]);
});
