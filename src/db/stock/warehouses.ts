/** Condition: the warehouse `place` serves the outlet. Places of another kind pass. */
export const servesOutletSql = (place: string, store: string): string =>
  `(${place}.served_store_ids IS NULL OR ${store} IN (SELECT value FROM json_each(${place}.served_store_ids)))`;
