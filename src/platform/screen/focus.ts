export interface FocusHold {
  /** The view that keeps the focus; it must be able to take it (`tabIndex` of -1). */
  within: unknown;
  /** What gets it at the start; without one the view itself. */
  first?: unknown;
  /** What had it before, as `focusedElement` told. */
  from: unknown;
  /** Arrow keys walk through the controls, as in a menu. */
  arrowKeys?: boolean;
}

const CONTROLS = 'a[href], button, input, select, textarea, [tabindex]';
const ARROWS: Record<string, number> = { ArrowDown: 1, ArrowUp: -1 };

const elementOf = (view: unknown) => (typeof HTMLElement !== 'undefined' && view instanceof HTMLElement ? view : null);

/** What a button tells when it gets the focus and loses it. Here `document` knows. */
export const BUTTON_FOCUS = {};

export const focusedElement = (): unknown => (typeof document === 'undefined' ? null : document.activeElement);

/** What had the focus before each layer took it: a menu may be gone by the time a dialog opened from it closes. */
const openers = new WeakMap<HTMLElement, HTMLElement | null>();

function stillThere(element: HTMLElement | null): HTMLElement | null {
  if (!element || element.isConnected) return element;
  for (let layer: HTMLElement | null = element; layer; layer = layer.parentElement) {
    if (openers.has(layer)) return stillThere(openers.get(layer) ?? null);
  }
  return null;
}

/** Gives the focus back to what `focusedElement` told, unless the person has put it elsewhere since. */
export function restoreDroppedFocus(to: unknown): void {
  const element = elementOf(to);
  if (element && document.activeElement === document.body) element.focus({ preventScroll: true });
}

/** By itself a browser scrolls to what gets the focus, away from what was just pressed. */
export const focusInPlace = (field: { focus(options?: FocusOptions): void } | null): void =>
  field?.focus({ preventScroll: true });

/**
 * A browser takes the focus from a button that is switched off, as "+" is at the last piece, and a keyboard would lose its
 * place. Here the button keeps it until the person moves on; its presses do nothing. The function given back ends that.
 */
export function keepFocusOnButtons(): () => void {
  const onBlur = ({ target, relatedTarget }: FocusEvent) => {
    if (!(target instanceof HTMLButtonElement) || !target.disabled || relatedTarget) return;
    target.disabled = false;
    target.focus({ preventScroll: true });
  };
  document.addEventListener('blur', onBlur, true);
  return () => document.removeEventListener('blur', onBlur, true);
}

function controlsIn(element: HTMLElement): HTMLElement[] {
  return [...element.querySelectorAll<HTMLElement>(CONTROLS)].filter(
    (control) => control.tabIndex >= 0 && !control.matches(':disabled') && (control.checkVisibility?.() ?? true),
  );
}

/** A text that scrolls takes the focus too and is no control: from there it goes to the next one behind or before it. */
function controlBeside(controls: readonly HTMLElement[], active: HTMLElement, step: number): HTMLElement | undefined {
  const at = controls.indexOf(active);
  if (at >= 0) return controls.at((at + step) % controls.length);
  const isBehind = (control: HTMLElement) =>
    Boolean(active.compareDocumentPosition(control) & Node.DOCUMENT_POSITION_FOLLOWING);
  const before = controls.filter((control) => !isBehind(control)).length;
  return controls.at((step > 0 ? before : before - 1) % controls.length);
}

/**
 * Takes the focus into an open dialog and keeps it there, round and round; the function given back returns it to where
 * it was. A field inside that has taken it by itself keeps it.
 */
export function holdFocus({ within, first, from, arrowKeys = false }: FocusHold): () => void {
  const element = elementOf(within);
  if (!element) return () => {};
  openers.set(element, elementOf(from));
  // A menu scrolls to its entry; a sheet is still sliding in, and scrolling to it would move the page.
  if (!element.contains(document.activeElement)) (elementOf(first) ?? element).focus({ preventScroll: !arrowKeys });

  const onKeyDown = (event: KeyboardEvent) => {
    // In a field the arrows are the field's.
    const isWalking = arrowKeys && !(event.target instanceof HTMLInputElement);
    const step = event.key === 'Tab' ? (event.shiftKey ? -1 : 1) : isWalking ? ARROWS[event.key] : undefined;
    if (!step) return;
    const controls = controlsIn(element);
    const active = elementOf(document.activeElement);
    const at = active ? controls.indexOf(active) : -1;
    const isAtEdge = at < 0 || at + step < 0 || at + step >= controls.length;
    // Between controls the browser moves by Tab itself; only the way out is closed.
    if (event.key === 'Tab' && !isAtEdge) return;
    event.preventDefault();
    controlBeside(controls, active ?? element, step)?.focus();
  };
  element.addEventListener('keydown', onKeyDown);
  return () => {
    element.removeEventListener('keydown', onKeyDown);
    // What opened meanwhile keeps the focus that it took. The platform may have given it back to where it was.
    const { activeElement } = document;
    const isFree = !activeElement || [document.body, from].includes(activeElement) || element.contains(activeElement);
    if (isFree) stillThere(openers.get(element) ?? null)?.focus({ preventScroll: true });
  };
}

/**
 * After an entry of the menu beside it was chosen: by Tab, all the entries that follow would lie between the person and
 * the page. The page must be able to take the focus (`tabIndex` of -1).
 */
export function enterPage(page: unknown): void {
  const element = elementOf(page);
  // An entry in a menu over the page: that keeps the focus until it has closed, and then hands it on.
  for (let layer = elementOf(document.activeElement); layer; layer = layer.parentElement) {
    if (openers.has(layer)) return void openers.set(layer, element);
  }
  element?.focus({ preventScroll: true });
}

const OPEN_ROW = '[aria-current="true"]';

/**
 * For a list beside its detail: Enter on a row leads into the detail, and Escape back to the row. By Tab, all the rows
 * that follow would lie between them.
 */
export function joinPanes(list: unknown, detail: unknown): () => void {
  const [rows, pane] = [elementOf(list), elementOf(detail)];
  if (!rows || !pane) return () => {};
  const onListKey = ({ key, target }: KeyboardEvent) => {
    if (key !== 'Enter' && key !== ' ') return;
    // The press has marked its row by then.
    requestAnimationFrame(() => {
      if (target === document.activeElement && elementOf(target)?.matches(OPEN_ROW))
        pane.focus({ preventScroll: true });
    });
  };
  const onDetailKey = (event: KeyboardEvent) => {
    if (event.key === 'Escape' && !event.defaultPrevented) rows.querySelector<HTMLElement>(OPEN_ROW)?.focus();
  };
  rows.addEventListener('keyup', onListKey);
  pane.addEventListener('keydown', onDetailKey);
  return () => {
    rows.removeEventListener('keyup', onListKey);
    pane.removeEventListener('keydown', onDetailKey);
  };
}
