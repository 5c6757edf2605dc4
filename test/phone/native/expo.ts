/*
 * Assembles what the application finds as Expo's native core: base classes, a table of modules,
 * and the configuration of native views. Modules with an effect pass it to the phone outside, such
 * as secrets, files and printed papers; many others give fixed answers. Once the table is
 * complete, its modules get their prototype for events, and `expo.modules` looks them up by name
 * at each access.
 */
import { EventEmitter, expoCall, NativeModule, SharedObject, SharedRef } from './expo-core';
import { expoFetch } from './expo-fetch';
import { expoFileSystem } from './expo-files';
import { expoImageManipulator, pickPhoto, takePhoto } from './expo-pictures';
import { expoSqlite } from './expo-sqlite';
import { absent, idle, type ModuleTable, moduleFinder } from './modules';
import { ask, outside } from './outside';

/**
 * `secrets` is the phone's own map, not a copy for this process, so what the application stores is
 * there again after it was killed and restarted.
 */
const { manifest, secrets, random, files, paper, screen } = outside;

/**
 * The permission calls below all resolve to this one object, so the application gets no refusal
 * from them.
 */
const GRANTED = { status: 'granted', granted: true, canAskAgain: true, expires: 'never' };
const permissions = { getPermissionsAsync: async () => GRANTED, requestPermissionsAsync: async () => GRANTED };
/**
 * One position for both location calls. Its time is taken when this script runs, so it doesn't
 * advance however often the application asks.
 */
const HERE = {
  coords: {
    latitude: 5.5486,
    longitude: -0.2079,
    accuracy: 12,
    altitude: 20,
    altitudeAccuracy: 5,
    heading: 0,
    speed: 0,
  },
  timestamp: Date.now(),
  mocked: false,
};

