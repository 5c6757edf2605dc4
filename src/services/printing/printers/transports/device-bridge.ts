/*
 * Wraps the terminal's native printer module, which may be null, for built-in printing and classic
 * Bluetooth. Prints go through printOrSimulate, which rejects on failure. Queries and scan control
 * go through askOr, which logs a failure and answers with a fallback. Connecting and writing over
 * Bluetooth use neither, so their errors reach the caller.
 */
import { delay } from '@/lib/dates/time';
import { detectDevicePrinterCapability } from '@/lib/printing/built-in-printers';
import { binaryToBase64 } from '@/lib/printing/bytes';
import type { PrinterRecord } from '@/lib/printing/printer';
import { type DevicePrinterModule, terminal } from '@/platform/printers/terminal';
import type { Link } from './link';

export interface DevicePrintJob {
  payload: string;
  driverKey: string;
}

const SIMULATED_PRINT_MS = 500;
const NO_MODULE = 'This version of the app cannot use the built-in printer.';

/**
 * A development build counts as able to print without the module, so that the simulation can stand
 * in for it.
 */
const canPrint = () => terminal.printer !== null || __DEV__;

/** Not offered where it can't print: it would become a default printer that nobody can remove. */
export const builtInPrinter = () => (canPrint() ? detectDevicePrinterCapability(terminal.identity) : null);

/**
 * Resolves to true or rejects, so a failed print is learned of only by catching. The text in what
 * is used just for the simulation's log.
 */
async function printOrSimulate(what: string, print: (module: DevicePrinterModule) => Promise<unknown>): Promise<true> {
  if (!canPrint()) throw new Error(NO_MODULE);
  if (terminal.printer) {
    await print(terminal.printer);
  } else {
    console.warn('[devicePrinterBridge] Native bridge not linked yet. Using SIMULATION mode.', what);
    await delay(SIMULATED_PRINT_MS);
  }
  return true;
}

async function askOr<T>(otherwise: T, failure: string, ask: (module: DevicePrinterModule) => Promise<T>): Promise<T> {
  try {
    // The await keeps a rejection inside this try; returning the bare promise would let it pass
    // the catch.
    return terminal.printer ? await ask(terminal.printer) : otherwise;
  } catch (error) {
    console.error(failure, error);
    return otherwise;
  }
}

/** The terminal's own printer and classic Bluetooth, whether or not this build has the module for them. */
export const devicePrinterBridge = {
  isBridgeAvailable: () => terminal.printer !== null,
  // The module's own answer is dropped: finishing without an error counts as true. Without a
  // module the result is true only in a development build.
  initPrinter: async () =>
    terminal.printer
      ? askOr(false, 'Failed to initialize Sunmi printer:', (module) => module.initSunmiPrinter().then(() => true))
      : canPrint(),
  print: ({ payload, driverKey }: DevicePrintJob) =>
    printOrSimulate(`Driver: ${driverKey}, ${payload.length} bytes`, (module) => module.print(binaryToBase64(payload))),
  printHTML: (html: string, jobName = 'POS Receipt') =>
    printOrSimulate(`Job Name: ${jobName}`, (module) => module.printHTML(html, jobName)),
  selfTest: ({ driverKey }: Pick<DevicePrintJob, 'driverKey'>): Promise<true> =>
    devicePrinterBridge.print({ driverKey, payload: `SELF TEST\nDriver: ${driverKey}\n\n\n` }),

  getPairedBluetoothDevices: () =>
    askOr([], 'Failed to get paired devices:', (module) => module.getPairedBluetoothDevices()),
  startBluetoothScan: () => askOr(false, 'Failed to start Bluetooth scan:', (module) => module.startBluetoothScan()),
  stopBluetoothScan: () => askOr(false, 'Failed to stop Bluetooth scan:', (module) => module.stopBluetoothScan()),
  // No module gives false, while a rejection is passed on; openClassicLink takes either as a
  // reason to try low energy.
  connectBluetoothDevice: async (address: string) => (await terminal.printer?.connectBluetoothDevice(address)) ?? false,
  disconnectBluetoothDevice: () =>
    askOr<unknown>(false, 'Failed to disconnect from Bluetooth device:', (module) =>
      module.disconnectBluetoothDevice(),
    ),
  writeToBluetoothDevice: async (data: string) =>
    (await terminal.printer?.writeToBluetoothDevice(binaryToBase64(data))) ?? false,
  onBluetoothDeviceFound: terminal.onClassicDeviceFound,
};

export async function openBuiltInLink({ metadata: { driverKey = '' } }: PrinterRecord): Promise<Link> {
  // Has to be checked here, because initPrinter answers false without a module instead of
  // throwing, and that answer isn't looked at below.
  if (!canPrint()) throw new Error(NO_MODULE);
  // Only some makers' printers need this; whether the printer works shows when it prints.
  await devicePrinterBridge.initPrinter();
  return {
    write: async (payload) => void (await devicePrinterBridge.print({ payload, driverKey })),
    isAlive: () => true,
  };
}
