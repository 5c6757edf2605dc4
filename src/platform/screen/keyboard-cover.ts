import { useSyncExternalStore } from 'react';

/**
 * How much of the window the keyboard covers, from below. Android draws it over the window. Browsers make room by
 * themselves.
 */
export const useKeyboardCover = (): number => 0;

/** The browser's own bars come and go too, and take less. */
const LEAST_KEYBOARD = 120;

const page = typeof window === 'undefined' ? null : window;
let width = page?.innerWidth ?? 0;
let fullHeight = page?.innerHeight ?? 0;
let isOpen = false;

/** Only when the window changes: a press takes the focus from the field, and must not move what it is about to hit. */
function notice({ innerWidth, innerHeight }: Window): void {
  const isTyping = document.activeElement?.matches('input, textarea') && matchMedia('(pointer: coarse)').matches;
  fullHeight = isTyping && innerWidth === width ? Math.max(fullHeight, innerHeight) : innerHeight;
  width = innerWidth;
  isOpen = fullHeight - innerHeight > LEAST_KEYBOARD;
}

// From the start: the height without a keyboard is known only while there is none.
page?.addEventListener('resize', () => notice(page));

const KEYBOARD_LEAVES_MS = 1000;

// A keyboard goes when its field is left. Where the window stays low, another application has the room, as in a split screen.
page?.addEventListener('focusout', () => {
  setTimeout(() => isOpen && page.dispatchEvent(new Event('resize')), KEYBOARD_LEAVES_MS);
});

function subscribe(onChange: () => void): () => void {
  window.addEventListener('resize', onChange);
  return () => window.removeEventListener('resize', onChange);
}

/** No browser tells it. A phone's window gets lower then, while somebody is in a field. */
export const useIsKeyboardOpen = (): boolean => useSyncExternalStore(subscribe, () => isOpen);

/** The window's height as it is without a keyboard: for a layout that none is to change. */
export const useFullHeight = (): number => useSyncExternalStore(subscribe, () => fullHeight);
