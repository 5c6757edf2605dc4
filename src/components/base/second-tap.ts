import { createStore } from 'zustand/vanilla';

export const DOUBLE_TAP_MS = 350;

/** Each grows when something has gone from under the finger: a second tap would press what lay below, or has moved there. */
export const goneUnderFinger = createStore(() => ({ layers: 0, rows: 0 }));

export const noteGoneUnderFinger = (what: 'layers' | 'rows') =>
  goneUnderFinger.setState((gone) => ({ [what]: gone[what] + 1 }));
