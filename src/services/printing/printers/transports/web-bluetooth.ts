/*
 * Prints to Bluetooth LE printers through the browser. A device comes from the picker or from
 * those allowed earlier, and printerOf ties it to one service, kept in chosen under its id.
 * Connecting finds a characteristic to write to; jobs and keep-alive requests then reach it one at
 * a time through a queue. When the connection drops, the service tells its callback and tries to
 * reconnect. openWebBluetoothLink puts this behind a Link and turns the service's false answers
 * into errors.
 */
import { createKeyedQueue } from '@/lib/async/keyed-queue';
import { delay } from '@/lib/dates/time';
import { bytesOf, writeInChunks } from '@/lib/printing/bytes';
import {
  type BluetoothDevice,
  type GattCharacteristic,
  type GattServer,
  webBluetooth,
} from '@/platform/printers/web-bluetooth';
import type { Link, OnLost } from './link';
import { isPickerClosed } from './web-serial';

/**
 * Used twice: findWritable searches these in order, and askForDevice names them to the browser,
 * which lets a page reach only services it has asked for.
 */
const PRINTER_SERVICES = [
  '000018f0-0000-1000-8000-00805f9b34fb',
  '49535343-fe7d-4ae5-8fa9-9fafd205e455',
  '0000ff00-0000-1000-8000-00805f9b34fb',
  'e7810a71-73ae-499d-8c15-faa9aef0c3f2',
];
const WRITE_CHARACTERISTICS = [
  '00002af1-0000-1000-8000-00805f9b34fb',
  '49535343-8841-43f4-a8d4-ecbe34729bb3',
  '0000ff02-0000-1000-8000-00805f9b34fb',
  'bef8d6c9-9c21-4c9e-b632-bd58c1009f9f',
];
/**
 * The picker shows a device whose name begins with one of these. The split is at spaces, so a
 * prefix can't contain one.
 */
const NAME_PREFIXES = 'Printer POS TM- Star RPP MTP PT- Thermal Receipt ZJ- GOOJPRT HPRT Xprinter'.split(' ');
const RECONNECT_DELAYS_MS = [1000, 2000, 4000];
const CHUNKS = { size: 20, pauseMs: 50 };
const KEEP_ALIVE_MS = 25_000;
const STATUS_REQUEST = Uint8Array.of(0x10, 0x04, 0x01);

const absent = () => null;

async function findWritable(server: GattServer): Promise<GattCharacteristic | null> {
  for (const serviceUuid of PRINTER_SERVICES) {
    // The browser rejects when a device lacks the service, so a rejection means going on to the
    // next one, not a failed search.
    const service = await server.getPrimaryService(serviceUuid).catch(absent);
    if (!service) continue;
    for (const uuid of WRITE_CHARACTERISTICS) {
      const known = await service.getCharacteristic(uuid).catch(absent);
      if (known) return known;
    }
    const all = await service.getCharacteristics().catch(absent);
    // Reached only when the service has none of the known characteristics; then the first one that
    // takes writes will do.
    const writable = all?.find(({ properties }) => properties.write || properties.writeWithoutResponse);
    if (writable) return writable;
  }
  return null;
}

/** The browser's list, which opens only for a tap; null when the person chooses nothing. */
async function askForDevice(): Promise<BluetoothDevice | null> {
  try {
    const filters = NAME_PREFIXES.map((namePrefix) => ({ namePrefix }));
    return (await webBluetooth()?.requestDevice({ filters, optionalServices: PRINTER_SERVICES })) ?? null;
  } catch (error) {
    if (isPickerClosed(error)) return null;
    console.error('[WebBluetooth] Request failed:', error);
    throw error;
  }
}

/** One Bluetooth LE printer, through the browser. */
export class WebBluetoothPrinterService {
  private device: BluetoothDevice | null = null;
  private characteristic: GattCharacteristic | null = null;
  /**
   * Callers that come during an attempt share this promise, so that two attempts don't run at
   * once.
   */
  private connecting: Promise<boolean> | null = null;
  private reconnectAttempts = 0;
  private isReconnecting = false;
  private keepAlive?: ReturnType<typeof setInterval>;
  private onDisconnectCallback?: () => void;
  /** The keep-alive takes its turn like a job: inside a picture its bytes would be dots. */
  private inTurn = createKeyedQueue();

  isSupported(): boolean {
    return webBluetooth() !== null;
  }

  onDisconnect(callback: () => void): void {
    this.onDisconnectCallback = callback;
  }

  async requestPrinter(): Promise<BluetoothDevice | null> {
    const device = await askForDevice();
    if (device) this.remember(device);
    return device;
  }

  remember(device: BluetoothDevice): void {
    this.device = device;
    // The handler is an arrow field, so it keeps its this, and adding the same one to a device
    // again has no effect.
    device.addEventListener('gattserverdisconnected', this.handleDisconnection);
  }

  async connect(device = this.device): Promise<boolean> {
    if (!device) return false;
    if (this.isConnected()) return true;
    // Cleared on failure too, or later calls would get the old false for ever.
    this.connecting ??= this.open(device).finally(() => {
      this.connecting = null;
    });
    return this.connecting;
  }

  print(bytes: Uint8Array): Promise<boolean> {
    return this.inTurn('printer', async () => {
      // Read when the job's turn comes, not when it is queued: a job that waited through a
      // reconnection gets the new characteristic.
      const target = this.characteristic;
      if (!target) return false;
      try {
        await writeInChunks(bytes, CHUNKS, (chunk) =>
          target.properties.writeWithoutResponse ? target.writeValueWithoutResponse(chunk) : target.writeValue(chunk),
        );
        return true;
      } catch (error) {
        console.error('[WebBluetooth] Print failed:', error);
        return false;
      }
    });
  }

