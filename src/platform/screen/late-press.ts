export interface Press {
  target: unknown;
  currentTarget: unknown;
  timeStamp: number;
  clientX: number;
  clientY: number;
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
    there?.dispatchEvent(new MouseEvent('click', { bubbles: true, cancelable: true, clientX, clientY }));
    madeAt = null;
  });
}
