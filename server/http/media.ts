import { randomUUID } from 'node:crypto';
import { mkdirSync, readFileSync, writeFileSync } from 'node:fs';
import type { IncomingMessage, ServerResponse } from 'node:http';
import { join } from 'node:path';
import { fileURLToPath } from 'node:url';
import { HttpError } from './errors';

export const DEMO_PICTURES = join(fileURLToPath(import.meta.url), '../../demo/pictures');

/** A file is what its first bytes say. No kind that a browser would run is among them. */
const KINDS = [
  { ending: 'jpg', type: 'image/jpeg', begins: /^ffd8ff/ },
  { ending: 'png', type: 'image/png', begins: /^89504e47/ },
  { ending: 'webp', type: 'image/webp', begins: /^52494646.{8}57454250/ },
  { ending: 'pdf', type: 'application/pdf', begins: /^25504446/ },
];

const ADDRESS = /^\/media\/(demo|uploads|papers)\/([a-z0-9-]{1,100}\.([a-z]+))$/;

/** Stands in for the image host: whoever has a file's address gets it, and nobody can guess an upload's. */
export class Media {
  private readonly inMemory = new Map<string, Buffer>();

  /** Without a folder, uploads last as long as the process. */
  constructor(private readonly folder?: string) {}

  /** Papers get an address whose answers no device keeps. */
  keep(content: Buffer, place: 'uploads' | 'papers' = 'uploads'): { id: string; path: string } {
    const kind = KINDS.find(({ begins }) => begins.test(content.toString('hex', 0, 12)));
    if (!kind) throw new HttpError(415, { error: 'Only JPEG, PNG, WebP and PDF files are taken.', code: 'file_type' });
    const id = randomUUID();
    const name = `${id}.${kind.ending}`;
    if (this.folder) {
      mkdirSync(this.folder, { recursive: true });
      writeFileSync(join(this.folder, name), content);
    } else this.inMemory.set(name, content);
    return { id, path: `/media/${place}/${name}` };
  }

  /** False leaves the request to others. */
  answer(request: IncomingMessage, response: ServerResponse, path: string): boolean {
    const [, place, name, ending] = ADDRESS.exec(path) ?? [];
    const type = KINDS.find((kind) => kind.ending === ending)?.type;
    const content = name && type && request.method === 'GET' && this.read(place === 'demo', name);
    if (!content) return false;
    response.writeHead(200, {
      'Content-Type': type,
      'Content-Length': content.length,
      'Cache-Control': place === 'papers' ? 'no-store' : 'public, max-age=604800',
      'Access-Control-Allow-Origin': '*',
      'X-Content-Type-Options': 'nosniff',
    });
    response.end(content);
    return true;
  }

  /** By the path that `keep` gave. */
  contentOf(path: string): Buffer | undefined {
    const [, place, name] = ADDRESS.exec(path) ?? [];
    return name ? this.read(place === 'demo', name) : undefined;
  }

  private read(isDemo: boolean, name: string): Buffer | undefined {
    const folder = isDemo ? DEMO_PICTURES : this.folder;
    try {
      return folder ? readFileSync(join(folder, name)) : this.inMemory.get(name);
    } catch {
      return undefined;
    }
  }
}
