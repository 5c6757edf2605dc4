/** For sorting by code units, as SQLite does. */
export const compareText = (a: string, b: string): number => (a < b ? -1 : Number(a > b));
