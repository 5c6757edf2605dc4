import type { UpdateAdapter } from './types';

/** A page has no package to replace, and doesn't load the code for it. */
export const nativeAdapter: UpdateAdapter | null = null;
