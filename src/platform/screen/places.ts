export interface Place {
  x: number;
  y: number;
}

/** Less than this, and the finger still hits what it was aimed at. */
const MOVED_PX = 20;

/** Notes where everything stands that can be pressed. What it gives tells whether a view has moved since. */
export function notePlaces(): (view: unknown) => boolean {
  const placeOf = (element: Element) => element.getBoundingClientRect();
  const places = new Map<unknown, DOMRect>(
    [...document.querySelectorAll('[tabindex]')].map((element) => [element, placeOf(element)]),
  );
  return (view) => {
    const before = places.get(view);
    // On a page that was out of sight it stood nowhere.
    if (!before?.width || !(view instanceof Element)) return false;
    const { x, y } = placeOf(view);
    return Math.hypot(x - before.x, y - before.y) > MOVED_PX;
  };
}
