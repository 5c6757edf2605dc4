import type { StackEntry } from '@/lib/catalog/unit-stack';
import type { ProductWorkspaceData, WorkspaceUnit } from '@/lib/catalog/workspace/data';
import type { Changes } from '@/lib/values/changes';
import type { ProductChanges } from '../product-service/update';

export const SERVER_KEYS = {
  name: 'name',
  description: 'description',
  sku: 'sku',
  barcode: 'barcode',
  priceCents: 'price_cents',
  costCents: 'cost_cents',
  isActive: 'is_active',
  lowStockThreshold: 'low_stock_threshold',
  shelfLabelId: 'shelf_label_id',
  baseUomId: 'base_uom_id',
} as const;

export const CATEGORY_SERVER_KEYS = {
  subcategoryId: 'taxonomy_leaf_id',
  specSchemaVersion: 'spec_schema_version',
  specValues: 'spec_values',
} as const;

export type ProductFieldChanges = Changes<Pick<ProductChanges, keyof typeof SERVER_KEYS | 'category'>>;

/** Hides from the screens whether a product is the outlet's, on this device, or a catalog's, on the server. */
export interface ProductWorkspaceAdapter {
  load(productId: string): Promise<ProductWorkspaceData>;
  /** The server refuses a catalog's product whose version is no longer the given one. */
  saveProductFields(productId: string, fields: ProductFieldChanges, version?: number | null): Promise<void>;
  loadUnitStack(productId: string): Promise<WorkspaceUnit[]>;
  saveUnitStack(
    productId: string,
    stack: readonly StackEntry[],
    baseUomId?: string | null,
  ): Promise<{ success: boolean }>;
}
