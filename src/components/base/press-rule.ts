import type { Place } from '@/platform/screen/places';

/**
 * A thumb taps twice, and the screen changes under it.
 * - What was pressed last, and what already stood there then, takes every press.
 * - What has come, moved or been renamed since takes no second tap in the same place within 350 ms.
 * - Nothing takes a press before it has been seen for 200 ms.
 *
 * `READING_MS` says where the third holds. All times are the events' own, as a busy phone tells of them late.
 */

export const DOUBLE_TAP_MS = 350;
const SAME_PLACE_PX = 40;

/** The second figure is for a tap that may have been made again because nothing had happened. */
const READING_MS = {
  /** A thumb that knows its way goes on elsewhere at once. */
  page: [0, 200],
  /** Dialogs and sheets, which may open by themselves. */
  overPage: [200, 200],
  /** What books money or charges somebody. */
  money: [200, DOUBLE_TAP_MS],
  /** The digits of a passcode are tapped without a look. */
  byHeart: [Number.NEGATIVE_INFINITY, Number.NEGATIVE_INFINITY],
} as const;

export type Ground = keyof typeof READING_MS;

/** What a person presses. */
export interface Control {
  /** Or what it stands for, with others that are pressed as one. */
  view: unknown;
  /** Without figures: "2 in cart" goes on as "3 in cart". */
  name: string;
  /** As `Subject` gives it. */
  subject: unknown;
}

export interface Press {
  at: number;
  /** Enter has none, so that two of them are two taps in one place. */
  place: Place | null;
  control: Control;
  ground: Ground;
  /** Since when the control can be seen there. */
  seenAt: number;
}

export interface PressBefore extends Pick<Press, 'at' | 'place'> {
  /** None if it didn't count, so that its second half doesn't either. */
  control: Control | null;
  /** When one counted last. */
  countedAt: number;
}

/** Why the person can't have meant what they pressed, but what stood there before. Null if they can. */
export function refusalOf(press: Press, before: PressBefore | null): 'second tap' | 'not seen yet' | null {
  const { at, place, control, seenAt } = press;
  if (before?.control && (isSame(before.control, control) || (place && seenAt < before.at))) return null;
  if (isSecondTap(press, before)) return 'second tap';
  const isAnswer = before && isNear(place, before.place) && seenAt - before.countedAt > DOUBLE_TAP_MS;
  const readingMs = place ? READING_MS[press.ground][isAnswer ? 1 : 0] : DOUBLE_TAP_MS;
  return at - seenAt < readingMs ? 'not seen yet' : null;
}

export const isSame = (one: Control, other: Control): boolean =>
  one.view === other.view && one.name === other.name && one.subject === other.subject;

export const isNear = (one: Place | null, other: Place | null): boolean =>
  one && other ? Math.hypot(one.x - other.x, one.y - other.y) < SAME_PLACE_PX : one === other;

export const isSecondTap = ({ at, place }: Pick<Press, 'at' | 'place'>, before: PressBefore | null): boolean =>
  before !== null && at - before.at < DOUBLE_TAP_MS && isNear(place, before.place);
