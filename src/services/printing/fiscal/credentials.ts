/*
 * Reads, saves and tests an outlet's fiscal credentials through the server, and fetches sample
 * details for a sandbox. Reading and saving also store the returned mode for the outlet before
 * they resolve, so a caller that awaits them continues with the mode already cached.
 */
import type { FiscalCredentials, FiscalCredentialsUpdate, FiscalTestResult } from '@/lib/fiscal/credentials';
import { apiClient } from '@/services/api';
import { cacheOutletFiscalMode } from './outlet';
import { fiscalPath } from './paths';

export interface FiscalConnectionTest {
  test: FiscalTestResult & { tested_at: string };
  credentials: FiscalCredentials | null;
}

/** What GRA hands out for trying its sandbox. */
export interface FiscalSandboxSample {
  tin: string;
  branch: string;
  security_key: string;
  key_missing: boolean;
}

export async function getFiscalCredentials(storeId: string): Promise<FiscalCredentials | null> {
  const answer = await apiClient.get<{ credentials?: FiscalCredentials | null }>(fiscalPath(storeId, 'credentials'));
  // Runs without credentials too: the mode is then passed as undefined.
  await cacheOutletFiscalMode(storeId, answer.credentials?.mode);
  return answer.credentials ?? null;
}

export async function putFiscalCredentials(storeId: string, update: FiscalCredentialsUpdate) {
  const answer = await apiClient.put<{ credentials: FiscalCredentials }>(fiscalPath(storeId, 'credentials'), update);
  // Takes the mode from the server's answer, not from the update; a rejected request never gets
  // this far and leaves the cached mode alone.
  await cacheOutletFiscalMode(storeId, answer.credentials.mode);
  return answer.credentials;
}

export async function testFiscalConnection(storeId: string): Promise<FiscalConnectionTest> {
  const answer = await apiClient.post<FiscalConnectionTest>(fiscalPath(storeId, 'credentials', 'test'), {});
  // Absent credentials become null, and the cached mode isn't touched by a test.
  return { test: answer.test, credentials: answer.credentials ?? null };
}

export const fetchGraSandboxSampleDetails = (storeId: string, mode: string): Promise<FiscalSandboxSample> =>
  apiClient.get(`${fiscalPath(storeId, 'credentials', 'sandbox-sample')}?mode=${encodeURIComponent(mode)}`);
