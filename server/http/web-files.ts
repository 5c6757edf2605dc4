import { createReadStream, statSync } from 'node:fs';
import { readFile } from 'node:fs/promises';
import type { IncomingMessage, ServerResponse } from 'node:http';
import { extname, join, normalize, sep } from 'node:path';
import { pipeline } from 'node:stream';
import { promisify } from 'node:util';
import { brotliCompress, constants, gzip } from 'node:zlib';

const TYPES: Record<string, string> = {
  '.html': 'text/html; charset=utf-8',
  '.js': 'text/javascript; charset=utf-8',
  '.css': 'text/css; charset=utf-8',
  '.json': 'application/json; charset=utf-8',
  '.map': 'application/json; charset=utf-8',
  '.webmanifest': 'application/manifest+json; charset=utf-8',
  '.wasm': 'application/wasm',
  '.svg': 'image/svg+xml',
  '.png': 'image/png',
  '.jpg': 'image/jpeg',
  '.jpeg': 'image/jpeg',
  '.webp': 'image/webp',
  '.ico': 'image/x-icon',
  '.ttf': 'font/ttf',
  '.woff': 'font/woff',
  '.woff2': 'font/woff2',
  '.txt': 'text/plain; charset=utf-8',
};

/** The rest is small already. */
const COMPRESSIBLE = new Set([
  '.html',
  '.js',
  '.css',
  '.json',
  '.map',
  '.webmanifest',
  '.wasm',
  '.svg',
  '.ttf',
  '.txt',
]);

const COMPRESSORS = {
  // Little slower than gzip at this quality, and a tenth smaller.
  br: (content: Buffer) => promisify(brotliCompress)(content, { params: { [constants.BROTLI_PARAM_QUALITY]: 5 } }),
  gzip: (content: Buffer) => promisify(gzip)(content),
};

/** By encoding and file. A release is a few megabytes, and every till that installs it asks for all of them. */
const compressed = new Map<string, { etag: string; content: Promise<Buffer> }>();

function compress(file: string, etag: string, encoding: keyof typeof COMPRESSORS): Promise<Buffer> {
  const key = `${encoding} ${file}`;
  const known = compressed.get(key);
  if (known?.etag === etag) return known.content;
  const content = readFile(file).then(COMPRESSORS[encoding]);
  compressed.set(key, { etag, content });
  content.catch(() => compressed.delete(key));
  return content;
}

function encodingFor({ headers }: IncomingMessage): keyof typeof COMPRESSORS | undefined {
  const accepted = String(headers['accept-encoding']).split(/[\s,;]+/);
  return (['br', 'gzip'] as const).find((encoding) => accepted.includes(encoding));
}

/** A name that carries the hash of its content never means another content. */
const HASHED = /[.-][0-9a-f]{20,}\./;

/** The exported web application: its files, and its one page for every address that is none of them. */
export class WebFiles {
  private readonly root: string;

  constructor(folder: string) {
    this.root = normalize(folder);
    if (!isFile(join(this.root, 'index.html')))
      throw new Error(`${folder} holds no index.html. Build the application first.`);
  }

  /** Answers when the path is a file or an address inside the application; false leaves the request to others. */
  answer(request: IncomingMessage, response: ServerResponse, path: string): boolean {
    if (request.method !== 'GET' && request.method !== 'HEAD') return false;
    const file = this.fileOf(path);
    if (file) {
      this.send(request, response, file);
      return true;
    }
    if (extname(path) !== '') return false;
    this.send(request, response, join(this.root, 'index.html'));
    return true;
  }

  private fileOf(path: string): string | undefined {
    let decoded: string;
    try {
      decoded = decodeURIComponent(path);
    } catch {
      return undefined;
    }
    const file = normalize(join(this.root, decoded));
    const inside = file.startsWith(this.root.endsWith(sep) ? this.root : this.root + sep);
    return inside && !decoded.includes('\0') && isFile(file) ? file : undefined;
  }

  private send(request: IncomingMessage, response: ServerResponse, file: string): void {
    const { size, mtimeMs } = statSync(file);
    const type = extname(file).toLowerCase();
    const etag = `W/"${size.toString(36)}-${Math.floor(mtimeMs).toString(36)}"`;
    response.setHeader('Cache-Control', HASHED.test(file) ? 'public, max-age=31536000, immutable' : 'no-cache');
    response.setHeader('ETag', etag);
    response.setHeader('Vary', 'Accept-Encoding');
    if (request.headers['if-none-match'] === etag) return void response.writeHead(304).end();
    response.setHeader('Content-Type', TYPES[type] ?? 'application/octet-stream');
    const encoding = COMPRESSIBLE.has(type) ? encodingFor(request) : undefined;
    if (encoding) response.setHeader('Content-Encoding', encoding);
    else response.setHeader('Content-Length', size);
    if (request.method === 'HEAD') return void response.end();
    // A browser that goes away, and a file that can't be read, end the answer.
    if (!encoding) return void pipeline(createReadStream(file), response, () => {});
    compress(file, etag, encoding).then(
      (content) => response.setHeader('Content-Length', content.length).end(content),
      () => response.destroy(),
    );
  }
}

function isFile(path: string): boolean {
  try {
    return statSync(path).isFile();
  } catch {
    // Missing, below a file, or a name longer than any file's.
    return false;
  }
}
