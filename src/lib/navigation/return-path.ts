// biome-ignore lint/suspicious/noControlCharactersInRegex: browsers drop them, and read another host behind
const UNSAFE = /^\/\/|\\|[\u0000-\u001f]/;

/** A path inside the application, as a link names it to come back to. Anything that may lead elsewhere is null. */
export function sanitizeReturnTo(value: unknown): string | null {
  const first = Array.isArray(value) ? value[0] : value;
  const path = typeof first === 'string' ? first.trim() : '';
  return path.startsWith('/') && !UNSAFE.test(path) ? path : null;
}
