import { notePlaces } from '@/platform/screen/places';
import { shouldIgnoreShortcutTarget } from '@/platform/screen/shortcut-keys';
import { DOUBLE_TAP_MS, isNear, isSecondTap, type Press, type PressBefore, refusalOf } from './press-rule';

/** What changes at once on the screen. A slow phone takes long to show it. */
export interface Frame {
  seenAt: number;
}

let coming: Frame | null = null;

export function nextFrame(): Frame {
  if (coming) return coming;
  const frame = { seenAt: Number.POSITIVE_INFINITY };
  coming = frame;
  requestAnimationFrame(() => {
    coming = null;
    frame.seenAt = performance.now();
  });
  return frame;
}

interface LastPress extends PressBefore {
  /** Once its control has gone: what lay below, or has moved up, is seen there only from then on. */
  gone?: { frame: Frame; hasMoved(view: unknown): boolean };
}

let last: LastPress | null = null;
/** Whether the last key, and the one before, led on to what Enter presses next: an arrow, a digit that chooses a tender. */
let [leads, led] = [false, false];

export const isSecondHalf = (press: Pick<Press, 'at' | 'place'>): boolean => isSecondTap(press, last);

export function whyRefused(press: Press, view: unknown) {
  if (!press.place && led) return null;
  if (!last?.gone || !(last.gone.hasMoved(view) || isNear(press.place, last.place))) return refusalOf(press, last);
  // The second tap of two may hit what has moved wherever that is now.
  const place = press.at - last.at < DOUBLE_TAP_MS ? last.place : press.place;
  return refusalOf({ ...press, place, seenAt: Math.max(press.seenAt, last.gone.frame.seenAt) }, last);
}

/** Called with each press, and with whether it counts. */
export function notePress({ at, place, control }: Press, counts: boolean): void {
  if (counts) last = { at, place, control };
  else if (!isSecondHalf({ at, place })) last = { gone: last?.gone, at, place, control: null };
  else if (last?.control && (last.control.takesBack || control.takesBack)) last.goesOnAt = at;
}

/** Called when a control goes or gets another name, and without one when the page changes. */
export function noteGone(view: unknown = last?.control?.view): void {
  if (last?.control && last.control.view === view) last.gone = { frame: nextFrame(), hasMoved: notePlaces() };
}

/** Called with every key, wherever it is pressed. */
export function noteKey({ key, target, repeat }: Pick<KeyboardEvent, 'key' | 'target' | 'repeat'>): void {
  const isTyped = key.length === 1 && shouldIgnoreShortcutTarget(target);
  if (!repeat) [leads, led] = [key !== 'Enter' && key !== ' ' && !isTyped, leads];
}

/** For a screen that gives the focus to what the next Enter is meant for, however soon it comes. */
export function expectEnter(): void {
  leads = true;
}
