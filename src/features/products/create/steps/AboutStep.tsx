/*
 * Draws the first step of the create wizard: name, codes, photo, shelf label, category and the
 * rarer details. The form lives in the wizard, and each field sends back just the part it changes
 * through onChange. This component itself keeps only whether the scanner or the category sheet is
 * open. While the user types, useLookalikes compares the form with products that exist already,
 * which feeds the hint under the name and the errors at the barcode and SKU.
 */
import { lazy, Suspense, useState } from 'react';
import { usePermission } from '@/components/access/use-permission';
import { useLocalData } from '@/components/data';
import { Card, TextField } from '@/components/kit';
import { IconButton } from '@/components/kit/IconButton';
import { useScan } from '@/components/shortcuts';
import { allocateUniqueBarcode } from '@/lib/catalog/product-codes';
import { barcodeExistsError, skuExistsError } from '@/lib/catalog/save-errors';
import { articleNumber } from '@/lib/intake/library';
import { productService } from '@/services/catalog/product-service';
import { getCategories } from '@/services/catalog/shelf-labels';
import { NO_CATEGORY, ProductCategoryWizardModal } from '../../category/ProductCategoryWizardModal';
import { ProductCategoryField } from '../../fields/ProductCategoryField';
import { ProductExpiryFields } from '../../fields/ProductExpiryFields';
import { ProductTaxonomyFields } from '../../fields/ProductTaxonomyFields';
import { TaxExemptSwitch } from '../../fields/TaxExemptSwitch';
import { Hint, layout } from '../../parts';
import { DisclosureRow } from '../../units/editor/rows';
import { NamePackagingHint } from '../packaging/NamePackagingHint';
import type { CreateWizard } from '../use-create-wizard';
import { CreateProductCatalogField } from './CreateProductCatalogField';
import { PhotoField } from './PhotoField';
import { useLookalikes } from './use-lookalikes';

/**
 * Loaded when the scanner is first opened, so the step itself doesn't wait for the scanning code.
 */
const ScanSheet = lazy(() => import('@/components/catalog/ScanSheet'));

