import { ApiError } from './api-error';
import { isRecord } from './guards';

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
  is_active?: boolean | number;
  has_password?: boolean;
  must_complete_profile?: boolean;
  account_kind?: string | null;
}

const text = (value: unknown): string | undefined => (typeof value === 'string' && value !== '' ? value : undefined);

/** The account behind a passcode that fits several outlets (409), known while the person still chooses one. */
export function userFromPasscodeStoreChoice(error: unknown): AuthUser | null {
  if (!(error instanceof ApiError) || error.statusCode !== 409 || !isRecord(error.payload?.user)) return null;
  const { user } = error.payload;
  const [id, username] = [text(user.id), text(user.username)];
  if (!id || !username) return null;
  return {
    id,
    username,
    email: text(user.email),
    phone: text(user.phone) ?? '',
    role: text(user.role) ?? 'team_member',
    first_name: text(user.first_name),
    last_name: text(user.last_name),
    country_code: text(user.country_code),
    must_complete_profile: user.must_complete_profile === true,
    account_kind: text(user.account_kind),
  };
}
