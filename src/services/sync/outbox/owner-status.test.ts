/*
 * Checks, against a test database, what syncService tells people about uploads: the list on
 * screen, the figures for support, the count of sales that nobody will send and the text an owner
 * can share. Each case first queues rows or writes app state, then reads the result back through
 * the same service. Ages are given in seconds before now where only order or waiting time matters,
 * and as fixed dates where the finished text is compared.
 */
import { beforeEach, describe, expect, it } from 'vitest';
import { getLocalDb } from '@/db';
import { useTestDb } from '@/db/testing';
import { lastSuccessfulSyncAtKeyForStore, SYNC_STATUS_KEYS } from '@/lib/sync/cycle/status-keys';
import { syncService } from './index';
import { queueRow, secondsAgo, syncAs } from './testing';

const STORE = 'a0000000-0000-4000-8000-000000000001';
const OTHER_STORE = 'a0000000-0000-4000-8000-000000000002';

useTestDb();
// The share text depends on this: the time of the last successful sync is kept under a key made
// from the open outlet's id.
beforeEach(() => syncAs(STORE));

describe('the list of uploads', () => {
  // The name in the payload comes back as entityLabel, which is how the cases tell rows apart.
  const customer = (name: string, storeId = STORE) => ({ payload: { store_id: storeId, name } });

  it('shows what failed first, then what is on its way, each the oldest first', async () => {
    // Yaw has waited longest, 50 seconds, and still comes last: rows that merely wait follow the
    // failed ones and those being sent.
    await queueRow({ ...customer('Yaw'), created_at: secondsAgo(50) });
    await queueRow({
      ...customer('Esi'),
      sync_status: 'failed',
      last_error: 'TypeError: x',
      created_at: secondsAgo(10),
    });
    await queueRow({ ...customer('Abena'), sync_status: 'processing', created_at: secondsAgo(30) });
    // After six refusals the row no longer goes out by itself, so willUpload is false and somebody
    // has to choose an action. Esi's row failed too, but sets no refusals and will be tried again.
    await queueRow({ ...customer('Kojo'), sync_status: 'failed', push_attempts: 6, created_at: secondsAgo(20) });
    await queueRow({ ...customer('Done'), sync_status: 'synced' });
    const { items, truncated } = await syncService.listOutboundStatusItems();
    expect(truncated).toBe(false);
    // Kojo failed 20 seconds ago and Esi 10, so Kojo leads. Abena's row is already being sent,
    // which also reads as false here. The synced row is left out.
    expect(items.map(({ entityLabel, willUpload }) => [entityLabel, willUpload])).toEqual([
      ['Kojo', false],
      ['Esi', true],
      ['Abena', false],
      ['Yaw', true],
    ]);
    // The raw error, a TypeError, must not reach the reader; a plain sentence takes its place.
    expect(items[1]).toMatchObject({
      hold: null,
      detail: 'Changed\nThe server could not accept this change. Retry, or contact support if it keeps failing.',
    });
    expect(items[0]?.hold?.actions.map(({ id }) => id)).toEqual(['send_again', 'dont_send']);
    // Four rows are open, so a limit of three leaves one out and the list has to say so.
    expect((await syncService.listOutboundStatusItems(3)).truncated).toBe(true);
  });

  it('offers nobody to give up money', async () => {
    // Six refusals hold this row just like the customer change above, but for this type of record
    // the choice not to send is missing.
    await queueRow({
      entity_type: 'credit_transactions',
      payload: { store_id: STORE },
      sync_status: 'failed',
      last_error: 'No.',
      push_attempts: 6,
    });
    const { items } = await syncService.listOutboundStatusItems();
    expect(items[0]?.hold?.actions.map(({ id }) => id)).toEqual(['send_again']);
  });

  it('shows an outlet its own changes, and one person only theirs', async () => {
    await queueRow({ ...customer('Ours'), created_by_user_id: 'ama' });
    await queueRow({ ...customer('Ours too'), created_by_user_id: 'kofi' });
    await queueRow(customer('Theirs', OTHER_STORE));
    // Labels are sorted, so these checks tell which rows are shown and not in what order. The
    // options are spread last and could replace the scope.
    const names = async (options: Parameters<typeof syncService.listOutboundStatusItems>[1]) => {
      const { items } = await syncService.listOutboundStatusItems(10, { scopeStoreId: STORE, ...options });
      return items.map(({ entityLabel }) => entityLabel).sort();
    };
    // With no viewer named, both authors of this outlet appear and the other outlet's row stays
    // hidden.
    expect(await names({})).toEqual(['Ours', 'Ours too']);
    expect(await names({ homeVisibility: 'own', homeViewerUserId: 'ama' })).toEqual(['Ours']);
  });
});

