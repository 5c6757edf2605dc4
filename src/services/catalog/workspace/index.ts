/*
 * Picks who loads and saves a product by the context's kind: the server for a catalog, otherwise
 * the store's adapter.
 */
import type { ProductContext } from '@/lib/catalog/product-context';
import type { ProductWorkspaceAdapter } from './adapter';
import { createCatalogAdapter } from './catalog-adapter';
import { createStoreAdapter } from './store-adapter';

export type { ProductWorkspaceAdapter } from './adapter';

export const createProductWorkspaceAdapter = (context: ProductContext): ProductWorkspaceAdapter =>
  context.kind === 'catalog' ? createCatalogAdapter(context) : createStoreAdapter(context);
