import { inspect } from 'node:util';

/** Codes are read from the console, so a text that somebody sent may neither begin a line there nor move the cursor. */
export const printable = (text: string): string => text.replace(/[\p{Cc}\p{Cf}\u2028\u2029]+/gu, ' ');

export function printError(what: string, error: unknown): void {
  const lines = inspect(error).split('\n');
  console.error([printable(what), ...lines.map((line) => `  ${printable(line)}`)].join('\n'));
}
