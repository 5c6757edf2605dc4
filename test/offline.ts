import { vi } from 'vitest';
import { setApiBaseUrlForTests } from '@/constants/api';
import { resetNetworkState } from '@/lib/network';

/** From here on the device has no network and the server can't be reached, until `goOnline`. */
export function goOffline(): void {
  vi.stubGlobal('navigator', { onLine: false });
  setApiBaseUrlForTests('http://127.0.0.1:9');
  resetNetworkState();
}

export function goOnline(serverUrl: string): void {
  vi.unstubAllGlobals();
  setApiBaseUrlForTests(serverUrl);
  resetNetworkState();
}
