/**
 * How long the local server answers nobody else while it writes a whole catalogue's listings in one change.
 * Run: npx tsx bench/server-change.ts
 */
import { io } from 'socket.io-client';
import { signIn } from '../server/test-client';
import { startTestServer, TINY } from '../server/testing';
import { bestMs, judge } from './report';

const MOST_MS = 1000;

console.log = console.info = () => {};
const server = await startTestServer({ merchant: 'large' });
const { store } = server;
const { session } = await signIn(server, TINY.owner);
/**
 * A connected till, so that the change has someone to be announced to. The benchmark waits for its
 * connection before it writes.
 */
const till = io(server.url, { auth: { token: session.token, storeId: TINY.storeId }, transports: ['websocket'] });
await new Promise((resolve) => till.on('connect', () => resolve(null)));

/**
 * Listened for before the writing starts, since an event sent earlier would be lost.
 */
const told = new Promise((resolve) => till.on('sync:start', resolve));
const listings = store.ofOutlet('store_products', TINY.storeId);
/**
 * The first round switches the listings off and the second on again, so the second doesn't write
 * the values already there.
 */
const ms = await bestMs(2, async (round) =>
  store.change({}, (write) => {
    for (const { store_id, product_id } of listings)
      write.put('store_products', { store_id, product_id, is_active: round > 0 });
  }),
);
judge(`${listings.length} listings written in one change, ms`, ms, MOST_MS);
// Ends the run only once the till has heard of the change.
await told;
till.close();
await server.stop();
process.exit();
