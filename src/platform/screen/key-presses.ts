export interface KeyPressListener {
  /** The listener's own view: the dialog that it stands in is nobody else's. */
  place: unknown;
  /** True when the key was used, and is to do nothing else. */
  onDown(key: string): boolean;
  onUp(): void;
}

/**
 * Keys pressed anywhere in the window. Left out are those that belong to somebody else: what is typed into a field or
 * another dialog, Enter on a control that has the focus, shortcuts, and the repeats of a key that is held down.
 */
export function watchKeyPresses(listener: KeyPressListener): () => void {
  if (typeof window === 'undefined') return () => {};
  const down = (event: KeyboardEvent) => {
    if (event.repeat || event.ctrlKey || event.metaKey || event.altKey || isTaken(event, listener.place)) return;
    if (listener.onDown(event.key)) event.preventDefault();
  };
  const up = () => listener.onUp();
  window.addEventListener('keydown', down);
  window.addEventListener('keyup', up);
  return () => {
    window.removeEventListener('keydown', down);
    window.removeEventListener('keyup', up);
  };
}

/** Every key, whatever it is for. */
export function watchAllKeys(onKey: (event: KeyboardEvent) => void): () => void {
  if (typeof window === 'undefined') return () => {};
  window.addEventListener('keydown', onKey, true);
  return () => window.removeEventListener('keydown', onKey, true);
}

function isTaken({ target, key }: KeyboardEvent, place: unknown): boolean {
  if (!(target instanceof Element)) return false;
  if (target.closest('input, textarea')) return true;
  if (key === 'Enter' && target.closest('button, a, [role="button"], [role="link"]')) return true;
  const dialog = target.closest('[role="dialog"], [role="alertdialog"]');
  return dialog !== null && !(place instanceof Node && dialog.contains(place));
}
