/*
 * Connects SQLite's file calls to a `FileStore`, which decides where the bytes lie. SQLite passes
 * pointers into its WebAssembly memory; the methods read names and data from there, call the store
 * or the open file, and write answers back to the same memory. `xOpen` files each handle under its
 * `pFile` pointer, later calls look it up by that pointer, and `xClose` drops it. Results are
 * SQLite codes, and `attempt` turns exceptions from file work into them.
 */
import { SQLITE_FULL } from '@/lib/diagnostics/sqlite-error';
import type { SqliteWasmModule } from './wasm-connection';

/** The bytes of one open file, wherever they lie. */
export interface StoredFile {
  /** Fills as much as the file holds from the offset on, and gives the number of bytes read. */
  read(into: Uint8Array, offset: number): number;
  write(from: Uint8Array, offset: number): void;
  truncate(size: number): void;
  size(): number;
  sync(): void;
  close(): void;
}

export interface FileStore {
  open(name: string): StoredFile;
  exists(name: string): boolean;
  delete(name: string): void;
}

/**
 * The larger codes are extended ones, with the general code in the low byte: 266 is 10 + 1 × 256
 * and 522 is 10 + 2 × 256, both I/O errors.
 */
const OK = 0;
const NOT_FOUND = 12;
const CANT_OPEN = 14;
const IOERR_READ = 266;
const IOERR_SHORT_READ = 522;
const IOERR_WRITE = 778;
const IOERR_FSYNC = 1034;
const IOERR_TRUNCATE = 1546;
const IOERR_FSTAT = 1802;
const IOERR_DELETE = 2570;
const OPEN_CREATE = 4;
const OPEN_DELETE_ON_CLOSE = 8;

/**
 * The name is kept beside the file because `xClose` gets only the pointer, but may have to delete
 * by name.
 */
interface OpenFile {
  name: string;
  file: StoredFile;
  deleteOnClose: boolean;
}

/**
 * Gives the WebAssembly SQLite its files through plain synchronous functions. It takes no locks: the engine above
 * it keeps one connection for each file.
 */
export class FileVfs {
  static readonly NAME = 'files';
  readonly name = FileVfs.NAME;
  readonly mxPathname = 512;
  readonly #sqlite: SqliteWasmModule;
  readonly #store: FileStore;
  readonly #open = new Map<number, OpenFile>();
  #temporaryFiles = 0;

  constructor(sqlite: SqliteWasmModule, store: FileStore) {
    this.#sqlite = sqlite;
    this.#store = store;
  }

  /** The engine asks for each method whether it gives a promise. */
  hasAsyncMethod(): boolean {
    return false;
  }

