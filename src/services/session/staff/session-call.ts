import { secureStorage } from '@/lib/access/secure-storage';
import { ApiError } from '@/lib/api/api-error';

/** Nothing of an outlet's team is asked of the server by somebody who isn't signed in. */
export async function requireSignIn(purpose: string): Promise<void> {
  if (!(await secureStorage.getAuthToken())) throw new ApiError(`You must be signed in to ${purpose}.`, 401);
}

export const pathOf = (...parts: string[]) => `/${parts.map(encodeURIComponent).join('/')}`;

export const staffPath = (storeId: string, ...parts: string[]) => pathOf('stores', storeId, 'staff', ...parts);