/** Expo's modules, by the names under which the application asks for them. */
const expoModules: ModuleTable = {
  ExpoSQLite: expoSqlite,
  ExpoFetchModule: expoFetch,
  FileSystem: expoFileSystem,
  ExpoImageManipulator: expoImageManipulator,
  ExpoSecureStore: {
    // A missing key gives null where the map has undefined. An empty string is a stored value and
    // comes back as such.
    getValueWithKeyAsync: async (key: string) => secrets.get(key) ?? null,
    // The value comes before the key here, the reverse of `Map.set`.
    setValueWithKeyAsync: async (value: string, key: string) => void secrets.set(key, value),
    deleteValueWithKeyAsync: async (key: string) => void secrets.delete(key),
    getValueWithKeySync: (key: string) => secrets.get(key) ?? null,
    setValueWithKeySync: (value: string, key: string) => void secrets.set(key, value),
  },
  ExpoCrypto: {
    getRandomValues(array: ArrayBufferView) {
      // A view of the same memory, limited to the part that `array` covers. Counting in bytes
      // matters: a `Uint32Array` of 2 elements needs 8 random bytes, and a view from the start of
      // the buffer could overwrite its neighbours.
      const bytes = new Uint8Array(array.buffer, array.byteOffset, array.byteLength);
      bytes.set(random.bytes(bytes.length));
      return array;
    },
    getRandomBytes: (count: number) => ask(() => random.bytes(count)),
    randomUUID: random.uuid,
    // The caller provides the memory for the result. `set` throws if `output` is shorter than the
    // digest, for example 16 bytes for the 32 of SHA-256.
    digest: (algorithm: string, output: Uint8Array, data: Uint8Array) => output.set(random.digest(algorithm, data)),
    digestAsync: (algorithm: string, data: Uint8Array) =>
      expoCall('ExpoCrypto.digestAsync', () => random.digest(algorithm, data)),
    digestStringAsync: async (algorithm: string, text: string) => random.digestText(algorithm, text),
  },
  ExpoCryptoAES: { EncryptionKey: class extends SharedObject {}, SealedData: class extends SharedObject {} },
  ExponentConstants: {
    manifest: JSON.stringify(manifest),
    executionEnvironment: 'bare',
    sessionId: 'session',
    statusBarHeight: screen.insets.top,
    deviceName: 'Stand-in',
    systemFonts: [],
    platform: { android: {} },
  },
  ExpoApplication: {
    applicationName: manifest.name,
    applicationId: manifest.android?.package,
    nativeApplicationVersion: manifest.version,
    nativeBuildVersion: String(manifest.android?.versionCode),
    androidId: 'a1b2c3d4e5f60718',
  },
  ExpoDevice: {
    isDevice: true,
    brand: 'none',
    manufacturer: 'none',
    modelId: null,
    modelName: 'Stand-in',
    totalMemory: 2e9,
    osName: 'Android',
    osVersion: '10',
    platformApiLevel: screen.api,
    deviceName: 'Stand-in',
    deviceType: 1,
  },
  ExpoFontLoader: { getLoadedFonts: () => [], loadAsync: async () => {} },
  ExpoAsset: { downloadAsync: async (url: string) => url },
  ExpoUpdates: {
    isEnabled: false,
    isEmbeddedLaunch: true,
    channel: '',
    runtimeVersion: manifest.version,
    localAssets: {},
    manifest: null,
    manifestString: null,
    updateId: null,
    commitTime: null,
  },
  ExpoLinking: { getLinkingURL: () => null },
  ExpoTaskManager: {
    isAvailableAsync: async () => true,
    // Registrations aren't remembered: `registerTaskAsync` below resolves, yet no task is ever
    // reported as registered.
    isTaskRegisteredAsync: async () => false,
    getRegisteredTasksAsync: async () => [],
  },
  ExpoBackgroundTask: { getStatusAsync: async () => 2, registerTaskAsync: async () => {} },
  ExpoNotificationPermissionsModule: permissions,
  ExpoNotificationsEmitter: { getLastNotificationResponse: () => null },
  ExpoNotificationPresenter: { getPresentedNotificationsAsync: async () => [] },
  ExpoNotificationScheduler: { getAllScheduledNotificationsAsync: async () => [] },
  ExpoPushTokenManager: { getDevicePushTokenAsync: () => Promise.reject(new Error('No Google services')) },
  ExpoLocation: {
    getForegroundPermissionsAsync: async () => GRANTED,
    requestForegroundPermissionsAsync: async () => GRANTED,
    hasServicesEnabledAsync: async () => true,
    getCurrentPositionAsync: async () => HERE,
    getLastKnownPositionAsync: async () => HERE,
    // An empty list means that nothing was found, so the application has to do without an address
    // for the position.
    reverseGeocodeAsync: async () => [],
    geocodeAsync: async () => [],
  },
  ExpoCamera: {
    // Camera access is granted, and the view's `takePicture` gives the same kind of result as the
    // image picker's photo, since both come from `takePhoto`.
    getCameraPermissionsAsync: async () => GRANTED,
    requestCameraPermissionsAsync: async () => GRANTED,
    ViewPrototypes: {
      ExpoCamera: { takePicture: takePhoto, resumePreview: async () => {}, pausePreview: async () => {} },
    },
  },
  ExponentImagePicker: {
    getCameraPermissionsAsync: async () => GRANTED,
    requestCameraPermissionsAsync: async () => GRANTED,
    getMediaLibraryPermissionsAsync: async () => GRANTED,
    requestMediaLibraryPermissionsAsync: async () => GRANTED,
    launchImageLibraryAsync: pickPhoto,
    launchCameraAsync: pickPhoto,
  },
  ExpoDocumentPicker: { getDocumentAsync: () => expoCall('ExpoDocumentPicker.getDocumentAsync', files.pick) },
  ExpoPrint: {
    Orientation: { portrait: 'portrait', landscape: 'landscape' },
    // Nothing is drawn: the HTML itself is kept among the phone's papers, where a test can read
    // it. Without HTML, the paper holds the URI as its text.
    print: async ({ html, uri }: { html?: string; uri?: string }) => paper('page', html ?? `${uri}`),
    // The file is named as a PDF but contains the HTML unchanged. So when the application shares
    // it, `shareAsync` can read it as text and put it among the papers under its URI.
    printToFileAsync: ({ html }: { html: string }) =>
      expoCall('ExpoPrint.printToFileAsync', () => ({ uri: files.keep('page.pdf', html), numberOfPages: 1 })),
  },
  ExpoSharing: { shareAsync: (uri: string) => expoCall('ExpoSharing.shareAsync', () => paper(uri, files.text(uri))) },
  ExpoClipboard: {
    // Copied text goes to the log as "copied" and isn't stored, so reading the clipboard gives an
    // empty string whatever was copied before.
    setStringAsync: async (text: string) => outside.log('copied', text),
    getStringAsync: async () => '',
  },
  ExpoIntentLauncher: { startActivity: async () => ({ resultCode: -1 }) },
  NotificationsServerRegistrationModule: { getRegistrationInfoAsync: async () => null },
  ExpoUI: { ViewPrototypes: {} },
  ...idle(
    'ExpoBackgroundNotificationTasksModule',
    'ExpoBadgeModule',
    'ExpoFontUtils',
    'ExpoHaptics',
    'ExpoKeepAwake',
    'ExpoModulesCoreJSLogger',
    'ExpoNotificationCategoriesModule',
    'ExpoNotificationChannelGroupManager',
    'ExpoNotificationChannelManager',
    'ExpoNotificationsHandlerModule',
    'ExpoSplashScreen',
    'ExpoTopicSubscriptionModule',
  ),
  ...absent('ExpoGo', 'NativeModulesProxy'),
};

