/** What keys have written into a field in one go. */
export interface Typed {
  /** The field's whole text after the last of them. */
  text: string;
  /** What they have written. */
  code: string;
  at: number;
}

/**
 * A busy phone tells of several keys at once. A field that was emptied behind a code is refused that when the next code has
 * begun, so the last one can still stand before it.
 */
export function typeOn(typed: Typed, text: string, at: number, pauseMs: number): Typed {
  const isLonger = text.length > typed.text.length && text.startsWith(typed.text);
  const added = isLonger ? text.slice(typed.text.length) : text;
  return { text, code: at - typed.at > pauseMs ? added : typed.code + added, at };
}
