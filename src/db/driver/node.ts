/// <reference types="@journeyapps/wa-sqlite" />
import * as fs from 'node:fs';
import { createRequire } from 'node:module';
import * as path from 'node:path';
import openModule from '@journeyapps/wa-sqlite/dist/wa-sqlite.mjs';
import { SQLITE_MISUSE, SqliteError } from '@/lib/diagnostics/sqlite-error';
import { asTransaction } from './as-transaction';
import { type FileStore, FileVfs, type StoredFile } from './file-vfs';
import type { LocalDb, SqliteDriver, SqlParams } from './types';
import { type SqliteWasmModule, WasmConnection } from './wasm-connection';

let wasmBinary: Buffer | null = null;

export async function loadModule(): Promise<SqliteWasmModule> {
  wasmBinary ??= fs.readFileSync(createRequire(import.meta.url).resolve('@journeyapps/wa-sqlite/dist/wa-sqlite.wasm'));
  return openModule({ wasmBinary });
}

export type MemoryFiles = ReadonlyMap<string, MemoryFile>;

export interface MemoryDriver extends SqliteDriver {
  /** The files as they are now. Close the database first, or the copy is one of a file in use. */
  copyFiles(): MemoryFiles;
  /** Puts these files in the place of all others. Handles that are still open fail from now on. */
  replaceFiles(files: MemoryFiles): void;
}

/** SQLite for Node with its files in memory. They last as long as the driver: closing and opening again finds them. */
export function createMemoryDriver(): MemoryDriver {
  const files = new Map<string, MemoryFile>();
  const driver = createDriver(memoryStore(files));
  return {
    open: driver.open,
    deleteFile: driver.deleteFile,
    copyFiles: () => new Map(Array.from(files, ([name, file]) => [name, file.copy()])),
    replaceFiles(copies) {
      driver.closeAll();
      files.clear();
      for (const [name, file] of copies) files.set(name, file.copy());
    },
  };
}

export function memoryStore(files: Map<string, MemoryFile>): FileStore {
  return {
    open(name) {
      const file = files.get(name) ?? new MemoryFile();
      files.set(name, file);
      return file;
    },
    exists: (name) => files.has(name),
    delete: (name) => files.delete(name),
  };
}

/** SQLite for Node with its files in a folder on disk. One process at a time: nothing locks the files. */
export function createDiskDriver(folder: string): SqliteDriver {
  return createDriver(diskStore(folder));
}

const diskStore = (folder: string): FileStore => ({
  open: (name) => new DiskFile(path.resolve(folder, name)),
  exists: (name) => fs.existsSync(path.resolve(folder, name)),
  delete: (name) => fs.rmSync(path.resolve(folder, name), { force: true }),
});

let diskEngine: Promise<SqliteWasmModule> | null = null;

/**
 * A file on disk with its synchronous connection, for whoever may not wait between a write and what stands on it. As
 * with the drivers, nothing locks the file: one connection of one process.
 */
export async function openDiskConnection(file: string): Promise<WasmConnection> {
  diskEngine ??= startEngine(diskStore('.'));
  return connect(await diskEngine, path.resolve(file));
}

const PAGE_BYTES = 32 * 1024;

/** Bytes in pages, which copies of a file share until one of them writes. */
export class MemoryFile implements StoredFile {
  #pages: Uint8Array[] = [];
  /** No other copy has these. */
  readonly #ownPages = new Set<Uint8Array>();
  #size = 0;

  copy(): MemoryFile {
    const copy = new MemoryFile();
    copy.#pages = [...this.#pages];
    copy.#size = this.#size;
    this.#ownPages.clear();
    return copy;
  }

