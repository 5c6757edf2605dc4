/*
 * Sends the sign-in, reset, onboarding and change requests of an account to the server and hands
 * the answers on. Calls for signed-out people pass SIGNED_OUT; those made within a session first
 * await requireToken and carry its result as bearer. A reset runs in three steps: request, verify,
 * then reset with the token that the second answer gave, sent without an authorization header.
 * Failures reach the caller in every case; some calls log them on the way.
 */
import { ApiError } from '@/lib/api/api-error';
import { apiClient } from '@/services/api';
import { bearer } from '@/services/api/authorization';
import { requireToken } from './session-tokens';

type Body = object;

/** For people who have no session (any more). */
const SIGNED_OUT = { withoutSession: true } as const;

/** These answer 401 for a wrong current secret too, which says nothing about the session. A reset leaves the one alone that asked. */
const OWN_UNAUTHORIZED = { skipSessionInvalidation: true } as const;

/**
 * The await inside the try matters: returning the bare promise would let a rejection pass the
 * catch unlogged. The same error object goes on, so callers can still read its status.
 */
async function logged<T>(operation: string, call: () => Promise<T>): Promise<T> {
  try {
    return await call();
  } catch (error) {
    console.error(`[AuthService] ${operation} failed:`, error);
    throw error;
  }
}

export interface PasswordLogin {
  email?: string;
  phone?: string;
  password: string;
}

/** Checks a password; the sign-in screen decides what follows, so nothing is stored. */
export function loginWithPassword({ email, phone, password }: PasswordLogin): Promise<unknown> {
  // Leaves out an identifier that is missing or empty: with email '' and phone '0241' the body is
  // { phone, password }.
  const body = { ...(email && { email }), ...(phone && { phone }), password };
  return apiClient.post('/auth/login-password', body, undefined, SIGNED_OUT);
}

/**
 * If requireToken rejects, no request is sent.
 */
export async function setPassword(body: Body, { token }: { token?: string } = {}): Promise<unknown> {
  return apiClient.post('/auth/set-password', body, bearer(await requireToken(token)), OWN_UNAUTHORIZED);
}

interface MessageAnswer {
  message?: string;
}

/**
 * The token is optional here but a required string in both resets, so a caller has to check for it
 * in between.
 */
interface VerificationAnswer {
  verification_token?: string;
}

export const requestPasswordReset = (body: Body) =>
  apiClient.post<MessageAnswer>('/auth/request-password-reset', body, undefined, SIGNED_OUT);

export const verifyPasswordReset = (body: Body) =>
  apiClient.post<VerificationAnswer>('/auth/verify-password-reset', body, undefined, SIGNED_OUT);

export function resetPassword(reset: {
  phone?: string;
  email?: string;
  verificationToken: string;
  newPassword: string;
}): Promise<unknown> {
  const { phone, email, verificationToken, newPassword } = reset;
  const body = { phone, email, verification_token: verificationToken, new_password: newPassword };
  return apiClient.post('/auth/reset-password', body, undefined, OWN_UNAUTHORIZED);
}

export const requestPasscodeReset = (phone: string) =>
  apiClient.post<MessageAnswer>('/auth/request-passcode-reset', { phone }, undefined, SIGNED_OUT);

export const verifyPasscodeReset = (phone: string, code: string) =>
  apiClient.post<VerificationAnswer>('/auth/verify-passcode-reset', { phone, code }, undefined, SIGNED_OUT);

export function resetPasscode(reset: {
  phone: string;
  verificationToken: string;
  newPasscode: string;
}): Promise<unknown> {
  const { phone, verificationToken, newPasscode } = reset;
  const body = { phone, verification_token: verificationToken, new_passcode: newPasscode };
  return apiClient.post('/auth/reset-passcode', body, undefined, OWN_UNAUTHORIZED);
}

export const completeOnboarding = (body: Body) =>
  logged('completeOnboarding', async () =>
    apiClient.post('/auth/complete-onboarding', body, bearer(await requireToken()), OWN_UNAUTHORIZED),
  );

export const updatePassword = (body: Body) =>
  logged('updatePassword', async () =>
    apiClient.patch('/auth/change-password', body, bearer(await requireToken()), OWN_UNAUTHORIZED),
  );

export const updatePasscode = (body: Body, { token }: { token?: string } = {}) =>
  logged('updatePasscode', async () =>
    apiClient.patch('/auth/change-passcode', body, bearer(await requireToken(token)), OWN_UNAUTHORIZED),
  );

export interface StoreMembersAnswer {
  store: { id: string; name: string; [member: string]: unknown };
  members: { id: string; [member: string]: unknown }[];
}

/** Who may sign in at the outlet with this code. */
export const getStoreMembers = (storeCode: string) =>
  logged('getStoreMembers', () =>
    apiClient.get<StoreMembersAnswer>(`/auth/store/${encodeURIComponent(storeCode)}/members`, undefined, SIGNED_OUT),
  );

/**
 * Rejects at once with status 410 and sends nothing; being async, it never throws synchronously.
 */
export async function deleteStore(_storeId: string): Promise<never> {
  throw new ApiError('Store delete is gone. Request a scheduled close instead.', 410);
}
