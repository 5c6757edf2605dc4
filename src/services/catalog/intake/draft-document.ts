import { breathe } from '@/lib/async/breathe';
import { newId } from '@/lib/ids';
import { migrateIntakeRow, recoverIntakeRow } from '@/lib/intake/editing';
import { type ImportedTombstone, importedTombstone, tombstoneRow } from '@/lib/intake/merge';
import { storedNameStyle } from '@/lib/intake/name-styles';
import { type BulkProductRow, createEmptyBulkRow, ownCurrency, type RowSource } from '@/lib/intake/row';
import { isTakenForPiece, withPriceAsked } from '@/lib/intake/said';
import { migrateWizardState } from '@/lib/intake/wizard';
import { isRecord } from '@/lib/values/guards';
import { omit } from '@/lib/values/omit';
import type { FileImportRecord, IntakeDraftState } from './draft-state';

// A draft as it is written on the device.

/** The format of the document; a newer one is left alone. */
const DRAFT_VERSION = 2;
/** Grows with the form of its rows. */
export const ROW_REVISION = 3;

const MOST_FILES = 20;
const MOST_TOMBSTONES = 20_000;

const NEWER_DRAFT_MESSAGE =
  'This draft was saved by a newer version of the app. Update or reload the app to open it. Nothing was changed.';

export interface DraftSnapshot {
  head: string;
  ids: string[];
  rows: string[];
  middle: string;
  imported: string[];
}

/** A few rows of a draft, by their places, since the whole was written. */
interface DraftChange {
  rows: [place: number, row: BulkProductRow][];
}

/** Its amounts are in the currency of the outlets that sell from the catalog. */
export const newIntakeRow = (source: RowSource = 'manual', currency?: string): BulkProductRow => ({
  ...createEmptyBulkRow(),
  ...ownCurrency(currency),
  source,
  publicationId: newId(),
});

const texts = new WeakMap<object, string>();

/** Rows are never changed in place, so the text of one is written once. */
function textOf(
  record: BulkProductRow,
  shape: (record: BulkProductRow) => unknown,
  cache: WeakMap<object, string>,
): string {
  const known = cache.get(record);
  if (known !== undefined) return known;
  const text = JSON.stringify(shape(record));
  cache.set(record, text);
  return text;
}

const tombstones = new WeakMap<object, string>();

const wholeRow = (row: BulkProductRow) => row;
const PREPARED_ROWS = 40;

/** Writes the texts of new rows before they are stored, in pieces between which the screen lives on. */
export async function prepareSnapshot(rows: readonly BulkProductRow[]): Promise<void> {
  for (const [at, row] of rows.entries()) {
    if (at % PREPARED_ROWS === 0) await breathe();
    textOf(row, wholeRow, texts);
  }
}

export function draftSnapshot(state: IntakeDraftState & { rev: number }): DraftSnapshot {
  const { rev, rows, nameStyle, captureRowId, imports, wizard, imported } = state;
  return {
    head: JSON.stringify({ version: DRAFT_VERSION, rev }),
    ids: rows.map(({ id }) => id),
    rows: rows.map((row) => textOf(row, wholeRow, texts)),
    middle: JSON.stringify({ nameStyle, captureRowId, imports, wizard }),
    imported: imported.map((row) => textOf(row, importedTombstone, tombstones)),
  };
}

const sameTexts = (a: readonly string[], b: readonly string[]) =>
  a.length === b.length && a.every((text, index) => text === b[index]);

export const sameDraftSnapshot = (a: DraftSnapshot, b: DraftSnapshot): boolean =>
  a.head === b.head && a.middle === b.middle && sameTexts(a.rows, b.rows) && sameTexts(a.imported, b.imported);

const inner = (json: string) => json.slice(1, -1);

/** A list as its parts between the commas. */
function listed(name: string, texts: readonly string[], end = ''): string[] {
  const parts = texts.length ? [...texts] : [''];
  parts[0] = `"${name}":[${parts[0]}`;
  parts[parts.length - 1] += `]${end}`;
  return parts;
}

