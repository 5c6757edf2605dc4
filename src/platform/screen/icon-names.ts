export interface IconName {
  name: string;
  /** Where its control stands in the window. */
  place: { left: number; right: number; top: number; bottom: number };
  /** It stands in a column of places to go to. */
  isInMenu: boolean;
}

const CONTROL = 'button, a, [role], [tabindex="0"]';
const PICTURE = /[\u{E000}-\u{F8FF}\u{F0000}-\u{10FFFF}]/u;
/** Initials and a count don't say what a control does. */
const WORD = /\p{L}{3}/u;
const REST_MS = 300;

function nameUnder(target: EventTarget | null): { control: Element; name: string } | null {
  const control = target instanceof Element ? target.closest(CONTROL) : null;
  const name = control?.getAttribute('aria-label');
  const text = control?.textContent ?? '';
  if (!control || !name || WORD.test(text)) return null;
  return PICTURE.test(text) || control.querySelector('svg, img') ? { control, name } : null;
}

/** Tells what a control is called that shows a picture and no word, for as long as a mouse rests on it; then null. */
export function watchIconNames(listener: (icon: IconName | null) => void): () => void {
  if (typeof document === 'undefined') return () => {};
  let shown: Element | null = null;
  let timer: ReturnType<typeof setTimeout> | undefined;
  const end = () => {
    clearTimeout(timer);
    if (shown) listener(null);
    shown = null;
  };
  const enter = ({ target, pointerType }: PointerEvent) => {
    const found = pointerType === 'mouse' ? nameUnder(target) : null;
    if (found && found.control === shown) return;
    end();
    if (!found) return;
    const { control, name } = found;
    shown = control;
    timer = setTimeout(() => {
      if (!control.isConnected) return end();
      const { left, right, top, bottom } = control.getBoundingClientRect();
      listener({ name, place: { left, right, top, bottom }, isInMenu: control.closest('nav') !== null });
    }, REST_MS);
  };
  const ended = new AbortController();
  const options = { capture: true, passive: true, signal: ended.signal };
  document.addEventListener('pointerover', enter, options);
  for (const event of ['pointerdown', 'keydown', 'scroll', 'pointerleave'])
    document.addEventListener(event, end, options);
  return () => {
    ended.abort();
    end();
  };
}
