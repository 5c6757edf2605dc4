import { AccessHandlePoolVFS } from '@journeyapps/wa-sqlite/src/examples/AccessHandlePoolVFS.js';
import { delay } from '@/lib/dates/time';
import { SQLITE_FULL, SqliteError } from '@/lib/diagnostics/sqlite-error';
import { type SqliteWasmModule, WasmConnection } from '../wasm-connection';
import type { FileLayer } from './host';
import { DIRECTORY } from './protocol';

const SPARE_FILES = 6;
const HANDLES_PATIENCE_MS = 10_000;

const IOERR_READ = 266;
const IOERR_WRITE = 778;
const IOERR_FSYNC = 1034;
const IOERR_TRUNCATE = 1546;
const IOERR_FSTAT = 1802;
const IOERR_DELETE = 2570;
const IOERR_CLOSE = 4106;
const POWERSAFE_OVERWRITE = 0x1000;

/** SQLite's files in the browser's private file system, which gives them to one worker at a time. */
export async function openOpfsFiles(sqlite: SqliteWasmModule): Promise<FileLayer> {
  await waitForFreeFiles();
  const vfs = new GuardedVfs(DIRECTORY, sqlite);
  await vfs.isReady();
  // Files can't be made while SQLite runs. Each database takes two of these, with its journal.
  await vfs.addCapacity(Math.max(0, vfs.getSize() + SPARE_FILES - vfs.getCapacity()));
  sqlite.vfs_register(vfs, true);
  return {
    connect: (file) => new WasmConnection(sqlite, file, vfs.name),
    delete(file) {
      // The file itself first: a journal without its file is ignored, a file without its journal would lose writes.
      for (const suffix of ['', '-journal', '-wal']) {
        const code = vfs.jDelete(file + suffix, 1);
        if (code) throw new SqliteError(`${file + suffix} could not be deleted`, code);
      }
    },
  };
}

/** The browser takes a moment to let go of the files of a worker that died. */
async function waitForFreeFiles(): Promise<void> {
  const root = await navigator.storage.getDirectory();
  const directory = await root.getDirectoryHandle(DIRECTORY, { create: true });
  const deadline = Date.now() + HANDLES_PATIENCE_MS;
  for await (const entry of directory.values()) {
    if (entry.kind !== 'file') continue;
    const free = async () => (await entry.createSyncAccessHandle()).close();
    while (!(await free().then(() => true, refusedForNow(deadline)))) await delay(10);
  }
}

function refusedForNow(deadline: number): (error: unknown) => false {
  return (error) => {
    const isTaken = error instanceof DOMException && error.name === 'NoModificationAllowedError';
    if (isTaken && Date.now() < deadline) return false;
    throw error;
  };
}

const BUFFER_BYTES = 512 * 1024;
const READ_AHEAD_BYTES = 64 * 1024;
/** Stands before each page in the write-ahead log. */
const FRAME_HEAD_BYTES = 24;

/**
 * SQLite knows failures as codes, so no exception may cross its frames. And it writes a large commit as thousands of
 * small pieces, one after the other: they go to the browser together. Nothing committed stays behind, for a commit ends
 * with a sync (`synchronous` is FULL). The checkpoint that follows reads them in the same way.
 */
class GuardedVfs extends AccessHandlePoolVFS {
  readonly #buffer = new Uint8Array(BUFFER_BYTES);
  #bufferedFile = 0;
  #bufferedAt = 0;
  #buffered = 0;

  readonly #ahead = new Uint8Array(READ_AHEAD_BYTES);
  #readFile = 0;
  #readEnd = 0;
  /** What lies ahead of the last read, of the same file; null when it may have changed. */
  #aheadAt: number | null = null;

  override jWrite(file: number, data: Uint8Array, offset: number): number {
    if (file === this.#readFile) this.#aheadAt = null;
    const follows = file === this.#bufferedFile && offset === this.#bufferedAt + this.#buffered;
    if (!follows || this.#buffered + data.byteLength > BUFFER_BYTES) {
      const code = this.#writeBuffered();
      if (code) return code;
      this.#bufferedFile = file;
      this.#bufferedAt = offset;
    }
    this.#buffer.set(data.subarray(), this.#buffered);
    this.#buffered += data.byteLength;
    return 0;
  }

  override jRead(file: number, data: Uint8Array, offset: number): number {
    // A checkpoint reads from the one file for each page that it writes to the other.
    const isBehind = file === this.#bufferedFile;
    return (isBehind && this.#writeBuffered()) || attempt(IOERR_READ, () => this.#read(file, data, offset));
  }

  #read(file: number, data: Uint8Array, offset: number): number {
    const length = data.byteLength;
    const gap = offset - this.#readEnd;
    const follows = file === this.#readFile && gap >= 0 && gap <= FRAME_HEAD_BYTES;
    if (!follows) this.#aheadAt = null;
    this.#readFile = file;
    this.#readEnd = offset + length;
    if (!follows || length > READ_AHEAD_BYTES) return super.jRead(file, data, offset);

    const isHere = this.#aheadAt !== null && this.#readEnd <= this.#aheadAt + READ_AHEAD_BYTES;
    if (!isHere) {
      const isWhole = super.jRead(file, this.#ahead, offset) === 0;
      this.#aheadAt = isWhole ? offset : null;
    }
    if (this.#aheadAt === null) return super.jRead(file, data, offset);
    const start = offset - this.#aheadAt;
    data.subarray().set(this.#ahead.subarray(start, start + length));
    return 0;
  }

  override jTruncate(file: number, size: number): number {
    this.#aheadAt = null;
    return this.#writeBuffered() || attempt(IOERR_TRUNCATE, () => super.jTruncate(file, size));
  }

  override jSync(file: number, flags: number): number {
    return this.#writeBuffered() || attempt(IOERR_FSYNC, () => super.jSync(file, flags));
  }

  override jFileSize(file: number, size: DataView): number {
    return this.#writeBuffered() || attempt(IOERR_FSTAT, () => super.jFileSize(file, size));
  }

  override jClose(file: number): number {
    this.#aheadAt = null;
    return this.#writeBuffered() || attempt(IOERR_CLOSE, () => super.jClose(file));
  }

  override jDelete(name: string, syncDirectory: number): number {
    this.#aheadAt = null;
    return attempt(IOERR_DELETE, () => super.jDelete(name, syncDirectory));
  }

  /** As on every desktop system: a write that is cut short harms no bytes beside it. Halves what a small commit writes. */
  override jDeviceCharacteristics(file: number): number {
    return super.jDeviceCharacteristics(file) | POWERSAFE_OVERWRITE;
  }

  #writeBuffered(): number {
    const length = this.#buffered;
    if (length === 0) return 0;
    this.#buffered = 0;
    return attempt(IOERR_WRITE, () =>
      super.jWrite(this.#bufferedFile, this.#buffer.subarray(0, length), this.#bufferedAt),
    );
  }
}

function attempt(failureCode: number, work: () => number): number {
  try {
    return work();
  } catch (error) {
    const isFull = error instanceof DOMException && error.name === 'QuotaExceededError';
    if (!isFull) console.error('[DB] The storage refused a file operation', error);
    return isFull ? SQLITE_FULL : failureCode;
  }
}
