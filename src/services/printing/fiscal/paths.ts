/** A path below an outlet's fiscal calls. */
export const fiscalPath = (storeId: string, ...steps: string[]): string =>
  ['', 'stores', storeId, 'fiscal', ...steps].map(encodeURIComponent).join('/');
