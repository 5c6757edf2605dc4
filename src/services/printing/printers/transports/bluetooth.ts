import { AUTO_CONNECT_CONFIG } from '@/constants/printing';
import { createKeyedQueue } from '@/lib/async/keyed-queue';
import { withinTime } from '@/lib/async/time-limit';
import { bytesOf, writeInChunks } from '@/lib/printing/bytes';
import type { PrinterRecord } from '@/lib/printing/printer';
import { type BleAddress, type BleDevice, bleCentral } from '@/platform/printers/ble-central';
import { isBluetoothEnabled } from './bluetooth-access';
import { devicePrinterBridge } from './device-bridge';
import type { Link, OnLost } from './link';

const CHUNKS = { size: 20, pauseMs: 30 };

/** The first eight digits of what printers are known to use. */
const PRINTER_SERVICES = /000018f0|0000ff00|0000fee7|0000ffe0|49535343|e7810a71|00001101|6e400001/i;
const PRINTER_CHARACTERISTICS = /00002af1|0000ff02|0000ffe1|49535343|bef8d6c9|6e400002|0000fff2|0000ff01/i;

export async function openBluetoothLink(printer: PrinterRecord, onLost: OnLost): Promise<Link> {
  if (!(await isBluetoothEnabled())) throw new Error('Bluetooth is disabled. Please enable Bluetooth and try again.');
  return (await openClassicLink(printer.address)) ?? openLowEnergyLink(printer, onLost);
}

/** The module has one classic link for all printers: this is whom it leads to. */
let classicAddress: string | null = null;
const inTurn = createKeyedQueue();

async function pointClassicLinkAt(address: string): Promise<boolean> {
  if (classicAddress === address) return true;
  if (classicAddress) await dropClassicLink();
  if (await devicePrinterBridge.connectBluetoothDevice(address)) classicAddress = address;
  return classicAddress === address;
}

async function dropClassicLink(): Promise<void> {
  classicAddress = null;
  await devicePrinterBridge.disconnectBluetoothDevice();
}

async function openClassicLink(address: string): Promise<Link | null> {
  try {
    if (!(await inTurn('classic', () => pointClassicLinkAt(address)))) return null;
  } catch (error) {
    console.log('[BLEService] Classic Bluetooth connection failed, falling back to BLE:', error);
    return null;
  }
  return {
    write: (data) =>
      inTurn('classic', async () => {
        try {
          const isWritten =
            (await pointClassicLinkAt(address)) && (await devicePrinterBridge.writeToBluetoothDevice(data));
          if (!isWritten) throw new Error('Bluetooth write failed');
        } catch (error) {
          await dropClassicLink();
          throw error;
        }
      }),
    // Such a link tells of its end only by failing a write.
    isAlive: () => true,
    close: () => inTurn('classic', async () => classicAddress === address && dropClassicLink()),
  };
}

/** Android itself gives a printer 30 seconds. */
const ANSWER_MS = 35_000;

/** Of a printer that goes away amid a receipt the module leaves a write unanswered. Nothing more is sent behind that one. */
function withAnswers(device: BleDevice): BleDevice {
  let isWaiting = false;
  return {
    ...device,
    async write(...chunk) {
      if (isWaiting) throw new Error('Bluetooth write timeout');
      isWaiting = true;
      const answer = device.write(...chunk).finally(() => {
        isWaiting = false;
      });
      await withinTime(answer, ANSWER_MS, 'Bluetooth write timeout');
    },
  };
}

async function openLowEnergyLink(printer: PrinterRecord, onLost: OnLost): Promise<Link> {
  const central = bleCentral;
  if (!central) throw new Error('Bluetooth device not available');
  const close = () => central.disconnect(printer.address);
  const limit = AUTO_CONNECT_CONFIG.CONNECTION_TIMEOUT;
  const device = await withinTime(central.connect(printer.address), limit, `Connection timeout after ${limit}ms`).catch(
    (error) => {
      // An attempt that succeeded late would hold the printer, which takes only one link.
      close().catch(() => undefined);
      throw error;
    },
  );
  device.onDisconnected(() => onLost('Bluetooth disconnected', true));
  const answering = withAnswers(device);
  return {
    // What worked is kept on the printer's record, so that the search is made once.
    write: async (data) => void Object.assign(printer, await writeToPrinter(answering, bytesOf(data), printer)),
    isAlive: () => device.isConnected(),
    close,
  };
}

const succeeds = (write: Promise<void>) =>
  write.then(
    () => true,
    () => false,
  );

const isPrinterCharacteristic = ({ serviceUUID, characteristicUUID }: BleAddress) =>
  PRINTER_SERVICES.test(serviceUUID) || PRINTER_CHARACTERISTICS.test(characteristicUUID);

/** No two makers agree on where a printer listens, or how. Answers with the characteristic that took the data. */
export async function writeToPrinter(
  device: BleDevice,
  bytes: Uint8Array,
  known: Partial<BleAddress>,
): Promise<BleAddress> {
  const eitherWay = (to: BleAddress, value: Uint8Array) =>
    device.write(to, value, true).catch(() => device.write(to, value, false));
  const whole = (to: BleAddress) => succeeds(eitherWay(to, bytes));
  const chunked = (to: BleAddress, withResponse: boolean) =>
    succeeds(
      writeInChunks(bytes, CHUNKS, (chunk) => (withResponse ? eitherWay(to, chunk) : device.write(to, chunk, false))),
    );

  if (known.serviceUUID && known.characteristicUUID) {
    const to = { serviceUUID: known.serviceUUID, characteristicUUID: known.characteristicUUID };
    if ((await chunked(to, true)) || (await whole(to))) return to;
  }
  const candidates = device.characteristics
    .filter(({ writeWithResponse, writeWithoutResponse }) => writeWithResponse || writeWithoutResponse)
    .sort((a, b) => Number(isPrinterCharacteristic(b)) - Number(isPrinterCharacteristic(a)));
  for (const { serviceUUID, characteristicUUID, writeWithResponse } of candidates) {
    const to = { serviceUUID, characteristicUUID };
    const isWritten =
      bytes.length > CHUNKS.size
        ? (await chunked(to, writeWithResponse)) || (await whole(to))
        : (await whole(to)) || (await chunked(to, writeWithResponse));
    if (isWritten) return to;
  }
  throw new Error('Could not find writable characteristic on printer');
}
