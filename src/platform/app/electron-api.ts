/** Removes the listener that the call before it registered. */
export type Unsubscribe = () => void;

export interface ElectronMenuCommand {
  action?: string;
  [member: string]: unknown;
}

export type ElectronPowerEvent = 'suspend' | 'resume' | 'lock-screen' | 'unlock-screen';

export interface ElectronUpdateStatus {
  status: 'checking' | 'available' | 'not-available' | 'downloading' | 'downloaded' | 'error';
  version?: string;
  releaseNotes?: string;
  /** 0 to 100 while downloading. */
  percent?: number;
  error?: string;
}

interface ElectronSerialPort {
  path: string;
  /** Hexadecimal text, or the number itself on some systems. */
  vendorId?: string | number;
  productId?: string | number;
  friendlyName?: string;
  manufacturer?: string;
  likelyXPrinter?: boolean;
}

export interface ElectronPrinterQueue {
  name?: string;
  displayName?: string;
  description?: string;
  isDefault?: boolean;
  likelyThermal?: boolean;
  options?: Record<string, unknown>;
}

interface ElectronPrintSettings {
  jobName?: string;
  deviceName?: string;
  /** A named size, or a size in micrometres. */
  paperSize?: string | { width: number; height: number };
  marginsType?: 'none' | 'default';
  landscape?: boolean;
  silent?: boolean;
  /** Asks for `{ok, reason}` in place of a bare flag. */
  detailed?: boolean;
}

export interface ElectronDataFolder {
  label: string;
  path: string;
  detail?: string;
}

/**
 * The only road from the page to the desktop shell that hosts it. Installed shells may be older than the page, so
 * every member but the flag can be missing: test for it before the call.
 */
export interface ElectronApi {
  readonly isElectron?: boolean;
  readonly versions?: { readonly electron?: string; readonly chrome?: string };
  getEnv?(): Promise<{ appVersion?: string } | null | undefined>;

  /** The shell waits for the answer: true closes the window, false keeps it open. */
  onBeforeClose?(handler: () => Promise<boolean>): Unsubscribe;
  notifyCloseGuardReady?(): Promise<unknown>;
  onMenuAction?(handler: (command: ElectronMenuCommand) => void): Unsubscribe;
  onPowerMonitorEvent?(handler: (event: ElectronPowerEvent) => void): Unsubscribe;
  closeAllPeripherals?(): Promise<unknown>;

  checkForUpdates?(): Promise<{ ok: boolean }>;
  installUpdate?(): Promise<unknown>;
  onUpdateStatus?(listener: (status: ElectronUpdateStatus) => void): Unsubscribe;

  writePendingUploadsBackup?(text: string): Promise<{ ok: boolean }>;
  readPendingUploadsBackup?(): Promise<{ ok: boolean; contents?: string | null }>;
  clearPendingUploadsBackup?(): Promise<{ ok: boolean }>;
  getHttpCacheStats?(): Promise<{ bytes?: number; maxBytes?: number; measurable?: boolean }>;
  listDataFolders?(): Promise<ElectronDataFolder[]>;
  openDataFolder?(path: string): Promise<{ ok: boolean }>;

  serialListPorts?(): Promise<ElectronSerialPort[] | { supported: boolean; ports: ElectronSerialPort[] }>;
  serialOpen?(options: { path: string; baudRate: number }): Promise<unknown>;
  serialWrite?(options: { path: string; data: number[] }): Promise<boolean>;
  serialClose?(path: string): Promise<unknown>;
  tcpConnect?(options: { host: string; port: number }): Promise<string | number>;
  tcpWrite?(options: { id: string | number; data: number[] }): Promise<unknown>;
  tcpPrint?(options: { host: string; port: number; data: number[] }): Promise<unknown>;
  rawPrintList?(): Promise<{ supported: boolean; queueCount: number; printers: ElectronPrinterQueue[] }>;
  rawPrintWrite?(options: {
    printerName: string;
    data: number[];
  }): Promise<{ ok: boolean; code?: string; error?: string; win32Error?: number; stage?: string }>;
  getPrinters?(): Promise<ElectronPrinterQueue[]>;
  printHtml?(html: string, settings: ElectronPrintSettings): Promise<boolean | { ok: boolean; reason?: string }>;

  getCustomerDisplayInfo?(): Promise<{ hasSecondary: boolean }>;
  openCustomerDisplay?(): Promise<{ ok: boolean; error?: string }>;
  closeCustomerDisplay?(): Promise<unknown>;
  pushCustomerDisplayState?(state: unknown): Promise<{ ok: boolean }>;
  onCustomerDisplayUnavailable?(callback: () => void): Unsubscribe;
}
