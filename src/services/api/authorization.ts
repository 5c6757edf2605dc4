import { ApiError } from '@/lib/api-error';
import { secureStorage } from '@/lib/secure-storage';

export const bearer = (token: string) => ({ Authorization: `Bearer ${token}` });

/** For calls that make no sense without a session. */
export async function authorization(): Promise<{ Authorization: string }> {
  const token = await secureStorage.getAuthToken();
  if (!token) throw new ApiError('Not authenticated');
  return bearer(token);
}
