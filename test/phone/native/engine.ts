/*
 * Brings the globals of this realm closer to those of a phone's engine. `takeOutWhatPhonesLack`
 * deletes the listed names, while `engineGlobals` holds what is to be added. The application hands
 * in its rejection tracker through `HermesInternal`, and `tellRejection` passes later rejections
 * to it.
 */
import { outside } from './outside';

/**
 * Two steps up from an array's iterator, past the prototype for array iterators, lies the one that
 * all built-in iterators share. Its helper methods must be deleted there.
 */
const iterators = Object.getPrototypeOf(Object.getPrototypeOf([][Symbol.iterator]()));
/**
 * The typed arrays inherit their common methods from this prototype, so deleting those from
 * `Uint8Array.prototype` would change nothing.
 */
const typedArrays = Object.getPrototypeOf(Uint8Array.prototype);

/**
 * What the engine of phones lacks (Hermes 250829098, for React Native 0.86) and Node's has, now or in a later version, so
 * that whoever relies on it fails here, too.
 */
const LACKING: [owner: object, names: string][] = [
  [globalThis, 'Atomics FinalizationRegistry Float16Array Iterator SharedArrayBuffer Temporal WebAssembly'],
  [globalThis, 'AsyncDisposableStack DisposableStack SuppressedError'],
  [Symbol, 'asyncDispose dispose'],
  [Object, 'groupBy'],
  [Map, 'groupBy'],
  [Map.prototype, 'getOrInsert getOrInsertComputed'],
  [Array, 'fromAsync'],
  [Array.prototype, 'toSorted'],
  [typedArrays, 'toReversed toSorted with'],
  [Uint8Array, 'fromBase64 fromHex'],
  [Uint8Array.prototype, 'setFromBase64 setFromHex toBase64 toHex'],
  [ArrayBuffer.prototype, 'detached maxByteLength resizable resize transfer transferToFixedLength'],
  [iterators, 'drop every filter find flatMap forEach map reduce some take toArray'],
  [RegExp, 'escape'],
  [Math, 'f16round sumPrecise'],
  [JSON, 'isRawJSON rawJSON'],
  [Date.prototype, 'toTemporalInstant'],
  [Intl, 'DisplayNames DurationFormat ListFormat Locale PluralRules RelativeTimeFormat Segmenter supportedValuesOf'],
  [Intl.NumberFormat.prototype, 'formatRange formatRangeToParts'],
  [Intl.DateTimeFormat.prototype, 'formatRange formatRangeToParts'],
];

export function takeOutWhatPhonesLack(): void {
  // `Reflect.deleteProperty` doesn't throw when a name is absent, so the list may hold names that
  // the running Node doesn't have yet.
  for (const [owner, names] of LACKING) for (const name of names.split(' ')) Reflect.deleteProperty(owner, name);
}

interface RejectionTracking {
  onUnhandled(id: number, reason: unknown): void;
}

let tracking: RejectionTracking | undefined;
/**
 * Until the application has registered a tracker, a rejection is dropped here. The id is 0 for
 * each of them, so it can't tell them apart.
 */
export const tellRejection = (reason: unknown) => tracking?.onUnhandled(0, reason);

/** What it has and Node's lacks. */
export const engineGlobals = {
  HermesInternal: {
    hasPromise: () => true,
    useEngineQueue: () => true,
    getRuntimeProperties: () => ({ 'OSS Release Version': 'none' }),
    enablePromiseRejectionTracker(options: RejectionTracking) {
      tracking = options;
    },
  },
  TextEncoder: class {
    readonly encoding = 'utf-8';
    /**
     * The encoder outside returns an array of another realm. Copying it makes it a `Uint8Array` of
     * this one, so that `instanceof` holds in the application.
     */
    encode = (text = '') => Uint8Array.from(outside.text.encode(String(text)));
    encodeInto(text: string, into: Uint8Array) {
      const bytes = this.encode(text).subarray(0, into.length);
      into.set(bytes);
      return { read: text.length, written: bytes.length };
    }
  },
  atob: outside.text.atob,
  btoa: outside.text.btoa,
};
