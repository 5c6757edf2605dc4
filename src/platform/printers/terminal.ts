/**
 * Describes what the application can ask of the hardware under it, and gives the browser's answer:
 * an empty identity, no modules, and listeners that are never called. Code that uses the printer
 * or the display has to check for null first.
 */
export interface ClassicDevice {
  name?: string;
  address: string;
}

/** Drives a terminal's own printer, and one classic Bluetooth link. Bytes travel as Base64. */
export interface DevicePrinterModule {
  initSunmiPrinter(): Promise<unknown>;
  print(base64: string): Promise<unknown>;
  printHTML(html: string, jobName: string): Promise<unknown>;
  getPairedBluetoothDevices(): Promise<ClassicDevice[]>;
  /**
   * The promise tells no devices; those found arrive one by one through `onClassicDeviceFound`.
   */
  startBluetoothScan(): Promise<boolean>;
  stopBluetoothScan(): Promise<boolean>;
  connectBluetoothDevice(address: string): Promise<boolean>;
  disconnectBluetoothDevice(): Promise<unknown>;
  /**
   * Takes no address: the bytes go over the link that `connectBluetoothDevice` made, so that comes
   * first.
   */
  writeToBluetoothDevice(base64: string): Promise<boolean>;
}

interface CustomerDisplayModule {
  getDisplayInfo(): Promise<{ hasSecondary: boolean }>;
  /**
   * A promise that resolves can still mean failure, so `ok` has to be read.
   */
  open(): Promise<{ ok: boolean; error?: string }>;
  close(): Promise<unknown>;
  pushState(json: string): Promise<{ ok: boolean }>;
}

export interface TerminalIdentity {
  brand?: string | null;
  manufacturer?: string | null;
  modelName?: string | null;
  modelId?: string | null;
}

/** What a phone or a POS terminal brings. Not every build has the two modules. */
export interface Terminal {
  identity: TerminalIdentity;
  printer: DevicePrinterModule | null;
  display: CustomerDisplayModule | null;
  onClassicDeviceFound(listener: (device: ClassicDevice) => void): { remove(): void };
  onDisplayUnavailable(listener: () => void): { remove(): void };
}

/**
 * Gives back a subscription all the same, so cleanup can call `remove()` without a check.
 */
const nothingToHear = () => ({ remove() {} });

export const terminal: Terminal = {
  identity: {},
  printer: null,
  display: null,
  onClassicDeviceFound: nothingToHear,
  onDisplayUnavailable: nothingToHear,
};
