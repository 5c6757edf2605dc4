export interface KeyPressListener {
  onDown(key: string): void;
  onUp(): void;
}

/**
 * Keys pressed anywhere in the window. Left out are those that belong to somebody else: what is typed into a field or a
 * dialog, Enter on a control that has the focus, shortcuts, and the repeats of a key that is held down.
 */
export function watchKeyPresses(listener: KeyPressListener): () => void {
  if (typeof window === 'undefined') return () => {};
  const down = (event: KeyboardEvent) => {
    if (event.repeat || event.ctrlKey || event.metaKey || event.altKey || isTaken(event)) return;
    listener.onDown(event.key);
  };
  const up = () => listener.onUp();
  window.addEventListener('keydown', down);
  window.addEventListener('keyup', up);
  return () => {
    window.removeEventListener('keydown', down);
    window.removeEventListener('keyup', up);
  };
}

function isTaken({ target, key }: KeyboardEvent): boolean {
  if (!(target instanceof Element)) return false;
  const takers = 'input, textarea, [role="dialog"], [role="alertdialog"]';
  return target.closest(key === 'Enter' ? `${takers}, button, a, [role="button"], [role="link"]` : takers) !== null;
}
