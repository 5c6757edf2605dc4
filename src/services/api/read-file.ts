import { concatBytes } from '@noble/hashes/utils.js';
import { unlessAborted } from '@/lib/async/abort';
import { isNative } from '@/platform/app/runtime';
import { timeoutError, unreachableError } from './request';

/** The file that an answer brings, whole or not at all. `signal` is that of the request. */
export async function readFile(response: Response, signal: AbortSignal): Promise<Uint8Array> {
  // A device that loses the line just before the first piece never ends the read, not even when the request is given up.
  const file = await unlessAborted(readPieces(response), signal).catch(() => null);
  if (signal.aborted) throw timeoutError();
  if (!file || file.length < promisedLength(response)) throw unreachableError();
  return file;
}

/** On a device, a read that breaks off ends like a whole one, and only who takes it in pieces hears of the break. */
async function readPieces(response: Response): Promise<Uint8Array> {
  const reader = response.body?.getReader();
  if (!reader) return new Uint8Array(await response.arrayBuffer());
  const pieces: Uint8Array[] = [];
  for (let { value } = await reader.read(); value; { value } = await reader.read()) pieces.push(value);
  return concatBytes(...pieces);
}

/** Tells of a break before the first piece. Browsers need no such check, and may name the length of a packed file. */
function promisedLength({ headers }: Response): number {
  return isNative() && !headers.has('content-encoding') ? Number(headers.get('content-length')) : 0;
}
