/** What an error says of itself; the other text when it says nothing. */
export const messageOr = (error: unknown, otherwise: string): string =>
  (error instanceof Error && error.message) || otherwise;
