/**
 * The feed since one start of the server. A file that was put back from a copy goes on where the copy ends, and what had
 * come after that is lost. The stretches tell: each says when and where the one before it ended, as far as the file knows.
 */
export interface Stretch {
  /** When the server started, in milliseconds; later than for any stretch before. */
  began: number;
  /** The last position of the stretch before. */
  from: number;
  /** When the last change was taken from a device before that. Null where a merchant begins. */
  lastTaken: string | null;
}

/** Whatever the server took from a device between these moments is lost. After an ordinary restart there is nothing. */
export type Gap = { after: string; before: string };

/**
 * Cursors travel as decimal text: the time of the start, then the position. So they only ever grow, whatever is put back,
 * and no client can read one as a number.
 */
const POSITION_DIGITS = 12;

/** Of a device that has nothing yet, or doesn't know where it stands. */
const START = '0';

/** Earlier versions counted from here; all of theirs belong before the first stretch. */
const EARLIER_FIRST = 10_000_000_000_000_000n;
const EARLIER = /^\d{1,19}$/;

export const cursorText = ({ began }: Stretch, position: number): string =>
  `${began}${String(position).padStart(POSITION_DIGITS, '0')}`;

export const nextStretch = (
  stretches: readonly Stretch[],
  now: Date,
  end: Pick<Stretch, 'from' | 'lastTaken'>,
): Stretch => ({ began: Math.max(now.getTime(), (stretches.at(-1)?.began ?? 0) + 1), ...end });

/** Where on the feed a cursor stands, and what may have been lost since. No position: it has seen what isn't here. */
export function readCursor(stretches: readonly Stretch[], cursor: string): { position?: number; lost: Gap[] } {
  const place = parse(cursor);
  if (!place) return { lost: [] };
  const since = stretches.filter(({ began }) => began > place.began);
  // Of a stretch that isn't in the file, all of it is lost.
  const isKnown = place.began === 0 ? stretches[0]?.lastTaken !== null : stretches.some(isOf(place));
  const isKept = cursor === START || (isKnown && place.position <= (since[0]?.from ?? Number.POSITIVE_INFINITY));
  if (isKept) return { position: place.position, lost: since.flatMap(gapBefore) };
  return { lost: openGapBefore(since[0] ?? stretches.at(-1)) };
}

/** The stretch that began after the moment at which something was lost. Undefined where nothing can have been. */
export const beginAfterLoss = (stretches: readonly Stretch[], takenAt: string): Stretch | undefined =>
  stretches.find((stretch) => gapBefore(stretch).some(({ after, before }) => after < takenAt && takenAt < before)) ??
  stretches.findLast((stretch) => openGapBefore(stretch).some(({ after }) => after < takenAt));

const isOf = (place: Pick<Stretch, 'began'>) => (stretch: Stretch) => stretch.began === place.began;

function gapBefore({ began, lastTaken }: Stretch): Gap[] {
  const before = new Date(began).toISOString();
  return lastTaken !== null && lastTaken < before ? [{ after: lastTaken, before }] : [];
}

/**
 * For a device that has seen what isn't here. The copy may have been put on a machine whose clock is behind: what the old
 * one took "after" this start is lost too. What was taken since is answered as a repeat.
 */
const openGapBefore = (stretch: Stretch | undefined): Gap[] =>
  stretch?.lastTaken ? [{ after: stretch.lastTaken, before: '9999' }] : [];

function parse(cursor: string): { began: number; position: number } | undefined {
  if (cursor === START) return { began: 0, position: 0 };
  if (EARLIER.test(cursor)) {
    const position = BigInt(cursor) - EARLIER_FIRST;
    return position >= 0n ? { began: 0, position: Number(position) } : undefined;
  }
  if (!/^\d{20,30}$/.test(cursor)) return undefined;
  return { began: Number(cursor.slice(0, -POSITION_DIGITS)), position: Number(cursor.slice(-POSITION_DIGITS)) };
}
