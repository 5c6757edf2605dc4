/** "Accra Accra" is one word typed twice; "East Legon" is a name. */
function withoutStutter(part: string): string {
  const words = part.trim().split(/\s+/);
  const [first = ''] = words;
  return words.every((word) => word.toLocaleLowerCase() === first.toLocaleLowerCase()) ? first : words.join(' ');
}

/** Outlets type their address freely, and often a part of it twice. This is one tidy line of it. */
export function formatReceiptAddress(address: string | null | undefined): string | undefined {
  const parts = new Map<string, string>();
  for (const part of (address ?? '').split(/[,;\n·•]+/).map(withoutStutter)) {
    const key = part.toLocaleLowerCase();
    if (part && !parts.has(key)) parts.set(key, part);
  }
  return [...parts.values()].join(', ') || undefined;
}

export const joinReceiptAddress = (parts: readonly (string | null | undefined)[]): string | undefined =>
  formatReceiptAddress(parts.join(', '));
