import {
  addTaker,
  beginScan,
  findTaker,
  goesOn,
  isWantedFromWords,
  SCAN_GAP_MS,
  type ScanBinding,
  SHORTEST_CODE,
} from './scan-takers';

export type { ScanBinding } from './scan-takers';

export interface KeyBinding {
  matches(event: KeyboardEvent): boolean;
  run(event: KeyboardEvent): void;
  allowInEditable: boolean;
  /** A view inside the dialog that the binding belongs to; null on the page. While a dialog is open only its own act. */
  place(): unknown;
  /** It acts whatever dialog is open. */
  overDialogs?: boolean;
}

const DIALOG = '[role="dialog"], [role="alertdialog"]';
const CONTROL = `button, a, ${['button', 'link', 'tab', 'menuitem', 'switch', 'checkbox', 'radio', 'option']
  .map((role) => `[role="${role}"]`)
  .join()}`;

/** On the page a letter may as well begin a word, which goes into the search. One finger looks for the next letter. */
const TYPING_GAP_MS = 1000;

const NEXT_KEY_MS = 16;

/** Not every scanner ends its codes. A passcode has no more digits. */
const LONGEST_PASSCODE = 6;
/** People leave a field by Tab, and type a short word as quickly as a scanner. */
const SHORTEST_CODE_BEFORE_TAB = 8;

export function shouldIgnoreShortcutTarget(target: unknown, { allowInEditable = false } = {}): boolean {
  if (allowInEditable || typeof HTMLElement === 'undefined' || !(target instanceof HTMLElement)) return false;
  return (
    target.isContentEditable || target.closest('[data-pos-ignore-shortcuts="true"], input, textarea, select') !== null
  );
}

const bindings = new Set<KeyBinding>();
let recorder: ((event: KeyboardEvent) => void) | null = null;
let held: { key: string; timer: ReturnType<typeof setTimeout>; run: () => void } | null = null;
/** What a held key would have done, and when the character came that made a word of it. */
let givenUp: { run: () => void; at: number } | null = null;
let lastCharacterAt = Number.NEGATIVE_INFINITY;
let isReplaying = false;
/** Whoever walked to a control by keyboard means that control by Enter. A tap leaves the focus on one by chance. */
let walksByKeyboard = false;
/** A key that is held down goes on pressing this, and nothing that has got the focus since. */
let wentDownOn: EventTarget | null = null;
let isListening = false;

type Field = HTMLInputElement | HTMLTextAreaElement;

/** Characters that came as quickly as a scanner's, and what stood in the fields into which they went. */
let burst: {
  text: string;
  /** Of the keys that have one, whatever the keyboard made of it. */
  digits: string;
  began: number;
  at: number;
  fields: Map<Field, string>;
  undo: (() => void)[];
} | null = null;
/** When the last key was heard of, which is later than it was pressed while the page is busy. */
let lastKeyAt = Number.NEGATIVE_INFINITY;
let lastScanAt = Number.NEGATIVE_INFINITY;
/** By the event's own time: when the key was pressed that ended a code. */
let codeEndedAt = Number.NEGATIVE_INFINITY;

function take(event: KeyboardEvent): void {
  event.preventDefault();
  event.stopImmediatePropagation();
}

function replay(target: Element | null, key: string): void {
  isReplaying = true;
  target?.dispatchEvent(new KeyboardEvent('keydown', { key, bubbles: true, cancelable: true }));
  isReplaying = false;
}

/** The key that was held back began a code or a word: it is typed after all, ahead of the one that shows this. */
function typeHeldKey(next: KeyboardEvent): void {
  if (!held) return;
  const { key, timer, run } = held;
  held = null;
  givenUp = { run, at: next.timeStamp };
  clearTimeout(timer);
  replay(document.activeElement, key);
  if (document.activeElement instanceof HTMLInputElement) document.execCommand('insertText', false, key);
}

/** Whoever goes on with something else meant the key as it is bound, and means the rest to come after it. */
function runHeldKey(): void {
  clearTimeout(held?.timer);
  held?.run();
}

const isTyped = (event: KeyboardEvent) => event.key?.length === 1 && !event.ctrlKey && !event.metaKey && !event.altKey;

function bindingFor(event: KeyboardEvent, dialog: Element | undefined): KeyBinding | undefined {
  const { target } = event;
  // The key has closed a dialog already.
  if (event.defaultPrevented || (target instanceof Element && !target.isConnected)) return undefined;
  // Whatever the person has bound it to, in a field it is typed.
  const reach = (binding: KeyBinding) => (isTyped(event) ? {} : binding);
  const pressesControl = event.key === 'Enter' || event.key === ' ';
  if (pressesControl && walksByKeyboard && target instanceof Element && target.closest(CONTROL)) return undefined;
  return [...bindings].findLast((binding) => {
    const place = binding.place();
    const isInReach = binding.overDialogs || (dialog ? place instanceof Node && dialog.contains(place) : !place);
    return isInReach && !shouldIgnoreShortcutTarget(target, reach(binding)) && binding.matches(event);
  });
}

