/**
 * Cursors of the change feed travel as decimal text and begin beyond 2^53, so that a client which reads them as
 * numbers is caught here and not by a merchant whose feed has grown that long.
 */
const FIRST = 10_000_000_000_000_000n;

export const cursorText = (position: number) => (FIRST + BigInt(position)).toString();

/** The position behind a cursor; "0" is the beginning. Undefined for text that is no cursor of this server. */
export function positionOf(cursor: string): number | undefined {
  if (cursor === '0') return 0;
  if (!/^\d{1,19}$/.test(cursor)) return undefined;
  const position = BigInt(cursor) - FIRST;
  return position >= 0n ? Number(position) : undefined;
}
