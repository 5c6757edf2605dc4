/*
 * Opens serial and USB printers through the Electron shell or through Web Serial in the browser.
 * openSerialLink tries the shell first, with a path named on the record or one found by USB ids,
 * and may then go on to a browser port. The browserPorts map ties the two browser steps together:
 * browserPortLink fills it, and findBrowserPort reads it to keep two printers off one port.
 */
import { bytesOf } from '@/lib/printing/bytes';
import type { PrinterRecord } from '@/lib/printing/printer';
import { usbIdOf } from '@/lib/printing/usb';
import { messageOr } from '@/lib/values/error-message';
import { getElectronApi } from '@/platform/app/runtime';
import type { SerialPort } from '@/platform/printers/web-serial';
import type { Link } from './link';
import { webSerialPrinter } from './web-serial';

const DEFAULT_BAUD_RATE = 9600;
const SHELL_HAS_NO_SERIAL = /electron_serial_unavailable|serialport module not installed/i;

/** Older shells answer with the bare list. */
export async function listDesktopPorts() {
  // No shell, or one without this function, looks the same to callers as a shell that reports no
  // support.
  const answer = (await getElectronApi()?.serialListPorts?.()) ?? { supported: false, ports: [] };
  return Array.isArray(answer) ? { supported: true, ports: answer } : answer;
}

export async function openDesktopPort(path: string, baudRate = DEFAULT_BAUD_RATE): Promise<Link> {
  const bridge = getElectronApi();
  await bridge?.serialOpen?.({ path, baudRate });
  return {
    async write(data) {
      const isWritten = await bridge?.serialWrite?.({ path, data: [...bytesOf(data)] });
      if (!isWritten) throw new Error('Electron serial print write failed');
    },
    async isAlive() {
      const list = await listDesktopPorts().catch(() => null);
      // A list that fails or isn't supported proves nothing and counts as alive. Otherwise one
      // listed port is enough; this path isn't looked for.
      return !list?.supported || list.ports.length > 0;
    },
    close: () => bridge?.serialClose?.(path),
  };
}

/**
 * An address such as COM3 or /dev/ttyUSB0 counts as a path. Others give undefined, which makes
 * openSerialLink search by USB ids.
 */
const namedPath = ({ metadata, address }: PrinterRecord) =>
  metadata.path || (/^(COM\d|\/dev\/)/i.test(address) ? address : undefined);

async function findDesktopPath({ metadata: { usbVendorId, usbProductId } }: PrinterRecord): Promise<string> {
  const { supported, ports } = await listDesktopPorts();
  if (!supported && ports.length === 0) throw new Error('electron_serial_unavailable');
  // Without a vendor id on the record nothing matches; without a product id the vendor alone
  // decides.
  const own = ports.find(
    ({ vendorId, productId }) =>
      usbVendorId && usbIdOf(vendorId) === usbVendorId && (!usbProductId || usbIdOf(productId) === usbProductId),
  );
  // With no match the first listed port is taken, whatever it is.
  const path = (own ?? ports[0])?.path;
  if (!path) throw new Error('No USB/serial ports found. Plug in the printer and try again.');
  return path;
}

/** Which browser port each printer is on. Two of the same model differ in nothing else. */
const browserPorts = new Map<string, SerialPort>();

export const browserPortOf = (printerId: string) => browserPorts.get(printerId);

export function browserPortLink(printerId: string, port: SerialPort): Link {
  // Entries stay after close, so that the printer finds the same port again and others keep off
  // it.
  browserPorts.set(printerId, port);
  return {
    async write(data) {
      if (!(await webSerialPrinter.printEscPos(port, data))) throw new Error('Serial print write failed');
    },
    isAlive: () => webSerialPrinter.isConnected(port),
    close: () => webSerialPrinter.disconnect(port),
  };
}

/** The allowed port that this printer was on; else one of its model that no other printer has taken. */
export async function findBrowserPort({ id, address, metadata }: PrinterRecord): Promise<SerialPort | undefined> {
  const ports = (await webSerialPrinter.authorizedPorts()).filter((port) => {
    const { usbVendorId, usbProductId } = port.getInfo();
    // Two undefined vendor ids are equal as well, so a record without USB ids matches ports that
    // report none.
    return usbVendorId === metadata.usbVendorId && (!metadata.usbProductId || usbProductId === metadata.usbProductId);
  });
  // The printer's own entry doesn't block a port, only those of other printers do.
  const free = ports.filter((port) => ![...browserPorts].some(([owner, taken]) => owner !== id && taken === port));
  // The remembered port counts only while it is still among the authorized ones. With nothing
  // remembered, a free port whose portId equals the address goes before the first free one.
  return (
    ports.find((port) => port === browserPorts.get(id)) ??
    free.find((port) => webSerialPrinter.getPortInfo(port).portId === address) ??
    free[0]
  );
}

export async function openSerialLink(printer: PrinterRecord): Promise<Link> {
  const { baudRate, transport } = printer.metadata;
  const bridge = getElectronApi();
  // A printer that was paired in the port picker stays there: the shell's first port may be a scale.
  if (bridge?.serialListPorts && bridge.serialOpen && transport !== 'web-serial') {
    const path = namedPath(printer);
    try {
      return await openDesktopPort(path ?? (await findDesktopPath(printer)), baudRate);
    } catch (error) {
      const message = messageOr(error, '');
      // A named path that won't open is an error to show, unless the message says that the shell
      // has no serial support. Without a named path each failure, also that of finding no ports,
      // leads on to the browser.
      if (path && !SHELL_HAS_NO_SERIAL.test(message)) throw error;
      console.log('[Connection] Electron serial unavailable, falling back to Web Serial:', message);
    }
  }
  if (!webSerialPrinter.isSupported()) {
    throw new Error('USB/serial printing requires Electron, Chrome/Edge PWA, or a native USB bridge');
  }
  const port = await findBrowserPort(printer);
  if (port && (await webSerialPrinter.connect(port, baudRate))) return browserPortLink(printer.id, port);
  throw new Error('The printer is not plugged in, or no longer authorized in this browser.');
}
