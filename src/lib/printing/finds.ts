import { BLE_SERVICE_UUIDS, PAPER_CONFIG, PRINTER_NAME_PATTERNS, WIFI_PRINTER_CONFIG } from '@/constants/printing';
import type { ElectronPrinterQueue } from '@/platform/app/electron-api';
import type { Advertisement } from '@/platform/printers/ble-central';
import type { ClassicDevice } from '@/platform/printers/terminal';
import type { DevicePrinterCapability, DiscoveredPrinter, PrinterCapabilities, SignalStrength } from './printer';
import { isLikelyThermalQueue, isSafeSelectableQueue } from './queue-kinds';

/** What each source of a search has seen, in one shape. */
export type Find = Omit<DiscoveredPrinter, 'lastSeen'>;

const capabilities = (
  paperSizes: [PrinterCapabilities['paperSizes'][number], ...PrinterCapabilities['paperSizes']],
  supportsCashDrawer: boolean,
): PrinterCapabilities => ({
  paperSizes,
  supportsQRCode: true,
  supportsBarcode: true,
  supportsImage: true,
  supportsCutter: true,
  supportsCashDrawer,
  maxCharactersPerLine: PAPER_CONFIG[paperSizes[0]].charactersPerLine,
});

export const defaultBluetoothCapabilities = () => capabilities(['58mm', '80mm'], false);
export const defaultWiFiCapabilities = () => capabilities(['80mm', '58mm'], true);

const NAME_RULES = [
  ...PRINTER_NAME_PATTERNS,
  /print|pos|thermal|receipt|mtp|rpp|spp|label|barcode|ticket|mini|portable|mobile/i,
  /^[a-z]{2,4}([-_]?\d{2}|[-_][ivx]+$)/i,
  /^(epson|star|citizen|bixolon|sewoo|hprt|goojprt|munbyn|rongta|zj|jp|pt|bt|mp|wari|woosim|wep|milestone|nyear|netum)/i,
  /bt$|\bp[1-9]\b/i,
];

export const matchesPrinterPatterns = (name: string) => NAME_RULES.some((rule) => rule.test(name));

const SIGNALS: readonly (readonly [SignalStrength, number])[] = [
  ['excellent', -50],
  ['good', -60],
  ['fair', -70],
  ['poor', -80],
];

export const rssiToSignalStrength = (rssi = -100) => SIGNALS.find(([, least]) => rssi >= least)?.[0] ?? 'unknown';

export function signalToNumber(signal?: SignalStrength): number {
  const rank = SIGNALS.findIndex(([word]) => word === signal);
  return rank < 0 ? SIGNALS.length : rank;
}

/** Printers first, the nearest of them on top. */
export const inDisplayOrder = (finds: Iterable<DiscoveredPrinter>) =>
  [...finds].sort(
    (a, b) =>
      Number(b.isPrinter) - Number(a.isPrinter) ||
      signalToNumber(a.signalStrength) - signalToNumber(b.signalStrength) ||
      b.lastSeen - a.lastSeen,
  );

export function classicFind({ name, address }: ClassicDevice, source: 'paired' | 'classic_scan'): Find {
  return {
    id: address,
    name: name || `${source === 'paired' ? 'Paired' : 'Bluetooth'} Device (${address})`,
    type: 'bluetooth',
    address,
    source,
    isPrinter: matchesPrinterPatterns(name ?? ''),
    capabilities: defaultBluetoothCapabilities(),
  };
}

/** Anything with a name may be a printer; without one, only what offers a printer's service. */
export function advertisedFind({ id, name, localName, rssi, serviceUUIDs }: Advertisement): Find | null {
  const ownName = name?.trim() || localName?.trim() || '';
  const offered = serviceUUIDs?.join(' ').toLowerCase() ?? '';
  if (!ownName && !Object.values(BLE_SERVICE_UUIDS).some((part) => offered.includes(part))) return null;
  const isPrinter = matchesPrinterPatterns(ownName);
  return {
    id,
    name: ownName || `Bluetooth Device (${id.slice(-8)})`,
    type: 'bluetooth',
    address: id,
    source: 'ble_scan',
    signalStrength: rssiToSignalStrength(rssi),
    rssi,
    serviceUUIDs,
    isPrinter,
    capabilities: isPrinter ? defaultBluetoothCapabilities() : undefined,
  };
}

export function networkFind(address: string, port: number = WIFI_PRINTER_CONFIG.DEFAULT_PORT): Find {
  return {
    id: `wifi_${address}_${port}`,
    name: `WiFi Printer (${address})`,
    type: 'wifi',
    address,
    port,
    source: 'manual',
    isPrinter: true,
    capabilities: defaultWiFiCapabilities(),
  };
}

export function builtInFind(printer: DevicePrinterCapability): Find {
  return {
    id: `device_${printer.driverKey}`,
    name: printer.displayName,
    type: 'device',
    address: `device://${printer.driverKey}`,
    source: 'device_detection',
    manufacturer: printer.vendor,
    model: printer.model,
    isPrinter: true,
    capabilities: capabilities([printer.paperSize], printer.cashDrawerSupport),
  };
}

export function desktopQueueFind(queue: ElectronPrinterQueue): Find | null {
  const name = queue.name?.trim();
  if (!name || !isSafeSelectableQueue(queue)) return null;
  const common = { name, address: name, isPrinter: true };
  const offered = { ...defaultWiFiCapabilities(), systemName: name, isDefaultSystemPrinter: Boolean(queue.isDefault) };
  if (isLikelyThermalQueue(queue)) {
    return {
      ...common,
      id: `electron_raw_${name}`,
      type: 'usb',
      source: 'electron_raw',
      capabilities: { ...offered, transport: 'electron-raw', kind: 'queue' },
    };
  }
  return {
    ...common,
    id: `electron_${name}`,
    type: /bluetooth|bt\b/i.test(name) ? 'bluetooth' : 'wifi',
    source: 'electron_system',
    capabilities: { ...offered, transport: 'electron-system' },
  };
}

/** "192.168.1.50", or with a port "192.168.1.50:9101". A host's name does too. */
export function parseNetworkAddress(text: string): { address: string; port: number } | null {
  const [, address, portText] = /^([a-z\d](?:[a-z\d.-]*[a-z\d])?)(?::(\d{1,5}))?$/i.exec(text.trim()) ?? [];
  const port = Number(portText ?? WIFI_PRINTER_CONFIG.DEFAULT_PORT);
  if (!address || port < 1 || port > 65_535) return null;
  const parts = address.split('.');
  const isBadNumber = /^[\d.]+$/.test(address) && (parts.length !== 4 || parts.some((n) => !n || Number(n) > 255));
  return isBadNumber ? null : { address, port };
}
