/*
 * Builds the addresses and route parameters that lead to a product's screens. They carry a
 * catalog's context along in the query, in the form that parseProductContext reads back; an
 * outlet's product goes without.
 */
import type { ProductContext } from './product-context';

type Id = string | null | undefined;

export const STORE_PRODUCTS_DETAIL_PATH_PREFIX = '/product/';

/**
 * Encoded so that an id stays one segment of the path: "a/b" becomes "/product/a%2Fb".
 */
export const productDetailHref = (id: string) => STORE_PRODUCTS_DETAIL_PATH_PREFIX + encodeURIComponent(id);

/** The parameters by which a route knows that it shows a catalog's product; none at an outlet. */
function contextParams(context?: ProductContext | null, catalogId?: Id): Record<string, string> {
  if (context?.kind !== 'catalog') return {};
  // A catalog named by the caller goes before the context's own; when both are empty, the
  // parameter is left out.
  const catalog = catalogId || context.catalogId;
  return { mode: 'master', merchantId: context.merchantId, ...(catalog && { catalogId: catalog }) };
}

function withQuery(path: string, params: Record<string, string>): string {
  // Only values are encoded, so keys must be plain names.
  const query = Object.entries(params).map(([key, value]) => `${key}=${encodeURIComponent(value)}`);
  return query.length > 0 ? `${path}?${query.join('&')}` : path;
}

export function catalogPriceRoute(of: { merchantId: Id; productId: string; catalogId?: Id }) {
  const merchantId = of.merchantId?.trim();
  // Without a merchant the parameters would not be read as a catalog's, so there is no route.
  if (!merchantId) return null;
  const context = { kind: 'catalog', merchantId, catalogId: of.catalogId ?? null } as const;
  return { pathname: '/product/[id]', params: { id: of.productId, ...contextParams(context) } };
}

export const productPriceBookHref = (productId: string, returnTo?: string | null) =>
  withQuery('/merchant/price-update', { product_ids: productId, ...(returnTo && { returnTo }) });

/** With a unit, the editor opens at its fields. */
export const unitsRouteParams = (id: string, context: ProductContext | null, catalogId?: Id, unit?: Id) => ({
  id,
  ...contextParams(context, catalogId),
  ...(unit && { unit }),
});

export const productBackHref = (productId: string, context: ProductContext | null) =>
  withQuery(productDetailHref(productId), contextParams(context));

/**
 * The tab comes last, after the catalog's parameters if there are any.
 */
export const workspaceTabHref = (productId: string, tab: string, context?: ProductContext | null) =>
  withQuery(productDetailHref(productId), { ...contextParams(context), tab });
