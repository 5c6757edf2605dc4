/*
 * Gathers the ways to reach a cabled printer from three sources: the desktop app's serial ports,
 * Windows printer queues and ports the browser was allowed earlier. Each source is turned into
 * UsbCandidate entries, and a listing that fails is logged and counts as empty. The browser's
 * ports are added last because they are compared with what is already listed. The outcome then
 * decides the status, the line to show and the help steps.
 */
import {
  chipNameOf,
  formatRawQueueLabel,
  formatUsbPortLabel,
  isRecommendedVendor,
  type UsbSource,
  usbIdOf,
} from '@/lib/printing/usb';
import { getElectronApi } from '@/platform/app/runtime';
import { listDesktopPorts } from '../transports/serial';
import { webSerialPrinter } from '../transports/web-serial';

/**
 * The source tells which optional fields are set: path for a desktop port, systemName and rawKind
 * for a queue, portId for an allowed browser port.
 */
export interface UsbCandidate {
  id: string;
  label: string;
  detail: string;
  recommended: boolean;
  source: UsbSource;
  path?: string;
  vendorId?: number;
  productId?: number;
  portId?: string;
  systemName?: string;
  rawKind?: 'queue';
}

type Outcome = 'found' | 'none' | 'unsupported';

export interface UsbDiscoveryResult {
  webSerialSupported: boolean;
  electronSerialSupported: boolean;
  electronRawSupported: boolean;
  /**
   * The shell's own count if it gives one, otherwise the length of its list before nameless and
   * repeated queues are dropped.
   */
  rawQueueCount: number;
  rawQueueState: Outcome;
  /** The Windows queues that don't look like receipt printers. */
  selectableQueues: UsbCandidate[];
  candidates: UsbCandidate[];
  status: Outcome;
  statusLine: string;
  helpSteps: string[];
}

const FIRST_STEPS = [
  'Make sure the printer is powered ON and paper is loaded.',
  'Unplug the USB cable, wait 3 seconds, plug it back in.',
];
const GENERAL_STEPS = [
  ...FIRST_STEPS,
  'Use the USB cable that came with the printer (or a data cable, not charge-only).',
  'On Windows: Vesk can use a COM port or a Windows printer queue (e.g. Printer-58 / XPrinter). If neither appears, add the printer in Windows Settings or install the receipt driver.',
  'Prefer the desktop app or Chrome/Edge (not Safari).',
];
const DRIVER_STEPS = [
  ...FIRST_STEPS,
  'On Windows: open Settings → Bluetooth & devices → Printers & scanners. If the receipt printer is missing, add it or install the XPrinter bill/receipt driver, then try again.',
  'If Windows only shows “USB Printing Support” in Device Manager and no printer in Printers & scanners, install the manufacturer’s Windows driver (XPrinter “Bill product driver”), then rescan.',
  'You can also connect over Wi‑Fi (port 9100) if your printer supports it.',
];
const OTHER_BROWSER_STEPS = [
  'Open Vesk POS in the desktop app, or in Chrome / Edge.',
  'Safari and Firefox cannot connect to USB thermal printers.',
  'You can still print receipts as PDF or use Wi‑Fi if your printer supports it.',
];

/**
 * Sets flag and label together so that they can't disagree: “Printer-58” with true becomes
 * “Printer-58 — recommended”.
 */
const marked = ({ label, detail }: { label: string; detail: string }, recommended: boolean) => ({
  label: recommended ? `${label} — recommended` : label,
  detail,
  recommended,
});

/**
 * The handler returns undefined, so after a failure the awaited list is undefined and the callers'
 * fallbacks take over.
 */
const logged = (what: string) => (error: unknown) => void console.warn(`[UsbSetup] ${what} failed:`, error);

async function desktopPorts() {
  const list = await listDesktopPorts().catch(logged('Electron serial list'));
  const candidates = (list?.ports ?? []).map((port): UsbCandidate => {
    const vendorId = usbIdOf(port.vendorId);
    // Either the shell's own hint or a known vendor is enough.
    const recommended = Boolean(port.likelyXPrinter) || isRecommendedVendor(vendorId);
    return {
      ...marked(formatUsbPortLabel({ ...port, vendorId, recommended }), recommended),
      id: `electron:${port.path}`,
      source: 'electron',
      path: port.path,
      vendorId,
      productId: usbIdOf(port.productId),
    };
  });
  return { supported: Boolean(list?.supported), candidates };
}

