/** "/merchants/…" with the parts below it. */
export const merchantPath = (merchantId: string, ...parts: string[]) =>
  `/merchants/${[merchantId, ...parts].map(encodeURIComponent).join('/')}`;

/** Leaves out the keys that say nothing, and without any the "?". */
export function withKeys(path: string, keys: Readonly<Record<string, string | number | null | undefined>>): string {
  const given = Object.entries(keys).map(([key, value]) => [key, String(value ?? '').trim()]);
  const query = new URLSearchParams(given.filter(([, value]) => value)).toString();
  return query ? `${path}?${query}` : path;
}
