/**
 * Works out how far an outlet has come with its catalogue, from the products at hand and a few
 * stored marks. One function empties the product list when there is no outlet id or when a row
 * belongs to another outlet; the other counts whatever list it is given. They don't call each
 * other, so the caller has to pass the checked list on, or leftover rows would be counted.
 */
export interface ClassifiableProduct {
  shelf_label_id?: string | null;
  taxonomy_leaf_id?: string | null;
  store_id?: string | null;
}

export interface CategorySetupState {
  first_inventory_visit_at?: string | null;
  category_setup_completed_at?: string | null;
  category_setup_skipped?: unknown;
  shelfLabelCount?: number;
}

/** One row of another outlet shows that the list is left over from before a switch. */
export const catalogForOnboarding = <T extends ClassifiableProduct>(
  storeId: string | null | undefined,
  products: readonly T[],
): readonly T[] => (!storeId || products.some(({ store_id }) => store_id && store_id !== storeId) ? [] : products);

export function deriveOnboardingStatusFromCatalog(products: readonly ClassifiableProduct[], state: CategorySetupState) {
  // Either id is enough, and a product that has both still counts once.
  const classified = products.filter((product) => product.shelf_label_id || product.taxonomy_leaf_id).length;
  const categorySetupCompleted = Boolean(state.category_setup_completed_at);
  // Only the number 1 counts as skipped; `true` or the text '1' does not.
  const categorySetupSkipped = state.category_setup_skipped === 1;
  return {
    hasVisitedInventory: Boolean(state.first_inventory_visit_at),
    firstInventoryVisitAt: state.first_inventory_visit_at ?? null,
    categorySetupCompleted,
    categorySetupCompletedAt: state.category_setup_completed_at ?? null,
    categorySetupSkipped,
    totalProductCount: products.length,
    classifiedProductCount: classified,
    unclassifiedProductCount: products.length - classified,
    shelfLabelCount: state.shelfLabelCount ?? 0,
    canSell: categorySetupSkipped || categorySetupCompleted || products.length > 0,
    canAddProducts: true,
    shouldShowSetupPrompt: false,
  };
}
