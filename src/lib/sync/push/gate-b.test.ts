/*
 * Follows a held row from the push answer to its release. An answer is classed as a wait or not,
 * withGateBWaitingMeta puts a note of the wait into the row's payload, and
 * matchesGateBReleaseEvent finds that note again to decide whether an event lets the row go.
 * Beside this path stand two related questions: who wrote a queued row, and which rows are frozen
 * when somebody loses access. The tests share small builders but no changing state, so they can
 * run in any order.
 */
import { describe, expect, it } from 'vitest';
import { confirmQueueRowAuthor, decodeOutboxAuthorTokenClaims } from '../outbox/row-author';
import { classifyMembershipLossRow } from '../review/membership-loss';
import { classifyGateBWaitingResult, type GateBWaitingMeta, gateBBackoffSeconds, withGateBWaitingMeta } from './gate-b';
import { type GateBReleaseEvent, matchesGateBReleaseEvent } from './gate-b-release';
import type { PushResult } from './push-result';

/**
 * The fields come last, so a case can turn even `success` around.
 */
const refusal = (fields: Partial<PushResult>): PushResult => ({ id: 'q', success: false, ...fields });

describe('a push answer that lets a row wait', () => {
  it('names what releases the row, by itself or by its code', () => {
    // No `released_by` here: the code alone makes it a wait, and the release falls back to the
    // author's sign-in.
    expect(classifyGateBWaitingResult(refusal({ code: 'CASH_UP_NOT_SELF', author_user_id: ' U1 ' }))).toMatchObject({
      releasedBy: 'author_sign_in',
      code: 'CASH_UP_NOT_SELF',
      authorUserId: 'u1',
    });
    // The other way round, a named release is enough without any code.
    expect(classifyGateBWaitingResult(refusal({ released_by: ' Parent_Sync ' }))).toMatchObject({
      releasedBy: 'parent_sync',
      code: null,
    });
  });

  it.each<Partial<PushResult>>([
    { success: true },
    { non_retriable: true },
    { needs_review: true },
    { retryable: false },
    { reason: 'store_session_mismatch' },
  ])('is none with %j', (fields) => {
    // This code alone would mean a wait, so null can only come from the field under test. Those
    // checks must stay ahead of the look at the code.
    expect(classifyGateBWaitingResult(refusal({ code: 'AUTHOR_UNVERIFIED', ...fields }))).toBeNull();
  });

  it('is none for an ordinary refusal', () => {
    expect(classifyGateBWaitingResult(refusal({ code: 'VERSION_CONFLICT' }))).toBeNull();
  });

  it('holds the row longer each time', () => {
    // The retry count is the place in the list of holds: 2 gives 60 and 7 gives 1920. Beyond the
    // end the last hold stays, so 100 gives 3600, while null and -1 get the first.
    expect([null, -1, 1, 2, 7, 8, 100].map(gateBBackoffSeconds)).toEqual([30, 30, 30, 60, 1920, 3600, 3600]);
  });
});

/**
 * Strips the base64 padding, so the decoder has to manage without it.
 */
const token = (claims: unknown) => `${btoa(JSON.stringify(claims)).replaceAll('=', '')}.signature`;

/**
 * The payload is stored as JSON text, and `created_at` has a space and no zone. The cutoff cases
 * below need it to mean the same instant as their ISO time.
 */
const row = (payload: object, fields: { token?: string; createdBy?: string; type?: string } = {}) => ({
  entity_type: fields.type ?? 'customers',
  payload: JSON.stringify(payload),
  created_by_user_id: fields.createdBy ?? null,
  outbox_author_token: fields.token ?? null,
  created_at: '2026-03-05 10:00:00',
  client_timestamp: null,
});

describe('the author of a row', () => {
  // U1 and u1 count as one person. Two different ids make the row ambiguous wherever they stand:
  // in the last case the cashier sits in JSON text within the payload and disagrees with
  // `created_by_user_id`.
  it.each([
    ['nobody', row({ name: 'Ama' }), 'unknown'],
    ['the payload and the token alike', row({ user_id: 'U1' }, { token: token({ sub: 'u1' }) }), 'confirmed'],
    ['two people', row({ cashier_id: 'u1', user_id: 'u2' }), 'ambiguous'],
    ['the sale inside', row({ transaction: '{"cashier_id":"u2"}' }, { createdBy: 'u1' }), 'ambiguous'],
  ])('named by %s', (_who, queued, status) => {
    expect(confirmQueueRowAuthor(queued).status).toBe(status);
  });

  it('is read from the token’s first part, whatever is wrong with the token', () => {
    const claims = { userId: 'u1', storeId: 's1' };
    expect(decodeOutboxAuthorTokenClaims(token({ user_id: 'U1', store_id: 's1' }))).toEqual(claims);
    // No dot, padding kept, and the user under `sub`: still the same claims.
    expect(decodeOutboxAuthorTokenClaims(btoa('{"sub":"u1","store_id":"s1"}'))).toEqual(claims);
    // An empty text, bad base64, a list instead of an object, text that is no JSON, and a number:
    // the answer is empty claims, not an exception.
    for (const broken of ['', '%%%.x', token(['u1']), btoa('no json'), 7]) {
      expect(decodeOutboxAuthorTokenClaims(broken)).toEqual({ userId: null, storeId: null });
    }
  });
});

