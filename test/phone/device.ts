import { createHash, randomBytes, randomUUID } from 'node:crypto';
import { mkdtempSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { loadModule, type MemoryFile, memoryStore } from '@/db/driver/node';
import manifest from '../../app.config';
import { openClock } from './clock';
import { openFiles } from './files';
import { type Line, openNetwork } from './network';
import { createNativeSqlite } from './sqlite';

/** Of what the application logs, and of what the stand-in has to say: "crash", "error", "missing", "toast" and others. */
export type Hear = (kind: string, text: string) => void;

/** One phone: what it has stored outlasts the application's processes. */
export class Phone implements Line {
  readonly databases = new Map<string, MemoryFile>();
  readonly storage = new Map<string, string>();
  readonly secrets = new Map<string, string>();
  readonly folder = mkdtempSync(join(tmpdir(), 'vesk-phone-'));
  readonly screen = {
    width: 360,
    height: 760,
    insets: { top: 24, bottom: 48, left: 0, right: 0 },
    keyboard: 280,
    /** Of Android. */
    api: 29,
  };
  /** What came out of it by another way than a network printer. */
  readonly papers: { name: string; text: string }[] = [];
  readonly ports = new Map<number, number>();
  isOnline = true;
  isServerUp = true;
  /** Files of this machine that the person photographs and picks next. */
  photo = 'server/demo/pictures/shelf-drinks.jpg';
  document: string | null = null;

  /** What ended the application, if an error did. */
  crash: string | null = null;

  constructor(
    readonly server: string,
    private readonly hear: Hear,
  ) {
    process.once('exit', () => rmSync(this.folder, { recursive: true, force: true }));
  }

  log = (kind: string, text: string): void => {
    if (kind === 'crash') this.crash ??= text;
    this.hear(kind, text);
  };
}

const hash = (algorithm: string) => createHash(algorithm.replace('-', '').toLowerCase());

/** The device as one process of the application has it. `end` is the system killing it: nothing is finished or closed. */
export async function openDevice(phone: Phone) {
  const { databases, storage, secrets, folder, screen, log } = phone;
  const sqlite = createNativeSqlite(await loadModule(), memoryStore(databases));
  const { clock, end: endClock } = openClock();
  const files = openFiles(folder, phone);
  const { network, end: endNetwork } = openNetwork(phone, files);
  const outside = {
    log,
    manifest,
    screen,
    clock,
    sqlite,
    storage,
    secrets,
    network,
    files,
    paper: (name: string, text: string) => {
      phone.papers.push({ name, text });
      log('paper', name);
    },
    random: {
      bytes: (count: number): Uint8Array => randomBytes(count),
      uuid: () => randomUUID(),
      digest: (algorithm: string, data: Uint8Array): Uint8Array => hash(algorithm).update(data).digest(),
      digestText: (algorithm: string, text: string) => hash(algorithm).update(text).digest('hex'),
    },
    text: { encode: (text: string) => new TextEncoder().encode(text), atob, btoa },
  };
  return {
    outside,
    end() {
      endClock();
      endNetwork();
    },
  };
}

export type Outside = Awaited<ReturnType<typeof openDevice>>['outside'];
