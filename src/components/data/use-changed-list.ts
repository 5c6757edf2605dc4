import { useEffect, useRef, useState } from 'react';

/** A list from the server with what was changed here since. The next reading takes its place. */
export function useChangedList<T>(
  loaded: readonly T[] | undefined,
): [rows: readonly T[], change: (next: (rows: readonly T[]) => readonly T[]) => void] {
  const [own, setOwn] = useState<{ of: readonly T[] | undefined; rows: readonly T[] } | null>(null);
  const latest = useRef(loaded);
  useEffect(() => {
    latest.current = loaded;
  });
  const change = (next: (rows: readonly T[]) => readonly T[]) => {
    const of = latest.current;
    setOwn((before) => ({ of, rows: next(before?.of === of && before ? before.rows : (of ?? [])) }));
  };
  return [own && own.of === loaded ? own.rows : (loaded ?? []), change];
}

/** Back to where it stood, for something that the server wouldn't delete. */
export const putBack =
  <T>(row: T, at: number) =>
  (rows: readonly T[]) =>
    rows.includes(row) ? rows : rows.toSpliced(at, 0, row);
