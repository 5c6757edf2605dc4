import { isInDialog } from './open-modals';
import { beginScan, findTaker, goesOn, isWantedFromWords, SCAN_GAP_MS, SHORTEST_CODE } from './scan-takers';

export { addTaker as bindScan, type ScanBinding } from './scan-takers';
export type { KeyBinding } from './shortcut-keys';

/** A device's keyboard types into fields alone. */
const listenToNothing = () => () => {};

export const bindKey = listenToNothing;
export const recordKeys = listenToNothing;
export const watchHeldKey = listenToNothing;
export const shouldIgnoreShortcutTarget = (): boolean => false;

/** Where no field is, nobody types: a code may come there however slowly the phone hears of its keys. */
const STRAY_KEY_MS = 1000;

interface Burst {
  text: string;
  /** Of the last character, by the event's own time: the screen may hear of it late. */
  at: number;
  /** The fields into which it went, and what takes it out of them. */
  fields: Map<object, () => void>;
  undo: (() => void)[];
  /** A busy phone has told of several at once, or somebody has pasted them: nobody knows how quickly they came. */
  isMerged: boolean;
}

/** Characters that came as quickly as a scanner's. */
let burst: Burst | null = null;
let codeEndedAt = Number.NEGATIVE_INFINITY;
/** When the last key and the last code were heard of. */
let lastKeyAt = Number.NEGATIVE_INFINITY;
let lastScanAt = Number.NEGATIVE_INFINITY;

/** For a code that was held back: to whoever would get it if it were scanned now. */
export const passScanOn = (code: string): void => findTaker(isInDialog())?.take(code);

/**
 * What keys have added to a field, in which one of these texts stood. A busy phone tells of several at once. What the screen
 * puts there it refuses when a newer key has come, so the code before can still stand in front.
 */
export function typedOnto(stood: readonly string[], text: string): string {
  const kept = stood.filter((before) => before !== text && text.startsWith(before));
  // Somebody has deleted, or the soft keyboard has mended a word, which it may do as its Enter is pressed.
  if (stood.length > 0 && kept.length === 0 && text.length > 1) return '';
  return text.slice(Math.max(0, ...kept.map(({ length }) => length)));
}

/** Called before the screen hears of them. */
export function hearKeys(typed: string, at: number, field?: object, putBack?: () => void): void {
  lastKeyAt = performance.now();
  const pause = burst ? at - burst.at : Number.POSITIVE_INFINITY;
  const isUnseen = !field && burst?.fields.size === 0;
  const isSameCode = burst && (goesOn(burst.text, pause) || (isUnseen && pause < STRAY_KEY_MS));
  if (!burst || !isSameCode) burst = { text: '', at, fields: new Map(), undo: beginScan(), isMerged: false };
  if (field && putBack && !burst.fields.has(field)) burst.fields.set(field, putBack);
  burst.text += typed;
  burst.at = at;
  burst.isMerged ||= typed.length > 1;
}

/** True when a scanner ended its code so, and the field has lost that: nothing is submitted then. */
export function hearEnter(at: number, field?: { text: string; mayHoldCode: boolean }): boolean {
  const ended = burst;
  burst = null;
  // Some scanners end a code with two.
  if (!ended) return at - codeEndedAt < SCAN_GAP_MS;
  const pause = at - ended.at;
  // What the screen makes of the code keeps a slow phone from its last key.
  const isScanner = !field || pause < SCAN_GAP_MS || (!ended.isMerged && goesOn(ended.text, pause));
  if (!isScanner || ended.text.length < SHORTEST_CODE) return false;
  codeEndedAt = at;
  const taker = findTaker(isInDialog());
  const isCodeAlone = field?.text === ended.text;
  if (field?.mayHoldCode && !isWantedFromWords(taker, isInDialog(), isCodeAlone)) return false;
  lastScanAt = performance.now();
  for (const putBack of ended.fields.values()) putBack();
  if (ended.fields.size > 0) for (const putBackRest of ended.undo) putBackRest();
  // Once the screen has what was put back: who takes the code may look there for what was typed before it.
  if (taker) setTimeout(() => taker.take(ended.text));
  return true;
}

/** Once no key has come for a moment: whether the last ones were typed by a person, and are no scan. */
export async function typedByHand(): Promise<boolean> {
  const began = performance.now();
  // The last digit was a button of the screen's own pad, whatever was scanned before.
  if (began - lastKeyAt > SCAN_GAP_MS) return true;
  while (performance.now() - lastKeyAt < SCAN_GAP_MS) await new Promise((resolve) => setTimeout(resolve, 20));
  // Not every scanner ends a code with Enter.
  const isQuick = burst !== null && !burst.isMerged && burst.text.length > SHORTEST_CODE;
  const isTyped = lastScanAt < began && !isQuick;
  // A scanner that falters would go on with them.
  if (isTyped) burst = null;
  return isTyped;
}
