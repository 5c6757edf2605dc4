import { useServerData } from '@/components/data';
import type { ProductContext } from '@/lib/catalog/product-context';
import { draftFromStored } from '@/lib/catalog/unit-editing/units-draft';
import { loadEditableUnits, saveUnitsSince } from '@/services/catalog/units/edit-units';
import { loadDeviceUnitCatalog } from '@/services/catalog/units/global-units';

/** Reads once, and anew when `opening` changes. */
export function useEditableUnits(productId: string, context: ProductContext | null, opening = '') {
  return useServerData(JSON.stringify([productId, context, opening]), async () => {
    const stored = await loadEditableUnits(productId, context);
    const draft = draftFromStored(stored, await loadDeviceUnitCatalog());
    return { ...stored, draft, save: saveUnitsSince(stored, productId, context) };
  });
}
