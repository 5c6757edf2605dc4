// After a sale the rep is asked once whether they are still with the customer.

export const STILL_AT_STOP_TITLE = 'Still at this visit?';
export const STILL_AT_STOP_BODY = 'You can keep working here, or end this visit.';
export const STILL_AT_STOP_CONTINUE = 'Continue';
export const STILL_AT_STOP_END = 'End visit';

let isOwed = false;

export function requestStillAtStopAsk(): void {
  isOwed = true;
}

/** True once. */
export function consumeStillAtStopAsk(): boolean {
  const wasOwed = isOwed;
  isOwed = false;
  return wasOwed;
}

export function resetStillAtStopAsk(): void {
  isOwed = false;
}

export function noteHubReturnAfterSale(sold: boolean): void {
  if (sold) requestStillAtStopAsk();
}
