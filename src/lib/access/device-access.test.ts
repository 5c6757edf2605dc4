/*
 * Pins how a refused request is sorted into a device problem, an outlet problem or a plain lack of
 * permission, and how the notice for it is worded. The cases build real ApiError objects or bare
 * payloads and pass them to the pure functions of device-access, so no set-up or order is needed.
 */
import { expect, it } from 'vitest';
import { ApiError, type ApiErrorPayload } from '@/lib/api/api-error';
import { deviceDenialReason, isInfrastructureForbidden, rbacDeniedNotice } from './device-access';

/**
 * Puts the reason last and the body before it, so a case can make the two disagree.
 */
const refused = (statusCode: number, reason?: string, payload?: ApiErrorPayload) =>
  new ApiError('No', statusCode, undefined, payload, reason);

// The error's own reason wins and the body is read only when it is empty: "suspended" hides
// "device_blocked" in the body, while "" lets "device_pending" through.
it.each<[string, unknown, string | null]>([
  ['a blocked device', refused(403, 'device_blocked'), 'device_blocked'],
  ['a reason that a newer server invents', refused(403, 'device_stolen'), 'device_stolen'],
  ['the reason in the body alone', refused(403, '', { reason: 'device_pending' }), 'device_pending'],
  ['a lost membership', refused(403, 'suspended', { reason: 'device_blocked' }), null],
  ['another status', refused(401, 'device_blocked'), null],
  ['an error without an answer', new Error('device_blocked'), null],
])('device denial: %s', (_case, error, expected) => {
  expect(deviceDenialReason(error)).toBe(expected);
});

// The query is cut before matching, and "bootstrap" must end the path or be followed by a slash,
// so "bootstrapped" fails. An allowlist refusal is no infrastructure reason here, though it does
// end sync.
it.each<[string, ApiErrorPayload | undefined, boolean]>([
  ['/sync/push?store_id=1', undefined, true],
  ['/stores/s1/bootstrap/status', undefined, true],
  ['/stores/s1/bootstrapped', undefined, false],
  ['/products', { reason: 'device_required' }, true],
  ['/products', { reason: 'device_allowlist' }, false],
  ['/products', { code: 'SALES_REPS_OUTLET_UNAVAILABLE' }, true],
  ['/products', { error: 'No store associated with this user' }, true],
  ['/products', { error: 'Forbidden' }, false],
])('a refusal of %s with %o is about the device or outlet: %s', (path, payload, expected) => {
  expect(isInfrastructureForbidden(path, payload)).toBe(expected);
});

it('words a refusal by what the server explains, not by its generic words', () => {
  expect(rbacDeniedNotice({ message: 'Forbidden', error: '  Ask your manager. ', permission: 'sales:void' })).toEqual({
    permission: 'sales:void',
    message: 'Ask your manager.',
  });
  // Trimmed and lowercased, " UNAUTHORIZED " is one of the generic words, so no message is left.
  expect(rbacDeniedNotice({ error: ' UNAUTHORIZED ' })).toEqual({ permission: null, message: undefined });
  expect(rbacDeniedNotice({ code: 'merchant_kyc_required', error: 'forbidden' })).toMatchObject({
    title: 'Verification required',
    message: 'Business identity verification must be approved before this action.',
  });
});
