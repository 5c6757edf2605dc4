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

function controlsIn(element: HTMLElement): HTMLElement[] {
  return [...element.querySelectorAll<HTMLElement>(CONTROLS)].filter(
    (control) => control.tabIndex >= 0 && !control.matches(':disabled') && (control.checkVisibility?.() ?? true),
  );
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
    const next = at < 0 ? (step > 0 ? 0 : -1) : (at + step) % controls.length;
    controls.at(next)?.focus();
  };
  element.addEventListener('keydown', onKeyDown);
  return () => {
    element.removeEventListener('keydown', onKeyDown);
    // What opened meanwhile keeps the focus that it took.
    const { activeElement } = document;
    const isFree = !activeElement || activeElement === document.body || element.contains(activeElement);
    if (isFree) stillThere(elementOf(from))?.focus({ preventScroll: true });
  };
}

/**
 * After an entry of the menu beside it was chosen: by Tab, all the entries that follow would lie between the person and
 * the page. The page must be able to take the focus (`tabIndex` of -1).
 */
export const enterPage = (page: unknown): void => elementOf(page)?.focus({ preventScroll: true });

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
