/*
 * Turns a serial port, Bluetooth device or Windows queue into a saved printer record with a live
 * link. The serial paths open the port first, then save, then hand the open link to the shared
 * connection manager; the queue and Bluetooth paths save first and link afterwards. Saving goes
 * through savePaired, where a matching rule from the caller decides between updating a record and
 * adding one. Choosing or finding nothing gives null, while a port that won't open throws.
 * applyUsbAutoConfig later changes the settings of such a record and replaces its link.
 */
import { DEFAULT_PROFILE_ID, type PaperSize, type PrinterRecord, queueNameOf } from '@/lib/printing/printer';
import { COMMON_USB_PROFILE_ID, paperOfProfile, takesCommonProfile, type UsbTestConfig } from '@/lib/printing/usb';
import { getElectronApi } from '@/platform/app/runtime';
import type { SerialPort } from '@/platform/printers/web-serial';
import { printerConnectionManager as connections } from '../connections';
import {
  addPrinterManual,
  getPrinter,
  getPrinters,
  rawQueueMetadata,
  reloadPrinters,
  updatePrinter,
} from '../saved-list';
import { openRawQueueLink } from '../transports/desktop-queues';
import { browserPortLink, browserPortOf, findBrowserPort, openDesktopPort } from '../transports/serial';
import { chooseBluetoothPrinter, isChosenBluetoothPrinter } from '../transports/web-bluetooth';
import { webSerialPrinter } from '../transports/web-serial';

/** A printer on a cable becomes a saved and connected one in one step. Nothing is saved before its port is open. */

interface PairingOptions {
  name?: string;
  profileId?: string;
  paperSize?: PaperSize;
  /** True unless it is false. */
  isDefault?: boolean;
}

/**
 * For a port the browser already allows, the ids narrow the search. For a desktop port they are
 * only stored with the record, as the path finds it.
 */
interface UsbOptions extends PairingOptions {
  vendorId?: number;
  productId?: number;
  baudRate?: number;
}

/**
 * The part of a record that each pairing path supplies; savePaired adds profile, paper, default
 * flag and character set.
 */
type Paired = Pick<PrinterRecord, 'name' | 'type' | 'address' | 'metadata'>;

/**
 * The caller's findSaved says what counts as the same printer, so pairing it twice updates one
 * record instead of adding a second. A missing paper size follows from the profile, and a missing
 * profile is the common USB one.
 */
async function savePaired(
  paired: Paired,
  { profileId = COMMON_USB_PROFILE_ID, paperSize = paperOfProfile(profileId), isDefault = true }: PairingOptions,
  findSaved: (printers: PrinterRecord[]) => PrinterRecord | undefined,
  changesIfSaved: Partial<PrinterRecord> = {},
): Promise<PrinterRecord> {
  // The match has to run on the list as it is after the reload, so getPrinters is called only once
  // this has finished.
  await reloadPrinters();
  const setup = { profileId, paperSize, isDefault };
  const saved = findSaved(getPrinters());
  // Saved keys that the pairing doesn't name survive; those it does name take the new value, even
  // an undefined one, because a spread copies it.
  const metadata = { ...saved?.metadata, ...paired.metadata };
  // It is set up already: a guess mustn't take its place.
  const kept = saved?.profileId ? { isDefault } : setup;
  // changesIfSaved is spread after the kept settings and so wins over them. It reaches saved
  // records only, never a new one.
  const updated = saved && (await updatePrinter(saved.id, { ...kept, ...changesIfSaved, metadata }));
  // Reached when nothing matched, and also when the update gave back no record.
  return updated ?? addPrinterManual({ ...paired, ...setup, characterSet: 'utf8', enabled: true });
}

