/**
 * Gives the shape of a row in the inventory grid and sorts a quantity into one of three stock
 * states, with a label for each.
 */
export type InventoryStockStatus = 'in_stock' | 'low_stock' | 'out_of_stock';
export type InventoryStockFilter = InventoryStockStatus | 'all';

export interface InventoryGridRow {
  id: string;
  storeId: string | null;
  name: string;
  sku: string | null;
  barcode: string | null;
  shelfLabelName: string | null;
  baseUomId: string | null;
  priceCents: number;
  costCents: number | null;
  lowStockThreshold: number;
  isActive: boolean;
  hasPendingSync: boolean;
  displayedQtyBase: number;
  stockStatus: InventoryStockStatus;
  /** At cost where that is known, else at the price. */
  stockValueCents: number;
  imageUrl: string | null;
  imageThumbnailUrl: string | null;
  imagePath: string | null;
}

export function classifyStockStatus(quantity: number, threshold: number): InventoryStockStatus {
  // Tested before the threshold, so nothing on hand is "out_of_stock" even with a threshold of 0.
  // With a threshold of 5, a quantity of 5 is low and 6 is in stock.
  if (quantity <= 0) return 'out_of_stock';
  return quantity > threshold ? 'in_stock' : 'low_stock';
}

const STATUS_LABELS = { in_stock: 'In stock', low_stock: 'Low stock', out_of_stock: 'Out of stock' } as const;

export const formatStockStatusLabel = (status: InventoryStockStatus): string => STATUS_LABELS[status];
