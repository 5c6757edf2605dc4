import { ApiError } from '@/lib/api/api-error';
import { isRecord } from '@/lib/values/guards';
import { filledText } from '@/lib/values/server-row';

/** The signed-in account, as the server and the local `users` table name its fields. */
export interface AuthUser {
  id: string;
  username: string;
  /** Empty when the account has none. */
  phone: string;
  /** The account's own role; what somebody may do at an outlet follows from their membership. */
  role: string;
  email?: string | null;
  first_name?: string | null;
  last_name?: string | null;
  country_code?: string | null;
  is_active?: boolean;
  has_password?: boolean;
  must_complete_profile?: boolean;
  account_kind?: string | null;
}

/** Reads an account from an answer or a `users` row; null when it doesn't say whose it is. */
export function parseAuthUser(value: unknown): AuthUser | null {
  if (!isRecord(value) || typeof value.id !== 'string' || value.id === '') return null;
  return {
    id: value.id,
    username: filledText(value.username) ?? '',
    phone: filledText(value.phone) ?? '',
    role: filledText(value.role) ?? '',
    email: filledText(value.email),
    first_name: filledText(value.first_name),
    last_name: filledText(value.last_name),
    country_code: filledText(value.country_code),
    is_active: value.is_active !== false && value.is_active !== 0,
    has_password: typeof value.has_password === 'boolean' ? value.has_password : undefined,
    must_complete_profile: value.must_complete_profile === true,
    account_kind: filledText(value.account_kind),
  };
}

/** The account behind a passcode that fits several outlets (409), known while the person still chooses one. */
export function userFromPasscodeStoreChoice(error: unknown): AuthUser | null {
  if (!(error instanceof ApiError) || error.statusCode !== 409) return null;
  const user = parseAuthUser(error.payload?.user);
  return user?.username ? { ...user, role: user.role || 'team_member' } : null;
}
