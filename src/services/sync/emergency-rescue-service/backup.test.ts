import { createHash } from 'node:crypto';
import { afterEach, describe, expect, it, vi } from 'vitest';
import { getLocalDb } from '@/db';
import { getOrCreateDeviceId } from '@/lib/access/device-utils';
import { newId } from '@/lib/ids';
import { textFile } from '@/platform/files/files';
import { keyValueStore } from '@/platform/storage/key-value';
import { onNoRoom } from '@/platform/storage/no-room';
import { withSignedInCashier } from '@/services/session/testing';
import { queueRow } from '@/services/sync/outbox/testing';
import { useAuthStore } from '@/stores/auth-store';
import { TINY } from '../../../../server/testing';
import { backupPendingUploadsAfterSyncCycle, backupPendingUploadsBeforeUpdate } from '.';
import { type RescuePack, withPackProofs } from './rescue-pack';
import { readSilentPendingUploadsBackup } from './silent-backup';

const server = withSignedInCashier();
afterEach(() => void vi.unstubAllGlobals().useRealTimers());

const OTHER_OUTLET = newId();
/**
 * The part before the dot is readable JSON that names the outlet, and the ending is fixed. Two
 * calls for one outlet give the same text, so tests can compare tokens with plain equality.
 */
const proofFor = (storeId: string) =>
  `${Buffer.from(JSON.stringify({ store_id: storeId })).toString('base64url')}.seal`;
/**
 * The outlet stands in both the payload and the token, so that the two never disagree about whose
 * row it is.
 */
const queueFor = (storeId: string) =>
  queueRow({ payload: { store_id: storeId }, outbox_author_token: proofFor(storeId) });
const proofsOf = (pack: RescuePack | null) => pack?.queue.map((row) => row.outbox_author_token);

/**
 * A copy that isn't there reads as null, not as an error: null becomes the text 'null', which
 * parses to null.
 */
const parse = (text: string | null): RescuePack | null => JSON.parse(text ?? 'null');
const inFile = async () => parse(await textFile('documents', 'pending-uploads-backup.json').read());
/**
 * The server keeps one entry for each outlet, device and cashier, so this finds only what this
 * cashier uploaded from this device for the own outlet.
 */
const inCloud = async () =>
  server().store.get('upload_backups', `${TINY.storeId}:${await getOrCreateDeviceId()}:${TINY.cashier.id}`)?.pack ??
  null;

function standInShell() {
  const shell: { text: string | null } = { text: null };
  // Serves as both write and clear: a write passes the text, while a clear passes nothing and
  // falls to the default null.
  const keep = async (text: string | null = null) => {
    shell.text = text;
    return { ok: true };
  };
  vi.stubGlobal('electronAPI', { isElectron: true, writePendingUploadsBackup: keep, clearPendingUploadsBackup: keep });
  return shell;
}

it('keeps all unsent work on the device, and lets nothing of another outlet prove itself outside', async () => {
  const shell = standInShell();
  const own = await queueFor(TINY.storeId);
  await queueFor(OTHER_OUTLET);
  await queueRow({ sync_status: 'synced' });

  // The server refuses the other outlet's pack: that is no failure of this session.
  expect(await backupPendingUploadsBeforeUpdate()).toEqual({
    ok: true,
    skipped: false,
    queueCount: 2,
    cloudUploaded: true,
  });
  // Only the two open rows are there, in the order they were queued; the synced one is left out.
  // The file and the key-value copy keep both tokens. The shell's copy has the other outlet's row
  // too, but with its token set to null.
  expect(proofsOf(await inFile())).toEqual([proofFor(TINY.storeId), proofFor(OTHER_OUTLET)]);
  expect(parse(await keyValueStore.getItem('rescue:pending-uploads:v1'))).toEqual(await inFile());
  expect(proofsOf(parse(shell.text))).toEqual([proofFor(TINY.storeId), null]);
  expect(await inCloud()).toMatchObject({ scope: 'outlet', queue: [{ id: own }] });
  expect(useAuthStore.getState().isAuthenticated).toBe(true);
});

it('writes the format that a later release must be able to read', async () => {
  const ids = [await queueFor(TINY.storeId), await queueRow({ sync_status: 'failed' })];
  await backupPendingUploadsBeforeUpdate();
  const pack = await inFile();

  // The checksum covers the outlet, the row ids in queue order and the export time, as one JSON
  // array. It is worked out here with Node's own hash, so a change to these parts or to their
  // order fails the test.
  const covered = JSON.stringify([TINY.storeId, ids, pack?.exportedAt]);
  expect(pack).toMatchObject({
    format: 'vesk-pos-pending-uploads',
    formatVersion: 1,
    scope: 'device',
    checksum: createHash('sha256').update(covered).digest('hex'),
  });
});

