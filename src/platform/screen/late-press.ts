export interface Press {
  target: unknown;
  currentTarget: unknown;
  timeStamp: number;
  clientX: number;
  clientY: number;
}

/** A second tap lands as near to the first. */
const SAME_PLACE_PX = 40;

type Place = Pick<Press, 'clientX' | 'clientY'>;
let [lastDown, downBefore]: (Place | null)[] = [null, null];
if (typeof document !== 'undefined') {
  const note = (event: PointerEvent) => {
    [lastDown, downBefore] = [event, lastDown];
  };
  window.addEventListener('pointerdown', note, true);
}

/** Whether the latest press is no second tap, as it was made somewhere else than the one before it. */
export function isPressedElsewhere(): boolean {
  if (!lastDown || !downBefore) return false;
  const [x, y] = [lastDown.clientX - downBefore.clientX, lastDown.clientY - downBefore.clientY];
  return Math.hypot(x, y) > SAME_PLACE_PX;
}

/** When the press that is being passed on was made. */
let madeAt: number | null = null;

export const timeOfPress = ({ timeStamp }: Press): number => madeAt ?? timeStamp;

/** Presses what stands there once the screen has been drawn anew. A phone's own build has no such events. */
export function passOnPress(press: Press): void {
  if (typeof document === 'undefined') return;
  const { clientX, clientY, currentTarget } = press;
  const at = timeOfPress(press);
  // React draws in a microtask of its own, which is queued already.
  queueMicrotask(() => {
    const there = document.elementFromPoint(clientX, clientY);
    if (there === currentTarget) return;
    madeAt = at;
    // A field takes the focus as the finger comes down, which it hasn't felt.
    there?.closest<HTMLElement>('input, textarea')?.focus();
    there?.dispatchEvent(new MouseEvent('click', { bubbles: true, cancelable: true, clientX, clientY }));
    madeAt = null;
  });
}
