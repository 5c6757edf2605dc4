/** Codes read "123-456-GH"; people type them in small letters, with spaces or without hyphens. Null for anything else. */
export function storeCodeOf(typed: string): string | null {
  const letters = typed.toUpperCase().replaceAll(/[^A-Z0-9]/g, '');
  const parts = /^(\d{3})(\d{3})([A-Z]{2})$/.exec(letters);
  return parts?.slice(1).join('-') ?? null;
}