/** Joined once: put together from joined parts, the megabytes of a long draft would be copied again and again. */
export const snapshotText = ({ head, rows, middle, imported }: DraftSnapshot): string =>
  [`{${inner(head)}`, ...listed('rows', rows), inner(middle), ...listed('imported', imported, '}')].join(',');

/** The rows that differ, where nothing else does; null when the whole has to be written. A change knows its row by its place. */
export function changeText(before: DraftSnapshot, after: DraftSnapshot, mostRows: number): string | null {
  const onlyRows =
    before.head === after.head &&
    before.middle === after.middle &&
    sameTexts(before.ids, after.ids) &&
    sameTexts(before.imported, after.imported);
  if (!onlyRows) return null;
  const changed = after.rows.flatMap((text, place) => (text === before.rows[place] ? [] : [`[${place},${text}]`]));
  return changed.length > mostRows ? null : `{"rows":[${changed.join(',')}]}`;
}

export interface LoadedDraft extends IntakeDraftState {
  rev: number;
  /** Written by an older build: to be stored in today's form. */
  isOlder: boolean;
}

const listOf = <Entry>(value: unknown): Entry[] => (Array.isArray(value) ? value : []);

function readChange(text: string): DraftChange['rows'] {
  try {
    return listOf(JSON.parse(text).rows);
  } catch {
    return [];
  }
}

/** The rows with what changed since the document was written whole. */
function currentRows(rows: BulkProductRow[], changes: readonly string[]): BulkProductRow[] {
  const next = [...rows];
  for (const [place, row] of changes.flatMap(readChange)) if (next[place]?.id === row.id) next[place] = row;
  return next;
}

const isTombstone = (entry: BulkProductRow | ImportedTombstone) =>
  Boolean(entry.id && (entry.publishedProductId || (entry.publishAttemptAt && entry.publicationId)));

/** Reads a stored draft, or begins one. Throws when a newer build wrote it. */
export function readDraftDocument(text: string | null, changes: readonly string[], currency?: string): LoadedDraft {
  const stored: unknown = text ? JSON.parse(text) : null;
  const document = isRecord(stored) ? stored : {};
  const version = typeof document.version === 'number' ? document.version : null;
  if (version !== null && version > DRAFT_VERSION) throw new Error(NEWER_DRAFT_MESSAGE);
  const rev = typeof document.rev === 'number' ? document.rev : 0;
  const isKnown = version === 1 || version === 2;
  // What was said of a row stood beside its fields then, which had moved on from it.
  const asShown = (row: BulkProductRow) => (rev < 2 ? omit(row, 'said') : row);
  const migrated = (row: BulkProductRow) => (rev < 1 ? migrateIntakeRow(asShown(row)) : asShown(row));
  // Nobody was asked whether the "piece price" of a tray is the tray's.
  const asked = (row: BulkProductRow) => (rev < 3 && isTakenForPiece(row) ? withPriceAsked(row) : row);
  const rows = isKnown
    ? currentRows(listOf(document.rows), changes).map((row) =>
        recoverIntakeRow(asked(migrated({ ...row, publicationId: row.publicationId ?? newId() }))),
      )
    : [newIntakeRow('manual', currency)];
  return {
    rev: typeof document.rev === 'number' ? rev : ROW_REVISION,
    rows,
    nameStyle: storedNameStyle(document),
    captureRowId: typeof document.captureRowId === 'string' ? document.captureRowId : null,
    imports: listOf<FileImportRecord>(document.imports).slice(0, MOST_FILES),
    imported: listOf<BulkProductRow>(document.imported).filter(isTombstone).slice(0, MOST_TOMBSTONES).map(tombstoneRow),
    wizard: migrateWizardState(document, rows),
    isOlder: isKnown && (rev < ROW_REVISION || !('wizard' in document)),
  };
}
