import type { ElectronApi } from '@/platform/app/electron-api';
import type { BleCentral, BleCharacteristic } from '@/platform/printers/ble-central';
import type { DevicePrinterModule } from '@/platform/printers/terminal';
import type { BluetoothDevice, GattCharacteristic, GattServer } from '@/platform/printers/web-bluetooth';
import type { SerialPort, SerialPortIds } from '@/platform/printers/web-serial';

const textOf = (bytes: Iterable<number>) => Buffer.from([...bytes]).toString('latin1');

/** A port of Web Serial. */
export function serialPortStandIn(ids: SerialPortIds, { opensAt }: { opensAt?: number } = {}) {
  const seen = { chunks: [] as string[], baudRate: 0 };
  const writer = {
    write: async (bytes: Uint8Array) => void seen.chunks.push(textOf(bytes)),
    close: async () => {},
    releaseLock() {},
  };
  const port: SerialPort = {
    writable: { getWriter: () => writer },
    getInfo: () => ids,
    async open({ baudRate }) {
      if (opensAt && baudRate !== opensAt) throw new Error('Failed to open serial port.');
      seen.baudRate = baudRate;
    },
    close: async () => {},
    addEventListener() {},
  };
  return { port, seen };
}

/** A desktop shell with these print queues and a customer's screen. */
export function bridgeStandIn(queueNames: string[] = []) {
  const printers = queueNames.map((name) => ({ name, likelyThermal: name.startsWith('XP') }));
  const seen = { raw: [] as [string, string][], html: [] as string[], displayed: [] as unknown[], unplugDisplay() {} };
  const bridge: ElectronApi = {
    isElectron: true,
    getPrinters: async () => printers,
    rawPrintList: async () => ({ supported: true, queueCount: printers.length, printers }),
    async rawPrintWrite({ printerName, data }) {
      seen.raw.push([printerName, textOf(data)]);
      return { ok: true };
    },
    printHtml: async (html) => seen.html.push(html) > 0,
    getCustomerDisplayInfo: async () => ({ hasSecondary: true }),
    openCustomerDisplay: async () => ({ ok: true }),
    pushCustomerDisplayState: async (state) => ({ ok: seen.displayed.push(state) > 0 }),
    onCustomerDisplayUnavailable(listener) {
      seen.unplugDisplay = listener;
      return () => {};
    },
  };
  return { bridge, seen };
}

/** A terminal's module, with its one classic Bluetooth link. Prints are kept by where they came out. */
export function deviceModuleStandIn() {
  const seen = { prints: [] as [string, string][], linkedTo: '', isLinkBroken: false };
  const module: DevicePrinterModule = {
    initSunmiPrinter: async () => {},
    print: async (base64) => seen.prints.push(['built-in', atob(base64)]),
    printHTML: async (html) => seen.prints.push(['built-in', html]),
    getPairedBluetoothDevices: async () => [],
    startBluetoothScan: async () => true,
    stopBluetoothScan: async () => true,
    connectBluetoothDevice: async (linkedTo) => Boolean(Object.assign(seen, { linkedTo, isLinkBroken: false })),
    disconnectBluetoothDevice: async () => Object.assign(seen, { linkedTo: '' }),
    writeToBluetoothDevice: async (base64) => !seen.isLinkBroken && seen.prints.push([seen.linkedTo, atob(base64)]) > 0,
  };
  return { module, seen };
}

/** Bluetooth LE with one printer in reach, which takes only writes without response. */
export function bleStandIn(characteristics: BleCharacteristic[] = []) {
  const writes: [string, string][] = [];
  const central: BleCentral = {
    state: async () => 'on',
    scan: async () => () => {},
    connect: async () => ({
      characteristics,
      async write({ characteristicUUID }, bytes, withResponse) {
        if (withResponse) throw new Error('Write not permitted');
        writes.push([characteristicUUID, textOf(bytes)]);
      },
      isConnected: async () => true,
      onDisconnected() {},
    }),
    disconnect: async () => {},
  };
  return { central, writes };
}

/** A Bluetooth LE printer as a browser shows it. `drop` takes it out of reach. */
export function browserBluetoothStandIn(id: string, name: string) {
  const chunks: string[] = [];
  const listeners: (() => void)[] = [];
  const write = async (bytes: Uint8Array) => void chunks.push(textOf(bytes));
  const characteristic: GattCharacteristic = {
    properties: { write: true, writeWithoutResponse: true },
    writeValue: write,
    writeValueWithoutResponse: write,
  };
  const service = { getCharacteristic: async () => characteristic, getCharacteristics: async () => [characteristic] };
  const link = { connected: false };
  const drop = () => {
    link.connected = false;
    for (const tell of listeners) tell();
  };
  const gatt: GattServer = {
    get connected() {
      return link.connected;
    },
    async connect() {
      link.connected = true;
      return gatt;
    },
    disconnect: drop,
    getPrimaryService: async () => service,
  };
  const device: BluetoothDevice = { id, name, gatt, addEventListener: (_, listener) => void listeners.push(listener) };
  return { device, chunks, listeners, drop };
}
