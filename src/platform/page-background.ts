/** The page shows behind the application when it is dragged past its end or resized. Only a browser has one. */
export function paintPageBackground(color: string, mode: 'light' | 'dark'): void {
  const root = globalThis.document?.documentElement;
  if (!root) return;
  root.style.backgroundColor = color;
  root.style.colorScheme = mode;
}
