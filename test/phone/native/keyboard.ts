import { emitToDevice } from './calls';
import { outside } from './outside';
import { ancestors, fire, isField, latest, root, shownBelow, shownChildren, textOf, type View, viewOf } from './tree';
import { after, soon } from './turns';

/** The field that gets the keys. */
let focused = 0;
/** How many changes each field has told. */
const changes = new Map<number, number>();
let isKeyboardShown = false;
/** Dialogs that are still opening. */
const opening = new Set<number>();

export function openWindow({ tag }: View): void {
  opening.add(tag);
  after(150, () => opening.delete(tag));
}

/** With the keyboard on the screen, which comes and goes with the field. It is refused while the field's window opens. */
function setFocus(view: View, isFocused: boolean): void {
  const current = viewOf(view.tag);
  const isNew = isFocused !== (focused === view.tag);
  if (!current || !(isFocused || isNew)) return;
  if (isNew) {
    const before = viewOf(focused);
    focused = isFocused ? view.tag : 0;
    if (isFocused && before) fire(before, 'topBlur');
    fire(current, isFocused ? 'topFocus' : 'topBlur');
  }
  if (isFocused && [...ancestors(view)].some(({ tag }) => opening.has(tag))) return;
  showKeyboard(isFocused && current.props.showSoftInputOnFocus !== false);
}

function showKeyboard(isWanted: boolean): void {
  if (isWanted === isKeyboardShown) return;
  isKeyboardShown = isWanted;
  const height = isWanted ? outside.screen.keyboard : 0;
  emitToDevice(isWanted ? 'keyboardDidShow' : 'keyboardDidHide', {
    endCoordinates: { screenX: 0, screenY: outside.screen.height - height, width: outside.screen.width, height },
    duration: 0,
    easing: 'keyboard',
  });
}

/** Android keeps a Back to itself that closes its keyboard. Gives whether there was one. */
export function closeKeyboard(): boolean {
  const wasShown = isKeyboardShown;
  showKeyboard(false);
  return wasShown;
}

export const focusSoon = (view: View) => soon(() => setFocus(view, true));

/** A screen that another covers leaves the window, and its field loses the focus for good (ScreenStackFragment.kt). */
export function leaveCoveredField(): void {
  const view = viewOf(focused);
  if (!view) return;
  let below = view;
  for (const above of ancestors(view)) {
    if (above.name === 'RNSScreenStack' && !shownChildren(above).some(({ tag }) => tag === below.tag))
      soon(() => setFocus(view, false));
    below = above;
  }
}

export function dispatchCommand(view: View, command: string, values: unknown[]): void {
  if (command === 'focus' || command === 'blur') soon(() => setFocus(view, command === 'focus'));
  if (command !== 'setTextAndSelection') return;
  const [eventCount, text] = values;
  // What comes after a newer key is refused (ReactEditText.canUpdateWithEventCount).
  if (typeof text === 'string' && Number(eventCount) >= (changes.get(view.tag) ?? 0)) latest(view).props.text = text;
}

function change(view: View, text: string): void {
  const eventCount = Math.max(changes.get(view.tag) ?? 0, view.props.mostRecentEventCount ?? 0) + 1;
  changes.set(view.tag, eventCount);
  view.props.text = text;
  fire(view, 'topChange', { text, eventCount });
}

export function typeInto(view: View, text: string): void {
  setFocus(view, true);
  change(view, text);
}

export function submit(view: View): void {
  fire(view, 'topSubmitEditing', { text: view.props.text ?? '' });
  if ((view.props.submitBehavior ?? 'blurAndSubmit') === 'blurAndSubmit') setFocus(view, false);
}

/** The dialog on top is a window of its own, which gets the keys. */
export const openDialog = () =>
  [...shownBelow(root())].findLast(({ name, props }) => name.includes('ModalHostView') && props.visible !== false);

/**
 * To Android a scanner is a keyboard: its digits and Enter go to the field that has the focus. Where none has, the first
 * digit gives the focus to the first button, and Enter presses it. Says what came of it.
 */
export function scan(code: string): string {
  const window = openDialog() ?? root();
  const field = () => {
    const view = viewOf(focused);
    return view && [view, ...ancestors(view)].some(({ tag }) => tag === window.tag) ? view : undefined;
  };
  if (!field()) {
    const first = [...shownBelow(window)].find(({ props }) => props.focusable === true && props.onClick);
    if (!first) return 'lost: no field has the focus, and there is no button';
    fire(first, 'topClick');
    return `pressed ${first.props.accessibilityLabel ?? textOf(first)}`;
  }
  for (const key of code) {
    const view = field();
    if (!view) return 'typed into a field that went away meanwhile';
    if (view.props.editable === false) return 'typed into a closed field';
    fire(view, 'topKeyPress', { key });
    const text = latest(view).props.text ?? '';
    if (text.length < (view.props.maxLength ?? Number.POSITIVE_INFINITY)) change(latest(view), text + key);
  }
  const view = field();
  if (view && isField(view)) submit(view);
  return `typed into ${view?.props.accessibilityLabel ?? view?.props.placeholder ?? 'a field without a name'}`;
}
