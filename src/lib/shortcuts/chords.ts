// A chord is written as its modifiers in the order Ctrl, Alt, Shift and then the physical key's code: "Ctrl+Shift+KeyS".

export interface KeyStroke {
  /**
   * The physical key, which decides the chord where it is given; "key" steps in when it is empty
   * or when the character is "/".
   */
  code?: string;
  key?: string;
  ctrlKey?: boolean;
  metaKey?: boolean;
  altKey?: boolean;
  shiftKey?: boolean;
}

/**
 * The order here is the order in a written chord. Cmd and Meta count as Ctrl, so one chord serves
 * both kinds of keyboard.
 */
const MODIFIERS: [name: string, spellings: RegExp][] = [
  ['Ctrl', /^(ctrl|control|cmd|meta|command|cmdorctrl)$/i],
  ['Alt', /^(alt|option)$/i],
  ['Shift', /^shift$/i],
];

/**
 * Keys are in lower case because normalizeKey looks them up that way.
 */
const NAMED_KEYS = new Map([
  ...['Slash', 'Escape', 'Enter', 'Space', 'Tab', 'Backspace'].map((name) => [name.toLowerCase(), name] as const),
  ['/', 'Slash'],
  ['esc', 'Escape'],
  ['return', 'Enter'],
]);

const LETTER_OR_DIGIT = /^(?:Key([A-Z])|Digit(\d))$/;
const MODIFIER_KEY = /(^|\+)(Control|Alt|Shift|Meta)(Left|Right)?$/;

function normalizeKey(text: string): string {
  const token = text.trim();
  const digit = /^(?:digit)?(\d)$/i.exec(token)?.[1];
  const letter = /^(?:key)?([a-z])$/i.exec(token)?.[1];
  if (digit) return `Digit${digit}`;
  // An unlisted name such as "F8" stays as typed, case included.
  return letter ? `Key${letter.toUpperCase()}` : (NAMED_KEYS.get(token.toLowerCase()) ?? token);
}

/** Empty for what is no chord. */
export function normalizeChord(text: unknown): string {
  if (typeof text !== 'string') return '';
  // Empty pieces are dropped, so "Ctrl+" has no key left and the plus sign itself can't be named.
  const pieces = text.split('+').flatMap((piece) => piece.trim() || []);
  // The last piece that is no modifier wins: "a+b" becomes "KeyB".
  const key = pieces.findLast((piece) => !MODIFIERS.some(([, spellings]) => spellings.test(piece)));
  const held = MODIFIERS.filter(([, spellings]) => pieces.some((piece) => spellings.test(piece)));
  return key ? [...held.map(([name]) => name), normalizeKey(key)].join('+') : '';
}

function keyOf({ code = '', key = '' }: KeyStroke): string {
  const physical = code.replace(/^Numpad(\d)$/, 'Digit$1');
  if (LETTER_OR_DIGIT.test(physical)) return physical;
  // The character goes first for the slash, so NumpadDivide and Slash make the same chord.
  return key === '/' ? 'Slash' : physical || normalizeKey(key);
}

export function chordFromKeyboardEvent(event: KeyStroke): string {
  const key = keyOf(event);
  const ctrl = event.ctrlKey || event.metaKey;
  // A capital is still its letter, and some keyboards need Shift for their digits.
  const shift = event.shiftKey && (!LETTER_OR_DIGIT.test(key) || (event.code && (ctrl || event.altKey)));
  return key && [ctrl && 'Ctrl', event.altKey && 'Alt', shift && 'Shift', key].filter(Boolean).join('+');
}

/**
 * Two empty chords don't match; otherwise an event without a key would trigger an action without a
 * chord.
 */
export const chordsMatch = (a: string, b: string): boolean =>
  normalizeChord(a) !== '' && normalizeChord(a) === normalizeChord(b);

export const eventMatchesChord = (event: KeyStroke, chord: string): boolean =>
  chordsMatch(chordFromKeyboardEvent(event), chord);

const SHOWN_AS = new Map([
  ['Slash', '/'],
  ['Escape', 'Esc'],
]);

export function formatChordLabel(chord: string): string {
  const parts = normalizeChord(chord).split('+');
  // One of the two groups is always empty, so "KeyS" shows as "S" and "Digit1" as "1".
  return parts.map((part) => SHOWN_AS.get(part) ?? part.replace(LETTER_OR_DIGIT, '$1$2')).join('+') || '—';
}

/**
 * Pressing Ctrl alone arrives as "Ctrl+ControlLeft", which has a key but must not be bound.
 */
export const isBindableChord = (chord: string): boolean =>
  normalizeChord(chord) !== '' && !MODIFIER_KEY.test(normalizeChord(chord));
