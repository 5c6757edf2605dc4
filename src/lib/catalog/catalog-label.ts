/**
 * Words the catalog of an outlet or a product: a blank id gives the text for having none, whatever
 * the name says, and an id with a blank name gives plain "Catalog".
 */
type Text = string | null | undefined;

export const NO_CATALOG_LABEL = 'No catalog';
export const NO_STORE_CATALOG_HEADER = 'This store has no catalog.';

const named = (name: Text) => (name?.trim() ? `Catalog: ${name.trim()}` : 'Catalog');

export const formatOutletCatalogHeader = (catalogId: Text, name: Text): string =>
  catalogId?.trim() ? named(name) : NO_STORE_CATALOG_HEADER;

export const productCatalogLabel = (catalogId: Text, name: Text): string =>
  catalogId?.trim() ? named(name) : NO_CATALOG_LABEL;

export const shouldShowProductCatalogFilter = (catalogCount: number, isAskedFor = false): boolean =>
  catalogCount > 1 || isAskedFor;
