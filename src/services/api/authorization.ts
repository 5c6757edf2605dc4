import { secureStorage } from '@/lib/access/secure-storage';
import { ApiError } from '@/lib/api/api-error';

export const bearer = (token: string) => ({ Authorization: `Bearer ${token}` });

/** For calls that make no sense without a session. */
export async function authorization(): Promise<{ Authorization: string }> {
  const token = await secureStorage.getAuthToken();
  if (!token) throw new ApiError('Not authenticated');
  return bearer(token);
}
