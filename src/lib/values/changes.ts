// A save names what the person touched. A copy of the rest would undo what others have changed since the form was opened.

/** Gone as soon as anything is spread into the object: what was added there, nobody has compared. */
declare class Compared {
  private readonly isCompared: true;
}

/** What was put into a list and taken out of it. */
export interface ListChange<Item> {
  readonly added: readonly Item[];
  readonly removed: readonly Item[];
}

type Change<Value> = [NonNullable<Value>] extends [never]
  ? Value
  : NonNullable<Value> extends readonly (infer Item)[]
    ? ListChange<Item>
    : Value;

/** Only `changesSince` makes it, so a whole record can't pass for it. */
export type Changes<T> = Compared & { readonly [Field in keyof T]?: Change<T[Field]> };

/** What differs from the copy that the form was filled from. That one is kept with the form: a later reading isn't what the person saw. */
export function changesSince<T extends object>(
  opened: object,
  form: T,
  /** Only these are asked about. */
  fields: readonly (keyof T)[] | undefined = undefined,
): Changes<T> {
  const changes = (fields ?? Reflect.ownKeys(form)).flatMap((field) => {
    const [before, value]: unknown[] = [Reflect.get(opened, field), Reflect.get(form, field)];
    if (!Array.isArray(value)) return isSame(before, value) ? [] : [[field, value]];
    const change = listChange(Array.isArray(before) ? before : [], value);
    return change.added.length + change.removed.length > 0 ? [[field, change]] : [];
  });
  return Object.fromEntries(changes);
}

export const hasChanges = (changes: Changes<object>): boolean => Object.keys(changes).length > 0;

/** For a call that replaces all that it takes: the record as it is now, with what was touched on top. */
export function laidOver<T extends object>(now: T, changes: Changes<NoInfer<T>>): T {
  const touched = Object.entries(changes).map(([field, change]) => {
    const list: unknown = Reflect.get(now, field);
    return [field, isListChange(change) ? withListChange(Array.isArray(list) ? list : [], change) : change];
  });
  return { ...now, ...Object.fromEntries(touched) };
}

/**
 * Where a save writes every row of a list: those of now, with what was changed, added and taken out here. A row that both
 * have changed is kept though somebody else has taken it out. The order is that of now, unless it was changed here.
 */
export function withOthersRows<Row extends object>(
  key: keyof Row,
  { opened, rows }: Record<'opened' | 'rows', readonly Row[]>,
  now: readonly Row[],
): Row[] {
  const findIn = (list: readonly Row[], row: Row) => list.find((one) => one[key] === row[key]);
  const kept = rows.flatMap((row) => {
    const before = findIn(opened, row);
    if (!before) return row;
    const changes = changesSince(before, row);
    const current = findIn(now, row);
    if (current) return laidOver(current, changes);
    return hasChanges(changes) ? row : [];
  });
  const all = [...kept, ...now.filter((row) => !findIn(opened, row) && !findIn(rows, row))];
  const untouched = [...opened.filter((row) => findIn(rows, row)), ...rows.filter((row) => !findIn(opened, row))];
  if (rows.some((row, at) => row[key] !== untouched[at]?.[key])) return all;
  return [...now.flatMap((row) => findIn(all, row) ?? []), ...all.filter((row) => !findIn(now, row))];
}

const isListChange = (change: unknown): change is ListChange<unknown> =>
  typeof change === 'object' && change !== null && 'added' in change && 'removed' in change;

const listChange = <Item>(before: readonly Item[], after: readonly Item[]): ListChange<Item> => ({
  added: without(after, before),
  removed: without(before, after),
});

export const withListChange = <Item>(now: readonly Item[], { added, removed }: ListChange<Item>): Item[] => [
  ...without(now, removed),
  ...without(added, now),
];

const without = <Item>(list: readonly Item[], others: readonly Item[]): Item[] =>
  list.filter((item) => !others.some((other) => isSame(item, other)));

/** A field that was never set is as good as an emptied one. */
export function isSame(a: unknown, b: unknown): boolean {
  const [first, second] = [a ?? null, b ?? null];
  if (Object.is(first, second)) return true;
  return typeof first === 'object' && typeof second === 'object' && JSON.stringify(first) === JSON.stringify(second);
}
