/*
 * Sends one running server malformed paths, socket events and bodies, and checks that it refuses
 * them and goes on working. The server, the signed-in owner and the temporary web folder are made
 * once and shared by the tests, so damage done by one case can show in those after it. Paths and
 * bodies go out through node's own `request`, socket events through a real client.
 */
import { mkdtempSync, rmSync, writeFileSync } from 'node:fs';
import { request } from 'node:http';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { io } from 'socket.io-client';
import { afterAll, beforeAll, expect, it, vi } from 'vitest';
import { findDevice } from './books/devices';
import { signIn } from './test-client';
import { allCalls, startTestServer, type TestServer, TINY } from './testing';

let server: TestServer;
let owner: Awaited<ReturnType<typeof signIn>>;
const webFolder = mkdtempSync(join(tmpdir(), 'web-'));
beforeAll(async () => {
  // The one file in the folder lets a test ask for a path that goes on beneath a file.
  writeFileSync(join(webFolder, 'index.html'), '<!doctype html>');
  server = await startTestServer({ webFolder });
  owner = await signIn(server, TINY.owner);
});
afterAll(async () => {
  await server.stop();
  rmSync(webFolder, { recursive: true });
});

/** `fetch` would tidy the path up. */
const statusOf = (method: string, path: string, body = '', headers = {}) =>
  new Promise<number | undefined>((resolve, reject) => {
    // The length is counted in bytes, as a text with wider characters has more bytes than
    // characters.
    const options = { method, path, headers: { ...headers, 'Content-Length': Buffer.byteLength(body) } };
    request(server.url, options, (answer) => resolve(answer.resume().statusCode))
      .on('error', reject)
      .end(body);
  });

// In turn: a path that goes through a file, a name longer than the 255 bytes that common file
// systems allow, a path that URL parsing can take for an empty host, and a broken percent escape.
it.each([
  ['GET', '/index.html/x.js'],
  ['GET', `/${'a'.repeat(300)}.js`],
  ['POST', '//'],
  ['POST', '/%zz'],
])('refuses %s %s, and lives', async (method, path) => {
  expect(await statusOf(method, path)).toBe(404);
  // A second request proves that the process outlived the first, which the 404 alone would not.
  expect(await owner.get('/healthz')).toEqual({ status: 'ok' });
});

it('lives through a socket event with an object for a time', async () => {
  const socket = io(server.url, { auth: { token: owner.session.token }, transports: ['websocket'] });
  // `String()` and `Number()` throw on such an object, because neither of its conversion members
  // is a function. It still survives being sent as JSON.
  socket.emit('sync:request', { since: { toString: 1, valueOf: 1 } });
  socket.emit('device:register', { device_id: 'after' });
  // The bad event has no answer to wait for. The registration that follows it on the same socket
  // reaches the store only if the server is still handling events.
  await vi.waitUntil(() => findDevice(server.store, TINY.storeId, 'after'));
  socket.close();
});

const FIELDS = `name phone role store_id storeCode passcode cursor last_sync protocol pack events device_id deviceId
  operations expiresInHours max_store_protocol_version items amount quantity product_id field_stock client_report_id`;

it('answers no call with a failure of its own, whatever stands in the place of a text', async () => {
  const failed = vi.spyOn(console, 'error');
  const trap = { toString: 1, valueOf: 1 };
  const entry = { id: trap, entity_type: trap, entity_id: trap, operation: 'create', payload: trap };
  const everywhere = (value: unknown) =>
    JSON.stringify(Object.fromEntries(FIELDS.split(/\s+/).map((key) => [key, value])));
  // Valid JSON of about 14,000 characters, where the depth is the trouble and not the size. It
  // alone must be answered with exactly 400.
  const deep = `{"pack":${'['.repeat(7_000)}${']'.repeat(7_000)}}`;
  const ids = { storeId: TINY.storeId, productId: TINY.products[0].id, memberId: TINY.rep.memberId };
  // Logout is left out because all these calls share the owner's one set of headers.
  const writing = allCalls().filter(({ method, pattern }) => method !== 'GET' && pattern !== '/auth/logout');
  for (const { method, pattern } of writing) {
    // Parameters without a real id become "constructor", a name that plain objects inherit, to
    // catch lookups that take it for a stored key. The `Map` keeps this lookup itself from doing
    // so.
    const path = pattern.replace(/:(\w+)/g, (_, name) => new Map(Object.entries(ids)).get(name) ?? 'constructor');
    for (const body of [everywhere(trap), everywhere([entry]), everywhere('x'), deep]) {
      const status = await statusOf(method, path, body, owner.headers);
      expect(status, `${method} ${pattern}`).toBeLessThan(500);
      if (body === deep) expect(status).toBe(400);
    }
  }
  // An error that was caught and logged would pass the status check, so the log has to stay empty
  // too.
  expect(failed).not.toHaveBeenCalled();
});
