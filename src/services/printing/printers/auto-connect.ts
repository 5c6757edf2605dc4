/*
 * Connects the default printer when the app starts, tries once more a minute later if that fails,
 * and connects on demand for callers that need the printer. All attempts run through one function
 * that admits a single attempt at a time and records its outcome in a state shared by the whole
 * module. That state tells how the last attempt ended, so where it matters the service is asked as
 * well whether the link still stands.
 */
import type { PrinterRecord } from '@/lib/printing/printer';
import { messageOr } from '@/lib/values/error-message';
import { letProcessEnd } from '@/platform/app/let-process-end';
import { getElectronApi } from '@/platform/app/runtime';
import { printerConnectionManager } from './connections';
import { enhancedPrinterService as service } from './service';
import { webSerialPrinter } from './transports/web-serial';

/** Brings the default printer online without the person. Nothing here throws. */

const SECOND_ATTEMPT_MS = 60_000;
/**
 * Matched against the error's message in any case. A hit means that trying again without a tap
 * won't help.
 */
const NEEDS_GESTURE = /user gesture|pair|authorized|NotFoundError|SecurityError/i;

export interface PrinterConnectionState {
  /** As the last attempt left it. */
  isConnected: boolean;
  /**
   * In milliseconds since 1970, set before connecting. It stays 0 until a default printer has been
   * found.
   */
  lastAttempt: number;
  /**
   * Failures since the last success.
   */
  retryCount: number;
  currentPrinter: PrinterRecord | null;
  /** The browser lets only a tap open this printer. */
  needsUserGesture: boolean;
}

const state: PrinterConnectionState = {
  isConnected: false,
  lastAttempt: 0,
  retryCount: 0,
  currentPrinter: null,
  needsUserGesture: false,
};
let isInitialized = false;
let attempt: Promise<boolean> | null = null;

async function connectDefault(): Promise<boolean> {
  try {
    await service.initialize();
    const printer = service.getDefaultPrinter();
    // Having no default printer is no failure: the counter and the flags stay as they are.
    if (!printer) return false;
    Object.assign(state, { currentPrinter: printer, lastAttempt: Date.now() });
    // A refusal comes back as false, so it is thrown here to be counted and logged like any other
    // failure.
    if (!(await service.connect(printer.id))) throw new Error(printerConnectionManager.lastError(printer.id));
    Object.assign(state, { isConnected: true, retryCount: 0, needsUserGesture: false });
    console.log('[PrinterAutoConnect] Successfully connected to', printer.name);
    return true;
  } catch (error) {
    const message = messageOr(error, 'Connection failed');
    state.isConnected = false;
    state.retryCount += 1;
    // Once set, this holds until a connection succeeds. A later failure with another message
    // doesn't clear it.
    state.needsUserGesture ||= NEEDS_GESTURE.test(message);
    console.log('[PrinterAutoConnect] Connection failed:', message);
    return false;
  }
}

/** Whoever asks during an attempt is told "no" at once, and doesn't wait for it. */
async function attemptConnection(): Promise<boolean> {
  if (attempt) return false;
  // The reset runs in a later microtask at the earliest, so it can't come before the assignment
  // and leave a finished attempt in place.
  attempt = connectDefault().finally(() => {
    attempt = null;
  });
  return attempt;
}

async function connectAtStart(): Promise<void> {
  // Without a default printer there is no second attempt either.
  if (!service.getDefaultPrinter() || (await attemptConnection())) return;
  const tryAgain = () => {
    // A print may have connected the printer during that minute.
    if (!state.isConnected) void attemptConnection();
  };
  letProcessEnd(setTimeout(tryAgain, SECOND_ATTEMPT_MS));
}

export async function initializePrinterAutoConnect(): Promise<void> {
  if (isInitialized) return;
  // Set before the await, so a second call during initialization returns at once.
  isInitialized = true;
  await service
    .initialize()
    .catch((error) => console.error('[PrinterAutoConnect] Enhanced service init failed:', error));
  // Not awaited, so the start of the app doesn't wait for a printer.
  void connectAtStart();
}

export function cleanupPrinterAutoConnect(): void {
  // Only lets initialization run again. The state, a running attempt and the timer are left alone.
  isInitialized = false;
}

export async function ensurePrinterConnection(): Promise<boolean> {
  const printer = service.getDefaultPrinter();
  // Both must agree: the state may be older than a loss that the service knows of. Otherwise a new
  // attempt decides, and the answer is false if one is already running.
  return (state.isConnected && printer !== null && service.isConnected(printer.id)) || attemptConnection();
}

export function forceReconnectPrinter(): Promise<boolean> {
  state.isConnected = false;
  return attemptConnection();
}

/**
 * A copy, so that callers can't change the module's state by assigning to it.
 */
export const getPrinterConnectionState = (): PrinterConnectionState => ({ ...state });

/** Whether this printer can be connected without a tap. */
async function canSilentConnect({ type, metadata: { transport } }: PrinterRecord): Promise<boolean> {
  if (transport === 'electron-raw') return Boolean(getElectronApi()?.rawPrintWrite);
  if (transport === 'electron-serial') return Boolean(getElectronApi()?.serialOpen);
  // The browser opens its list for a tap alone.
  if (transport === 'web-bluetooth') return false;
  if (transport === 'electron-system' || (type !== 'serial' && type !== 'usb')) return true;
  // The browser reopens only ports granted to it before. If the list can't be read, it counts as
  // empty.
  return (await webSerialPrinter.getPairedPrinters().catch(() => [])).length > 0;
}

export const printerAutoConnect = {
  getConnectionState: getPrinterConnectionState,
  getCurrentPrinter: () => state.currentPrinter,
  // Once a printer has been tried, the service's present answer counts and not the flag.
  isCurrentlyConnected: () => (state.currentPrinter ? service.isConnected(state.currentPrinter.id) : state.isConnected),
  needsUserGesture: () => state.needsUserGesture,
  hasElectronTcp: () => Boolean(getElectronApi()?.tcpPrint),
  canSilentConnect,
};
