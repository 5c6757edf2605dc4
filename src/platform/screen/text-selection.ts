/** Off while something is dragged across the page, which would otherwise mark the texts it passes. */
export function allowTextSelection(allowed: boolean): void {
  if (typeof document !== 'undefined') document.body.style.userSelect = allowed ? '' : 'none';
}
