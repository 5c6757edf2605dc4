import type { Outside } from '../device';

/** The only thing that the engine hands in besides the language. */
declare const $outside: Outside;

export const outside = $outside;

/**
 * Node's objects belong to another realm: to the application their bytes are no `Uint8Array`, their errors no `Error`. So
 * everything that comes in is made anew.
 */
export function remake(value: unknown): unknown {
  if (typeof value !== 'object' || value === null) return value ?? null;
  if (Array.isArray(value)) return Array.from(value, remake);
  if (ArrayBuffer.isView(value))
    return Uint8Array.from(new Uint8Array(value.buffer, value.byteOffset, value.byteLength));
  return Object.fromEntries(Object.entries(value).map(([name, item]) => [name, remake(item)]));
}

const remadeError = (error: unknown) =>
  new Error(error instanceof Object && 'message' in error ? `${error.message}` : `${error}`);

/** Asks the device and has the answer at once. */
export function ask<T>(work: () => T): T {
  let answer: T;
  try {
    answer = work();
  } catch (error) {
    throw remadeError(error);
  }
  // A copy has the type of what it was made from.
  return remake(answer) as T;
}

/** The same with a promise, which is kept in a later turn. One that a killed process waits for never is. */
export const later = <T>(work: () => T | Promise<T>): Promise<T> =>
  new Promise((resolve, reject) => {
    const { soon } = outside.clock;
    soon(async () => {
      try {
        const answer = await work();
        soon(() => resolve(remake(answer) as T));
      } catch (error) {
        soon(() => reject(remadeError(error)));
      }
    });
  });

const told = new Set<string>();
/** Says once what the application asked for and isn't here. */
export function tellMissing(what: string): void {
  if (told.has(what)) return;
  told.add(what);
  outside.log('missing', what);
}
