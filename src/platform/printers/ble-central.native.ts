/*
 * Implements BleCentral on react-native-ble-manager. Reading the state, scanning and connecting
 * first wait for one shared start of the module. A connected device keeps its peripheral id in
 * closures, so its writes and its disconnect listener concern that peripheral alone.
 */
import BleManager, { BleScanMode, BleState } from 'react-native-ble-manager';
import type { BleCentral, BluetoothState } from './ble-central';

export type { Advertisement, BleAddress, BleCentral, BleDevice, BluetoothState } from './ble-central';

const STATES: Partial<Record<BleState, BluetoothState>> = {
  [BleState.On]: 'on',
  [BleState.Off]: 'off',
  [BleState.TurningOff]: 'off',
  [BleState.Unauthorized]: 'unauthorized',
  [BleState.Unsupported]: 'unsupported',
};

let starting: Promise<void> | undefined;

function started(): Promise<void> {
  // Callers that arrive during the start share its promise. A failure clears it, so the next call
  // tries again instead of getting the old error.
  starting ??= BleManager.start({ showAlert: false }).catch((error) => {
    starting = undefined;
    throw error;
  });
  return starting;
}

/** The module shortens the UUIDs of the standard range to four digits. */
const inFull = (uuid: string) => (uuid.length <= 8 ? `${uuid.padStart(8, '0')}-0000-1000-8000-00805f9b34fb` : uuid);

export const bleCentral: BleCentral | null = {
  async state() {
    await started();
    // A state without an entry in STATES becomes "unknown".
    return STATES[await BleManager.checkState()] ?? 'unknown';
  },
  async scan(listener) {
    await started();
    // With seconds at 0 the scan runs until stopScan. Duplicates keep repeated advertisements
    // coming, each with its current rssi.
    await BleManager.scan({ serviceUUIDs: [], seconds: 0, allowDuplicates: true, scanMode: BleScanMode.LowLatency });
    const subscription = BleManager.onDiscoverPeripheral(({ id, name, rssi, advertising }) =>
      listener({ id, name, rssi, localName: advertising?.localName, serviceUUIDs: advertising?.serviceUUIDs }),
    );
    return () => {
      subscription.remove();
      BleManager.stopScan().catch((error) => console.warn('[BLEService] Could not stop the scan:', error));
    };
  },
  async connect(id) {
    await started();
    await BleManager.connect(id);
    const { characteristics = [] } = await BleManager.retrieveServices(id);
    // Short UUIDs are written out, so "18f0" becomes "000018f0-0000-1000-8000-00805f9b34fb".
    return {
      characteristics: characteristics.map(({ service, characteristic, properties }) => ({
        serviceUUID: inFull(service),
        characteristicUUID: inFull(characteristic),
        writeWithResponse: Boolean(properties.Write),
        writeWithoutResponse: Boolean(properties.WriteWithoutResponse),
      })),
      // Passing bytes.length as the largest chunk sends the data in one piece; the library would
      // otherwise split it at 20 bytes.
      write: ({ serviceUUID, characteristicUUID }, bytes, withResponse) =>
        withResponse
          ? BleManager.write(id, serviceUUID, characteristicUUID, [...bytes], bytes.length)
          : BleManager.writeWithoutResponse(id, serviceUUID, characteristicUUID, [...bytes], bytes.length),
      isConnected: () => BleManager.isPeripheralConnected(id),
      onDisconnected(listener) {
        const subscription = BleManager.onDisconnectPeripheral(({ peripheral }) => {
          // The event comes for whichever peripheral disconnects. Removing the subscription before
          // the call makes the listener run once at most.
          if (peripheral !== id) return;
          subscription.remove();
          listener();
        });
      },
    };
  },
  disconnect: (id) => BleManager.disconnect(id),
};
