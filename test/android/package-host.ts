import { randomBytes } from 'node:crypto';
import { once } from 'node:events';
import { createServer, type IncomingMessage, type ServerResponse } from 'node:http';
import { afterEach, beforeEach } from 'vitest';

/** Noise between the two ends of an archive, so that a single misplaced byte shows in a comparison. */
export function makeApk({ size = 1_200_000, commentLength = 0, directoryOffset = 1000 } = {}): Buffer {
  const apk = randomBytes(size);
  const record = size - commentLength - 22;
  apk.write('PK\x03\x04', 0, 'latin1');
  apk.write('PK\x05\x06', record, 'latin1');
  apk.writeUInt32LE(record - 1000, record + 12);
  apk.writeUInt32LE(directoryOffset, record + 16);
  apk.writeUInt16LE(commentLength, record + 20);
  return apk;
}

/** A file host that knows ranges. "/latest" leads to "/app.apk"; every other address is unknown. */
export class PackageHost {
  url = '';
  body = makeApk();
  knowsRanges = true;
  knowsHead = true;
  /** The next transfer falls silent at this byte, until `finish` or `cut`. */
  stallAt: number | null = null;
  /** The byte at which each transfer was asked to begin. */
  readonly offsets: number[] = [];
  finish = () => {};
  cut = () => {};

  answer(request: IncomingMessage, response: ServerResponse): void {
    if (request.method === 'HEAD' && !this.knowsHead) response.writeHead(405).end();
    else if (request.url === '/latest') response.writeHead(302, { Location: '/app.apk' }).end();
    else if (request.url !== '/app.apk') response.writeHead(404).end();
    else if (request.method === 'HEAD') response.end();
    else if (request.headers.range === 'bytes=0-0') response.writeHead(206).end(this.body.subarray(0, 1));
    else this.#send(Number(/\d+/.exec(request.headers.range ?? '') ?? 0), response);
  }

  #send(offset: number, response: ServerResponse): void {
    const { body, stallAt } = this;
    const from = this.knowsRanges ? offset : 0;
    this.offsets.push(offset);
    this.stallAt = null;
    if (from >= body.length) return void response.writeHead(416).end();
    response.writeHead(from > 0 ? 206 : 200, { 'Content-Length': body.length - from });
    if (stallAt === null) return void response.end(body.subarray(from));
    response.write(body.subarray(from, stallAt));
    this.finish = () => response.end(body.subarray(stallAt));
    this.cut = () => response.destroy();
  }
}

/** For each test a host of its own. */
export function withPackageHost(): () => PackageHost {
  let host: PackageHost;
  const server = createServer((request, response) => host.answer(request, response));
  beforeEach(async () => {
    host = new PackageHost();
    await once(server.listen(0, '127.0.0.1'), 'listening');
    const address = server.address();
    host.url = `http://127.0.0.1:${typeof address === 'object' ? address?.port : address}`;
  });
  afterEach(async () => {
    server.closeAllConnections();
    await once(server.close(), 'close');
  });
  return () => host;
}
