/** Ids of users, outlets and records are compared in this form. Anything that holds no id gives null. */
export function normalizeId(value: unknown): string | null {
  if (typeof value !== 'string' && typeof value !== 'number') return null;
  return String(value).trim().toLowerCase() || null;
}
