import type { FocusEvent } from 'react-native';
import type { FocusHold } from './focus';

export type { FocusHold } from './focus';

let isOnButton = false;

/** Somebody walks through the buttons with a keyboard: no finger gives them the focus. */
export const isButtonFocused = (): boolean => isOnButton;

export function noteButtonFocus(isFocused: boolean): void {
  isOnButton = isFocused;
}

export const BUTTON_FOCUS = {
  // Of a field inside the button it hears too.
  onFocus: ({ target, currentTarget }: FocusEvent) => noteButtonFocus(target === currentTarget),
  onBlur: () => noteButtonFocus(false),
};

/** The system keeps the focus of its own modal windows. */
export const focusedElement = (): unknown => null;

export function restoreDroppedFocus(_to: unknown): void {}

export const focusInPlace = (field: { focus(): void } | null): void => field?.focus();

export const keepFocusOnButtons = (): (() => void) => () => {};

export function holdFocus(_hold: FocusHold): () => void {
  return () => {};
}

export function enterPage(_page: unknown): void {}

export function joinPanes(_list: unknown, _detail: unknown): () => void {
  return () => {};
}
