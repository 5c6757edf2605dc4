export interface PageLook {
  mode: 'light' | 'dark';
  background: string;
  focusRing: string;
}

const STYLE_ID = 'page-look';

/**
 * `:where` has no weight of its own, so a control can still draw its focus itself. The ring shows for keyboards only:
 * a finger or a mouse knows where it is.
 */
const RULES = `
:where(:focus-visible) { outline: 2px solid var(--focus-ring); outline-offset: 2px; }
@media (prefers-reduced-motion: reduce) {
  * { animation-duration: 1ms !important; animation-iteration-count: 1 !important; transition-duration: 1ms !important; }
}
`;

/** What lies around the application in a browser: the page's ground, its scroll bars, and the ring around a focus. */
export function paintPage({ mode, background, focusRing }: PageLook): void {
  if (typeof document === 'undefined') return;
  if (!document.getElementById(STYLE_ID)) {
    const style = document.createElement('style');
    style.id = STYLE_ID;
    style.textContent = RULES;
    document.head.append(style);
  }
  const { style } = document.documentElement;
  style.colorScheme = mode;
  style.backgroundColor = background;
  style.setProperty('--focus-ring', focusRing);
}
