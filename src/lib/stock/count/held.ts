import { addBaseQuantities, roundBaseQuantity } from '@/lib/quantities/base';

interface Held {
  /** The figure that the counting device had. */
  known: number;
  now: number;
  /** The sum of what has moved since the count, by clocks of which no two agree. */
  since: number;
  /** What had moved before the count, each by itself, and the device had yet to hear of. */
  unheard?: readonly number[];
}

/**
 * What lay at a place when it was counted, in base units. It is kept between the device's figure and today's, and where these
 * are equal no clock matters. Only what the device hadn't heard of may lie beyond: a delivery, and then sales.
 */
export function heldWhenCounted({ known, now, since, unheard = [] }: Held): number {
  if (now === known) return known;
  const [left, arrived] = [-1, 1].map((way) => known + addBaseQuantities(unheard.filter((moved) => moved * way > 0)));
  const [least, most] = [Math.min(known, now, left ?? known), Math.max(known, now, arrived ?? known)];
  return roundBaseQuantity(Math.min(Math.max(now - since, least), most));
}
