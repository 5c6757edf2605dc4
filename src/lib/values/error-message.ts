/** What an error says of itself, or the text that was thrown; the other text when that is nothing. */
export function messageOr(error: unknown, otherwise: string): string {
  const message = error instanceof Error ? error.message : error;
  return typeof message === 'string' && message ? message : otherwise;
}