async function saveBrowserPort(port: SerialPort, options: PairingOptions): Promise<PrinterRecord> {
  const {
    portId,
    name,
    vendorId: usbVendorId,
    productId: usbProductId,
    connectionType,
  } = webSerialPrinter.getPortInfo(port);
  // Taken from the connection rather than from the options, so the record holds the speed in use
  // even when the caller named none.
  const baudRate = webSerialPrinter.getConnectionInfo(port)?.baudRate;
  const metadata = { transport: 'web-serial', usbVendorId, usbProductId, baudRate, connectionType } as const;
  const present = await webSerialPrinter.authorizedPorts();
  // A record tied to another port that is still present belongs to a second printer of the same
  // model and mustn't be taken over.
  const isOnAnotherPort = (id: string) => present.some((other) => other !== port && other === browserPortOf(id));
  const findSaved = (printers: PrinterRecord[]) => {
    const alike = printers.filter(
      (saved) =>
        saved.type === 'serial' &&
        !isOnAnotherPort(saved.id) &&
        saved.metadata.usbVendorId === usbVendorId &&
        saved.metadata.usbProductId === usbProductId,
    );
    // The surest match comes first: the record tied to this very port, then one with the same port
    // id, then one of the same model. With two equal printers plugged in, the first one's record
    // has been filtered out above, so the second gets its own.
    return (
      alike.find(({ id }) => browserPortOf(id) === port) ?? alike.find(({ address }) => address === portId) ?? alike[0]
    );
  };
  const printer = await savePaired(
    { name: options.name || name, type: 'serial', address: portId, metadata },
    options,
    findSaved,
  );
  // The link is made for the record's id, so saving has to come first. The port is open already,
  // hence no call to connect.
  connections.markExternallyConnected(printer, browserPortLink(printer.id, port));
  return printer;
}

/** Through the browser's picker; null when the person chooses nothing. */
export async function pairUsbSerialPrinter({
  usbOnly = true,
  ...options
}: PairingOptions & { usbOnly?: boolean } = {}) {
  if (!webSerialPrinter.isSupported()) {
    throw new Error('USB/serial printing is not supported in this browser. Use Chrome, Edge, or the desktop app.');
  }
  const port = await webSerialPrinter.requestPrinter(usbOnly);
  if (!port) return null;
  if (!(await webSerialPrinter.connect(port))) {
    throw new Error('Could not open the serial port. Check the cable and try again.');
  }
  // This guess counts only when the caller names no profile, and savePaired drops it for a record
  // that already has one.
  const guess = takesCommonProfile(port.getInfo().usbVendorId) ? COMMON_USB_PROFILE_ID : DEFAULT_PROFILE_ID;
  return saveBrowserPort(port, { ...options, profileId: options.profileId ?? guess });
}

/**
 * Through the browser's list of Bluetooth LE devices; null when the person chooses nothing. A saved printer keeps its
 * settings: the browser has forgotten it, and may give it another id now.
 */
export async function pairWebBluetoothPrinter(savedId?: string): Promise<PrinterRecord | null> {
  // Known and yet not reached, it is off. Choosing it again wouldn't help, and after so long a try the list stays shut.
  if (savedId && isChosenBluetoothPrinter(getPrinter(savedId)?.address ?? '')) return null;
  const device = await chooseBluetoothPrinter();
  if (!device) return null;
  const { id: address, name } = device;
  // With a savedId only the address changes, so paper and profile stay. If no record comes back,
  // the device is matched by address or added like a new one.
  const again = savedId ? await updatePrinter(savedId, { address }) : null;
  const printer =
    again ??
    (await savePaired(
      { name, type: 'bluetooth', address, metadata: { transport: 'web-bluetooth' } },
      { profileId: DEFAULT_PROFILE_ID, paperSize: '58mm' },
      (printers) => printers.find((saved) => saved.address === address),
    ));
  await connections.connect(printer);
  return printer;
}

/** Without a dialog; null when the browser hasn't been allowed such a port. */
export async function pairAuthorizedWebSerialPrinter(options: UsbOptions = {}) {
  const port = await webSerialPrinter.findAuthorizedPort(options.vendorId, options.productId);
  if (!port) return null;
  if (!(await webSerialPrinter.connect(port, options.baudRate))) {
    throw new Error('Could not open the USB printer. Unplug it, plug it back in, and try again.');
  }
  // No profile is guessed from the vendor here; without a profileId, savePaired's own default
  // applies.
  return saveBrowserPort(port, options);
}

