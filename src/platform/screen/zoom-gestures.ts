/**
 * For a view whose content is moved and enlarged in place: tells of turns of the mouse wheel over it, and keeps fingers
 * from scrolling the page instead. Only browsers need it.
 */
export function followZoom(view: unknown, onTurn: (direction: 'in' | 'out') => void): () => void {
  // React Native has an `HTMLElement` of its own.
  if (typeof document === 'undefined' || !(view instanceof HTMLElement)) return () => {};
  const listener = (event: WheelEvent) => {
    event.preventDefault();
    onTurn(event.deltaY < 0 ? 'in' : 'out');
  };
  view.style.touchAction = 'none';
  view.addEventListener('wheel', listener, { passive: false });
  return () => view.removeEventListener('wheel', listener);
}
