const ESC = '\x1b';
const GS = '\x1d';

const byte = (value: number) => String.fromCharCode(value & 0xff);

/** One function of the QR symbol: its length, low byte first, and then its parameters. */
const qrFunction = (parameters: string) =>
  `${GS}(k${byte(parameters.length + 1)}${byte((parameters.length + 1) >> 8)}1${parameters}`;

const countedBarcode = (system: number, data: string) => `${GS}k${byte(system)}${byte(data.length)}${data}`;

/** Commands of thermal printers, as byte strings: each character stands for one byte. */
export const ESCPOS = {
  INIT: `${ESC}@`,
  ALIGN_LEFT: `${ESC}a\x00`,
  ALIGN_CENTER: `${ESC}a\x01`,
  ALIGN_RIGHT: `${ESC}a\x02`,
  BOLD_ON: `${ESC}E\x01`,
  BOLD_OFF: `${ESC}E\x00`,
  UNDERLINE_ON: `${ESC}-\x01`,
  UNDERLINE_OFF: `${ESC}-\x00`,
  NORMAL_SIZE: `${ESC}!\x00`,
  DOUBLE_HEIGHT: `${ESC}!\x10`,
  DOUBLE_SIZE: `${ESC}!\x30`,
  FEED_LINES: (lines: number) => `${ESC}d${byte(lines)}`,
  /** The blade stands four lines behind the head: what is fed less stays in the printer, on top of the next slip. */
  FEED_TO_BLADE: `${ESC}d\x04`,
  CUT_PARTIAL: `${GS}V\x01`,
  /** The error level runs from 0 (L) to 3 (H). */
  QR_CODE: (data: string, moduleSize = 4, errorLevel = 1) =>
    ['A2\x00', `C${byte(moduleSize)}`, `E${byte(48 + errorLevel)}`, `P0${data}`, 'Q0'].map(qrFunction).join(''),
  BARCODE_HEIGHT: (dots: number) => `${GS}h${byte(dots)}`,
  BARCODE_WIDTH: (dots: number) => `${GS}w${byte(dots)}`,
  BARCODE_TEXT_BELOW: `${GS}H\x02`,
  BARCODE: {
    EAN13: (data: string) => countedBarcode(67, data),
    EAN8: (data: string) => countedBarcode(68, data),
    /** In code set B, where a brace that is meant as such stands twice. */
    CODE128: (data: string) => countedBarcode(73, `{B${data.replaceAll('{', '{{')}`),
  },
} as const;

export const PAPER_CONFIG = {
  '58mm': { charactersPerLine: 32, dotsPerLine: 384, widthMm: 48 },
  '80mm': { charactersPerLine: 48, dotsPerLine: 576, widthMm: 72 },
} as const;

export type PaperSize = keyof typeof PAPER_CONFIG;

/** Where the printing code keeps its records in the device's key-value store. */
export const STORAGE_KEYS = {
  /** The saved receipt printers, as a JSON list. */
  PRINTERS: 'pos:printers',
  DEFAULT_PRINTER: 'pos:default-printer',
  /** Receipts go to the browser's print dialog, as long as no printer is saved. */
  RECEIPT_DIALOG: 'pos:print-dialog',
  PRINT_QUEUE: 'pos:print-queue',
  DISCOVERY_CACHE: 'pos:printer-discovery',
  /** How this device prints documents. */
  PRINTER_PREFERENCES: 'pos:printer-preferences',
} as const;

/** Times are in milliseconds. The attempts of a job last about a quarter of an hour: time to find a new roll. */
export const QUEUE_CONFIG = {
  MAX_QUEUE_SIZE: 200,
  JOB_EXPIRY_TIME: 24 * 3_600_000,
  MAX_RETRY_ATTEMPTS: 60,
  INITIAL_RETRY_DELAY: 2000,
  MAX_RETRY_DELAY: 15_000,
} as const;

export const WIFI_PRINTER_CONFIG = { DEFAULT_PORT: 9100, CONNECTION_TIMEOUT: 5000, PRINT_TIMEOUT: 15_000 } as const;

export const AUTO_CONNECT_CONFIG = {
  CONNECTION_TIMEOUT: 10_000,
  MAX_RETRY_ATTEMPTS: 5,
  INITIAL_RETRY_DELAY: 1000,
  MAX_RETRY_DELAY: 30_000,
} as const;

/** A run is long enough for the sweep of a silent network to reach its last address. */
export const DISCOVERY_CONFIG = { BLE_SCAN_DURATION: 27_000, DEVICE_CACHE_TTL: 5 * 60_000 } as const;

/** The parts of service UUIDs by which a printer without a name gives itself away. */
export const BLE_SERVICE_UUIDS = {
  PRINTER: '18f0',
  VENDOR: 'ff00',
  SERIAL_MODULE: 'ffe0',
  MESSAGING: 'fee7',
  TRANSPARENT_UART: '49535343',
  PORTABLE_PRINTER: 'e7810a71',
  UART: '6e400001',
  SERIAL_PORT: '1101',
} as const;

export const PRINTER_NAME_PATTERNS: readonly RegExp[] = [/^TM-/i, /^TSP/i, /^SM-[LST]\d/i, /^XP-/i];
