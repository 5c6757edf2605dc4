/** A browser hears of every key, wherever the focus is. */
export const ScanField = (): null => null;
