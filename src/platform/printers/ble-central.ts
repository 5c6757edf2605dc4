export type BluetoothState = 'on' | 'off' | 'unauthorized' | 'unsupported' | 'unknown';

export interface Advertisement {
  id: string;
  name?: string;
  localName?: string;
  rssi?: number;
  serviceUUIDs?: string[];
}

/** UUIDs are written in full. */
export interface BleAddress {
  serviceUUID: string;
  characteristicUUID: string;
}

export interface BleCharacteristic extends BleAddress {
  writeWithResponse: boolean;
  writeWithoutResponse: boolean;
}

export interface BleDevice {
  readonly characteristics: readonly BleCharacteristic[];
  write(to: BleAddress, bytes: Uint8Array, withResponse: boolean): Promise<void>;
  isConnected(): Promise<boolean>;
  onDisconnected(listener: () => void): void;
}

export interface BleCentral {
  state(): Promise<BluetoothState>;
  /** Every advertisement of every device, until the returned function is called. */
  scan(listener: (advertisement: Advertisement) => void): Promise<() => void>;
  /** Connects, and reads what the device offers. */
  connect(id: string): Promise<BleDevice>;
  disconnect(id: string): Promise<void>;
}

export const bleCentral: BleCentral | null = null;
