/** Up to two letters for a name; "?" when it has none between A and Z. */
export function getInitials(name?: string | null): string {
  const text = name ?? '';
  const words = text
    .trim()
    .split(/\s+/)
    .filter((word) => /^[a-z]/i.test(word));
  const [first, last] = [words[0], words.at(-1)];
  if (first && last && words.length > 1) return (first.charAt(0) + last.charAt(0)).toUpperCase();
  const letters = (first ?? text).replace(/[^a-z]/gi, '');
  return letters.slice(0, 2).toUpperCase() || '?';
}