async function windowsQueues() {
  // Without the bridge or its method the whole chain is skipped, catch included, and the state
  // below becomes “unsupported”.
  const list = await getElectronApi()?.rawPrintList?.().catch(logged('Electron raw print list'));
  const printers = list?.printers ?? [];
  const byName = new Map<string, UsbCandidate>();
  for (const queue of printers) {
    const systemName = queue.name?.trim();
    // Pairing finds a queue by its trimmed name, so a nameless one is of no use and the first of
    // two equal names stands for both.
    if (!systemName || byName.has(systemName)) continue;
    const shown = marked(formatRawQueueLabel(queue), Boolean(queue.likelyThermal));
    byName.set(systemName, {
      ...shown,
      id: `electron-raw:${systemName}`,
      source: 'electron_raw',
      systemName,
      rawKind: 'queue',
    });
  }
  // Support is asked first, so a failed listing reads as “unsupported” and not as an empty one.
  const state: Outcome = !list?.supported ? 'unsupported' : printers.length ? 'found' : 'none';
  return { state, count: list?.queueCount ?? printers.length, all: [...byName.values()] };
}

/**
 * Adds to the caller's array in place and returns nothing, so it has to be awaited before the
 * array is read.
 */
async function addAllowedPorts(listed: UsbCandidate[]): Promise<void> {
  const ports = await webSerialPrinter.getPairedPrinters().catch(logged('Web Serial getPorts'));
  for (const { vendorId, productId, portId } of ports ?? []) {
    // A port that the desktop list shows with the same ids isn't offered twice. The list grows in
    // this loop, so a second allowed port of one model is skipped too. Without a vendor id there
    // is nothing to compare, and the port is added.
    if (vendorId && listed.some((other) => other.vendorId === vendorId && other.productId === productId)) continue;
    listed.push({
      id: `web:${vendorId ?? 0}:${productId ?? 0}`,
      label: `${chipNameOf(vendorId) ?? 'USB printer'} — already allowed`,
      detail: vendorId ? 'Previously selected on this computer' : 'Previously selected serial port',
      recommended: isRecommendedVendor(vendorId),
      source: 'web_serial_paired',
      vendorId,
      productId,
      portId,
    });
  }
}

/** The ways in which a printer on a cable shows on this computer, the likeliest first. Never throws. */
export async function discoverUsbCandidates(): Promise<UsbDiscoveryResult> {
  const [ports, queues] = await Promise.all([desktopPorts(), windowsQueues()]);
  // The other queues go to selectableQueues, where a person can still choose one without its
  // counting as found.
  const candidates = [...ports.candidates, ...queues.all.filter((queue) => queue.recommended)];
  await addAllowedPorts(candidates);
  // The sort is stable: recommended entries rise, and within each group desktop ports stay ahead
  // of queues, and queues ahead of allowed browser ports.
  const facts = {
    webSerialSupported: webSerialPrinter.isSupported(),
    electronSerialSupported: ports.supported,
    electronRawSupported: queues.state !== 'unsupported',
    rawQueueCount: queues.count,
    rawQueueState: queues.state,
    selectableQueues: queues.all.filter((queue) => !queue.recommended),
    candidates: candidates.sort((a, b) => Number(b.recommended) - Number(a.recommended)),
  };

  // One working route is enough to go on. Here the spread comes first, so that the empty lists
  // replace those in facts.
  if (!facts.webSerialSupported && !ports.supported && !facts.electronRawSupported) {
    const statusLine = 'This browser cannot talk to USB receipt printers.';
    return {
      ...facts,
      candidates: [],
      selectableQueues: [],
      status: 'unsupported',
      statusLine,
      helpSteps: OTHER_BROWSER_STEPS,
    };
  }
  if (candidates.length) {
    const statusLine = `Found ${candidates.length} USB connection${candidates.length > 1 ? 's' : ''}.`;
    return { ...facts, status: 'found', statusLine, helpSteps: GENERAL_STEPS };
  }
  // The driver steps fit only where queues can be listed, there are none, and desktop serial ports
  // aren't supported either. Other empty outcomes get the general steps.
  if (queues.state === 'none' && !ports.supported) {
    const statusLine = 'No Windows printer queue found for this USB printer yet.';
    return { ...facts, status: 'none', statusLine, helpSteps: DRIVER_STEPS };
  }
  const statusLine = facts.selectableQueues.length
    ? 'No recommended receipt printer found yet — you can choose a Windows printer.'
    : 'No USB printer detected yet.';
  return { ...facts, status: 'none', statusLine, helpSteps: GENERAL_STEPS };
}
