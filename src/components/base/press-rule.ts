import { useLayoutEffect, useRef } from 'react';
import { notePlaces, type Place } from '@/platform/screen/places';
import { shouldIgnoreShortcutTarget } from '@/platform/screen/shortcut-keys';

/**
 * A thumb taps twice, and the screen changes under it. What has stood there all the time takes every press, however quickly
 * they come: tiles, digits, "+". What has come since takes neither the second half of a double tap nor what is pressed
 * before anybody can have read it. `isMeant` decides. All times are the events' own, as a busy phone tells of them late.
 */

/** The halves of a double tap come within this time and this near, and those of a double Enter within the time. */
export const DOUBLE_TAP_MS = 350;
const SAME_PLACE_PX = 40;
/** Nobody reads what has appeared sooner, and presses it. */
const READING_MS = 200;
/** What goes later is no answer to the press: a list drops the rows that were scrolled away. */
const ANSWER_MS = 1000;

/** What a person presses. */
export interface Control {
  view: unknown;
  /** Without figures: "2 in cart" goes on as "3 in cart". */
  name: string;
  /** As `Subject` gives it. */
  subject: unknown;
  /** The name of the one in whose place it has come, and whose second tap it takes. */
  follows?: string;
  /** The name of the one that it takes back: whoever has tapped that one wrongly knows where this one comes. */
  corrects?: string;
  /** Pressed so without a look. */
  byHeart?: 'by touch' | 'by key';
}

export interface Press {
  at: number;
  /** A key has none. */
  place: Place | null;
  control: Control;
  /** Since when the control can be seen. */
  seenAt: number;
}

type Moment = Pick<Press, 'at' | 'place'>;

interface PressBefore extends Moment {
  /** None if it didn't count, so that its second half doesn't either. */
  control: Control | null;
  /** Once the control has gone: what lay below, or has moved up, is seen there only from then on. */
  gone?: { frame: Frame; hasMoved(view: unknown): boolean };
}

let before: PressBefore | null = null;
/** When a key was pressed that presses nothing, as those that walk from one control to the next. */
let walkedAt = Number.NEGATIVE_INFINITY;
/** Whether the last key, and the one before, did something by itself, as a digit that chooses a tender. */
let [isCommand, wasCommand] = [false, false];

/** Whether the person can have meant what they pressed, and not what stood there before. */
export function isMeant(press: Press): boolean {
  const { at, place, control } = press;
  let { seenAt } = press;
  if (before?.control && isSame(before.control, control)) return true;
  // Whoever presses Enter behind another key knows what that brings up.
  if (!place && (control.byHeart === 'by key' || wasCommand || walkedAt > Math.max(seenAt, before?.at ?? 0)))
    return true;
  if (before) {
    const { gone } = before;
    if (gone && (isNear(place, before.place) || gone.hasMoved(control.view))) {
      if (at - before.at < DOUBLE_TAP_MS) return false;
      seenAt = Math.max(seenAt, gone.frame.seenAt);
    }
    const stoodThere = seenAt < before.at && before.control && place;
    if (!stoodThere && isSecondHalf(press)) return false;
  }
  const last = before?.control;
  const isCorrection = last && control.corrects === last.name && control.subject === last.subject;
  // Whoever taps again because nothing has happened can't hold back as soon as it does, nor who hits Enter in a field twice.
  const answeredAfter = before && isNear(place, before.place) ? seenAt - before.at : 0;
  const isAnswer = !place || (answeredAfter > DOUBLE_TAP_MS && answeredAfter < ANSWER_MS);
  return isCorrection || control.byHeart === 'by touch' || at - seenAt >= (isAnswer ? DOUBLE_TAP_MS : READING_MS);
}

export const isSame = (one: Control, next: Control): boolean =>
  one.subject === next.subject && (next.follows === one.name || (one.view === next.view && one.name === next.name));

const isNear = (one: Place | null, other: Place | null): boolean =>
  one && other ? Math.hypot(one.x - other.x, one.y - other.y) < SAME_PLACE_PX : one === other;

/** Whether it follows the press before as the second half of a double tap follows the first. */
export const isSecondHalf = ({ at, place }: Moment): boolean =>
  before !== null && at - before.at < DOUBLE_TAP_MS && isNear(place, before.place);

/** Called with each press, and with whether it counts. */
export function notePress(press: Press, counts: boolean): void {
  if (counts || !isSecondHalf(press)) before = { ...press, control: counts ? press.control : null };
}

/** Called when a control goes or gets another name, and without one when the page changes. */
export function noteGone(view: unknown = before?.control?.view): void {
  if (!before || before.control?.view !== view || performance.now() - before.at > ANSWER_MS) return;
  before.gone = { frame: nextFrame(), hasMoved: notePlaces() };
}

/** Called with every key, wherever it is pressed. */
export function noteKey({ key, timeStamp, target }: { key: string; timeStamp: number; target?: unknown }): void {
  const presses = key === 'Enter' || key === ' ';
  if (!presses) walkedAt = timeStamp;
  [isCommand, wasCommand] = [!presses && !shouldIgnoreShortcutTarget(target), isCommand];
}

/** What changes at once on the screen. A slow phone takes long to show it. */
interface Frame {
  seenAt: number;
}

let coming: Frame | null = null;

function nextFrame(): Frame {
  if (coming) return coming;
  const frame = { seenAt: Number.POSITIVE_INFINITY };
  coming = frame;
  requestAnimationFrame(() => {
    coming = null;
    frame.seenAt = performance.now();
  });
  return frame;
}

/** Gives since when the component can be seen, or its subject. */
export function useSeenAt(subject?: unknown): () => number {
  const since = useRef<Frame | null>(null);
  // biome-ignore lint/correctness/useExhaustiveDependencies: a list gives its row to another product
  useLayoutEffect(() => {
    since.current = nextFrame();
  }, [subject]);
  return () => since.current?.seenAt ?? Number.POSITIVE_INFINITY;
}
