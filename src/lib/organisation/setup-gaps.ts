/**
 * Works out whether an outlet lacks a catalog, products or a warehouse, and joins the gaps into
 * one line.
 */
export interface OutletSetupGaps {
  missingCatalog: boolean;
  emptyCatalog: boolean;
  missingWarehouse: boolean;
}

/** What an outlet still lacks before it can sell. */
export function outletSetupGaps(outlet: {
  catalogId?: string | null;
  productCountKnown: boolean;
  productCount?: number | null;
  warehouseCount: number;
}): OutletSetupGaps {
  const missingCatalog = !outlet.catalogId?.trim();
  // An outlet without a catalog is not also called empty, and a count that isn't known never reads
  // as empty.
  return {
    missingCatalog,
    emptyCatalog: !missingCatalog && outlet.productCountKnown && (outlet.productCount ?? 0) === 0,
    missingWarehouse: outlet.warehouseCount < 1,
  };
}

export function outletSetupGapLabel({
  missingCatalog,
  emptyCatalog,
  missingWarehouse,
}: OutletSetupGaps): string | null {
  const gaps = [
    missingCatalog ? 'No catalog' : emptyCatalog ? 'Empty catalog' : null,
    missingWarehouse ? 'No warehouse' : null,
  ];
  return gaps.filter(Boolean).join(' · ') || null;
}
