import { isRecord } from '@/lib/values/guards';

/**
 * True when the answer says that the endpoint itself doesn't exist on this server, as against a record that wasn't
 * found. The feature behind it is then simply not offered.
 */
export function isMissingApiRouteError(error: unknown): boolean {
  if (!isRecord(error) || error.statusCode !== 404 || (error.payload ?? null) !== null) return false;
  const message = typeof error.message === 'string' ? error.message.toLowerCase() : '';
  return message.includes('non-json response') || message.includes('endpoint exists');
}
