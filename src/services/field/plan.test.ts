/*
 * Follows a field plan all the way from the owner's requests, through the server and a pull, to
 * the home screen data of a rep. The order matters: each change is saved first, then `goalOfRep`
 * pulls and rebuilds the home, because the home shows only what has reached the device.
 */
import { expect, it, vi } from 'vitest';
import { businessDateInTimezone } from '@/lib/dates/store-timezone';
import { isoWeekdayOf } from '@/lib/field/goal-inputs';
import { beginUnsettledCycle } from '@/lib/sync/cycle/cycle-watchdog';
import { withSignedInCashier } from '@/services/session/testing';
import { pullOperations } from '@/services/sync/background-sync/pull';
import { readActiveAuthSessionContext } from '@/services/sync/background-sync/sync-session';
import { signIn } from '../../../server/test-client';
import { TINY } from '../../../server/testing';
import { buildFieldHome } from './home';

const { storeId, rep, customerId } = TINY;
const server = withSignedInCashier();

it('shows a rep what the manager planned; an emptied override gives way to the team’s goal', async () => {
  vi.spyOn(console, 'log').mockImplementation(() => {});
  const owner = await signIn(server(), TINY.owner, { storeId });
  const today = businessDateInTimezone(new Date());
  const month = today.slice(0, 7);
  const plan = `/stores/${storeId}/field-plan`;
  const product = server().store.all('products')[0]?.id;
  // Runs a real pull with the device's own session, not the owner's, and reads the goal
  // afterwards.
  const goalOfRep = async () => {
    const session = await readActiveAuthSessionContext();
    const cycle = { trigger: 'background', userRequested: false, session, token: beginUnsettledCycle() } as const;
    await pullOperations({ ...cycle, signal: new AbortController().signal });
    const home = await buildFieldHome({ storeId, agentUserId: rep.id });
    return { home, visits: home.targets.items.find(({ id }) => id === 'monthly_visits')?.goal };
  };
  const stops = [{ customer_id: customerId, planned_time: '09:30' }];
  await owner.put(`${plan}/targets`, { month, team: { visits: 70 }, agents: [{ agent_user_id: rep.id, visits: 90 }] });
  await owner.put(`${plan}/product-targets`, {
    products: [{ product_id: product, metric_type: 'units', target_value: 120 }],
  });
  // Planned for today's weekday, otherwise the home would have no stop to show.
  await owner.put(`${plan}/routes`, { agent_user_id: rep.id, weekday: isoWeekdayOf(today), stops });
  const planned = await goalOfRep();
  // The rep's own 90 goes before the team's 70.
  expect(planned.visits).toBe(90);
  expect(planned.home.focusProducts.items).toMatchObject([{ productId: product, target: 120 }]);
  expect(planned.home.route.stops).toHaveLength(1);

  // Null empties the rep's override. `team` isn't sent, and the 70 saved earlier must survive
  // that.
  await owner.put(`${plan}/targets`, { month, agents: [{ agent_user_id: rep.id, visits: null }] });
  expect((await goalOfRep()).visits).toBe(70);
});
