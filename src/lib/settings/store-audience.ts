/** Whom an outlet sells to: shoppers ("b2c") or companies ("b2b"). */
export type StoreAudience = 'b2c' | 'b2b';

/** The words that stored outlets carry, older ones among them. */
const WORDS: Readonly<Record<string, StoreAudience>> = {
  b2c: 'b2c',
  consumer: 'b2c',
  b2b: 'b2b',
  organization: 'b2b',
};

/** Reads a stored target in any of its forms: a list, JSON text, a database array literal "{a,b}" or one word. */
export function parseStoredTarget(value: unknown): string[] | null {
  if (Array.isArray(value)) return value.map(String);
  if (typeof value !== 'string') return null;
  const text = value.trim();
  if (!text) return null;
  if (text.startsWith('{') && text.endsWith('}')) {
    return text
      .slice(1, -1)
      .split(',')
      .map((word) => word.trim())
      .filter(Boolean);
  }
  if (text.startsWith('[')) {
    try {
      const list: unknown = JSON.parse(text);
      if (Array.isArray(list)) return list.map(String);
    } catch {
      // Then it is one word like any other.
    }
  }
  return [text];
}

export function normalizeStoreTargets(value: unknown): StoreAudience[] {
  const words = (parseStoredTarget(value) ?? []).map((word) => word.trim().toLowerCase());
  return [...new Set(words.flatMap((word) => (Object.hasOwn(WORDS, word) ? (WORDS[word] ?? []) : [])))];
}

/** The one audience of the outlet; null when it has none or both. */
export function resolveStoreAudience(value: unknown): StoreAudience | null {
  const [first, ...others] = normalizeStoreTargets(value);
  return first && others.length === 0 ? first : null;
}

export function isAmbiguousStoreAudience(value: unknown): boolean {
  return resolveStoreAudience(value) === null;
}

/** No outlet is asked to choose its audience again. */
export function needsStoreAudienceMigration(_value: unknown): boolean {
  return false;
}

export function isB2BStoreTargetEnabled(value: unknown): boolean {
  return resolveStoreAudience(value) === 'b2b';
}

export function storeAudiencePlainLabel(value: unknown): string {
  const audience = resolveStoreAudience(value);
  if (!audience) return 'Branch';
  return audience === 'b2b' ? 'Companies' : 'Shoppers';
}

export function storeAudienceBadges(value: unknown): { key: StoreAudience; label: string }[] {
  const keys = normalizeStoreTargets(value);
  return (keys.length > 0 ? keys : (['b2c'] as const)).map((key) => ({ key, label: key.toUpperCase() }));
}
