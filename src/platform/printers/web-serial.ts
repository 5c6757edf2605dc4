/**
 * Types the part of Web Serial that is needed to write to a port, and gives access to it, or null
 * where it is missing.
 */
export interface SerialPortIds {
  usbVendorId?: number;
  usbProductId?: number;
}

export interface SerialWriter {
  write(bytes: Uint8Array): Promise<void>;
  close(): Promise<void>;
  /**
   * A port can't be closed while a writer still holds its lock.
   */
  releaseLock(): void;
}

export interface SerialPort {
  /**
   * Null until the port has been opened.
   */
  readonly writable: { getWriter(): SerialWriter } | null;
  getInfo(): SerialPortIds;
  open(settings: { baudRate: number; dataBits: 8; stopBits: 1; parity: 'none'; flowControl: 'none' }): Promise<void>;
  close(): Promise<void>;
  addEventListener(type: 'disconnect', listener: () => void): void;
}

export interface WebSerial {
  /**
   * Needs a press by the person, and rejects when no port is chosen.
   */
  requestPort(options: { filters?: SerialPortIds[] }): Promise<SerialPort>;
  /** The ports that the person has allowed before. */
  getPorts(): Promise<SerialPort[]>;
}

const page: { navigator?: { userAgent?: string; serial?: WebSerial } } = globalThis;

/** Only Chromium's browsers and the desktop shell have it. */
export const webSerial = (): WebSerial | null => page.navigator?.serial ?? null;
