import Constants from 'expo-constants';
import { LOCAL_SERVER_PORT } from '@/constants/deployment';

/** In a development build the bundle comes from the developer's machine, so its server is on the same host. */
export function localServerUrl(): string | null {
  if (!__DEV__) return null;
  const host = Constants.expoConfig?.hostUri?.split(':')[0] ?? 'localhost';
  return `http://${host}:${LOCAL_SERVER_PORT}`;
}
