import type { FocusHold } from './focus';

export type { FocusHold } from './focus';

/** The system keeps the focus of its own modal windows. */
export const focusedElement = (): unknown => null;

export function restoreDroppedFocus(_to: unknown): void {}

export const keepFocusOnButtons = (): (() => void) => () => {};

export function holdFocus(_hold: FocusHold): () => void {
  return () => {};
}

export function enterPage(_page: unknown): void {}

export function joinPanes(_list: unknown, _detail: unknown): () => void {
  return () => {};
}
