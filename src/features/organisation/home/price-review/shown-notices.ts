import { create } from 'zustand';

// Until the application stops, whichever page shows them.
export const useDismissals = create<{ dismissed: readonly string[] }>(() => ({ dismissed: [] }));
const claimed = new Set<string>();

export const dismissPriceReviewForSession = (key: string): void =>
  useDismissals.setState(({ dismissed }) => ({ dismissed: [...dismissed, key] }));
export const isPriceReviewDismissed = (key: string): boolean => useDismissals.getState().dismissed.includes(key);

/**
 * False while another notice of the same key is on a screen. No caller yet: the homes that the menu opens stand behind one
 * another, and each keeps its notice.
 */
export function claimPriceNotice(key: string): boolean {
  if (claimed.has(key)) return false;
  claimed.add(key);
  return true;
}
export const releasePriceNotice = (key: string): void => void claimed.delete(key);