export async function pairElectronSerialPrinter(options: UsbOptions & { path: string }): Promise<PrinterRecord> {
  if (!getElectronApi()?.serialOpen) {
    throw new Error('Desktop USB printing is not available. Try Chrome/Edge or reinstall the desktop app.');
  }
  const { path, name, baudRate = 9600, vendorId: usbVendorId, productId: usbProductId } = options;
  // Opened before savePaired, so a port that fails to open leaves the list untouched.
  const link = await openDesktopPort(path, baudRate);
  const metadata = {
    transport: 'electron-serial',
    connectionType: 'usb',
    path,
    baudRate,
    usbVendorId,
    usbProductId,
  } as const;
  // The path is the identity, whether it was saved as address or in the metadata. A made-up name
  // such as “USB Printer (COM3)” goes to a new record only; a saved one is renamed just when the
  // caller gives a name.
  const printer = await savePaired(
    { name: name || `USB Printer (${path})`, type: 'serial', address: path, metadata },
    options,
    (printers) =>
      printers.find((saved) => saved.type === 'serial' && [saved.address, saved.metadata.path].includes(path)),
    name ? { name } : {},
  );
  connections.markExternallyConnected(printer, link);
  return printer;
}

export async function pairElectronRawPrinter(options: PairingOptions & { systemName: string }): Promise<PrinterRecord> {
  if (!getElectronApi()?.rawPrintWrite) {
    throw new Error(
      'Windows RAW printing is not available. Use the desktop app on Windows, or connect via COM / Wi‑Fi.',
    );
  }
  const { name } = options;
  const address = options.systemName.trim();
  if (!address) throw new Error('Windows printer name is required');
  // The trimmed queue name is the key, so “ XP-80C ” and “XP-80C” lead to one record. A match also
  // has its type and address rewritten.
  const printer = await savePaired(
    { name: name || address, type: 'usb', address, metadata: rawQueueMetadata(address) },
    options,
    (printers) =>
      printers.find((saved) => saved.metadata.transport === 'electron-raw' && queueNameOf(saved) === address),
    { type: 'usb', address, ...(name && { name }) },
  );
  connections.markExternallyConnected(printer, openRawQueueLink(printer));
  return printer;
}

/** Moves a paired printer to another profile, paper and speed. These stay saved even when its port won't open again. */
export async function applyUsbAutoConfig(
  printerId: string,
  { profileId, paperSize, baudRate }: Pick<UsbTestConfig, 'profileId' | 'paperSize' | 'baudRate'>,
): Promise<PrinterRecord | null> {
  const before = getPrinter(printerId)?.metadata;
  const isQueue = before?.transport === 'electron-raw';
  // A queue has no speed, so its metadata goes back as it was. Otherwise the old keys are spread
  // in, because the branches below still read transport and path.
  const printer = await updatePrinter(printerId, {
    profileId,
    paperSize,
    metadata: isQueue ? before : { ...before, baudRate },
  });
  if (!printer) return null;

  const bridge = getElectronApi();
  if (isQueue) {
    connections.markExternallyConnected(printer, openRawQueueLink(printer));
  } else if (printer.metadata.transport === 'electron-serial' && bridge?.serialOpen) {
    // The old link must let go of the port before the same path can be opened at another speed.
    await connections.disconnect(printerId);
    connections.markExternallyConnected(
      printer,
      await openDesktopPort(printer.metadata.path || printer.address, baudRate),
    );
  } else {
    const port = await findBrowserPort(printer);
    // The new settings are saved by now, so an absent port isn't an error; the record goes back
    // without a new link.
    if (!port) return printer;
    await connections.disconnect(printerId);
    // Web Serial fixes the speed when a port is opened, so a new one needs a close and a reopen.
    if (!(await webSerialPrinter.reconnectAtBaud(port, baudRate)))
      throw new Error('Could not reconnect USB printer at new speed.');
    connections.markExternallyConnected(printer, browserPortLink(printerId, port));
  }
  return printer;
}
