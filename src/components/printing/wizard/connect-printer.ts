/*
 * Turns a choice made in the wizard into a saved printer. Browser pairing goes through the
 * browser's own list, while scanned finds and typed addresses share one path that saves, makes
 * default and connects. Failures end in an alert and a null, so callers need no error handling of
 * their own.
 */
import { showAlert } from '@/components/overlays/alerts';
import type { Find } from '@/lib/printing/finds';
import type { PrinterRecord } from '@/lib/printing/printer';
import { messageOr } from '@/lib/values/error-message';
import { enhancedPrinterService as service } from '@/services/printing/printers';
import { printerDiscovery } from '@/services/printing/printers/setup/discovery';

/** Each answers with the saved printer, or tells the person why there is none. */

async function pairFromList(pair: () => Promise<PrinterRecord | null>, advice: string): Promise<PrinterRecord | null> {
  try {
    const printer = await pair();
    if (printer) return printer;
    // Coming back empty is not an error: it gets its own title and advice on what to do before
    // trying again.
    showAlert('No printer selected', `Nothing was chosen from the list. ${advice}`);
  } catch (error) {
    showAlert('Connect failed', messageOr(error, 'Connection failed'));
  }
  return null;
}

/**
 * The search is not limited to USB here, because a paired Bluetooth printer is reached through a
 * port as well.
 */
export const pairFromPortPicker = () =>
  pairFromList(
    () => service.pairUsbSerialPrinter({ usbOnly: false }),
    'Pair the Bluetooth printer in Windows first, then try again.',
  );

export const pairFromBluetoothList = () =>
  pairFromList(
    () => service.pairWebBluetoothPrinter(),
    'Turn on Bluetooth and the printer, keep it near this device, and try again.',
  );

/**
 * The saving comes as a function, so that it starts after the discovery has been told to stop. The
 * order then matters: the later calls need the id that saving gives.
 */
async function adopt(save: () => Promise<PrinterRecord>): Promise<PrinterRecord | null> {
  printerDiscovery.stopDiscovery();
  try {
    const printer = await save();
    await service.setDefaultPrinter(printer.id);
    // The answer is not looked at, so a printer that is saved but unreachable is still returned;
    // the questions then show their warning that it is not connected.
    await service.connect(printer.id);
    return printer;
  } catch (error) {
    console.error('Select printer error:', error);
    showAlert('Error', 'Failed to connect to printer');
    return null;
  }
}

export function adoptFind(find: Find): Promise<PrinterRecord | null> {
  const { name, address, capabilities } = find;
  // Raw desktop printing needs a system name; where it is missing or empty, the address and then
  // the name stand in. Other finds are saved with the first paper size they report, if they report
  // one.
  return adopt(() =>
    capabilities?.transport === 'electron-raw'
      ? service.pairElectronRawPrinter({ systemName: capabilities.systemName || address || name, name })
      : service.addPrinter(find, { paperSize: capabilities?.paperSizes[0] }),
  );
}

/** A print server has one address and a port for each printer. */
export function adoptAddress({ name, address, port }: Find): Promise<PrinterRecord | null> {
  return adopt(() =>
    service.addPrinterManual(
      { name, address, port, type: 'wifi', paperSize: '80mm', enabled: true, isDefault: true, metadata: {} },
      (saved) => saved.address === address && saved.port === port,
    ),
  );
}
