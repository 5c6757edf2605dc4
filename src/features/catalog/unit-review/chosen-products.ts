// A thousand ids fit into no address. The review that is opened next takes them from here; after a reload it looks at the
// whole catalog, and says so.

let chosen: { catalogId: string; productIds: readonly string[] } | null = null;

export function reviewProducts(catalogId: string, productIds: readonly string[] | null): void {
  chosen = productIds && { catalogId, productIds };
}

export const productsToReview = (catalogId: string): readonly string[] | null =>
  chosen?.catalogId === catalogId ? chosen.productIds : null;
