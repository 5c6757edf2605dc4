import { baseHandle } from '../bound-handle';
import type { LocalDb, ReadDb } from '../driver/types';

let generation = 0;

/** Tells whoever remembers the file's shape that it may have changed half-way. */
export function bumpLocalSchemaGeneration(): void {
  generation += 1;
}

export function readLocalSchemaGeneration(): number {
  return generation;
}

const foundByHandle = new WeakMap<ReadDb, Set<string>>();

/** Remembers for each connection what was found once. What is missing is looked for again each time: it may be created. */
export async function memoSchemaProbe(db: ReadDb, key: string, probe: () => Promise<boolean>): Promise<boolean> {
  const handle = baseHandle(db);
  if (foundByHandle.get(handle)?.has(key)) return true;
  if (!(await probe())) return false;
  const found = foundByHandle.get(handle) ?? new Set();
  foundByHandle.set(handle, found.add(key));
  return true;
}

export function clearRuntimeSchemaProbe(db: LocalDb): void {
  foundByHandle.delete(baseHandle(db));
}