it('tells support what is stuck and since when', async () => {
  const db = await getLocalDb();
  const failedAt = secondsAgo(60);
  await queueRow({ sync_status: 'failed', last_error: 'no such column: town', retry_count: 7, created_at: failedAt });
  // Only the first counts as given up on a schema fault: it has a missing table and 6 replays. The
  // second has the same fault but just 2 replays, and the third has 9 but failed for another
  // reason.
  await db.runRowsAsync('INSERT INTO sync_dead_letters (id, error_message, replay_count) VALUES (?, ?, ?)', [
    ['given-up', 'no such table: books', 6],
    ['still-tried', 'no such table: books', 2],
    ['other', 'disk full', 9],
  ]);
  // The server's time is 30 seconds after the push, which gives a skew of 30,000 ms. A duration
  // that isn't a number has to come out as null.
  await syncService.setAppStateEntries([
    { key: SYNC_STATUS_KEYS.LAST_PUSH_AT, value: '2026-01-01T00:00:00.000Z' },
    { key: SYNC_STATUS_KEYS.LAST_SERVER_TIMESTAMP, value: '2026-01-01T00:00:30.000Z' },
    { key: SYNC_STATUS_KEYS.LAST_PUSH_DURATION_MS, value: 'soon' },
  ]);
  expect(await syncService.getDiagnosticsSnapshot()).toMatchObject({
    queueDepth: 1,
    maxRetryCount: 7,
    oldestPendingAt: failedAt,
    lastFailureMessage: 'no such column: town',
    lastPushDurationMs: null,
    clockSkewMs: 30_000,
    dlqSchemaFaultExhausted: 1,
  });
  // The server's time is still stored, but with no push time to compare it with the skew is
  // unknown, so null and not 0.
  await syncService.setAppStateEntries([{ key: SYNC_STATUS_KEYS.LAST_PUSH_AT, value: null }]);
  expect(await syncService.getDiagnosticsSnapshot()).toMatchObject({ lastPushAt: null, clockSkewMs: null });
});

it('counts sales that nobody will send', async () => {
  const db = await getLocalDb();
  // The last two values are synced and upload_intent. A sale drops out of the count when either is
  // 1, which leaves 'orphan' and 'queued'.
  await db.runRowsAsync('INSERT INTO transactions (id, store_id, synced, upload_intent) VALUES (?, ?, ?, ?)', [
    ['orphan', STORE, 0, 0],
    ['made-here', STORE, 0, 1],
    ['sent', STORE, 1, 0],
    ['queued', STORE, 0, 0],
  ]);
  // Filed under outlet and sale id together, the longer of the two forms that the count has to
  // recognise. This takes 'queued' out and leaves one.
  await queueRow({ entity_type: 'transactions', entity_id: `${STORE}:queued` });
  expect(await syncService.countUnconfirmedLocalOrphans()).toBe(1);
});

