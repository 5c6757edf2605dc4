/*
 * Asks the user to confirm another catalog for an outlet, with the server's preview of what would
 * move or stay behind. The preview is turned into one message, and the answer comes back as a
 * boolean.
 */
import { confirm } from '@/components/overlays/alerts';
import { keptFiguresNotice } from '@/lib/organisation/catalog-preview';
import { type CatalogAssignPreview, previewOutletCatalogAssign } from '@/services/catalog/business-api-service';

/**
 * The order here is the order of the sentences.
 */
const PARTS: readonly [keyof CatalogAssignPreview, string][] = [
  ['products_leaving', 'products leave'],
  ['products_joining', 'products join'],
  ['stranded_floor_stock', 'floor stock lines stay'],
  ['stranded_van_stock', 'van stock lines stay'],
  ['booked_orders_with_old_lines', 'open orders still have the old catalog'],
];

function catalogChangeMessage(preview: CatalogAssignPreview | null): string {
  // Only null or undefined drops a part; a zero is told. Leaving 0 and joining 3 gives "0 products
  // leave. 3 products join."
  const parts = PARTS.flatMap(([field, what]) => (preview?.[field] == null ? [] : `${preview[field]} ${what}`));
  // The currency notice matters only when products join, so zero or an unknown count leaves it
  // out.
  const notice = preview?.products_joining
    ? keptFiguresNotice(preview.catalog_currency, preview.outlet_currency)
    : null;
  return parts.length > 0
    ? `${notice ? `${notice} ` : ''}${parts.join('. ')}. New products on the catalog will be listed here.`
    : 'This outlet will sell the catalog you picked. New products on that catalog will be listed here.';
}

/** Every road to another catalog asks this. Without the counts the question stays. */
export async function confirmCatalogChange(merchantId: string, storeId: string, catalogId: string): Promise<boolean> {
  // A failed preview becomes null, which gives the general message and doesn't stop the change.
  const preview = await previewOutletCatalogAssign(merchantId, storeId, catalogId).catch(() => null);
  return confirm('Change this outlet’s catalog?', catalogChangeMessage(preview), { confirmText: 'Save and list them' });
}
