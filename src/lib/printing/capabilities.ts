import { getRuntimeTarget } from '@/platform/app/runtime';
import { terminal } from '@/platform/printers/terminal';
import { webBluetooth } from '@/platform/printers/web-bluetooth';
import { webSerial } from '@/platform/printers/web-serial';

const METHODS = {
  usb_serial: [
    'USB cable',
    'Plug in via USB. Works with COM ports or a Windows printer queue (Printer-58 / XPrinter).',
  ],
  device_builtin: ['Built-in printer', 'Sunmi and similar devices with an internal printer.'],
  bluetooth_ble: ['Bluetooth (BLE)', 'Wireless BLE printers (many portable XPrinter models).'],
  bluetooth_spp: ['Bluetooth (paired)', 'Pair in system Bluetooth settings, then connect here.'],
  wifi_tcp: ['Wi‑Fi / Network', 'Printer on the same network (usually port 9100).'],
  electron_system: ['System printer (office)', 'Windows/macOS printers — OK for A4, limited for thermal receipts.'],
  fallback_pdf: ['Share PDF', 'Share or save a PDF receipt (best on iPhone / Safari).'],
  fallback_browser: ['AirPrint / Print', 'Open the system print dialog (AirPrint on iOS).'],
} as const;

export type PrintMethodId = keyof typeof METHODS;

const isMethod = (id: string): id is PrintMethodId => Object.hasOwn(METHODS, id);

/** The better ways first. */
export const PRINT_METHODS = Object.keys(METHODS).filter(isMethod);

export const methodLabel = (id: string): string => (isMethod(id) ? METHODS[id][0] : id);
export const methodDescription = (id: string): string => (isMethod(id) ? METHODS[id][1] : '');

export interface PlatformPrintCapabilities {
  runtime: 'electron' | 'ios' | 'android' | 'pwa';
  methods: Record<PrintMethodId, boolean>;
  notices: string[];
  recommended: PrintMethodId;
  /** No receipt printer can be reached: receipts go out as PDF. */
  digitalOnly: boolean;
}

function offer(
  runtime: PlatformPrintCapabilities['runtime'],
  offered: Partial<Record<PrintMethodId, boolean>>,
  notices: string[] = [],
): PlatformPrintCapabilities {
  const methods = {
    usb_serial: false,
    device_builtin: false,
    bluetooth_ble: false,
    bluetooth_spp: false,
    wifi_tcp: false,
    electron_system: false,
    fallback_pdf: true,
    fallback_browser: runtime !== 'android',
    ...offered,
  };
  const recommended = PRINT_METHODS.find((id) => methods[id]) ?? 'fallback_pdf';
  return { runtime, methods, notices, recommended, digitalOnly: recommended === 'fallback_pdf' };
}

export function getPlatformPrintCapabilities(): PlatformPrintCapabilities {
  const target = getRuntimeTarget();
  if (target === 'native') {
    const hasModule = terminal.printer !== null;
    const device_builtin = hasModule || __DEV__;
    return offer('android', { bluetooth_ble: true, bluetooth_spp: hasModule, wifi_tcp: true, device_builtin });
  }
  const hasSerial = webSerial() !== null;
  if (target === 'web-electron') {
    return offer('electron', { usb_serial: true, bluetooth_spp: hasSerial, wifi_tcp: true, electron_system: true }, [
      'USB cable: COM/serial or a Windows printer queue (e.g. Printer-58 / XPrinter) with raw ESC/POS.',
      'System / office printers use HTML print and may not cut paper or print QR codes.',
    ]);
  }
  const agent = navigator.userAgent ?? '';
  const isIos = /iPad|iPhone|iPod/.test(agent);
  if (isIos || (/safari/i.test(agent) && !/chrome|chromium|edg|opr|firefox/i.test(agent))) {
    return offer(isIos ? 'ios' : 'pwa', {}, [
      'This device cannot connect to USB or Bluetooth thermal printers (Safari / iOS limit).',
      'After each sale, use Share PDF or AirPrint. For XPrinter, use the desktop app or Android.',
    ]);
  }
  const hasBluetooth = webBluetooth() !== null;
  return offer('pwa', { usb_serial: hasSerial, bluetooth_ble: hasBluetooth, bluetooth_spp: hasSerial }, [
    hasSerial || hasBluetooth
      ? 'Wi‑Fi printers need the desktop app or Android.'
      : 'This browser cannot connect to thermal printers. Use Chrome or Edge on a computer, the desktop app or Android.',
  ]);
}
