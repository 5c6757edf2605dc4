import type { Place } from '@/platform/screen/places';

/**
 * A thumb taps twice, and the screen changes under it.
 * - What was pressed last, and what already stood there then, takes every press.
 * - What has come, moved or been renamed since takes no second tap in the same place within 350 ms.
 * - Nothing takes a press before it has been seen for 200 ms, or for 350 ms where one has long waited for an answer.
 *
 * All times are the events' own, as a busy phone tells of them late.
 */

export const DOUBLE_TAP_MS = 350;
const SAME_PLACE_PX = 40;
const READING_MS = 200;

/** The digits of a passcode are pressed without a look, and what does no harm, as "Checkout", needn't be seen for 350 ms. */
export type Ground = 'byHeart' | 'harmless' | null;

/** What a person presses. */
export interface Control {
  /** Or what it stands for, with others that are pressed as one. */
  view: unknown;
  /** Without figures: "2 in cart" goes on as "3 in cart". */
  name: string;
  /** As `Subject` gives it. */
  subject: unknown;
  /** A thumb taps on a minus as often as there are pieces, and once more. */
  takesBack?: boolean;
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
  /** When the thumb last went on tapping there, after a minus had come or gone under it. */
  goesOnAt?: number;
}

/** Why the person can't have meant what they pressed, but what stood there before. Null if they can. */
export function refusalOf(press: Press, before: PressBefore | null): 'second tap' | 'not seen yet' | null {
  const { at, place, control, ground, seenAt } = press;
  if (before?.control && (isSame(before.control, control) || (place && seenAt < before.at))) return null;
  if (isSecondTap(press, before)) return 'second tap';
  if (ground === 'byHeart') return null;
  // Whoever taps again because nothing has happened can't hold back as soon as it does, nor who hits Enter in a field twice.
  const isLate = before && isNear(place, before.place) && seenAt - before.at > DOUBLE_TAP_MS;
  const readingMs = !place || (isLate && ground !== 'harmless') ? DOUBLE_TAP_MS : READING_MS;
  return at - seenAt < readingMs ? 'not seen yet' : null;
}

export const isSame = (one: Control, other: Control): boolean =>
  one.view === other.view && one.name === other.name && one.subject === other.subject;

export const isNear = (one: Place | null, other: Place | null): boolean =>
  one && other ? Math.hypot(one.x - other.x, one.y - other.y) < SAME_PLACE_PX : one === other;

export const isSecondTap = ({ at, place }: Pick<Press, 'at' | 'place'>, before: PressBefore | null): boolean =>
  before !== null && at - (before.goesOnAt ?? before.at) < DOUBLE_TAP_MS && isNear(place, before.place);
