/** What an error says of itself, or the text that was thrown; the other text when that is nothing. */
export function messageOr(error: unknown, otherwise: string): string {
  const message = error instanceof Error ? error.message : error;
  return typeof message === 'string' && message ? message : otherwise;
}

/** A native module puts the name of the failed call in front of what went wrong. This is the message without it. */
export function nativeCauseOf({ message }: Error): string {
  return message.split('Caused by: ').at(-1) ?? message;
}
