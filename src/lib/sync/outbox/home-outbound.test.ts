/*
 * Checks which unsent changes are listed for a given outlet and viewer, and which state is shown
 * beside them. The cases change one thing at a time in a shared row and view.
 */
import { expect, it } from 'vitest';
import { type HomeOutboundView, homeOutboundRowState, homeOutboundVisible } from './home-outbound';

const row = {
  entity_type: 'customers',
  entity_id: 'c1',
  payload: JSON.stringify({ store_id: 'Shop-A', created_by_user_id: 'Kofi' }),
  created_by_user_id: null,
  retry_policy_reason: null,
};
const nameless = { ...row, payload: '{}' };
/**
 * Its payload still names the open outlet, so only the reason hides it, and only because the test
 * passes false for willUpload.
 */
const held = { ...row, retry_policy_reason: 'store_session_mismatch' as const };
/**
 * The open outlet matches the row's Shop-A only once case and blanks are normalised. Another
 * outlet syncs, so a row that names none falls to shop-b.
 */
const view: HomeOutboundView = { openStoreId: ' SHOP-a ', syncStoreId: 'shop-b', visibility: 'store' };

it.each([
  ['a change of the open outlet', row, view, true],
  ['a change of another outlet', row, { ...view, openStoreId: 'shop-b' }, false],
  ['a change that names no outlet, while another one syncs', nameless, view, false],
  ['a change that names no outlet, of the one that syncs', nameless, { ...view, syncStoreId: 'Shop-A' }, true],
  ['a change held for another outlet', held, view, false],
  ['the viewer’s own change', row, { ...view, visibility: 'own', viewerUserId: 'KOFI ' }, true],
  ['somebody else’s change', row, { ...view, visibility: 'own', viewerUserId: 'ama' }, false],
  ['any change to a viewer who isn’t known', row, { ...view, visibility: 'own' }, false],
] as const)('lists %s or not', (_what, queued, seenFrom, isShown) => {
  expect(homeOutboundVisible(queued, false, seenFrom)).toBe(isShown);
});

it('calls a change that nothing will send held', () => {
  expect(homeOutboundRowState({ syncStatus: 'pending', willUpload: false })).toBe('stopped');
  expect(homeOutboundRowState({ syncStatus: 'pending', willUpload: true })).toBe('waiting');
  // The processing status is looked at first, so willUpload no longer counts.
  expect(homeOutboundRowState({ syncStatus: 'processing', willUpload: false })).toBe('uploading');
});
