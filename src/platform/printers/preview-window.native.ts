/**
 * Has no windows to offer: opening one always reports false, and markup is null.
 */
export function holdPreviewWindow(): void {}

export function dropPreviewWindow(): void {}

export const openPreviewWindow = (_html: string, _features: string): boolean => false;

export const markupOfElement = (_id: string): string | null => null;
