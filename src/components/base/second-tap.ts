import { createStore } from 'zustand/vanilla';

export const DOUBLE_TAP_MS = 350;

/** Grows when something has gone from under the finger: a second tap would press what lay below, or has moved there. */
export const goneUnderFinger = createStore(() => 0);

export const noteGoneUnderFinger = () => goneUnderFinger.setState((count) => count + 1, true);