  printEscPos(data: string): Promise<boolean> {
    return this.print(bytesOf(data));
  }

  printText(text: string): Promise<boolean> {
    return this.print(new TextEncoder().encode(text));
  }

  testPrint(): Promise<boolean> {
    return this.printText('\n--- TEST PRINT ---\nVesk POS Web Bluetooth\nConnection successful!\n\n\n\n');
  }

  disconnect(): void {
    const server = this.device?.gatt;
    // Must come before the server's disconnect: the handler then finds no device and doesn't
    // reconnect to a printer that was closed on purpose.
    this.device = null;
    this.characteristic = null;
    clearInterval(this.keepAlive);
    if (server?.connected) server.disconnect();
  }

  isConnected(): boolean {
    // The server is connected before the characteristic is found, and print needs both.
    return Boolean(this.device?.gatt?.connected && this.characteristic);
  }

  getDeviceInfo(): { name: string; id: string } | null {
    return this.device && { name: this.device.name || 'Unknown', id: this.device.id };
  }

  private async open(device: BluetoothDevice): Promise<boolean> {
    try {
      this.characteristic = device.gatt ? await findWritable(await device.gatt.connect()) : null;
      if (!this.characteristic) throw new Error('Could not find printer service/characteristic');
    } catch (error) {
      console.error('[WebBluetooth] Connect failed:', error);
      return false;
    }
    // After disconnect() the field is null, while the service stays in chosen. Setting it again
    // lets a reused service count as connected and reconnect later.
    this.device = device;
    this.reconnectAttempts = 0;
    // The field holds one timer; an earlier one that was merely overwritten could no longer be
    // stopped.
    clearInterval(this.keepAlive);
    this.keepAlive = setInterval(() => void this.inTurn('printer', () => this.askForStatus()), KEEP_ALIVE_MS);
    return true;
  }

  private async askForStatus(): Promise<void> {
    // The connection may have gone while this waited behind a job.
    if (!this.isConnected()) return;
    await this.characteristic?.writeValue(STATUS_REQUEST).catch(() => console.warn('[WebBluetooth] Keep-alive failed'));
  }

  private handleDisconnection = async () => {
    this.characteristic = null;
    clearInterval(this.keepAlive);
    this.onDisconnectCallback?.();
    // A drop during the attempts is still told to the callback, but doesn't start a second loop
    // beside the first.
    if (this.isReconnecting) return;
    this.isReconnecting = true;
    // The slice is taken once, so counting up inside doesn't shorten it. Three failures wait 1, 2
    // and 4 seconds and leave the count at 3; a later drop then gets no tries until open succeeds
    // and sets it to 0.
    for (const wait of RECONNECT_DELAYS_MS.slice(this.reconnectAttempts)) {
      if (!this.device) break;
      this.reconnectAttempts += 1;
      await delay(wait);
      // If disconnect() was called during the wait, connect finds no device and answers false, and
      // the next round ends the loop.
      if (await this.connect()) break;
    }
    this.isReconnecting = false;
  };
}

interface ChosenPrinter {
  device: BluetoothDevice;
  service: WebBluetoothPrinterService;
}

/** By the device's id. The browser forgets them when the page is closed. */
const chosen = new Map<string, ChosenPrinter>();

/** One service for each device, also when it is chosen again: two would write into each other's jobs. */
function printerOf(device: BluetoothDevice): ChosenPrinter {
  const known = chosen.get(device.id);
  if (known) return known;
  const printer = { device, service: new WebBluetoothPrinterService() };
  // Done once for each service, before it connects, so that drops are heard from the first
  // connection on.
  printer.service.remember(device);
  chosen.set(device.id, printer);
  return printer;
}

export const isChosenBluetoothPrinter = (id: string): boolean => chosen.has(id);

/** From the browser's list; null when the person chooses nothing. */
export async function chooseBluetoothPrinter(): Promise<{ id: string; name: string } | null> {
  const device = await askForDevice();
  if (!device) return null;
  // Connecting before answering shows that the device has a characteristic to write to; the name
  // filter alone doesn't prove that.
  if (!(await printerOf(device).service.connect(device))) {
    throw new Error('Could not connect to this device. Check that it is a receipt printer, turned on and near.');
  }
  return { id: device.id, name: device.name || 'Bluetooth printer' };
}

async function findAllowed(id: string): Promise<ChosenPrinter | null> {
  // Not every browser has getDevices. Its absence, a failed call and an unknown id all end in
  // null.
  const device = (await webBluetooth()?.getDevices?.().catch(absent))?.find((allowed) => allowed.id === id);
  return device ? printerOf(device) : null;
}

export async function openWebBluetoothLink(id: string, onLost: OnLost): Promise<Link> {
  const printer = chosen.get(id) ?? (await findAllowed(id));
  if (!printer) throw new Error('The browser has forgotten this printer. Pair it again with Connect.');
  const { device, service } = printer;
  if (!(await service.connect(device))) throw new Error('Could not connect to the Bluetooth printer.');
  // The service keeps one callback, so a newer link to the same device takes over from an older
  // one. It is set after connecting: a failed opening is told by the throw alone.
  service.onDisconnect(() => onLost('Bluetooth disconnected', true));
  return {
    async write(data) {
      if (!(await service.printEscPos(data))) throw new Error('Bluetooth write failed');
    },
    isAlive: () => service.isConnected(),
    close: () => service.disconnect(),
  };
}
