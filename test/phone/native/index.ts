/**
 * What native code gives to the application's bundle, seen from within the engine: runs there before the bundle does. Its
 * other half, the device outside, is `../device.ts`.
 */
import { emitToDevice, registerCallableModule } from './calls';
import { engineGlobals, takeOutWhatPhonesLack } from './engine';
import { expo } from './expo';
import { nativeFabricUIManager } from './fabric';
import { libraryModules } from './libraries';
import { moduleFinder } from './modules';
import { outside, remake } from './outside';
import { reactNativeModules } from './react-native';
import { nativeRuntimeScheduler, soon, timers } from './turns';

export { hands } from './hands';

takeOutWhatPhonesLack();

outside.network.tellOf((event, value) => soon(() => emitToDevice(event, remake(value))));

const findModule = moduleFinder({ ...reactNativeModules, ...libraryModules });

Object.assign(globalThis, engineGlobals, timers, {
  expo,
  nativeFabricUIManager,
  nativeRuntimeScheduler,
  // What is logged as an error comes by the ExceptionsManager, too.
  nativeLoggingHook: (text: string) => outside.log('console', text),
  nativeModuleProxy: new Proxy({}, { get: (_, name) => (typeof name === 'string' ? findModule(name) : undefined) }),
  __turboModuleProxy: findModule,
  process: { env: {} },
  RN$Bridgeless: true,
  RN$registerCallableModule: registerCallableModule,
  RN$isRuntimeReady: () => true,
  RN$hasHandledFatalException: () => false,
  RN$notifyOfFatalException() {},
  RN$inExceptionHandler: () => false,
  RN$handleException: () => false,
  RN$registerExceptionListener() {},
  RN$useAlwaysAvailableJSErrorHandling: false,
});