// Each of them may send events.
for (const module of Object.values(expoModules)) if (module) Object.setPrototypeOf(module, new NativeModule());
/**
 * The loop above makes a new `NativeModule` for each entry because the map of listeners lives on
 * that prototype object. With one instance for all, an event of one module would reach the
 * listeners of the others.
 */
const findModule = moduleFinder(expoModules);

/**
 * Without their prefixes: `CameraReady` becomes the native event `topCameraReady`, which React
 * Native delivers to the prop `onCameraReady`.
 */
const CAMERA_EVENTS = ['CameraReady', 'MountError', 'BarcodeScanned', 'PictureSaved'];
/**
 * The props that the camera view accepts. In `validAttributes`, `true` lets React Native pass a
 * prop on as it is.
 */
const CAMERA_ATTRIBUTES = [
  'facing',
  'flashMode',
  'enableTorch',
  'zoom',
  'barcodeScannerSettings',
  'barcodeScannerEnabled',
];
const VIEWS: Record<string, object> = {
  ExpoCamera: {
    validAttributes: Object.fromEntries(CAMERA_ATTRIBUTES.map((name) => [name, true])),
    directEventTypes: Object.fromEntries(
      CAMERA_EVENTS.map((name) => [`top${name}`, { registrationName: `on${name}` }]),
    ),
  },
};

export const expo = {
  EventEmitter,
  SharedObject,
  SharedRef,
  NativeModule,
  modules: new Proxy(
    {},
    {
      // Looks the module up only when the application asks for it. Symbols, with which the
      // language itself may probe an object, name no module. A null from the finder becomes
      // undefined, as for a property that doesn't exist.
      get(_, name) {
        return typeof name === 'string' ? (findModule(name) ?? undefined) : undefined;
      },
    },
  ),
  uuidv4: random.uuid,
  // A view without an entry gets empty tables instead of undefined, so the caller can read both of
  // them in any case.
  getViewConfig: (module: string) => VIEWS[module] ?? { validAttributes: {}, directEventTypes: {} },
  expoModulesCoreVersion: { version: '57.0.0', major: 57, minor: 0, patch: 0 },
  cacheDir: files.cache,
  documentsDir: files.documents,
};