describe('what releases a waiting row', () => {
  // By default the row waits for a sign-in with nobody known as its author. `meta` comes last, so
  // each case states only what differs.
  const waiting = (meta: Partial<GateBWaitingMeta>, payload: object = {}) =>
    row(
      withGateBWaitingMeta(payload, {
        released_by: 'author_sign_in',
        code: null,
        reason: null,
        waiting_since: '2026-03-05T10:00:00.000Z',
        author_user_id: null,
        denied_user_id: null,
        denied_store_id: null,
        denied_token_iat: null,
        parent_entity_type: null,
        parent_entity_id: null,
        ...meta,
      }),
    );

  const signIn = (fields: object = {}) => ({ kind: 'author_sign_in', userId: 'U1', ...fields }) as const;
  // `forceAllForUser` doesn't open a row that names another author. A denied user needs a newer
  // token: 2000 against the denied 1000 releases, while a sign-in that carries no `tokenIat`
  // doesn't.
  const cases: [what: string, meta: Partial<GateBWaitingMeta>, event: GateBReleaseEvent, released: boolean][] = [
    ['its author', { author_user_id: 'u1' }, signIn(), true],
    ['never somebody else', { author_user_id: 'u2' }, signIn({ forceAllForUser: true }), false],
    ['anybody, when no author is known', {}, signIn({ forceAllForUser: true }), true],
    ['not the session that was denied', { author_user_id: 'u1', denied_user_id: 'u1' }, signIn(), false],
    [
      'a new session of the one denied',
      { author_user_id: 'u1', denied_user_id: 'u1', denied_token_iat: 1000 },
      signIn({ tokenIat: 2000 }),
      true,
    ],
    ['not another outlet', { author_user_id: 'u1' }, signIn({ storeId: 'other' }), false],
    [
      'its outlet, opened',
      { released_by: 'outlet_open', denied_store_id: 'b' },
      { kind: 'store_switch', storeId: 'A' },
      true,
    ],
    [
      'not the outlet that was open already',
      { released_by: 'store_switch', denied_store_id: 'a' },
      { kind: 'store_switch', storeId: 'a', previousStoreId: 'a' },
      false,
    ],
    ['a changed membership', { released_by: 'manager_release' }, { kind: 'membership_event' }, true],
    ['the author’s membership', { author_user_id: 'u1' }, { kind: 'membership_event', userId: 'u1' }, true],
    ['no membership of others', { author_user_id: 'u1' }, { kind: 'membership_event' }, false],
    ['nothing, for an unknown kind', { released_by: 'full_moon' }, { kind: 'manager_release' }, false],
  ];
  it.each(cases)('%s', (_what, meta, event, released) => {
    // The outlet is 'a' throughout. In the case with `storeId: 'other'` the note names no denied
    // outlet, so this argument is what the sign-in disagrees with.
    expect(matchesGateBReleaseEvent(waiting(meta), event, 'a')).toBe(released);
  });

  it('is its own parent, told by id before table', () => {
    // The note names no parent, so it has to be found through the payload's `sale_id`.
    const ofSale = waiting({ released_by: 'parent_sync' }, { sale_id: 'S1' });
    const pulled = (entityIds: string[], entityTypes: string[]) =>
      ({ kind: 'parent_sync', entityIds, entityTypes }) as const;
    expect(matchesGateBReleaseEvent(ofSale, pulled(['s1'], []), null)).toBe(true);
    // Once ids are given they decide: the right table doesn't make up for the wrong id.
    expect(matchesGateBReleaseEvent(ofSale, pulled(['s2'], ['sales']), null)).toBe(false);
    expect(matchesGateBReleaseEvent(ofSale, pulled([], ['transactions']), null)).toBe(true);
    expect(matchesGateBReleaseEvent(ofSale, pulled([], ['products']), null)).toBe(false);
    // With no parent named in note or payload, a pull of whatever records releases the row.
    expect(matchesGateBReleaseEvent(waiting({ released_by: 'parent_record' }), pulled(['s2'], ['sales']), null)).toBe(
      true,
    );
  });

  it('is nothing when the row has no note', () => {
    // The right author and the forced release don't help: without a note the row isn't waiting.
    expect(matchesGateBReleaseEvent(row({ user_id: 'u1' }), signIn({ forceAllForUser: true }), null)).toBe(false);
  });
});

describe('when somebody loses access', () => {
  // Exactly the moment `row` was created. The cutoff itself still freezes, and one millisecond
  // later the row counts as written before it.
  const cutoff = '2026-03-05T10:00:00.000Z';
  const own = row({ user_id: 'u1' });
  it.each([
    ['freezes their row from that moment on', own, 'U1', cutoff, undefined],
    ['keeps an earlier one', own, 'u1', '2026-03-05T10:00:00.001Z', 'pre_cutoff'],
    ['keeps a colleague’s', row({ user_id: 'u2' }), 'u1', cutoff, 'colleague_author'],
    ['keeps one that names two people', row({ cashier_id: 'u1', user_id: 'u2' }), 'u1', cutoff, 'ambiguous_author'],
    ['keeps one without an author', row({}), 'u1', cutoff, 'unknown_author'],
    ['keeps all without a cutoff', own, 'u1', 'soon', 'missing_cutoff'],
    ['keeps all when nobody is named', own, ' ', cutoff, 'missing_affected_user'],
    ['keeps one without a time', { ...own, created_at: null }, 'u1', cutoff, 'invalid_row_timestamp'],
  ])('%s', (_what, queued, affectedUserId, cutoffAt, why) => {
    const verdict = classifyMembershipLossRow(queued, { affectedUserId, cutoffAt });
    // A case without a `why` is the one that expects the freeze.
    expect(verdict).toMatchObject(why ? { action: 'keep_recoverable', why } : { action: 'freeze_non_retriable' });
  });
});
