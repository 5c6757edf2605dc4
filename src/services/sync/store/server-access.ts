/*
 * Builds the headers, paths and queries of requests to the server about one outlet, and keeps no
 * state between calls.
 */
import { getOrCreateDeviceId } from '@/lib/access/device-utils';
import { buildStoreProtocolHeaders } from '@/lib/sync/store-protocol';
import { authorization } from '@/services/api/authorization';

/** Headers of requests for an outlet's whole data. A device that can't name itself is served all the same. */
export async function snapshotAccess(): Promise<{ headers: Record<string, string>; deviceId: string | null }> {
  const authorized = await authorization();
  // A failed lookup becomes null, and spreading null below adds nothing, so the header is left out
  // rather than sent empty.
  const deviceId = await getOrCreateDeviceId().catch(() => null);
  const headers = buildStoreProtocolHeaders({
    ...authorized,
    Accept: 'application/json',
    ...(deviceId && { 'X-Device-Id': deviceId }),
  });
  return { headers, deviceId };
}

export const outletPath = (storeId: string, rest = '') => `/stores/${encodeURIComponent(storeId)}${rest}`;

export function withQuery(path: string, query: Readonly<Record<string, string | null | undefined>>): string {
  // Null, undefined and empty values drop out: { a: 'x y', b: '' } on /p gives /p?a=x%20y. Keys go
  // in unencoded.
  const given = Object.entries(query).flatMap(([key, value]) => (value ? [`${key}=${encodeURIComponent(value)}`] : []));
  return given.length > 0 ? `${path}?${given.join('&')}` : path;
}
