import type { ProductContext } from '@/lib/catalog/product-context';
import type { ProductWorkspacePermissions, ProductWorkspaceSections } from '@/lib/catalog/product-permissions';
import type { ProductPage } from '@/services/catalog/workspace/product-page';

export type SheetName = 'details' | 'price' | 'status' | 'delete' | 'label' | 'category';

/** What every tab and sheet of the product's page is given. */
export interface Workspace extends ProductPage {
  context: ProductContext;
  permissions: ProductWorkspacePermissions;
  sections: ProductWorkspaceSections;
  /** A sales rep's view. */
  isReadOnly: boolean;
  /** An outlet's product follows its tables by itself; a catalog's has to be fetched again. */
  reload(): void;
  openSheet(sheet: SheetName | null): void;
}

export const logFailure = (what: string, error: unknown) => console.warn(`[ProductDetailScreen] ${what}`, error);

/** Changes whenever the server's product does. */
export const overviewVersionOf = ({ product }: ProductPage) => `${product.version}:${product.updated_at}`;