const digitOfKey = ({ code, shiftKey }: KeyboardEvent): string =>
  shiftKey ? '' : (/^Digit(\d)$/.exec(code)?.[1] ?? '');

const isCharacter = (event: KeyboardEvent) =>
  isTyped(event) && (/^[\p{L}\d]$/u.test(event.key) || digitOfKey(event) !== '');

function runBinding(event: KeyboardEvent): void {
  const dialog = [...document.querySelectorAll(DIALOG)].at(-1);
  const binding = bindingFor(event, dialog);
  if (!binding) return;
  take(event);
  if (event.repeat) return;
  const run = () => {
    held = null;
    if (bindings.has(binding)) binding.run(event);
  };
  if (!isCharacter(event)) {
    binding.run(event);
    return;
  }
  // Twice, as a busy page may hear of the next key only after the first timer.
  const runNext = () => {
    if (held) held.timer = setTimeout(run, NEXT_KEY_MS);
  };
  held = { key: event.key, timer: setTimeout(runNext, dialog ? SCAN_GAP_MS : TYPING_GAP_MS), run };
}

const fieldOf = ({ target }: Event): Field | null =>
  target instanceof HTMLInputElement || target instanceof HTMLTextAreaElement ? target : null;

/** Names, notes and searches may hold a code. Amounts, phone numbers and passcodes never do. */
const mayHoldCode = (field: Field): boolean =>
  !['number', 'tel', 'email', 'password'].includes(field.type) &&
  !['numeric', 'decimal', 'tel', 'email', 'none'].includes(field.inputMode);

/** A scanner that takes a French keyboard for an English one types signs for digits. */
const codeOf = ({ text, digits }: NonNullable<typeof burst>): string => (digits.length === text.length ? digits : text);

function isEnd({ key, timeStamp }: KeyboardEvent, { text, began }: NonNullable<typeof burst>): boolean {
  if (key === 'Enter') return text.length >= SHORTEST_CODE;
  // A person's telephone number may only begin as quickly.
  const isQuickThroughout = timeStamp - began < SCAN_GAP_MS * text.length;
  return key === 'Tab' && text.length >= SHORTEST_CODE_BEFORE_TAB && isQuickThroughout;
}

/** Gives the code when this is the Enter or Tab with which a scanner ends it. */
function scannedBy(event: KeyboardEvent): typeof burst {
  const pause = burst ? event.timeStamp - burst.at : Number.POSITIVE_INFINITY;
  const isQuick = pause < SCAN_GAP_MS;
  if (isTyped(event) && !event.repeat) {
    if (!burst || !goesOn(codeOf(burst), pause)) {
      burst = { text: '', digits: '', began: event.timeStamp, at: 0, fields: new Map(), undo: beginScan() };
    }
    const field = fieldOf(event);
    if (field && !burst.fields.has(field)) burst.fields.set(field, field.value);
    burst.text += event.key;
    burst.digits += digitOfKey(event);
    burst.at = event.timeStamp;
    return null;
  }
  // Ctrl and a sign stand between the parts of a medicine's code.
  if (event.ctrlKey && event.key !== 'Enter') {
    if (burst && isQuick) burst.at = event.timeStamp;
    return null;
  }
  const ended = burst;
  if (event.key !== 'Shift') burst = null;
  return isQuick && ended && isEnd(event, ended) ? ended : null;
}

/** As if it had never been typed into. The setter of the element's class is the one that the screen hears of. */
function putBack(field: Field, text: string): void {
  Object.getOwnPropertyDescriptor(Object.getPrototypeOf(field), 'value')?.set?.call(field, text);
  field.dispatchEvent(new Event('input', { bubbles: true }));
}

const isInDialog = () => document.querySelector(DIALOG) !== null;

/** For a code that was held back: to whoever would get it if it were scanned now. */
export const passScanOn = (code: string): void => findTaker(isInDialog())?.take(code);

