/*
 * Talks to receipt printers through the browser's serial API and keeps the state of the open ports
 * in one shared object. A port comes from the picker or from those already granted; connect opens
 * it and takes its writer, and print throws until that has happened. Collections keyed by the port
 * object hold its connection, the attempt under way and the id it was given. When the browser
 * reports a disconnect, recover drops the connection, tells the one registered callback and tries
 * to open the port again after growing waits.
 */
import { delay } from '@/lib/dates/time';
import { bytesOf, writeInChunks } from '@/lib/printing/bytes';
import { PAIRED_BLUETOOTH } from '@/lib/printing/printer';
import { USB_VENDORS } from '@/lib/printing/usb';
import { messageOr } from '@/lib/values/error-message';
import { type SerialPort, type SerialPortIds, type SerialWriter, webSerial } from '@/platform/printers/web-serial';

/**
 * Tried from left to right until the port opens. A rate passed to connect replaces the whole list.
 */
const BAUD_RATES = [9600, 115_200, 19_200, 38_400, 57_600];
/**
 * Each wait starts when the attempt before it has failed, so recovery gives up after 1 + 2 + 4 = 7
 * seconds plus the time the attempts take.
 */
const RECONNECT_DELAYS_MS = [1000, 2000, 4000];
/**
 * The keys double as the connection types, so a new kind of connection needs its own chunk size
 * and pause here.
 */
const CHUNKS = { usb: { size: 512, pauseMs: 5 }, bluetooth_spp: { size: 64, pauseMs: 20 } };

export interface SerialPrinterInfo {
  portId: string;
  vendorId?: number;
  productId?: number;
  name: string;
  connectionType: keyof typeof CHUNKS;
}

/**
 * The rate is kept beside the writer because recover has to reopen the port at it.
 */
interface SerialPortConnection {
  writer: SerialWriter;
  baudRate: number;
}

/** What the browser throws when its picker is closed without a choice. */
export const isPickerClosed = (error: unknown) => error instanceof Error && error.name === 'NotFoundError';

async function openAtSomeRate(port: SerialPort, rates: readonly number[]): Promise<number> {
  // Reaches the caller only when the list of rates is empty; otherwise the last failure takes its
  // place.
  let failure: unknown = new Error('Could not open port at any baud rate');
  for (const baudRate of rates) {
    try {
      await port.open({ baudRate, dataBits: 8, stopBits: 1, parity: 'none', flowControl: 'none' });
      return baudRate;
    } catch (error) {
      const message = messageOr(error, '');
      if (message.includes('already open')) return baudRate;
      // Another open is still running on this port, so the remaining rates would meet the same
      // refusal.
      if (message.includes('already in progress')) throw error;
      console.log(`[WebSerial] Failed at ${baudRate} baud:`, message);
      failure = error;
    }
  }
  throw failure;
}

/** Printers on a cable, or paired as a serial port, through the browser. */
class WebSerialPrinterService {
  private connections = new Map<SerialPort, SerialPortConnection>();
  /**
   * Callers that connect while an attempt is running share its promise, and with it the rate the
   * first caller asked for.
   */
  private opening = new Map<SerialPort, Promise<boolean>>();
  /**
   * Entries are never removed, so a port object keeps its id through disconnects and reconnects.
   */
  private ids = new Map<SerialPort, string>();
  private watched = new WeakSet<SerialPort>();
  private onDisconnectCallback?: (portId: string) => void;

  isSupported(): boolean {
    return webSerial() !== null;
  }

  onDisconnect(callback: (portId: string) => void): void {
    this.onDisconnectCallback = callback;
  }

  /** Opens the browser's picker. A printer of a maker we don't know appears in a second one, without filters. */
  async requestPrinter(usbOnly = false, { allowUnfilteredFallback = true } = {}): Promise<SerialPort | null> {
    const filters = [...USB_VENDORS.keys()].map((usbVendorId) => ({ usbVendorId }));
    try {
      return (await webSerial()?.requestPort(usbOnly ? { filters } : {})) ?? null;
    } catch (error) {
      // Some seconds after the tap the browser opens no second picker.
      const isRefused = !usbOnly && error instanceof Error && error.name === 'SecurityError';
      // The second picker is asked for with usbOnly off, so closing that one ends here with null
      // instead of opening a third.
      if (isPickerClosed(error) || isRefused) return usbOnly && allowUnfilteredFallback ? this.requestPrinter() : null;
      console.error('[WebSerial] Failed to request port:', error);
      throw error;
    }
  }

  async authorizedPorts(): Promise<SerialPort[]> {
    return (await webSerial()?.getPorts()) ?? [];
  }

  async getPairedPrinters(): Promise<SerialPrinterInfo[]> {
    return (await this.authorizedPorts()).map((port) => this.getPortInfo(port));
  }

  async findAuthorizedPort(vendorId?: number, productId?: number): Promise<SerialPort | null> {
    // Without a vendor the first granted port fits, even if a product was given. With a vendor
    // alone, its first port of whatever product fits.
    const fits = ({ usbVendorId, usbProductId }: SerialPortIds) =>
      !vendorId || (usbVendorId === vendorId && (!productId || usbProductId === productId));
    return (await this.authorizedPorts()).find((port) => fits(port.getInfo())) ?? null;
  }

  /** Without a rate it tries the usual ones. Throws when none opens the port; false when it can't be written to. */
  connect(port: SerialPort, baudRate?: number): Promise<boolean> {
    const attempt = this.opening.get(port) ?? this.open(port, baudRate).finally(() => this.opening.delete(port));
    this.opening.set(port, attempt);
    return attempt;
  }

