import type { ExpoConfig } from 'expo/config';

const VERSION = '1.35.4';
const BUILD = 244;
const BRAND_BLUE = '#4169E1';

const LOCATION_TEXT =
  'Vesk POS uses your location to place your store on the map, and to record where sales reps start their day and visit customers.';
const PHOTOS_TEXT = 'Vesk POS needs access to your photos to upload product images.';
const CAMERA_TEXT =
  'Vesk POS needs camera access to scan barcodes and to take photos of products and of shelves on customer visits.';

/** A build that names no server of over-the-air bundles is only ever replaced by a newer package. */
function overTheAirUpdates(): ExpoConfig['updates'] {
  const url = process.env.VESK_UPDATES_URL;
  if (!url) return { enabled: false };

  // A bundle is code with all of the till's rights: the device runs only what the key of this certificate has signed.
  const certificate = process.env.VESK_UPDATES_CERTIFICATE;
  if (!certificate) {
    throw new Error(
      'VESK_UPDATES_URL needs VESK_UPDATES_CERTIFICATE: the path of a PEM file, relative to the project.',
    );
  }
  const isProduction = /^prod(uction)?$/i.test(process.env.EXPO_PUBLIC_APP_ENV?.trim() ?? '');
  return {
    url,
    codeSigningCertificate: certificate,
    codeSigningMetadata: { keyid: 'main', alg: 'rsa-v1_5-sha256' },
    requestHeaders: { 'expo-channel-name': isProduction ? 'production' : 'preview' },
    // The application fetches a bundle itself, after it has backed up what is unsent.
    checkAutomatically: 'ON_ERROR_RECOVERY',
  };
}

const config: ExpoConfig = {
  name: 'Vesk POS',
  slug: 'vesk-pos',
  description: 'Offline-first POS System for retail and wholesale businesses',
  version: VERSION,
  runtimeVersion: VERSION,
  updates: overTheAirUpdates(),
  scheme: 'qivopos',
  orientation: 'portrait',
  userInterfaceStyle: 'automatic',
  icon: './assets/icon.png',
  ios: {
    buildNumber: String(BUILD),
    supportsTablet: true,
    infoPlist: {
      NSAppTransportSecurity: { NSAllowsArbitraryLoads: true },
      UIBackgroundModes: ['remote-notification', 'fetch'],
      NSLocationWhenInUseUsageDescription: LOCATION_TEXT,
      NSPhotoLibraryUsageDescription: PHOTOS_TEXT,
      NSCameraUsageDescription: CAMERA_TEXT,
      NSBluetoothAlwaysUsageDescription: 'Vesk POS uses Bluetooth to discover and connect to receipt printers.',
      NSLocalNetworkUsageDescription:
        'Local network access lets Vesk POS find printers and peripherals on your Wi-Fi network.',
    },
  },
  android: {
    package: process.env.VESK_ANDROID_PACKAGE ?? 'com.example.veskpos',
    versionCode: BUILD,
    // Android issues push tokens only to a build that carries its project's file.
    googleServicesFile: process.env.VESK_GOOGLE_SERVICES_FILE,
    adaptiveIcon: { foregroundImage: './assets/adaptive-icon.png', backgroundColor: BRAND_BLUE },
    predictiveBackGestureEnabled: false,
    permissions: [
      'POST_NOTIFICATIONS',
      'CAMERA',
      'RECORD_AUDIO',
      'ACCESS_FINE_LOCATION',
      'ACCESS_COARSE_LOCATION',
      'ACCESS_WIFI_STATE',
      'BLUETOOTH_CONNECT',
      'REQUEST_INSTALL_PACKAGES',
    ],
  },
  web: { bundler: 'metro', output: 'single', name: 'Vesk POS', shortName: 'Vesk', favicon: './assets/favicon.png' },
  plugins: [
    ['expo-router', { root: './routes', asyncRoutes: { web: 'production', default: false } }],
    ['expo-splash-screen', { backgroundColor: BRAND_BLUE, image: './assets/splash-icon.png', imageWidth: 200 }],
    'expo-sqlite',
    'expo-secure-store',
    [
      'expo-notifications',
      { icon: './assets/notification-icon.png', color: '#1F7AED', defaultChannel: 'sync-notifications' },
    ],
    // A till without Bluetooth can still sell, and print over the network. BLUETOOTH_SCAN comes from here, with its flag.
    ['react-native-ble-manager', { isBleRequired: false, neverForLocation: true }],
    './plugins/with-ending-sockets.cjs',
    './plugins/with-open-page.cjs',
    './plugins/with-plain-http.cjs',
    './plugins/with-release-key.cjs',
    './plugins/with-steady-build.cjs',
    './plugins/with-trial-notice.cjs',
  ],
  experiments: { reactCompiler: true },
  extra: { apiUrl: '', buildNumber: String(BUILD), brandColor: BRAND_BLUE },
};

export default config;