/** True when the code was taken out of the keyboard's way: the key that ended it then does nothing else. */
function takeScan(event: KeyboardEvent, scanned: NonNullable<typeof burst>): boolean {
  const { text, began, fields, undo } = scanned;
  const code = codeOf(scanned);
  const taker = findTaker(isInDialog());
  // Where people sign in, a password manager types as quickly, and goes on by Tab.
  if (event.key === 'Tab' && !taker && !isInDialog()) return false;
  const field = fieldOf(event);
  // A screen that opened meanwhile has put the focus into its search, which then lacks the beginning of the code. Or it
  // is typed on to what stood there.
  const isCodeAlone = field?.value === text;
  const isWanted = isWantedFromWords(taker, isInDialog(), isCodeAlone);
  if (field && mayHoldCode(field) && !isWanted) {
    if (code !== text) putBack(field, field.value.replace(text, code));
    // A search begins by Enter alone.
    if (event.key !== 'Tab' || field.getAttribute('role') !== 'searchbox') return false;
    take(event);
    replay(field, 'Enter');
    return true;
  }
  take(event);
  for (const [typedInto, before] of fields) putBack(typedInto, before);
  if (fields.size > 0) for (const putBackRest of undo) putBackRest();
  // The code came right behind a key that was held back, and made it look like a word that was typed into the search.
  if (givenUp?.at === began) {
    field?.blur();
    givenUp.run();
  }
  taker?.take(code);
  return true;
}

function onKeyDown(event: KeyboardEvent): void {
  if (isReplaying) return;
  if (!event.repeat) wentDownOn = event.target;
  else if (event.key === 'Enter' && event.target !== wentDownOn) {
    take(event);
    return;
  }
  lastKeyAt = performance.now();
  const scanned = recorder ? null : scannedBy(event);
  // Some scanners end a code with two. What holds a code of its own is the next scan, however soon it comes.
  if (!scanned && event.key === 'Enter' && event.timeStamp - codeEndedAt < SCAN_GAP_MS) {
    take(event);
    return;
  }
  if (scanned) {
    codeEndedAt = event.timeStamp;
    lastScanAt = performance.now();
  }
  if (scanned && takeScan(event, scanned)) return;
  if (event.key === 'Tab' || event.key?.startsWith('Arrow')) walksByKeyboard = true;
  const isScanned = isCharacter(event) && event.timeStamp - lastCharacterAt < SCAN_GAP_MS;
  if (isCharacter(event)) lastCharacterAt = event.timeStamp;
  else if (event.key === 'Escape') lastCharacterAt = Number.NEGATIVE_INFINITY;

  if (recorder) recorder(event);
  else if (held && event.key?.length === 1 && !event.repeat) typeHeldKey(event);
  else if (!isScanned) runBinding(event);
}

function listen(): void {
  if (isListening || typeof document === 'undefined') return;
  isListening = true;
  // A listener of its own: the screen is drawn anew before the key is dealt with.
  window.addEventListener('keydown', ({ key }) => key === 'Enter' && runHeldKey(), true);
  // On the way down: text fields let no key rise.
  window.addEventListener('keydown', onKeyDown, true);
  const onPress = () => {
    walksByKeyboard = false;
    runHeldKey();
  };
  window.addEventListener('pointerdown', onPress, true);
}

/** A key press runs one binding at most, the latest, and does nothing else then. The returned function ends it. */
export function bindKey(binding: KeyBinding): () => void {
  listen();
  bindings.add(binding);
  return () => void bindings.delete(binding);
}

export function bindScan(scan: ScanBinding): () => void {
  listen();
  return addTaker(scan);
}

/** Once no key has come for a moment: whether the last ones were typed by a person, and are no scan. */
export async function typedByHand(): Promise<boolean> {
  const began = performance.now();
  // The last digit was a button of the screen's own pad, whatever was scanned before.
  if (began - lastKeyAt > SCAN_GAP_MS) return true;
  while (performance.now() - lastKeyAt < SCAN_GAP_MS) await new Promise((resolve) => setTimeout(resolve, 20));
  const isTyped = lastScanAt < began && (burst?.text.length ?? 0) <= LONGEST_PASSCODE;
  // A scanner that falters would go on with them.
  if (isTyped) burst = null;
  return isTyped;
}

/** Every key press goes to the listener alone, until the returned function is called. */
export function recordKeys(listener: (event: KeyboardEvent) => void): () => void {
  listen();
  recorder = (event) => {
    take(event);
    if (!event.repeat) listener(event);
  };
  return () => {
    recorder = null;
  };
}

/** Calls the listener once the key has been down for so long. The returned function ends that. */
export function watchHeldKey(code: string, forMs: number, listener: () => void): () => void {
  if (typeof document === 'undefined') return () => {};
  const ended = new AbortController();
  const options = { capture: true, signal: ended.signal };
  let timer: ReturnType<typeof setTimeout> | undefined;
  const cancel = () => clearTimeout(timer);
  const down = (event: KeyboardEvent) => {
    if (event.code !== code || event.repeat || shouldIgnoreShortcutTarget(event.target)) return;
    cancel();
    timer = setTimeout(listener, forMs);
  };
  window.addEventListener('keydown', down, options);
  window.addEventListener('keyup', cancel, options);
  window.addEventListener('blur', cancel, options);
  return () => {
    ended.abort();
    cancel();
  };
}