/** Only the name is needed. What is rare stands under "More details". */
export function AboutStep({ wizard }: { wizard: CreateWizard }) {
  // disabled comes from the wizard and is passed on to the inputs, so all of them lock together.
  const { form, disabled, onChange, onSubmit } = wizard.formStep;
  const { storeId, merchantId } = wizard.whereabouts.home;
  const { can } = usePermission(storeId);
  // The scanner and the category sheet are mounted only while their flag is true, so each opening
  // starts afresh, without what was left in the last one.
  const [isScanning, setIsScanning] = useState(false);
  const [isChoosingCategory, setIsChoosingCategory] = useState(false);
  // Once the product has been saved, going back to this step would find it as its own lookalike.
  // Its id is left out so that its name, SKU and barcode don't count as taken. Before the first
  // save the id is undefined.
  const scope = { storeId, merchantId, excludeProductId: wizard.saved?.id };
  const { similar, withSku, withBarcode } = useLookalikes(form, scope);
  // An empty list stands in while the labels load or if there are none, so the fields below can be
  // drawn at once.
  const shelfLabels = useLocalData(storeId, ['product_categories'], () => getCategories(storeId)).data ?? [];
  // Gives a text field its value, its lock and its change handler for one key of the form. The
  // union of names limits it to fields that hold text, so a flag such as taxExempt can't be bound
  // by mistake. It is spread last in each field, so its props win over any set before it.
  const bound = (field: 'name' | 'barcode' | 'sku' | 'description' | 'lowStock') => ({
    value: form[field],
    editable: !disabled,
    onChangeText: (text: string) => onChange({ [field]: text }),
  });

  // The one way in for scanned codes, shared by the scan shortcut and the camera sheet, so both
  // pass through articleNumber and replace whatever the barcode field held.
  const takeScan = (code: string) => onChange({ barcode: articleNumber(code) });
  useScan(takeScan, { fromEmptyFields: true });

  // Candidates are tried against the product lookup until one is free, and only that one reaches
  // the form. The lookup uses the same scope as the lookalikes, so a code is judged taken by the
  // same outlet and business, and this product's own saved code doesn't count.
  async function generateBarcode() {
    const isTaken = async (barcode: string) =>
      (await productService.findProductByBarcode({ ...scope, barcode })) !== null;
    // Set through onChange like typed text, so it can still be edited and is checked by
    // useLookalikes in the same way.
    onChange({ barcode: await allocateUniqueBarcode({ isTaken }) });
  }

  return (
    <>
      <CreateProductCatalogField whereabouts={wizard.whereabouts} locked={wizard.saved !== null} />
      <Card style={layout.stack}>
        <TextField
          label="Product name"
          placeholder="Jasmine Rice (1 kg)"
          autoFocus
          returnKeyType="next"
          onSubmitEditing={onSubmit}
          {...bound('name')}
        />
        {similar.length > 0 ? <Hint>{`You already have: ${similar.map(({ name }) => name).join(' · ')}`}</Hint> : null}
        <NamePackagingHint
          name={form.name}
          unit={form.unit?.name}
          used={wizard.packs}
          onNameChange={(name) => onChange({ name })}
          onUsePackaging={wizard.takePacks}
        />
        <TextField
          label="Barcode"
          placeholder="Optional"
          autoCapitalize="none"
          error={withBarcode ? barcodeExistsError(withBarcode.name).message : undefined}
          trailing={
            <>
              <IconButton
                icon="scan-outline"
                label="Scan barcode"
                disabled={disabled}
                onPress={() => setIsScanning(true)}
              />
              <IconButton
                icon="sparkles-outline"
                label="Generate barcode"
                disabled={disabled}
                onPress={() => void generateBarcode()}
              />
            </>
          }
          {...bound('barcode')}
        />
        {can('product_media', 'create') ? (
          <PhotoField photo={wizard.photo} home={wizard.whereabouts.home} disabled={disabled} />
        ) : null}
        <ProductTaxonomyFields
          shelfLabels={shelfLabels}
          value={form}
          disabled={disabled}
          onChange={({ shelfLabelId }) => onChange({ shelfLabelId })}
        />
        <ProductCategoryField
          valueLabel={form.category?.label}
          disabled={disabled}
          onPress={() => setIsChoosingCategory(true)}
        />
        <DisclosureRow title="More details" value="SKU, tax, expiry" muted>
          <TextField
            label="SKU"
            placeholder="Made for you when left blank"
            autoCapitalize="characters"
            error={withSku ? skuExistsError(withSku.name).message : undefined}
            {...bound('sku')}
          />
          <TextField label="Description" multiline {...bound('description')} />
          <TextField label="Low-stock number" placeholder="10" inputMode="numeric" {...bound('lowStock')} />
          <TaxExemptSwitch
            value={form.taxExempt}
            disabled={disabled}
            onValueChange={(taxExempt) => onChange({ taxExempt })}
          />
          <ProductExpiryFields
            kind={form.expiryKind}
            expiresOn={form.expiresOn}
            disabled={disabled}
            onKindChange={(expiryKind) => onChange({ expiryKind })}
            onExpiresOnChange={(expiresOn) => onChange({ expiresOn })}
          />
        </DisclosureRow>
      </Card>
      {isChoosingCategory ? (
        <ProductCategoryWizardModal
          storeId={storeId}
          productName={form.name}
          initialClassifier={form.category ?? NO_CATEGORY}
          onClose={() => setIsChoosingCategory(false)}
          onSave={(category) => {
            // The sheet hands over the whole category at once, so closing it any other way leaves
            // the form's category as it was.
            onChange({ category });
            setIsChoosingCategory(false);
          }}
        />
      ) : null}
      {isScanning ? (
        <Suspense fallback={null}>
          <ScanSheet onScan={takeScan} onClose={() => setIsScanning(false)} />
        </Suspense>
      ) : null}
    </>
  );
}