  read(into: Uint8Array, offset: number): number {
    const end = Math.min(offset + into.length, this.#size);
    let at = offset;
    while (at < end) {
      const start = at % PAGE_BYTES;
      const part = this.#page(at).subarray(start, start + end - at);
      into.set(part, at - offset);
      at += part.length;
    }
    return Math.max(0, end - offset);
  }

  write(from: Uint8Array, offset: number): void {
    let done = 0;
    while (done < from.length) {
      const start = (offset + done) % PAGE_BYTES;
      const part = from.subarray(done, done + PAGE_BYTES - start);
      this.#ownPage(offset + done).set(part, start);
      done += part.length;
    }
    this.#size = Math.max(this.#size, offset + from.length);
  }

  truncate(size: number): void {
    if (size >= this.#size) return;
    this.#pages.length = Math.ceil(size / PAGE_BYTES);
    // What is written behind the end later leaves a gap that reads as zeros.
    if (size % PAGE_BYTES > 0) this.#ownPage(size).fill(0, size % PAGE_BYTES);
    this.#size = size;
  }

  size = () => this.#size;
  sync(): void {}
  close(): void {}

  #page = (offset: number): Uint8Array => this.#pages[Math.floor(offset / PAGE_BYTES)] ?? EMPTY_PAGE;

  #ownPage(offset: number): Uint8Array {
    const page = this.#page(offset);
    if (this.#ownPages.has(page)) return page;
    const own = page.slice();
    this.#ownPages.add(own);
    this.#pages[Math.floor(offset / PAGE_BYTES)] = own;
    return own;
  }
}

const EMPTY_PAGE = new Uint8Array(PAGE_BYTES);

class DiskFile implements StoredFile {
  readonly #fd: number;

  constructor(file: string) {
    this.#fd = fs.openSync(file, fs.constants.O_RDWR | fs.constants.O_CREAT, 0o600);
  }

  read = (into: Uint8Array, offset: number): number => fs.readSync(this.#fd, into, 0, into.length, offset);

  write(from: Uint8Array, offset: number): void {
    let done = 0;
    while (done < from.length) done += fs.writeSync(this.#fd, from, done, from.length - done, offset + done);
  }

  truncate = (size: number): void => fs.ftruncateSync(this.#fd, size);
  size = (): number => fs.fstatSync(this.#fd).size;
  sync = (): void => fs.fsyncSync(this.#fd);
  close = (): void => fs.closeSync(this.#fd);
}

interface SharedConnection {
  connection: WasmConnection;
  handles: number;
}

async function startEngine(store: FileStore): Promise<SqliteWasmModule> {
  const sqlite = await loadModule();
  sqlite.vfs_register(new FileVfs(sqlite, store), true);
  return sqlite;
}

function connect(sqlite: SqliteWasmModule, fileName: string): WasmConnection {
  const connection = new WasmConnection(sqlite, fileName, FileVfs.NAME);
  // There is no shared memory here, and without it SQLite writes a WAL only for a file it has to itself.
  connection.exec('PRAGMA locking_mode = EXCLUSIVE');
  return connection;
}

function createDriver(store: FileStore): SqliteDriver & { closeAll(): void } {
  let module: Promise<SqliteWasmModule> | null = null;
  const open = new Map<string, SharedConnection>();

  return {
    async open(fileName) {
      module ??= startEngine(store);
      const sqlite = await module;
      // As on the device, all handles of one file share one connection; the last one closes it.
      let shared = open.get(fileName);
      if (!shared) {
        shared = { connection: connect(sqlite, fileName), handles: 0 };
        open.set(fileName, shared);
      }
      shared.handles += 1;
      const owner = shared;
      return createHandle(owner.connection, () => {
        owner.handles -= 1;
        if (owner.handles > 0) return;
        if (open.get(fileName) === owner) open.delete(fileName);
        owner.connection.close();
      });
    },

    async deleteFile(fileName) {
      if (open.has(fileName)) throw new SqliteError(`${fileName} is open and can't be deleted`, SQLITE_MISUSE);
      for (const suffix of ['', '-journal', '-wal']) store.delete(fileName + suffix);
    },

    closeAll() {
      for (const { connection } of open.values()) connection.close();
      open.clear();
    },
  };
}

function createHandle(connection: WasmConnection, release: () => void): LocalDb {
  let closed = false;
  const use = (): WasmConnection => {
    if (closed) throw new SqliteError('database is closed', SQLITE_MISUSE);
    return connection;
  };
  return {
    execAsync: async (sql) => asTransaction(use(), sql, () => connection.exec(sql)),
    runAsync: async (sql, params) => ({ changes: use().run(sql, params) }),
    getFirstAsync: async <T>(sql: string, params?: SqlParams) =>
      (use().all(sql, params, 1)[0] as T | undefined) ?? null,
    // The caller names the shape of its rows; here is the one place where the statement's columns become that shape.
    getAllAsync: async <T>(sql: string, params?: SqlParams) => use().all(sql, params) as T[],
    runManyAsync: async (statements) =>
      asTransaction(use(), statements[0]?.sql ?? '', () => connection.runMany(statements)),
    runRowsAsync: async (sql, rows) => asTransaction(use(), sql, () => connection.runRows(sql, rows)),
    isInTransactionAsync: async () => use().inTransaction,
    async closeAsync() {
      if (closed) return;
      closed = true;
      release();
    },
  };
}
