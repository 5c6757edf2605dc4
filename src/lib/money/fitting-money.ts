const DIGIT = 0.62;
const PUNCTUATION = 0.32;
const MINUS = 0.4;
const LETTER = 0.68;
/** Rounding of the layout must not cost a whole amount. */
const TOLERANCE = 1;

function advance(character: string): number {
  if (/\d/.test(character)) return DIGIT;
  if (/[,.\s]/.test(character)) return PUNCTUATION;
  return character === '-' ? MINUS : LETTER;
}

/** How wide an amount will be, until it has been drawn and measured. */
export function estimateMoneyTextWidth(text: string, fontSize: number): number {
  if (!text || !(fontSize > 0)) return 0;
  return [...text].reduce((width, character) => width + advance(character), 0) * fontSize;
}

/** The shorter form, if it is one. */
export function moneyCompactCandidate(full: string, compact?: string | null): string {
  return compact && compact.length < full.length ? compact : full;
}

/** The whole amount as long as it fits, or nothing is known of the room for it. */
export function pickFittingMoneyDisplay(
  full: string,
  compact: string | null | undefined,
  fullWidth: number,
  availableWidth: number,
): string {
  if (availableWidth <= 0 || fullWidth <= 0 || fullWidth <= availableWidth + TOLERANCE) return full;
  return moneyCompactCandidate(full, compact);
}

/** "Bottled Water (500ml)" is a label and, behind its last blank, what goes with it. */
export function splitTrailingLabeledAmount(text: string): { label: string; value: string } {
  const trimmed = text.trim();
  const [, label = trimmed, value = ''] = /^(.*\S)\s+(\S+)$/s.exec(trimmed) ?? [];
  return { label, value };
}
