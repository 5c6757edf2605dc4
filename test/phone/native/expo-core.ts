import { later } from './outside';

type Listener = (...values: unknown[]) => void;

/** The classes that Expo's native core defines (expo-modules-core, `common/cpp`). */
export class EventEmitter {
  /** No private name: modules stand behind a proxy. */
  readonly listeners = new Map<string, Set<Listener>>();

  addListener(event: string, listener: Listener) {
    const listeners = this.listeners.get(event) ?? new Set();
    this.listeners.set(event, listeners.add(listener));
    return { remove: () => this.removeListener(event, listener) };
  }
  removeListener(event: string, listener: Listener) {
    this.listeners.get(event)?.delete(listener);
  }
  removeAllListeners(event: string) {
    this.listeners.delete(event);
  }
  listenerCount(event: string) {
    return this.listeners.get(event)?.size ?? 0;
  }
  emit(event: string, ...values: unknown[]) {
    for (const listener of [...(this.listeners.get(event) ?? [])]) listener(...values);
  }
}

export class SharedObject extends EventEmitter {
  release() {}
}
export class SharedRef extends SharedObject {}
export class NativeModule extends EventEmitter {}

/** A call of a module; the message of its failure begins as Expo's does. */
export async function expoCall<T>(name: string, work: () => T | Promise<T>): Promise<T> {
  try {
    return await later(work);
  } catch (error) {
    const cause = error instanceof Error ? error.message : String(error);
    throw new Error(`Call to function '${name}' has been rejected.\n→ Caused by: ${cause}`);
  }
}
