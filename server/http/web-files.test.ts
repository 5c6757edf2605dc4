/*
 * Checks over real HTTP what the server answers for the files of an exported web application, for
 * addresses inside it and for calls. A throwaway folder with a tiny build is made once, and one
 * server on it serves the table of cases and the compression test. The last test puts a bare
 * server of its own around the same folder, so it too depends on the files written in `beforeAll`.
 */
import { once } from 'node:events';
import { mkdirSync, mkdtempSync, rmSync, writeFileSync } from 'node:fs';
import { createServer, request } from 'node:http';
import type { AddressInfo } from 'node:net';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { afterAll, beforeAll, expect, it } from 'vitest';
import { seedTiny } from '../fixtures/tiny';
import { type RunningServer, startServer } from '../start-server';
import { Faults } from './faults';
import { answerRequest } from './http-handler';
import { Router } from './router';
import { WebFiles } from './web-files';

const folder = mkdtempSync(join(tmpdir(), 'web-'));
/**
 * The 32 hex digits between dash and dot match the pattern by which `WebFiles` knows hashed names,
 * which asks for at least 20. That earns the file its year in the cache; `sqlite.wasm` has none
 * and gets `no-cache`.
 */
const HASHED = '_expo/static/js/web/index-0123456789abcdef0123456789abcdef.js';
let server: RunningServer;

beforeAll(async () => {
  mkdirSync(join(folder, 'dist/_expo/static/js/web'), { recursive: true });
  // It lies beside `dist`, so the two cases that climb out with `..` aim at a file that exists.
  // Without it their 404 would prove nothing.
  writeFileSync(join(folder, 'secret.txt'), 'secret');
  writeFileSync(join(folder, 'dist/index.html'), '<title>app</title>');
  writeFileSync(join(folder, 'dist', HASHED), '1');
  writeFileSync(join(folder, 'dist/sqlite.wasm'), '2');
  // Port 0 lets the system choose a free port, so tests have to read the address from
  // `server.url`.
  server = await startServer({ port: 0, webFolder: join(folder, 'dist'), seed: seedTiny });
});
afterAll(async () => {
  await server.stop();
  rmSync(folder, { recursive: true });
});

/** `fetch` would tidy the path up before it sends it. */
const get = (path: string, accept = '*/*') =>
  new Promise<{ status?: number; type?: string; cache?: string; body: string }>((resolve, reject) => {
    const { port } = new URL(server.url);
    request({ port, path, headers: { accept } }, (answer) => {
      let body = '';
      answer.on('data', (chunk) => {
        body += chunk;
      });
      const { 'content-type': type, 'cache-control': cache } = answer.headers;
      answer.on('end', () => resolve({ status: answer.statusCode, type, cache, body }));
    })
      .on('error', reject)
      .end();
  });

/**
 * With this header `/settings/stores` answers the page; with `application/json` the same address
 * is a call and answers 401.
 */
const PAGE = 'text/html,application/xhtml+xml';

it.each([
  ['a page of the application', '/merchant/team', PAGE, { status: 200, body: '<title>app</title>', cache: 'no-cache' }],
  ['a page whose address is also a call', '/settings/stores', PAGE, { status: 200, body: '<title>app</title>' }],
  [
    'the call of that address',
    '/settings/stores',
    'application/json',
    { status: 401, type: 'application/json; charset=utf-8' },
  ],
  ['the server’s health, also to a browser', '/healthz', PAGE, { status: 200, body: '{"status":"ok"}' }],
  ['an unknown call', '/stores/1/nothing', '*/*', { status: 404, type: 'application/json; charset=utf-8' }],
  ['a hashed file', `/${HASHED}`, '*/*', { status: 200, body: '1', cache: 'public, max-age=31536000, immutable' }],
  ['WebAssembly', '/sqlite.wasm', '*/*', { status: 200, type: 'application/wasm', cache: 'no-cache' }],
  ['a missing file', '/missing.png', PAGE, { status: 404 }],
  ['a file outside of the folder', '/../secret.txt', '*/*', { status: 404 }],
  ['the same, encoded', '/%2e%2e%2fsecret.txt', '*/*', { status: 404 }],
])('answers %s', async (_, path, accept, expected) => {
  // Compares just the fields that a row names; a row without `cache` makes no claim about caching.
  expect(await get(path, accept)).toMatchObject(expected);
});

it('sends code compressed to whoever can read it', async () => {
  // `br` stands last here and is still expected, because the server goes by its own order of
  // preference.
  const headers = { 'accept-encoding': 'gzip, deflate, br' };
  const answer = await fetch(`${server.url}/${HASHED}`, { headers });
  expect(answer.headers.get('content-encoding')).toBe('br');
  expect(await answer.text()).toBe('1');
});

it('asks callers to come back while it still reads its data, and gives the application already', async () => {
  const site = { routes: new Router(), faults: new Faults(), web: new WebFiles(join(folder, 'dist')) };
  const starting = createServer((asked, answer) => answerRequest(asked, answer, site)).listen(0, '127.0.0.1');
  await once(starting, 'listening');
  const { port } = starting.address() as AddressInfo;
  const statusOf = async (path: string, options = {}) =>
    (await fetch(`http://127.0.0.1:${port}${path}`, options)).status;
  expect(await statusOf('/healthz')).toBe(503);
  // The large body checks that a client with much to send still gets its 503, and not a broken
  // connection, which would make `fetch` reject.
  expect(await statusOf('/sync/push', { method: 'POST', body: 'x'.repeat(100_000) })).toBe(503);
  expect(await statusOf('/')).toBe(200);
  expect(await statusOf('/home', { headers: { accept: PAGE } })).toBe(200);
  expect(await statusOf(`/${HASHED}`)).toBe(200);
  starting.close();
});