  async reconnectAtBaud(port: SerialPort, baudRate: number): Promise<boolean> {
    // An open port is left as it is by connect, whatever its rate, so it must be closed before a
    // new rate can take effect.
    await this.disconnect(port);
    return this.connect(port, baudRate);
  }

  /**
   * A missing connection throws, while a failed write gives false and leaves the connection in the
   * map.
   */
  async print(port: SerialPort, bytes: Uint8Array): Promise<boolean> {
    const writer = this.connections.get(port)?.writer;
    if (!writer) throw new Error('Printer not connected. Call connect() first.');
    try {
      await writeInChunks(bytes, CHUNKS[this.getPortInfo(port).connectionType], (chunk) => writer.write(chunk));
      return true;
    } catch (error) {
      console.error('[WebSerial] Print failed:', error);
      return false;
    }
  }

  printEscPos(port: SerialPort, data: string): Promise<boolean> {
    return this.print(port, bytesOf(data));
  }

  printText(port: SerialPort, text: string): Promise<boolean> {
    return this.print(port, new TextEncoder().encode(text));
  }

  testPrint(port: SerialPort): Promise<boolean> {
    return this.printText(port, '\n--- TEST PRINT ---\nVesk POS Web Printer\nConnection successful!\n\n\n\n');
  }

  async disconnect(port: SerialPort): Promise<void> {
    const writer = this.connections.get(port)?.writer;
    if (!writer) return;
    // Removed before the first await, so a second call finds nothing to close and print refuses
    // the port from here on.
    this.connections.delete(port);
    // Each step by itself: after a failed write the writer refuses to close, and the port must be freed all the same.
    for (const step of [() => writer.close(), () => writer.releaseLock(), () => port.close()]) {
      try {
        // The order matters: the browser refuses to close a port while a writer still holds the
        // lock on its stream.
        await step();
      } catch (error) {
        console.warn('[WebSerial] Disconnect error:', error);
      }
    }
  }

  async disconnectAll(): Promise<void> {
    for (const port of [...this.connections.keys()]) await this.disconnect(port);
  }

  isConnected(port: SerialPort): boolean {
    return this.connections.has(port);
  }

  getConnectionInfo(port: SerialPort): SerialPortConnection | null {
    return this.connections.get(port) ?? null;
  }

  getPortInfo(port: SerialPort): SerialPrinterInfo {
    const { usbVendorId: vendorId, usbProductId: productId } = port.getInfo();
    if (!vendorId) {
      // The time counts only at the first call for a port; later calls get the id stored then.
      const portId = this.idOf(port, `serial-${Date.now()}`);
      return { portId, name: PAIRED_BLUETOOTH, connectionType: 'bluetooth_spp' };
    }
    const maker = USB_VENDORS.get(vendorId);
    // An unknown maker is shown by its vendor id in hexadecimal: 4660 becomes "USB Printer
    // (1234)".
    const name = maker ? `${maker} Printer` : `USB Printer (${vendorId.toString(16).toUpperCase()})`;
    return {
      portId: this.idOf(port, `usb-${vendorId}-${productId}`),
      vendorId,
      productId,
      name,
      connectionType: 'usb',
    };
  }

  /** A second printer of the same model gets a number. */
  private idOf(port: SerialPort, base: string): string {
    const taken = [...this.ids.values()];
    let id = base;
    // If usb-1-2 is taken, the next port with that base becomes usb-1-2-2, then usb-1-2-3. A port
    // that already has an id keeps it, whatever the loop arrives at.
    for (let number = 2; taken.includes(id); number++) id = `${base}-${number}`;
    id = this.ids.get(port) ?? id;
    this.ids.set(port, id);
    return id;
  }

  private async open(port: SerialPort, wantedRate?: number): Promise<boolean> {
    if (this.connections.has(port)) return true;
    const baudRate = await openAtSomeRate(port, wantedRate ? [wantedRate] : BAUD_RATES);
    try {
      if (!port.writable) throw new Error('The port takes no data.');
      this.connections.set(port, { writer: port.writable.getWriter(), baudRate });
    } catch (error) {
      console.error('[WebSerial] Connection setup failed:', error);
      // The port was opened above, so it is closed again before the caller hears false; a failure
      // to close changes nothing about that answer.
      await port.close().catch(() => undefined);
      return false;
    }
    // The port object outlives its connections, so it gets one listener however often it is
    // opened.
    if (!this.watched.has(port)) port.addEventListener('disconnect', () => void this.recover(port));
    this.watched.add(port);
    console.log('[WebSerial] Connected to printer:', this.getPortInfo(port).portId);
    return true;
  }

  /** The cable was pulled. The port comes back at the speed it had: at another the printer would print noise. */
  private async recover(port: SerialPort): Promise<void> {
    // After a disconnect that the app asked for the entry is gone already, so the port is not
    // opened again.
    const baudRate = this.connections.get(port)?.baudRate;
    if (!baudRate) return;
    await this.disconnect(port);
    this.onDisconnectCallback?.(this.getPortInfo(port).portId);
    for (const wait of RECONNECT_DELAYS_MS) {
      await delay(wait);
      try {
        await this.connect(port, baudRate);
        return;
      } catch (error) {
        console.warn('[WebSerial] Reconnect failed:', error);
      }
    }
  }
}

export const webSerialPrinter = new WebSerialPrinterService();
