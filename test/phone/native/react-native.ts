/*
 * Answers for React Native's own modules, in the table that the module finder searches. Fixed
 * facts are constants; what the person would notice, such as alerts, toasts, shared content and
 * crashes, goes to the log of the device outside. Questions about views are answered from the same
 * drawn tree that the Fabric calls fill, and requests go straight to the device's network. Modules
 * marked as quiet or idle may be asked for more than they name without a report.
 */
import { animations } from './animations';
import { emitToDevice } from './calls';
import { SAFE_AREA } from './fabric';
import { absent, constants, idle, type ModuleTable, quiet } from './modules';
import { outside } from './outside';
import { frameOf, latest, type Props, parentOf, root, textOf, type View, viewOf } from './tree';
import { after, now, soon, timers, turn } from './turns';

const { screen } = outside;
/**
 * Pixels for each unit of layout: a screen 360 wide is told as 720. The densityDpi below belongs
 * to it, as Android counts 160 dpi as scale 1, so change both together. SAFE_AREA stays in units
 * of layout.
 */
const SCALE = 2;
const display = {
  width: screen.width * SCALE,
  height: screen.height * SCALE,
  scale: SCALE,
  fontScale: 1,
  densityDpi: 320,
};

interface Failure {
  message: string;
  originalMessage?: string | null;
  isFatal?: boolean;
  componentStack?: string | null;
  stack?: { methodName: string; lineNumber?: number | null; column?: number | null }[];
}

/**
 * Makes one text of a failure: the original message if there is one, at most 15 frames such as "
 * at render 3:7", then the component stack. Without a stack only the message and the component
 * stack are left.
 */
const describe = ({ message, originalMessage, stack = [], componentStack }: Failure) =>
  [
    originalMessage ?? message,
    ...stack.slice(0, 15).map(({ methodName, lineNumber, column }) => `  at ${methodName} ${lineNumber}:${column}`),
    componentStack ?? '',
  ].join('\n');

const { network } = outside;

