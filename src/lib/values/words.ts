/** A status or method name as it is compared: trimmed and in lower case. Anything but text says nothing. */
export const wordOf = (value: unknown): string => (typeof value === 'string' ? value.trim().toLowerCase() : '');

/** The text without the blanks around it, or null when that leaves nothing. */
export const trimmedText = (value: unknown): string | null => (typeof value === 'string' && value.trim()) || null;