it('treats the token of whoever decided about a payment like the author’s', async () => {
  const shell = standInShell();
  // The token sits inside the payload here, not in the row's own column. Payloads are compared as
  // text, so taking the token out must leave a null in its place and keep the order of the keys.
  const decided = (storeId: string, token: string | null) =>
    JSON.stringify({ store_id: storeId, review_decision: { choice: 'try_again', author_token: token } });
  const own = decided(TINY.storeId, proofFor(TINY.storeId));
  const other = decided(OTHER_OUTLET, proofFor(OTHER_OUTLET));
  for (const payload of [own, other]) await queueRow({ entity_type: 'payment_allocations', payload });
  await backupPendingUploadsBeforeUpdate();

  const payloadsOf = (pack: RescuePack | null) => pack?.queue.map((row) => row.payload);
  const pack = await inFile();
  expect(payloadsOf(pack)).toEqual([own, other]);
  expect(payloadsOf(parse(shell.text))).toEqual([own, decided(OTHER_OUTLET, null)]);
  expect(payloadsOf(pack && withPackProofs(pack, 'none'))).toEqual([
    decided(TINY.storeId, null),
    decided(OTHER_OUTLET, null),
  ]);
});

it('takes along the rows that a sale refers to', async () => {
  const db = await getLocalDb();
  const [saleId, customerId] = [newId(), newId()];
  await db.runAsync("INSERT INTO customers (id, store_id, name) VALUES (?, ?, 'Ama')", [customerId, TINY.storeId]);
  // The entity id carries the outlet before the sale's id, while the payload has the bare id. The
  // sale itself was never inserted, so the pack lists no transaction, yet the customer named in
  // the payload is still found.
  await queueRow({
    entity_type: 'transactions',
    entity_id: `${TINY.storeId}:${saleId}`,
    payload: { transaction: { id: saleId, customer_id: customerId } },
  });
  // A payload that can't be parsed refers to nothing, and must not stop the backup of the other
  // rows.
  await queueRow({ entity_type: 'products', payload: 'not JSON' });

  await backupPendingUploadsBeforeUpdate();
  expect((await inFile())?.related).toEqual({
    transactions: [],
    transaction_items: [],
    sales: [],
    sale_items: [],
    customers: [expect.objectContaining({ id: customerId, name: 'Ama' })],
  });
});

it('does without the server, but not without the copy on the device', async () => {
  await queueFor(TINY.storeId);
  // A 500 is neither 403 nor 404, so the upload counts as failed and cloudUploaded is false, while
  // ok depends on the device's copies.
  server().faults.always(/pending-upload-backup/, { kind: 'status', status: 500 });
  expect(await backupPendingUploadsBeforeUpdate()).toMatchObject({ ok: true, cloudUploaded: false });

  vi.spyOn(keyValueStore, 'setItem').mockRejectedValue(new Error('Storage is full'));
  expect(await backupPendingUploadsBeforeUpdate()).toMatchObject({ ok: false, error: 'Storage is full' });
});

it('has the newest sales in one copy where there is no room for the other, and says that there is none', async () => {
  await queueFor(TINY.storeId);
  await backupPendingUploadsBeforeUpdate();
  await queueFor(TINY.storeId);
  // Taken before the spy takes its place; the mock would otherwise call itself without end.
  const { setItem } = keyValueStore;
  const noRoom = vi.fn();
  onNoRoom(noRoom);
  vi.spyOn(keyValueStore, 'setItem').mockImplementation(async (key, value) => {
    // Only keys with this prefix fail, so the copy under the rescue key still gets through. It
    // then holds both rows, while the file is stuck at the first one.
    if (key.startsWith('file:')) throw new Error('Caused by: write failed: ENOSPC (No space left on device)');
    await setItem(key, value);
  });
  expect(await backupPendingUploadsBeforeUpdate()).toMatchObject({ ok: false });
  expect((await readSilentPendingUploadsBackup())?.pack.queue).toHaveLength(2);
  expect(noRoom).toHaveBeenCalledOnce();
});

