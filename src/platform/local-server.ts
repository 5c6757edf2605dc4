import { LOCAL_SERVER_PORT } from '@/constants/deployment';
import { isElectron, isNative } from './app/runtime';

const isDevelopmentBuild = typeof __DEV__ !== 'undefined' && __DEV__;

/** The address of a server on the developer's own machine, or null where this build may not use one. */
export function localServerUrl(): string | null {
  if (isNative()) return `http://localhost:${LOCAL_SERVER_PORT}`; // a script or a test
  if (isDevelopmentBuild) return `http://${window.location.hostname}:${LOCAL_SERVER_PORT}`;
  // The local server also serves the web build: the page then talks to where it came from.
  return isElectron() ? null : window.location.origin;
}
