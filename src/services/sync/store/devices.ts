/*
 * Creates codes for an outlet's devices, lists the devices and revokes them, all by requests to
 * the server. The authorization is fetched before the `try`, so its failure reaches the caller
 * without a log line here, whereas a failed request is logged and thrown on.
 */
import { ApiError } from '@/lib/api/api-error';
import type { ServerRow } from '@/lib/values/server-row';
import { apiClient } from '@/services/api';
import { authorization } from '@/services/api/authorization';
import { outletPath } from './server-access';

// The devices that may work with an outlet. Their records are the server's and pass through as they come.

export async function generateAuthCode(storeId: string, expiresInHours = 24): Promise<unknown> {
  const headers = await authorization();
  try {
    return await apiClient.post(outletPath(storeId, '/devices/generate-code'), { expiresInHours }, headers);
  } catch (error) {
    console.error('Failed to generate auth code:', error);
    throw error;
  }
}

export async function getAuthorizedDevices(storeId: string): Promise<ServerRow[]> {
  const headers = await authorization();
  try {
    const answer = await apiClient.get<{ devices?: ServerRow[] } | undefined>(outletPath(storeId, '/devices'), headers);
    // An answer without a body or without `devices` reads as an empty list.
    return answer?.devices ?? [];
  } catch (error) {
    // A 404 means no devices and isn't logged. Other statuses, and errors that aren't an
    // `ApiError`, go on to the caller.
    if (error instanceof ApiError && error.statusCode === 404) return [];
    console.error('Failed to get authorized devices:', error);
    throw error;
  }
}

export async function revokeDevice(storeId: string, deviceId: string): Promise<void> {
  const headers = await authorization();
  try {
    // Encoded, so that a slash or question mark in the id stays part of this path segment.
    await apiClient.delete(outletPath(storeId, `/devices/${encodeURIComponent(deviceId)}`), undefined, headers);
  } catch (error) {
    console.error('Failed to revoke device:', error);
    throw error;
  }
}
