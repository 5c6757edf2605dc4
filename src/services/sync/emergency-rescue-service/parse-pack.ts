/*
 * Turns the text of a backup file, or a value parsed elsewhere, into a typed pack, or throws. Both
 * ways in meet in one check of the frame, and the caller gets the same object back, not a copy.
 */
import { isRecord } from '@/lib/values/guards';
import { filledText } from '@/lib/values/server-row';
import { FORMAT, FORMAT_VERSION, type RescuePack } from './rescue-pack';

/** Fails with words for the person who chose the file. */
export function parseRescuePackJson(text: string): RescuePack {
  let value: unknown;
  try {
    value = JSON.parse(text);
  } catch {
    throw new Error('Backup file is not valid JSON.');
  }
  return readRescuePack(value);
}

export function readRescuePack(value: unknown): RescuePack {
  assertRescuePack(value);
  return value;
}

/** Only the frame: the import looks at each row for itself. */
function assertRescuePack(value: unknown): asserts value is RescuePack {
  if (!isRecord(value)) throw new Error('Backup file is empty or invalid.');
  if (value.format !== FORMAT) throw new Error('This file is not an Vesk POS pending-upload backup.');
  if (value.formatVersion !== FORMAT_VERSION) throw new Error(`Unsupported backup version (${value.formatVersion}).`);
  // An empty queue passes, since `every` holds for no rows. The checksum is not compared here;
  // verifyRescuePackChecksum does that.
  if (!filledText(value.storeId) || !Array.isArray(value.queue) || !value.queue.every(isRecord)) {
    throw new Error('Backup is missing store or queue data.');
  }
}
