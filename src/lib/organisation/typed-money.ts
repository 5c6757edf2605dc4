/** An amount of an outlet's form in cents. What can't be read, or is below 0, counts as 0. */
export function moneyToCents(text: string): number {
  const cents = Math.round(Number(text.replaceAll(',', '')) * 100);
  return Number.isFinite(cents) && cents >= 0 ? cents : 0;
}
