/*
 * Works out what the lists of a pivot become when a field is dropped, tapped or toggled.
 * `parsePivotDragPayload` turns what was dragged into a typed field or null, and `dropPivotField`
 * then checks the zone and the limit before it places the field. A tap goes through
 * `assignPivotDim` or `togglePivotMeasure` instead. The functions keep no state and leave the
 * given lists untouched: the answer holds fresh arrays, and `ok` with `rejected` tells whether and
 * why an edit was refused.
 */
import { isRecord } from '@/lib/values/guards';
import { PIVOT_AXIS_LIMIT, type PivotFieldArrangement } from './fields';

// How a person arranges a pivot. A refused edit gives the lists back as they were.

export type PivotZone = 'row' | 'col' | 'values';

/**
 * `from` is checked against the kind when a payload is read, but it does not steer the drop:
 * `dropPivotField` finds the field by its id in the lists.
 */
export type PivotDragPayload =
  | { kind: 'dim'; id: string; from: 'row' | 'col' | 'catalog' }
  | { kind: 'measure'; id: string; from: 'values' | 'catalog' };

export interface PivotFieldRejection {
  error: string;
  message: string;
  max: number;
}

interface Outcome {
  ok: boolean;
  rejected?: PivotFieldRejection;
}

/**
 * Text that does not parse becomes null, which the record check of the caller then turns away like
 * any other wrong value.
 */
function readJson(text: string): unknown {
  try {
    return JSON.parse(text);
  } catch {
    return null;
  }
}

/**
 * Takes the JSON text of a drag or an object already read. The result is built from the three
 * known fields, so extras are not carried along, and a mix such as a 'dim' from 'values' gives
 * null.
 */
export function parsePivotDragPayload(raw: unknown): PivotDragPayload | null {
  const value = typeof raw === 'string' ? readJson(raw) : raw;
  if (!isRecord(value) || typeof value.id !== 'string' || !value.id) return null;
  const { id, kind, from } = value;
  if (kind === 'dim' && (from === 'row' || from === 'col' || from === 'catalog')) return { kind, id, from };
  return kind === 'measure' && (from === 'values' || from === 'catalog') ? { kind, id, from } : null;
}

/** `index` is counted before the field is taken from where it was. */
function placed(list: readonly string[], id: string, index = list.length): string[] {
  const before = list.indexOf(id);
  const others = list.filter((other) => other !== id);
  // Taking the field out moves those behind it up by one. With a, b, c and 'a' dropped at index 2,
  // the others are b, c and the place becomes 1, giving b, a, c; without the correction 'a' would
  // land last.
  const at = before >= 0 && before < index ? index - 1 : index;
  return others.toSpliced(Math.max(0, Math.min(at, others.length)), 0, id);
}

/**
 * `max` is 0 because no limit was reached; the field just does not belong there.
 */
const wrongZone = (message: string): PivotFieldRejection => ({ error: 'Wrong field type', message, max: 0 });

const axisFull = (axis: 'row' | 'col', max: number): PivotFieldRejection => {
  const name = axis === 'row' ? 'row' : 'column';
  return { error: `Too many ${name} dimensions`, message: `Pivot allows at most ${max} ${name} dimensions`, max };
};

interface Axes {
  rowDims: readonly string[];
  colDims: readonly string[];
}

const copied = ({ rowDims, colDims }: Axes) => ({ rowDims: [...rowDims], colDims: [...colDims] });

/** A dimension splits the rows or the columns, never both. */
function withDim(axes: Axes, axis: 'row' | 'col', id: string, index?: number) {
  // Taking the id off the other axis in the same step is what keeps a dimension from standing on
  // both.
  const drop = (list: readonly string[]) => list.filter((other) => other !== id);
  return axis === 'row'
    ? { rowDims: placed(axes.rowDims, id, index), colDims: drop(axes.colDims) }
    : { rowDims: drop(axes.rowDims), colDims: placed(axes.colDims, id, index) };
}

export function dropPivotField(
  drop: Readonly<{ rowDims: readonly string[]; colDims: readonly string[]; measures: readonly string[] }> & {
    payload: PivotDragPayload;
    zone: PivotZone;
    index?: number;
    maxRows?: number;
    maxCols?: number;
  },
): Outcome & PivotFieldArrangement {
  const { payload, zone, index, maxRows = PIVOT_AXIS_LIMIT, maxCols = PIVOT_AXIS_LIMIT } = drop;
  // Spread first into each answer, so that lists an edit does not touch come back as copies.
  const unchanged = { ...copied(drop), measures: [...drop.measures] };
  const refuse = (rejected: PivotFieldRejection) => ({ ok: false, ...unchanged, rejected });
  if (payload.kind === 'measure')
    return zone === 'values'
      ? { ok: true, ...unchanged, measures: placed(drop.measures, payload.id, index) }
      : refuse(wrongZone('Measures go in Values'));
  if (zone === 'values') return refuse(wrongZone('Dimensions go in Rows or Columns'));
  const [target, max] = zone === 'row' ? [drop.rowDims, maxRows] : [drop.colDims, maxCols];
  // The limit concerns newcomers to the axis. With two of two places taken, a third dimension is
  // refused, but one of the two can still be moved within its axis.
  if (!target.includes(payload.id) && target.length >= max) return refuse(axisFull(zone, max));
  return { ok: true, ...unchanged, ...withDim(drop, zone, payload.id, index) };
}

/** A tap on a dimension: onto the axis, or off it again. */
export function assignPivotDim(
  tap: Axes & { axis: 'row' | 'col'; id: string; max?: number },
): Outcome & { rowDims: string[]; colDims: string[] } {
  const { axis, id, max = PIVOT_AXIS_LIMIT } = tap;
  const unchanged = copied(tap);
  const [list, name] = axis === 'row' ? [tap.rowDims, 'rowDims' as const] : [tap.colDims, 'colDims' as const];
  // Asked before the limit, so that a dimension can be taken off a full axis.
  if (list.includes(id)) return { ok: true, ...unchanged, [name]: list.filter((other) => other !== id) };
  if (list.length >= max) return { ok: false, ...unchanged, rejected: axisFull(axis, max) };
  // No index is given, so the dimension goes to the end, and it leaves the other axis if it stood
  // there.
  return { ok: true, ...withDim(tap, axis, id) };
}

export function togglePivotMeasure({
  current,
  id,
}: {
  current: readonly string[];
  id: string;
}): Outcome & { next: string[] } {
  if (!current.includes(id)) return { ok: true, next: [...current, id] };
  const rejected = { error: 'Measure required', message: 'Pivot needs at least one measure', max: 1 };
  // The id is known to be in the list here, so a length of 1 means it is the last measure, and
  // removing it would leave the pivot without a value to show.
  return current.length === 1
    ? { ok: false, next: [...current], rejected }
    : { ok: true, next: current.filter((other) => other !== id) };
}
