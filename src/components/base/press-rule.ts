import { useLayoutEffect, useRef } from 'react';
import { isStillAt, notePlaces, type Place } from '@/platform/screen/places';

/** The halves of a double tap come within this time and this near, and those of a double Enter within the time. */
export const DOUBLE_TAP_MS = 350;
const SAME_PLACE_PX = 40;
/** Nobody reads what has appeared sooner, and presses it. */
const READING_MS = 200;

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
    // It is painted only after this.
    setTimeout(() => {
      frame.seenAt = performance.now();
    });
  });
  return frame;
}

/** For a key that acts without a control: how long its screen could be seen by then. */
export function useSeenFor(): (event: { timeStamp: number }) => number {
  const since = useRef<Frame | null>(null);
  useLayoutEffect(() => {
    since.current = nextFrame();
  }, []);
  return ({ timeStamp }) => timeStamp - (since.current?.seenAt ?? Number.POSITIVE_INFINITY);
}

/** What a person can press, for as long as it shows the same. */
export interface Control {
  view: unknown;
  shows: string;
  since: Frame;
  /** Set once it is gone, or shows something else. */
  until?: Frame;
  /** Whatever else shows the same is this control, too. */
  isShared?: boolean;
}

export interface Press {
  /** By the event's own time: a busy phone tells of it late. */
  at: number;
  /** A key has none. */
  place: Place | null;
  control: Control;
}

/** "2 in cart" goes on as "3 in cart". */
const wordsOf = ({ shows }: Control) => shows.replace(/\d+/g, '');

const isSame = (one: Control, other: Control): boolean =>
  one.view === other.view
    ? wordsOf(one) === wordsOf(other)
    : Boolean(one.isShared || other.isShared) && one.shows === other.shows;

const isNear = (one: Place | null, other: Place | null): boolean =>
  one && other ? Math.hypot(one.x - other.x, one.y - other.y) < SAME_PLACE_PX : one === other;

interface CountedPress extends Press {
  hasMoved: (view: unknown) => boolean;
  /** The page that has taken its control's place, which may have been there all the time. */
  pageSince?: Frame;
}

let before: CountedPress | null = null;
/** When a key was pressed that presses nothing, as those that walk from one control to the next. */
let walkedAt = Number.NEGATIVE_INFINITY;

/** Whether it follows the last press that counted as the second half of a double tap follows the first. */
export const isSecondHalf = ({ at, place }: Pick<Press, 'at' | 'place'>): boolean =>
  before !== null && at - before.at < DOUBLE_TAP_MS && isNear(place, before.place);

export interface PlatformEvent {
  /** A browser's and a device's name for it. */
  timeStamp?: number;
  timestamp?: number;
  pageX?: number;
  pageY?: number;
}

export function momentOf({ nativeEvent }: { nativeEvent: PlatformEvent }): Pick<Press, 'at' | 'place'> {
  const { timeStamp = 0, timestamp = timeStamp, pageX: x, pageY: y } = nativeEvent;
  return { at: timestamp, place: x === undefined || y === undefined ? null : { x, y } };
}

/** Whether the person can have meant what they pressed, and not what stood there before. */
export function isMeant(press: Press): boolean {
  const { at, place, control } = press;
  const { seenAt } = control.since;
  const hasRead = at - seenAt >= READING_MS || (place === null && walkedAt > seenAt);
  if (!before) return hasRead;
  const { control: first, place: firstPlace, hasMoved } = before;
  if (isSame(first, control)) return true;
  const until = first.until ?? before.pageSince;
  // Of two that stand side by side, as the digits of a keypad do, each is meant.
  const isBeside = !first.until && firstPlace !== null && isStillAt(first.view, firstPlace);
  if (isSecondHalf(press) && !isBeside) return false;
  if (!until || isBeside) return hasRead;
  // What lay under the first can be seen only now. What has moved up since was aimed at where it stood.
  const goneFor = at - until.seenAt;
  if (seenAt < until.seenAt && hasMoved(control.view)) return goneFor >= DOUBLE_TAP_MS;
  return hasRead && (goneFor >= READING_MS || !isNear(place, firstPlace));
}

const NOTHING: Control = { view: null, shows: '', since: { seenAt: 0 } };

/** Says whether the press counts: `now` is what its control shows by the time it ends. */
export function takePress(press: Press, now: Control | null): boolean {
  const isWhole = now === press.control || (now !== null && before !== null && isSame(before.control, now));
  const counts = isWhole && isMeant(press);
  // The second half of what didn't count doesn't either.
  if (counts) before = { ...press, hasMoved: notePlaces() };
  else if (!isSecondHalf(press)) before = { ...press, control: NOTHING, hasMoved: () => false };
  return counts;
}

/** Called with every change of the page: whatever lies there can be seen only from now on. */
export function notePage(): void {
  if (before) before.pageSince = nextFrame();
}

/** Whoever has gone on to another key means what they press next. */
export function noteKey({ key, timeStamp }: { key: string; timeStamp: number }): void {
  if (key === 'Enter' || key === ' ') return;
  before = null;
  walkedAt = timeStamp;
}
