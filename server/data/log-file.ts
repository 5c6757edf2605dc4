import { closeSync, existsSync, mkdirSync, openSync, readFileSync, renameSync, truncateSync, writeSync } from 'node:fs';
import { dirname } from 'node:path';

/** An append-only file of JSON lines. A line is written whole or, after a crash in the middle of it, dropped. */
export class LogFile {
  private handle: number | undefined;
  size = 0;

  constructor(private readonly path: string) {}

  /** Reads every line. A torn last line is cut off; a broken one before it is damage that nobody should write over. */
  replay(each: (line: unknown) => void): void {
    mkdirSync(dirname(this.path), { recursive: true });
    const bytes = existsSync(this.path) ? readFileSync(this.path) : Buffer.alloc(0);
    let start = 0;
    while (start < bytes.length) {
      const end = bytes.indexOf(0x0a, start);
      if (end < 0) break;
      const text = bytes.toString('utf8', start, end);
      let line: unknown;
      try {
        line = JSON.parse(text);
      } catch {
        throw new Error(`${this.path} is damaged at byte ${start}. Move it away, or start with --fresh.`);
      }
      each(line);
      start = end + 1;
    }
    if (start < bytes.length) truncateSync(this.path, start);
    this.size = start;
    this.handle = openSync(this.path, 'a', 0o600);
  }

  append(line: unknown): void {
    if (this.handle === undefined) throw new Error('the log file is closed');
    const bytes = Buffer.from(`${JSON.stringify(line)}\n`);
    try {
      writeAll(this.handle, bytes);
    } catch (error) {
      // Half a line must not run into the next one.
      truncateSync(this.path, this.size);
      throw error;
    }
    this.size += bytes.length;
  }

  /** Puts the given lines in the place of all that were written. The old file holds until the new one is complete. */
  replace(lines: Iterable<unknown>): void {
    const next = `${this.path}.new`;
    const handle = openSync(next, 'w', 0o600);
    let size = 0;
    let batch: string[] = [];
    const flush = () => {
      const bytes = Buffer.from(batch.join(''));
      writeAll(handle, bytes);
      size += bytes.length;
      batch = [];
    };
    for (const line of lines) {
      if (batch.push(`${JSON.stringify(line)}\n`) >= 1000) flush();
    }
    flush();
    closeSync(handle);
    renameSync(next, this.path);
    this.close();
    this.handle = openSync(this.path, 'a', 0o600);
    this.size = size;
  }

  close(): void {
    if (this.handle !== undefined) closeSync(this.handle);
    this.handle = undefined;
  }
}

function writeAll(handle: number, bytes: Uint8Array): void {
  let written = 0;
  while (written < bytes.length) written += writeSync(handle, bytes, written);
}
