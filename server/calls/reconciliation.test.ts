/*
 * Runs the reconciliation calls against a fresh test server for each test, with the owner signed
 * in beforehand. Cash counts are put straight into the store, then read back over HTTP as "money"
 * issues. The tests cover repeated and outdated reviews, and who may see whose differences.
 */
import { afterEach, beforeEach, expect, it } from 'vitest';
import { signIn, type TestClient } from '../test-client';
import { startTestServer, type TestServer, TINY } from '../testing';

const { storeId, rep, cashier } = TINY;
const path = `/stores/${storeId}/reconciliation`;

let server: TestServer;
let owner: TestClient;
beforeEach(async () => {
  server = await startTestServer();
  owner = await signIn(server, TINY.owner, { storeId });
});
afterEach(() => server.stop());

/**
 * Writing the same id again replaces the variance, which is how a test changes a count after its
 * review.
 */
const count = (id: string, seller_user_id: string, cash_variance_cents: number) =>
  server.store.change({}, (write) =>
    write.put('cash_ups', {
      ...{ id, store_id: storeId, seller_user_id, cash_variance_cents, cash_expected_cents: 5000 },
      ...{ server_expected_cents: 5000, period_end: new Date().toISOString() },
    }),
  );
const money = async (client = owner, query = '') =>
  (await client.get(`${path}${query}`)).issues.filter((issue: { area: string }) => issue.area === 'money');

it('writes a review once however often it is sent, and says when the records moved on', async () => {
  count('a', cashier.id, -2000);
  const { revision, canReview } = await owner.get(path);
  expect(canReview).toBe(true);
  const [issue] = await money();
  expect(issue).toMatchObject({ kind: 'difference', difference: -2000 });
  const review = { issueKey: issue.key, status: 'explained', reason: 'Change for the market woman', references: [] };
  // Both sends carry the same requestId, so the second must not add a row.
  for (let tries = 0; tries < 2; tries++)
    await owner.post(`${path}/reviews`, { requestId: 'one', revision, ...review });
  expect(server.store.all('reconciliation_reviews')).toHaveLength(1);
  expect((await money())[0].review).toMatchObject({ status: 'explained', changed: false });

  // The count moves from -2000 to -3000 after the review: the explanation stays, but is marked as
  // changed.
  count('a', cashier.id, -3000);
  expect((await money())[0].review).toMatchObject({ status: 'explained', changed: true });
  expect((await owner.get(path)).changedSinceReview).toBe(true);
});

it('tells a sales rep only of their own work, whoever they ask for', async () => {
  count('theirs', cashier.id, -2000);
  count('own', rep.id, -500);
  const asRep = await signIn(server, rep, { storeId });
  // Naming the cashier is neither obeyed nor refused; the rep still gets just their own -500.
  for (const query of ['', `?repId=${cashier.id}`])
    expect((await money(asRep, query)).map((issue: { difference: number }) => issue.difference)).toEqual([-500]);
  expect(await money(owner, `?repId=${rep.id}`)).toHaveLength(1);
  expect(await money()).toHaveLength(2);
  const asCashier = await signIn(server, cashier, { storeId });
  await expect(asCashier.get(path)).rejects.toMatchObject({ status: 403 });
  // A rep may read but not review, and the refusal is a 403 even with an empty body.
  await expect(asRep.post(`${path}/reviews`, {})).rejects.toMatchObject({ status: 403 });
});
