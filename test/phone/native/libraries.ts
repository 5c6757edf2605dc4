/*
 * Answers for the native modules of libraries, in the table that the module finder searches.
 * Storage and network live on the device outside; storage is reached by later, so its callbacks
 * come in a later turn and with copies. Names listed as absent are null here, which the finder
 * passes on without reporting them as missing.
 */
import { emitToDevice } from './calls';
import { absent, idle, type ModuleTable } from './modules';
import { later, outside } from './outside';

const { storage, network } = outside;

type Done<T> = (error: null, answer?: T) => void;

/**
 * Asks the network anew at each call, so that a question and an event get the same shape; offline,
 * the type is 'none' and the details are null.
 */
const connection = () => {
  const isOnline = network.isOnline();
  const details = isOnline ? { ipAddress: '127.0.0.1', subnet: '255.255.255.0', isConnectionExpensive: false } : null;
  return { type: isOnline ? 'wifi' : 'none', isConnected: isOnline, isInternetReachable: isOnline, details };
};
export const tellConnection = () => emitToDevice('netInfo.networkStatusDidChange', connection());

/** The person leaves every date as it is. */
const picker = { open: async () => ({ action: 'dismissedAction' }), dismiss: async () => true };

/** The modules of libraries, by the names under which the application asks for them. */
export const libraryModules: ModuleTable = {
  RNCAsyncStorage: {
    // Keeps the order of the keys: with only a stored as '1', asking for a and b gives [['a',
    // '1'], ['b', null]].
    multiGet: (keys: string[], done: Done<[string, string | null][]>) =>
      later(() => keys.map((key): [string, string | null] => [key, storage.get(key) ?? null])).then((pairs) =>
        done(null, pairs),
      ),
    // Pairs are written in order, so of two with the same key the last one stays.
    multiSet: (pairs: [string, string][], done: Done<never>) =>
      later(() => pairs.forEach(([key, value]) => void storage.set(key, value))).then(() => done(null)),
    multiRemove: (keys: string[], done: Done<never>) =>
      later(() => keys.forEach((key) => void storage.delete(key))).then(() => done(null)),
    // The spread is needed: remake would turn a bare iterator into an empty object.
    getAllKeys: (done: Done<string[]>) => later(() => [...storage.keys()]).then((keys) => done(null, keys)),
    clear: (done: Done<never>) => later(() => storage.clear()).then(() => done(null)),
  },
  RNCNetInfo: { getCurrentState: () => later(connection) },
  TcpSockets: {
    connect: network.openTcp,
    write: network.writeTcp,
    end: network.closeTcp,
    destroy: network.closeTcp,
  },
  BleManager: {
    start: (_options: object, done: (error: null) => void) => done(null),
    checkState: (done: (state: string) => void) => done('off'),
  },
  RNCDatePicker: picker,
  RNCMaterialDatePicker: picker,
  RNCMaterialTimePicker: picker,
  RNCTimePicker: picker,
  RNGestureHandlerModule: { install: () => true },
  ...idle('RNSModule', 'RNSVGRenderableModule', 'RNSVGSvgViewModule'),
  ...absent(
    'PlatformLocalStorage',
    'RNC_AsyncSQLiteDBStorage',
    'RNVectorIconsManager',
    'RNVectorIconsModule',
    'WorkletsModule',
  ),
  // Written for the terminals that have them, and in no package yet.
  ...absent('CustomerDisplay', 'DevicePrinterModule'),
};
