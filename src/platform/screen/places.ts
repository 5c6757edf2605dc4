export interface Place {
  x: number;
  y: number;
}

const elementOf = (view: unknown) => (typeof Element !== 'undefined' && view instanceof Element ? view : null);

/** Whether the view can still be touched at that place: it is neither gone nor covered. */
export function isStillAt(view: unknown, { x, y }: Place): boolean {
  return elementOf(view)?.contains(document.elementFromPoint(x, y)) ?? false;
}

/** Notes where everything stands that can be pressed. What it gives tells whether a view has moved since. */
export function notePlaces(): (view: unknown) => boolean {
  const placeOf = (element: Element) => element.getBoundingClientRect();
  const places = new Map([...document.querySelectorAll('[tabindex]')].map((element) => [element, placeOf(element)]));
  return (view) => {
    const element = elementOf(view);
    const before = element && places.get(element);
    // On a page that was out of sight it stood nowhere.
    if (!element || !before?.width) return false;
    const { x, y } = placeOf(element);
    return Math.hypot(x - before.x, y - before.y) > 1;
  };
}