  xOpen(_vfs: number, zName: number, pFile: number, flags: number, pOutFlags: number): number {
    // SQLite passes a null pointer for a file without a name. Such files get `temporary-1`,
    // `temporary-2` and so on, so that two of them never share bytes.
    this.#temporaryFiles += zName ? 0 : 1;
    const name = zName ? this.#text(zName) : `temporary-${this.#temporaryFiles}`;
    // Checked before opening, because a store may create what it doesn't find.
    if (!(flags & OPEN_CREATE) && !this.#store.exists(name)) return CANT_OPEN;
    return attempt(CANT_OPEN, () => {
      const deleteOnClose = (flags & OPEN_DELETE_ON_CLOSE) !== 0;
      this.#open.set(pFile, { name, file: this.#store.open(name), deleteOnClose });
      // Tells SQLite which flags the file was opened with: here, just those it asked for.
      this.#view().setInt32(pOutFlags, flags, true);
    });
  }

  xDelete(_vfs: number, zName: number): number {
    return attempt(IOERR_DELETE, () => this.#store.delete(this.#text(zName)));
  }

  xAccess(_vfs: number, zName: number, _flags: number, pResult: number): number {
    // The answer goes to `pResult`; the return value only says that the question could be
    // answered.
    this.#view().setInt32(pResult, this.#store.exists(this.#text(zName)) ? 1 : 0, true);
    return OK;
  }

  xFullPathname(_vfs: number, zName: number, size: number, zOut: number): number {
    const heap = this.#sqlite.HEAPU8;
    const end = heap.indexOf(0, zName);
    // `end - zName` is the length without the closing NUL, which needs a byte too: a name of 3
    // bytes fits a size of 4, not of 3. The copy takes the NUL along.
    if (end - zName >= size) return CANT_OPEN;
    heap.copyWithin(zOut, zName, end + 1);
    return OK;
  }

  xClose(pFile: number): number {
    const open = this.#open.get(pFile);
    // Forgotten before closing, so a later call with this pointer fails in `#file` instead of
    // reaching a closed file. An unknown pointer is no error here.
    this.#open.delete(pFile);
    open?.file.close();
    if (open?.deleteOnClose) this.#store.delete(open.name);
    return OK;
  }

  xRead(pFile: number, pData: number, amount: number, offsetLow: number, offsetHigh: number): number {
    // A view, not a copy: the file reads straight into the engine's memory.
    const target = this.#sqlite.HEAPU8.subarray(pData, pData + amount);
    let read = 0;
    const failed = attempt(IOERR_READ, () => {
      read = this.#file(pFile).read(target, toOffset(offsetLow, offsetHigh));
    });
    if (failed) return failed;
    if (read === amount) return OK;
    // SQLite counts on zeros behind a short read. If 60 of 100 bytes came, bytes 60 to 99 are
    // cleared, so nothing old in the buffer passes for file content.
    target.fill(0, read);
    return IOERR_SHORT_READ;
  }

  xWrite(pFile: number, pData: number, amount: number, offsetLow: number, offsetHigh: number): number {
    const data = this.#sqlite.HEAPU8.subarray(pData, pData + amount);
    return attempt(IOERR_WRITE, () => this.#file(pFile).write(data, toOffset(offsetLow, offsetHigh)));
  }

  xTruncate(pFile: number, sizeLow: number, sizeHigh: number): number {
    return attempt(IOERR_TRUNCATE, () => this.#file(pFile).truncate(toOffset(sizeLow, sizeHigh)));
  }

  xSync(pFile: number): number {
    return attempt(IOERR_FSYNC, () => this.#file(pFile).sync());
  }

  xFileSize(pFile: number, pSize: number): number {
    // SQLite expects a 64-bit integer here, hence the `BigInt`.
    return attempt(IOERR_FSTAT, () => this.#view().setBigInt64(pSize, BigInt(this.#file(pFile).size()), true));
  }

  xLock(): number {
    return OK;
  }

  xUnlock(): number {
    return OK;
  }

  xCheckReservedLock(_pFile: number, pResult: number): number {
    // Always answers that nobody holds a reserved lock, in line with `xLock` and `xUnlock`, which
    // do nothing.
    this.#view().setInt32(pResult, 0, true);
    return OK;
  }

  xFileControl(): number {
    // Tells SQLite that the request isn't handled here, so it goes on with its default.
    return NOT_FOUND;
  }

  xSectorSize(): number {
    return 4096;
  }

  xDeviceCharacteristics(): number {
    // No flag is set, so SQLite assumes no special guarantees, such as atomic writes, from the
    // storage.
    return 0;
  }

  #file(pFile: number): StoredFile {
    const open = this.#open.get(pFile);
    if (!open) throw new Error('the file is not open');
    return open.file;
  }

  /** Made anew each time: the engine's memory moves when it grows. */
  #view(): DataView {
    return new DataView(this.#sqlite.HEAPU8.buffer, this.#sqlite.HEAPU8.byteOffset);
  }

  #text(pointer: number): string {
    const heap = this.#sqlite.HEAPU8;
    return new TextDecoder().decode(heap.subarray(pointer, heap.indexOf(0, pointer)));
  }
}

/** SQLite knows failures as codes; an exception must not cross its frames. */
function attempt(failureCode: number, work: () => void): number {
  try {
    work();
    return OK;
  } catch (error) {
    // A full disk or used-up quota gets its own code whichever call hit it, so callers can tell it
    // from a broken file.
    const isFull = error instanceof Error && 'code' in error && ['ENOSPC', 'EDQUOT'].includes(String(error.code));
    return isFull ? SQLITE_FULL : failureCode;
  }
}

/** 64-bit arguments arrive as two signed halves. */
function toOffset(low: number, high: number): number {
  // `>>> 0` makes the low half unsigned: low -1 with high 0 gives 4294967295. The high half is
  // multiplied because a shift would be cut to 32 bits: high 1 with low 0 gives 4294967296.
  return high * 0x1_0000_0000 + (low >>> 0);
}
