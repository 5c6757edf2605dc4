// Until the application stops, whichever page shows them.
const dismissed = new Set<string>();
const claimed = new Set<string>();

export const dismissPriceReviewForSession = (key: string): void => void dismissed.add(key);
export const isPriceReviewDismissed = (key: string): boolean => dismissed.has(key);

/** False while another notice of the same key is on a screen. */
export function claimPriceNotice(key: string): boolean {
  if (claimed.has(key)) return false;
  claimed.add(key);
  return true;
}
export const releasePriceNotice = (key: string): void => void claimed.delete(key);
