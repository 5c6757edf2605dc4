import { create } from 'zustand';

/** Until the application stops, on every home that the menu has opened. */
const useDismissed = create<{ keys: readonly string[] }>(() => ({ keys: [] }));

export const dismissPriceReviewForSession = (key: string): void =>
  useDismissed.setState(({ keys }) => ({ keys: [...keys, key] }));
export const useIsPriceReviewDismissed = (key: string): boolean => useDismissed(({ keys }) => keys.includes(key));
