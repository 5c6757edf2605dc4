/*
 * Shows the sheet for editing a product's details and saves only what differs from the form it was
 * opened with. A snapshot is built once from the product, and keystrokes, scans, unit chips and a
 * generated SKU are merged into a second copy. Saving validates that copy, diffs it against the
 * snapshot and sends the difference either through the catalog adapter or the product service,
 * depending on the workspace's context. Leaving compares the same two copies to decide whether a
 * question is needed first. The sheet closes by asking the workspace to open no sheet.
 */
import { lazy, Suspense, useState } from 'react';
import { View } from 'react-native';
import { useIsInFront } from '@/components/data';
import { useOneAtATime } from '@/components/data/use-one-at-a-time';
import { Button, FilterChip, Sheet, TextField } from '@/components/kit';
import { IconButton } from '@/components/kit/IconButton';
import { askToDrop } from '@/components/navigation/use-leave-question';
import { showAlert } from '@/components/overlays/alerts';
import { showSuccessToast } from '@/components/overlays/toast';
import { usePlace } from '@/components/place';
import { useScan } from '@/components/shortcuts';
import { allocateUniqueSku } from '@/lib/catalog/product-codes';
import { articleNumber } from '@/lib/intake/library';
import { stackRowsToPackagingUnits } from '@/lib/quantities/packaging';
import { typedWeight } from '@/lib/quantities/typed-weight';
import { isSame } from '@/lib/values/changes';
import { messageOr } from '@/lib/values/error-message';
import { findProductBySku } from '@/services/catalog/product-service/identifiers';
import { updateProduct } from '@/services/catalog/product-service/update';
import { createProductWorkspaceAdapter } from '@/services/catalog/workspace';
import { ProductExpiryFields } from '../../fields/ProductExpiryFields';
import { ProductTaxonomyFields } from '../../fields/ProductTaxonomyFields';
import { TaxExemptSwitch } from '../../fields/TaxExemptSwitch';
import { layout } from '../../parts';
import { useShelfLabels } from '../tabs/DetailsTab';
import { logFailure, type Workspace } from '../workspace';
import {
  type DetailsErrors,
  type DetailsForm,
  detailsChanges,
  openDetailsForm,
  validateDetailsForm,
} from './details-form';
import { SheetButtons } from './SheetButtons';

/**
 * Loaded when first rendered, which happens once the scan button has been tapped; until it arrives
 * the Suspense fallback draws nothing and the form stays as it is.
 */
const ScanSheet = lazy(() => import('@/components/catalog/ScanSheet'));

/** Tax, shelf and shelf life are edited at an outlet only. */
const saveDetails = ({ product, context }: Workspace, changes: ReturnType<typeof detailsChanges>): Promise<unknown> =>
  context.kind === 'catalog'
    ? createProductWorkspaceAdapter(context).saveProductFields(product.id, changes, product.version)
    : updateProduct(product.id, changes);

/**
 * Rejects when a lookup fails, so the caller has to handle that. A name still being typed counts
 * before the saved one, and a blank one falls back to the product's own name.
 */
function generateSku({ product, outlet }: Workspace, typedName: string): Promise<string> {
  // The product's own id goes along as the one to leave out, because its current SKU is not a
  // clash with itself.
  const scope = {
    storeId: product.store_id || outlet?.storeId,
    merchantId: product.merchant_id,
    excludeProductId: product.id,
  };
  // The allocator only needs yes or no, so a found product is reduced to true and no match to
  // false.
  const isTaken = async (sku: string) => Boolean(await findProductBySku({ ...scope, sku }));
  return allocateUniqueSku({ name: typedName.trim() || product.name, isTaken });
}

/**
 * Takes the whole workspace as its props, so the same object can be passed on unchanged to the
 * save and SKU helpers.
 */
