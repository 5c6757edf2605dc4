/*
 * Fetches the signed-in user's merchants from the server, drops entries that are no records, and
 * saves the identity of the rest on the device before handing them back.
 */
import { isRecord } from '@/lib/values/guards';
import type { ServerRow } from '@/lib/values/server-row';
import { apiClient } from '@/services/api';
import { persistMerchantIdentityLocally } from './local-identity';

let underWay: Promise<ServerRow[]> | null = null;

/** The merchants of the signed-in user. Their names are kept for offline use. Who asks meanwhile shares the answer. */
export function listMyMerchants(options?: { suppressPermissionDenied?: boolean }): Promise<ServerRow[]> {
  // Options of a later caller are ignored while a request runs. Once it settles, even by failing,
  // the next call asks afresh.
  underWay ??= fetchMyMerchants(options).finally(() => {
    underWay = null;
  });
  return underWay;
}

async function fetchMyMerchants({
  suppressPermissionDenied,
}: {
  suppressPermissionDenied?: boolean;
} = {}): Promise<ServerRow[]> {
  const answer = await apiClient.get<{ merchants?: unknown } | undefined>('/merchants/mine', undefined, {
    suppressPermissionDenied,
  });
  const merchants = Array.isArray(answer?.merchants) ? answer.merchants.filter(isRecord) : [];
  await Promise.all(merchants.map(persistMerchantIdentityLocally));
  return merchants;
}
