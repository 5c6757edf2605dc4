/*
 * Runs the unread check against a test server as a signed-in cashier. A failed inbox fetch must
 * leave the stored count at 0, so that the next check still sees one message more than before and
 * announces it.
 */
import { expect, test } from 'vitest';
import { withSignedInCashier } from '@/services/session/testing';
import { useMessageStore } from '@/stores/message-store';
import { signIn } from '../../../server/test-client';
import { TINY } from '../../../server/testing';
import { checkUnreadMessages } from './unread-messages';

const server = withSignedInCashier();
const { storeId } = TINY;
const check = () => checkUnreadMessages({ storeId, userId: TINY.cashier.id });

test('an urgent message is announced once, also when the first try to fetch it fails', async () => {
  const owner = await signIn(server(), TINY.owner);
  await owner.post('/messages', { storeId, subject: 'Recall', body: 'Stop selling it.', priority: 'urgent' });
  server().faults.next(/\/messages\/inbox/, { kind: 'status', status: 400 });
  await expect(check()).rejects.toThrow();

  expect(await check()).toMatchObject({ subject: 'Recall' });
  // Both counts are 1 by now, so nothing counts as news.
  expect(await check()).toBeNull();
  expect(useMessageStore.getState().unreadCount).toBe(1);
});
