import { parseSpecValues } from '@/lib/catalog/taxonomy/spec-form';
import { changesSince } from '@/lib/values/changes';
import { buildSpecPrefillFromName } from '@/services/catalog/classification';
import { updateProduct } from '@/services/catalog/product-service/update';
import type { ProductToClassify } from '@/services/settings/category-onboarding';

/** Puts the product into a category, with the details that its name tells. Without them it is sorted all the same. */
export async function classifyProduct({ id, name, spec_values }: ProductToClassify, leafId: string): Promise<void> {
  const existing = parseSpecValues(spec_values);
  const details = await buildSpecPrefillFromName(leafId, name, existing).catch((error) => {
    console.warn('[ClassifyProducts] details failed', error);
    return { specValues: existing, schemaVersion: 1 };
  });
  const { specValues, schemaVersion: specSchemaVersion } = details;
  const changes = changesSince({}, { category: { subcategoryId: leafId, specValues, specSchemaVersion } });
  if (!(await updateProduct(id, changes))) throw new Error('This product is no longer on this device.');
}
