/**
 * The shelf on which an outlet keeps the product `p`. A product names one shelf. While that is another outlet's, this one's
 * choice stands in its own listing.
 */
export const shelfIdSql = (storeIdExpr: string): string =>
  `COALESCE((SELECT own.shelf_label_id FROM store_products own
    WHERE own.store_id = ${storeIdExpr} AND own.product_id = p.id), p.shelf_label_id)`;

/** As `pc`. A shelf that was removed is none. */
export const shelfJoinSql = (storeIdExpr: string): string =>
  `LEFT JOIN product_categories pc ON pc.id = ${shelfIdSql(storeIdExpr)} AND pc.deleted_at IS NULL`;
