import { closeSync, openSync, readSync } from 'node:fs';
import { asInput } from '../http/input';
import type { FeedMarks, StoredChange } from './merchant-file';
import type { Row } from './rows';
import { keyOf } from './tables';

type Rows = [table: string, row: Row][];
/** A change, or a part of the rows that were kept when the changes before them were forgotten. */
type LogLine = { at: number; time: string; device?: string; rows: Rows } | { upTo: number; begins: string; kept: Rows };

const CHUNK_BYTES = 1 << 20;

/** Reads `merchant.log`, in which earlier versions kept a merchant: one change a line. */
export function readOldLog(path: string): { marks: FeedMarks; rows: Iterable<StoredChange> } {
  const [first] = linesOf(path);
  const start = first && 'kept' in first ? first.upTo : 0;
  const begins = first && 'kept' in first ? first.begins : undefined;
  return { marks: { head: start, feedStart: start, historyBegins: begins }, rows: rowsOf(path) };
}

function* rowsOf(path: string): Generator<StoredChange> {
  for (const line of linesOf(path)) {
    const rows = 'kept' in line ? line.kept : line.rows;
    for (const [index, [table, row]] of rows.entries()) {
      const place = 'kept' in line ? { position: 0, time: '' } : { position: line.at + index, time: line.time };
      yield { ...place, table, key: keyOf(table, row), row, deviceId: 'kept' in line ? undefined : line.device };
    }
  }
}

/** A crash can only have harmed the last line. Damage before it is nothing that a start should pass over. */
function* linesOf(path: string): Generator<LogLine> {
  let broken = 0;
  let number = 0;
  for (const text of textLinesOf(path)) {
    number += 1;
    if (broken) throw new Error(`${path} is damaged in line ${broken}.`);
    const line = parsed(text);
    if (line) yield line;
    else broken = number;
  }
  if (broken) console.warn(`The last entry of ${path} was cut off in a crash and is left out.`);
}

function parsed(text: string): LogLine | undefined {
  try {
    const line = JSON.parse(text);
    return asInput(line) === line ? line : undefined;
  } catch {
    return undefined;
  }
}

/** Piece by piece: such a file can be larger than a text may be. */
function* textLinesOf(path: string): Generator<string> {
  const handle = openSync(path, 'r');
  try {
    const chunk = Buffer.alloc(CHUNK_BYTES);
    let begun: Buffer[] = [];
    for (let size = readSync(handle, chunk); size > 0; size = readSync(handle, chunk)) {
      let start = 0;
      for (let end = chunk.indexOf('\n'); end >= 0 && end < size; end = chunk.indexOf('\n', start)) {
        yield Buffer.concat([...begun, chunk.subarray(start, end)]).toString();
        begun = [];
        start = end + 1;
      }
      begun.push(Buffer.from(chunk.subarray(start, size)));
    }
    const rest = Buffer.concat(begun).toString();
    if (rest) yield rest;
  } finally {
    closeSync(handle);
  }
}
