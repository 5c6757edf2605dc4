/*
 * Takes a former sales rep through the whole restore against the test server: remove them, invite
 * them again, hand the refusal to `offerRestore`, and read what is said last.
 */
import { expect, it } from 'vitest';
import { answerSheet, registerActionSheet } from '@/components/overlays/alerts';
import { staffService } from '@/services/session/staff';
import { withSignedInCashier } from '@/services/session/testing';
import { TINY } from '../../../server/testing';
import { offerRestore } from './earlier-member';

const { storeId, cashier, rep } = TINY;
const server = withSignedInCashier();

it('says that a sales rep who is taken back needs a van', async () => {
  server().store.change({}, (write) => write.put('store_members', { id: cashier.memberId, role: 'owner' }));
  await staffService.removeMember(storeId, rep.memberId);
  const said: (string | undefined)[] = [];
  registerActionSheet((request) => {
    if (!request) return;
    said.push(request.message);
    // Presses the last button of each sheet. On the question that has to be the one that restores,
    // or the advice about the van never comes.
    answerSheet(request, request.buttons.at(-1));
  });
  const refusal = staffService.sendInvitation(storeId, { userId: rep.id, role: 'team_member' });
  await offerRestore(await refusal.catch((error) => error), storeId, () => {});
  expect(said.at(-1)).toContain('They have no van yet.');
});