it('writes it all down for the owner to share', async () => {
  // Held after six server faults, the row is expected under failed and not under needs review.
  await queueRow({
    id: 'r1',
    entity_type: 'transactions',
    entity_id: 'sale-1',
    operation: 'create',
    sync_status: 'failed',
    retry_policy_reason: 'server_fault',
    last_error: 'Server fault',
    push_attempts: 6,
    created_at: '2026-03-01T09:00:00.000Z',
    payload: { store_id: STORE },
  });
  // A start time this far back brings up the warning about stuck uploads, which quotes it. The
  // row's id isn't set here, so its line is matched by a pattern.
  await queueRow({ sync_status: 'processing', processing_started_at: '2026-03-01T09:30:00.000Z', payload: '{}' });
  // The error is 200 characters long: the line on the last failure keeps all of it, the activity
  // line cuts it to 120.
  await syncService.logSyncAudit({
    trigger: '',
    outcome: 'failed',
    queueDepthBefore: 2,
    queueDepthAfter: 2,
    processed: 0,
    succeeded: 0,
    failed: 0,
    durationMs: 80,
    timestamp: '2026-03-01T09:31:00.000Z',
    errorMessage: 'x'.repeat(200),
  });
  // Stored times are printed as they are, without being parsed, so any word will do.
  await syncService.setAppStateEntries([{ key: lastSuccessfulSyncAtKeyForStore(STORE), value: 'yesterday' }]);
  // With a signal but no message, the standing note about being behind the server is expected in
  // the text.
  const signal = { hasPendingPullSignal: true, pendingPullReason: 'push_received', pendingPullMessage: null };
  const status = await syncService.getOwnerSyncStatusSnapshot(signal);
  const text = syncService.buildOwnerSyncShareText(status, {
    storeName: 'Tiny Shop',
    appVersion: '1.2.3',
    updateId: 'abcdefghijkl',
  });
  expect(text.split('\n')).toEqual([
    'Vesk POS — Sync Status (owner share)',
    `Generated: ${status.generatedAt}`,
    'Store: Tiny Shop (—)',
    'Device: —',
    'App: 1.2.3 · ota abcdefgh',
    '',
    'Summary',
    '- Pending upload: 0',
    '- Processing: 1',
    '- Failed: 1',
    '- Needs review: 0',
    '- Synced (local tally): 0',
    '- WARNING: 1 upload(s) stuck sending (oldest since 2026-03-01T09:30:00.000Z). Peer devices will not see these sales until Sync now finishes uploading them. Do not wipe this device.',
    '',
    'Waiting to upload (device → online)',
    '- [failed] create transactions Sale — New',
    expect.stringMatching(
      /^Server fault id=sale-1 not_sent=1 reason=server_fault pushAttempts=6 where=.+ why=.+ err=Server fault created=2026-03-01T09:00:00.000Z$/,
    ),
    expect.stringMatching(/^- \[processing\] update customers Customer — Changed id=\S+ not_sent=1 created=\S+$/),
    '',
    'Waiting to download (online → device)',
    '- Last successful sync: yesterday',
    '- Last successful download: not recorded',
    '- Pull cursor (oplog watermark): never',
    '- Last push: never (failed)',
    '- Pending-pull signal: yes (push_received)',
    `- Last failure: ${'x'.repeat(200)} @ 2026-03-01T09:31:00.000Z`,
    '- Note: This device may be behind the server. Tap Sync now, or open Quick Fix if a device update is required.',
    '',
    'Recent sync activity',
    `- 2026-03-01T09:31:00.000Z failed processed=0 ok=0 fail=0 80ms err=${'x'.repeat(120)}`,
    '',
    '— End —',
  ]);
  // An empty list must read as "None". Environment lines, where given, take the place of the
  // device and app lines.
  const calm = { ...status, outbound: [], activity: [], unconfirmedLocalOrphans: 2 };
  const short = syncService.buildOwnerSyncShareText(calm, { environmentLines: ['Till 1'], updateId: 'embedded' });
  expect(short).toContain('Store: — (—)\n\nTill 1\n\nSummary');
  expect(short).toContain('- WARNING: 2 sale(s) are marked un-uploaded but were not rung up on this device');
  expect(short).toContain('(device → online)\n- None\n\n');
});