it('leaves the settings their room when the outbox has grown large', async () => {
  await queueFor(TINY.storeId);
  await backupPendingUploadsBeforeUpdate();
  await queueRow({ payload: { store_id: TINY.storeId, note: 'x'.repeat(1_000_000) } });
  expect(await backupPendingUploadsBeforeUpdate()).toMatchObject({ ok: true, queueCount: 2 });
  expect((await inFile())?.queue).toHaveLength(2);
  // The first backup was small enough to be kept here too. Its copy has to go, or it would stay
  // behind with one row where the file has two.
  expect(await keyValueStore.getItem('rescue:pending-uploads:v1')).toBeNull();
});

it('removes every copy once the outbox is empty', async () => {
  const shell = standInShell();
  await queueFor(TINY.storeId);
  await backupPendingUploadsBeforeUpdate();
  await (await getLocalDb()).runAsync("UPDATE sync_queue SET sync_status = 'synced'");

  expect(await backupPendingUploadsBeforeUpdate()).toEqual({ ok: true, skipped: true, queueCount: 0 });
  expect([await inFile(), shell.text, await inCloud()]).toEqual([null, null, null]);
  // This includes the list of outlets with a cloud backup, whose key is removed once no outlet is
  // left on it.
  expect((await keyValueStore.getAllKeys()).filter((key) => key.startsWith('rescue:'))).toEqual([]);
});

describe('after a cycle', () => {
  const backUpAfter = (cycleStatus: 'success' | 'failed') => backupPendingUploadsAfterSyncCycle({ cycleStatus });
  const run = async (sql: string) => (await getLocalDb()).execAsync(sql);

  it('writes until the server has this state of the outbox, and again when it changes or has grown old', async () => {
    await queueFor(TINY.storeId);
    // The 400 leaves the state unconfirmed, so the same outbox is uploaded again. The attempt
    // counter isn't part of the fingerprint and changes nothing; the error text is, and causes a
    // new upload.
    server().faults.next(/pending-upload-backup/, { kind: 'status', status: 400 });
    expect(await backUpAfter('failed')).toMatchObject({ skipped: false, cloudUploaded: false });
    expect(await backUpAfter('failed')).toMatchObject({ skipped: false, cloudUploaded: true });
    await run('UPDATE sync_queue SET push_attempts = 3');
    expect(await backUpAfter('failed')).toEqual({ ok: true, skipped: true, queueCount: 1, cloudUploaded: false });
    await run("UPDATE sync_queue SET last_error = 'Refused'");
    await backUpAfter('failed');
    expect(await inCloud()).toMatchObject({ queue: [{ last_error: 'Refused' }] });
    // Only Date is faked, so real timers go on running. The age is now at least six hours, and the
    // limit counts as old already: a state is recent only while its age is below it.
    vi.useFakeTimers({ toFake: ['Date'], now: Date.now() + 6 * 60 * 60_000 });
    expect(await backUpAfter('failed')).toMatchObject({ skipped: false });
  });

  it('removes the copies only after a success, and goes on until the server’s has gone too', async () => {
    await queueFor(TINY.storeId);
    await backUpAfter('failed');
    await run("UPDATE sync_queue SET sync_status = 'synced'");
    await backUpAfter('failed');
    expect(await inFile()).not.toBeNull();
    // One cycle sends two deletes, one for the open outlet and one from the recorded list, and
    // both must fail. A 404 without JSON counts as failed, not as denied, so the outlet stays
    // listed and the next success tries again.
    for (const _ of ['open outlet', 'recorded outlets']) {
      server().faults.next(/pending-upload-backup/, { kind: 'not-json', status: 404 });
    }
    await backUpAfter('success');
    expect([await inFile(), await inCloud()]).toEqual([null, expect.anything()]);
    await backUpAfter('success');
    expect(await inCloud()).toBeNull();
  });

  it('leaves the copies of a database that was lost', async () => {
    await queueFor(TINY.storeId);
    await backUpAfter('failed');
    // The note about written backups goes with app_state. An empty outbox without that note is no
    // proof that the work was sent, so even a successful cycle removes nothing.
    await run('DELETE FROM sync_queue; DELETE FROM app_state');
    await backUpAfter('success');
    expect([await inFile(), await inCloud()]).not.toContain(null);
  });

  it('signs nobody out when the server no longer accepts the session', async () => {
    await queueFor(TINY.storeId);
    // Every call gets a 401, not just those for the backup, so no other request may end the
    // session either.
    server().faults.always(/./, { kind: 'status', status: 401 });
    expect(await backUpAfter('failed')).toMatchObject({ ok: true, cloudUploaded: false });
    expect(useAuthStore.getState().isAuthenticated).toBe(true);
  });
});