/** React Native's own modules, by the names under which the application asks for them. */
export const reactNativeModules: ModuleTable = {
  PlatformConstants: constants({
    Version: screen.api,
    Release: String(screen.api - 19),
    Model: 'Stand-in',
    Brand: 'none',
    Manufacturer: 'none',
    uiMode: 'normal',
    isTesting: false,
    reactNativeVersion: { major: 0, minor: 86, patch: 3, prerelease: null },
  }),
  DeviceInfo: constants({
    Dimensions: { windowPhysicalPixels: display, screenPhysicalPixels: display },
    isEdgeToEdge: true,
  }),
  SourceCode: constants({ scriptURL: 'assets://index.android.bundle' }),
  StatusBarManager: quiet(constants({ HEIGHT: screen.insets.top, DEFAULT_BACKGROUND_COLOR: 0 })),
  I18nManager: constants({ isRTL: false, doLeftAndRightSwapInRTL: true, localeIdentifier: 'en_GH' }),
  UIManager: constants({}),
  Appearance: { getColorScheme: () => 'light' },
  AppState: {
    ...constants({ initialAppState: 'active' }),
    getCurrentAppState: (done: (state: object) => void) => done({ app_state: 'active' }),
  },
  AccessibilityInfo: quiet({
    // The one setting that is on, so code that asks before it animates can leave the motion out.
    // Like the others it answers before the call returns.
    isReduceMotionEnabled: (done: (isOn: boolean) => void) => done(true),
    isTouchExplorationEnabled: (done: (isOn: boolean) => void) => done(false),
    isAccessibilityServiceEnabled: (done: (isOn: boolean) => void) => done(false),
    isInvertColorsEnabled: (done: (isOn: boolean) => void) => done(false),
    isHighTextContrastEnabled: (done: (isOn: boolean) => void) => done(false),
    isGrayscaleEnabled: (done: (isOn: boolean) => void) => done(false),
    // Gives back the time that was asked for, so nothing stays longer than the application wants.
    getRecommendedTimeoutMillis: (ms: number, done: (ms: number) => void) => done(ms),
  }),
  ExceptionsManager: {
    // A failure without isFatal counts as an error, not as a crash.
    reportException: (failure: Failure) => outside.log(failure.isFatal ? 'crash' : 'error', describe(failure)),
  },
  IntentAndroid: {
    getInitialURL: async () => null,
    canOpenURL: async () => true,
    // Only logs the address. A link that comes in from outside takes another way, as a 'url'
    // event.
    openURL: async (url: string) => outside.log('opened', url),
  },
  DeviceEventManager: { invokeDefaultBackPressHandler: () => outside.log('closed', 'by Back') },
  NativeMicrotasksCxx: { queueMicrotask: (work: () => void) => void Promise.resolve().then(() => turn(work)) },
  NativeIdleCallbacksCxx: {
    // Idle time comes after a fixed wait, and the work always hears that 20 ms remain. What after
    // returns goes back to the caller, and cancelIdleCallback hands it to clearTimeout, so both
    // must understand the same ids.
    requestIdleCallback: (work: (deadline: object) => void) =>
      after(20, () => work({ didTimeout: false, timeRemaining: () => 20 })),
    cancelIdleCallback: timers.clearTimeout,
  },
  NativePerformanceCxx: {
    now,
    // Chosen so that the origin plus now() is the time of day: at 5000 by Date and 200 by now, it
    // gives 4800.
    timeOrigin: () => Date.now() - now(),
    reportMark() {},
    reportMeasure() {},
    getEventCounts: () => [],
    getSupportedPerformanceEntryTypes: () => [],
    getEntries: () => [],
  },
  NativeDOMCxx: {
    measure: (view: View, done: (...frame: number[]) => void) => done(...frameOf(view), 0, 0),
    measureInWindow: (view: View, done: (...frame: number[]) => void) => done(...frameOf(view)),
    measureLayout: (view: View, _other: View, _failed: () => void, done: (...frame: number[]) => void) =>
      done(...frameOf(view)),
    getBoundingClientRect: frameOf,
    getTagName: (view: View) => `RN:${latest(view).name}`,
    // Only draw fills that map, so a node that was created but not yet committed, or has been
    // taken away, isn't connected.
    isConnected: (view: View) => viewOf(view.tag) !== undefined,
    compareDocumentPosition: () => 0,
    // Gives handles, not views, because React finds its own instances by them.
    getChildNodes: (view: View) => latest(view).children.map(({ handle }) => handle),
    // The root's handle is null, so a view at the top has no parent here, just like one that isn't
    // drawn.
    getParentNode: (view: View) => parentOf(view)?.handle ?? null,
    getTextContent: (view: View) => textOf(latest(view)),
    setNativeProps: (view: View, props: Props) => void Object.assign(latest(view).props, props),
    linkRootNode: root,
    getOffset: () => [null, 0, 0],
    getScrollPosition: () => [0, 0],
    // Drops x and y: a frame of [0, 0, 360, 48] gives [360, 48]. The inner size is the same, so no
    // view seems to have more content than it shows.
    getScrollSize: (view: View) => frameOf(view).slice(2),
    getInnerSize: (view: View) => frameOf(view).slice(2),
    getBorderWidth: () => [0, 0, 0, 0],
  },
  Networking: {
    sendRequest: network.sendRequest,
    abortRequest: network.cancelRequest,
    clearCookies: (done: (had: boolean) => void) => done(false),
  },
  // Node 20 has no WebSocket. The application asks by plain requests then, as behind a proxy that refuses them.
  WebSocketModule: {
    // Fails by way of soon, not within the call; the id tells the application which of its sockets
    // is meant.
    connect: (_url: string, _protocols: string[], _options: object, id: number) =>
      soon(() => emitToDevice('websocketFailed', { id, message: 'No WebSocket here' })),
  },
  BlobModule: quiet(constants({ BLOB_URI_SCHEME: 'content', BLOB_URI_HOST: 'blobs' })),
  FileReaderModule: {},
  ImageLoader: { getSize: async () => [100, 100], prefetchImage: async () => true, queryCache: async () => ({}) },
  PermissionsAndroid: {
    checkPermission: async () => true,
    requestPermission: async () => 'granted',
    // Every name that is asked for comes back as granted; an empty list gives an empty object.
    requestMultiplePermissions: async (names: string[]) => Object.fromEntries(names.map((name) => [name, 'granted'])),
  },
  DialogManagerAndroid: {
    ...constants({
      buttonClicked: 'buttonClicked',
      dismissed: 'dismissed',
      buttonPositive: -1,
      buttonNegative: -2,
      buttonNeutral: -3,
    }),
    // Takes the question alone and calls nothing back, so no button of the alert gets pressed.
    showAlert: (question: object) => outside.log('alert', JSON.stringify(question)),
  },
  ToastAndroid: {
    ...constants({ SHORT: 0, LONG: 1, TOP: 49, BOTTOM: 81, CENTER: 17 }),
    show: (text: string) => outside.log('toast', text),
    // The length and the place on the screen are dropped, so both kinds of toast are logged alike.
    showWithGravity: (text: string) => outside.log('toast', text),
  },
  ShareModule: { share: async (content: object) => outside.log('shared', JSON.stringify(content)) },
  Clipboard: { getString: async () => '' },
  NativeAnimatedModule: animations,
  // Flags keep the values that the JavaScript has by itself.
  NativeReactNativeFeatureFlagsCxx: new Proxy({}, { has: () => true, get: () => () => undefined }),
  ...idle('HeadlessJsTaskSupport', 'KeyboardObserver', 'SegmentFetcher', 'SoundManager', 'Vibration'),
  // Those of iOS, of the earlier architecture and of development.
  ...absent(
    'AccessibilityManager',
    'EXDevLauncher',
    'ExpoGo',
    'FrameRateLogger',
    'LinkingManager',
    'ModalManager',
    'NativeAnimatedTurboModule',
    'NativeUnimoduleProxy',
    'Timing',
  ),
  RNCSafeAreaContext: constants({ initialWindowMetrics: SAFE_AREA }),
};
