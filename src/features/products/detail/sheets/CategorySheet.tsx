/*
 * Opens the category wizard with the product's present category and saves the choice through the
 * workspace adapter. Success closes the sheet, while a failure leaves it open under an alert.
 */
import { showAlert } from '@/components/overlays/alerts';
import { showSuccessToast } from '@/components/overlays/toast';
import { changesSince } from '@/lib/values/changes';
import { messageOr } from '@/lib/values/error-message';
import { createProductWorkspaceAdapter } from '@/services/catalog/workspace';
import { ProductCategoryWizardModal, type SavedCategory } from '../../category/ProductCategoryWizardModal';
import { logFailure, type Workspace } from '../workspace';

/** Sorts this product into a category of the marketplace, for all its outlets. */
export function CategorySheet({ product, outlet, context, reload, openSheet }: Workspace) {
  // The label is split off because only the remaining fields are saved.
  async function save({ label: _, ...category }: SavedCategory) {
    try {
      // Comparing with an empty object marks the whole category as changed. The version lets the
      // save be refused if the product was changed since this page was loaded.
      const changes = changesSince({}, { category });
      await createProductWorkspaceAdapter(context).saveProductFields(product.id, changes, product.version);
      openSheet(null);
      showSuccessToast('Category saved');
    } catch (error) {
      logFailure('category save failed', error);
      showAlert('Category not saved', messageOr(error, 'Unable to save the category right now.'));
    }
    // Runs after a failure too, so another try starts from the current product and version.
    reload();
  }
  return (
    <ProductCategoryWizardModal
      storeId={product.store_id || (outlet?.storeId ?? null)}
      productName={product.name}
      initialClassifier={{
        subcategoryId: product.taxonomy_leaf_id,
        specSchemaVersion: product.spec_schema_version ?? 1,
        specValues: product.spec_values,
      }}
      onClose={() => openSheet(null)}
      onSave={save}
    />
  );
}
