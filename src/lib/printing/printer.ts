import type { PaperSize } from '@/constants/printing';

export type { PaperSize } from '@/constants/printing';

export type PrinterType = 'wifi' | 'bluetooth' | 'device' | 'serial' | 'usb';

type PrinterTransport = 'web-serial' | 'web-bluetooth' | 'electron-serial' | 'electron-raw' | 'electron-system';

export type PrinterConnectionStatus = 'connected' | 'connecting' | 'disconnected' | 'error';

/** The printer inside a POS terminal. */
export interface DevicePrinterCapability {
  displayName: string;
  vendor: string;
  driverKey: string;
  paperSize: PaperSize;
  cashDrawerSupport: boolean;
  detectionConfidence: 'high' | 'medium' | 'low';
  notes: string;
  model?: string;
}

export interface PrinterCapabilities {
  paperSizes: PaperSize[];
  supportsQRCode: boolean;
  supportsBarcode: boolean;
  supportsImage: boolean;
  supportsCashDrawer: boolean;
  supportsCutter: boolean;
  maxCharactersPerLine: number;
  /** The rest only for the print queues of a desktop. */
  transport?: PrinterTransport;
  systemName?: string;
  kind?: 'queue';
  isDefaultSystemPrinter?: boolean;
}

interface PrinterMetadata extends Partial<DevicePrinterCapability> {
  /** Decides the way to the printer before its type does. */
  transport?: PrinterTransport;
  capabilities?: PrinterCapabilities;
  /** The name of the desktop's print queue. */
  systemName?: string;
  kind?: 'queue';
  connectionType?: 'usb' | 'bluetooth_spp';
  usbVendorId?: number;
  usbProductId?: number;
  baudRate?: number;
  path?: string;
  migratedFrom?: 'electron-system';
}

export interface PrinterRecord {
  id: string;
  name: string;
  type: PrinterType;
  /** A host, a Bluetooth id, a serial port or a print queue. */
  address: string;
  port?: number;
  paperSize: PaperSize;
  characterSet?: string;
  profileId?: string;
  /** Stretches the lines of a receipt: 0.5 to 2. */
  scaleFactor?: number;
  /** Only an enabled printer stands in for one that failed. */
  enabled: boolean;
  isDefault: boolean;
  connectionFailures: number;
  lastConnected?: number;
  lastPrintTime?: number;
  metadata: PrinterMetadata;
  serviceUUID?: string;
  characteristicUUID?: string;
}

type PrintPriority = 'high' | 'normal' | 'low';

export interface PrintOptions {
  /** The default printer when absent. */
  printerId?: string;
  /** False makes the call fail where it would keep the job for later. */
  queueIfOffline?: boolean;
  priority?: PrintPriority;
  copies?: number;
  openCashDrawer?: boolean;
  beep?: boolean;
  cutPaper?: boolean;
  /** The same for narrow paper, should another printer take it over. */
  narrow?: string;
}

export interface PrintJob {
  id: string;
  /** Absent when no printer was saved. */
  printerId?: string;
  data: string;
  narrow?: string;
  type: string;
  priority: PrintPriority;
  /** "pending" before the first attempt, "queued" between two. */
  status: 'pending' | 'queued' | 'printing' | 'completed' | 'failed' | 'cancelled';
  createdAt: number;
  attempts: number;
  maxAttempts: number;
  lastAttemptAt?: number;
  lastError?: string;
  metadata?: Pick<PrintOptions, 'copies' | 'openCashDrawer' | 'cutPaper'>;
}

export type SignalStrength = 'excellent' | 'good' | 'fair' | 'poor' | 'unknown';

export interface DiscoveredPrinter {
  id: string;
  name: string;
  type: Exclude<PrinterType, 'serial'>;
  address: string;
  port?: number;
  source:
    | 'cached'
    | 'paired'
    | 'classic_scan'
    | 'ble_scan'
    | 'manual'
    | 'device_detection'
    | 'electron_raw'
    | 'electron_system';
  signalStrength?: SignalStrength;
  rssi?: number;
  lastSeen: number;
  serviceUUIDs?: string[];
  isPrinter: boolean;
  manufacturer?: string;
  model?: string;
  capabilities?: PrinterCapabilities;
}

export const DEFAULT_PROFILE_ID = 'escpos_standard';

export const isWaitingJob = ({ status }: PrintJob) => status === 'pending' || status === 'queued';

/** Somebody still expects this job on paper. */
export const isUnprintedJob = ({ status }: PrintJob) => status !== 'completed' && status !== 'cancelled';

export const queueNameOf = (printer: PrinterRecord) => printer.metadata.systemName || printer.address || printer.name;

const ADDRESS = /\d{1,3}(\.\d{1,3}){3}|([\da-f]{2}:){2,}[\da-f]{2}/g;

/** The application's own name for one that doesn't tell its maker's. */
export const PAIRED_BLUETOOTH = 'Bluetooth Printer';

/** Portable printers are often saved with the wide paper, which they can't take. Their names give them away. */
export function receiptPaperOf({ name, paperSize }: Pick<PrinterRecord, 'name' | 'paperSize'>): PaperSize {
  if (name === PAIRED_BLUETOOTH) return paperSize;
  return /wari|58|pt-210|mtp|goojprt|bluetooth/.test(name.toLowerCase().replace(ADDRESS, '')) ? '58mm' : paperSize;
}

/** Wide lines would break inside their amounts on a narrow roll. */
export const dataFor = (printer: PrinterRecord, data: string, narrow = data): string =>
  receiptPaperOf(printer) === '58mm' ? narrow : data;
