/**
 * Types the part of Web Bluetooth that is needed to write to a device, and gives access to it, or
 * null where the browser has none. The way leads from a chosen device through its `gatt` server
 * and a service to a characteristic.
 */
export interface GattCharacteristic {
  readonly properties: { write: boolean; writeWithoutResponse: boolean };
  writeValue(bytes: Uint8Array): Promise<void>;
  writeValueWithoutResponse(bytes: Uint8Array): Promise<void>;
}

export interface GattService {
  getCharacteristic(uuid: string): Promise<GattCharacteristic>;
  getCharacteristics(): Promise<GattCharacteristic[]>;
}

export interface GattServer {
  readonly connected: boolean;
  connect(): Promise<GattServer>;
  disconnect(): void;
  getPrimaryService(uuid: string): Promise<GattService>;
}

export interface BluetoothDevice {
  readonly id: string;
  readonly name?: string;
  readonly gatt?: GattServer;
  addEventListener(type: 'gattserverdisconnected', listener: () => void): void;
}

export interface WebBluetooth {
  /** The devices that the person has allowed before. Few browsers tell. */
  getDevices?(): Promise<BluetoothDevice[]>;
  /**
   * Needs a press by the person. A service named neither in a filter nor in `optionalServices`
   * stays out of reach after connecting.
   */
  requestDevice(options: { filters: { namePrefix: string }[]; optionalServices: string[] }): Promise<BluetoothDevice>;
}

const page: { navigator?: { userAgent?: string; bluetooth?: WebBluetooth } } = globalThis;

export const webBluetooth = (): WebBluetooth | null => page.navigator?.bluetooth ?? null;
