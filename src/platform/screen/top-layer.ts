/** On a phone there is no document, though React Native has an `HTMLElement` of its own. */
const elementOf = (view: unknown) => (typeof document !== 'undefined' && view instanceof HTMLElement ? view : null);

/** Lifts a view above the page and every dialog, also those that open later. It takes its place from the window then. */
export function standAboveAll(view: unknown): void {
  const element = elementOf(view);
  // Older browsers leave it on the page, under dialogs.
  if (!element?.showPopover) return;
  element.popover = 'manual';
  element.showPopover();
}

/** For a view that takes no touches itself: tells of each tap on it, which goes on to whatever lies below. */
export function watchTapsOn(view: unknown, listener: () => void): () => void {
  const element = elementOf(view);
  if (!element) return () => {};
  const onPointerDown = ({ clientX, clientY }: PointerEvent) => {
    const { left, right, top, bottom } = element.getBoundingClientRect();
    if (clientX >= left && clientX <= right && clientY >= top && clientY <= bottom) listener();
  };
  window.addEventListener('pointerdown', onPointerDown, true);
  return () => window.removeEventListener('pointerdown', onPointerDown, true);
}