export function DetailsSheet(workspace: Workspace) {
  const { product, model, outlet, reload, openSheet } = workspace;
  const shelfLabels = useShelfLabels(outlet?.storeId);
  const { currencyCode } = usePlace();
  // Kept from the first render on. If it were rebuilt after a reload, the baseline for closing and
  // saving would move away from the one the typed form started from.
  const [opened] = useState(() => openDetailsForm(product, model.units));
  const [form, setForm] = useState(opened);
  const [errors, setErrors] = useState<DetailsErrors>({});
  const [isSaving, run] = useOneAtATime();
  const [isScanning, setIsScanning] = useState(false);
  // The shelves' own screen opens over this one, and what was typed waits below it.
  const isInFront = useIsInFront();
  // Merges into the latest state and not into the form of the render that made the callback. A SKU
  // that arrives late therefore replaces the SKU alone and keeps whatever was typed in the
  // meantime.
  const change = (news: Partial<DetailsForm>) => setForm((last) => ({ ...last, ...news }));
  // Both the scan shortcut and the scan sheet deliver here, so a code is turned into an article
  // number the same way from either, and replaces the barcode in the field.
  const takeScan = (code: string) => change({ barcode: articleNumber(code) });
  useScan(takeScan, { overDialogs: true });
  // Does nothing during a save, so the sheet stays until the result is known. Unchanged forms
  // close at once; changed ones close only if the question is answered with a yes.
  const close = async () => {
    if (isSaving) return;
    if (isSame(form, opened) || (await askToDrop('These details aren’t saved yet.'))) openSheet(null);
  };

  // Invalid input ends the run before anything is sent or reloaded. After that the reload follows
  // success and failure alike, while the sheet closes on success only, so a failed save leaves the
  // typed values in place.
  const handleSaveDetails = () =>
    run(async () => {
      const found = validateDetailsForm(form);
      // Set even when nothing was found, which clears the messages of an earlier attempt.
      setErrors(found);
      if (Object.keys(found).length > 0) return;
      try {
        // Compares with the snapshot, not with the current product, so fields nobody touched here
        // are not counted as changes.
        await saveDetails(workspace, detailsChanges(form, opened));
        openSheet(null);
        showSuccessToast('Details saved');
      } catch (error) {
        logFailure('details save failed', error);
        showAlert('Details not saved', messageOr(error, 'Unable to save the details right now.'));
      }
      reload();
    });
  // A failure is only logged: the SKU field keeps its text and no alert appears.
  const generate = () =>
    generateSku(workspace, form.name).then(
      (sku) => change({ sku }),
      (error) => logFailure('SKU generation failed', error),
    );
  // Gives a text field its value and its setter. Props written after the spread win, which is how
  // the threshold field swaps in its own onChangeText to treat fractional units as typed weights.
  const text = (name: 'name' | 'description' | 'sku' | 'barcode' | 'threshold') => ({
    value: form[name],
    onChangeText: (typed: string) => change({ [name]: typed }),
  });
  // A unit chip changes the unit and leaves the number alone: 7 packets become 7 cartons when
  // Carton is tapped, not the same amount converted.
  return (
    <Sheet
      visible={isInFront}
      scroll
      title="Edit details"
      onClose={() => void close()}
      footer={
        <SheetButtons confirm="Save" busy={isSaving} onCancel={() => void close()} onConfirm={handleSaveDetails} />
      }
    >
      <View style={layout.stack}>
        <TextField label="Name" error={errors.name} {...text('name')} />
        <TextField label="Description" multiline {...text('description')} />
        <TextField
          label="SKU"
          autoCapitalize="characters"
          autoCorrect={false}
          trailing={<Button title="Generate" variant="ghost" size="sm" onPress={generate} />}
          {...text('sku')}
        />
        <TextField
          label="Barcode"
          autoCapitalize="none"
          autoCorrect={false}
          trailing={<IconButton icon="scan-outline" label="Scan barcode" onPress={() => setIsScanning(true)} />}
          {...text('barcode')}
        />
        <TextField
          label="Low stock alert at"
          keyboardType="decimal-pad"
          error={errors.threshold}
          {...text('threshold')}
          onChangeText={(typed) =>
            change({ threshold: form.thresholdUnit?.isFractional ? typedWeight(typed, currencyCode) : typed })
          }
        />
        <View style={layout.wrap}>
          {stackRowsToPackagingUnits(model.units).map((unit) => (
            <FilterChip
              key={unit.uomId}
              label={unit.name ?? unit.abbr ?? 'Unit'}
              selected={unit.uomId === form.thresholdUnit?.uomId}
              onPress={() => change({ thresholdUnit: unit })}
            />
          ))}
        </View>
        {outlet ? (
          <>
            <TaxExemptSwitch value={form.taxExempt} onValueChange={(taxExempt) => change({ taxExempt })} />
            <ProductExpiryFields
              kind={form.expiryKind}
              expiresOn={form.expiresOn}
              error={errors.expiresOn}
              onKindChange={(expiryKind) => change({ expiryKind })}
              onExpiresOnChange={(expiresOn) => change({ expiresOn })}
            />
            <ProductTaxonomyFields
              shelfLabels={shelfLabels}
              value={form}
              onChange={({ shelfLabelId }) => change({ shelfLabelId })}
            />
          </>
        ) : null}
      </View>
      {isScanning ? (
        <Suspense fallback={null}>
          <ScanSheet onScan={takeScan} onClose={() => setIsScanning(false)} />
        </Suspense>
      ) : null}
    </Sheet>
  );
}
