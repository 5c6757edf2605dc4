/*
 * Lays out everything that can be edited on one intake row, with the quick fixes for its review
 * reason above the fields. Text fields commit through the workbench's `editRow`, which takes the
 * row's id and a patch or an updater. The parts draw themselves only where they apply: fixes
 * follow the row's problem, sold units wait until units were looked through, and shelves come from
 * the open outlet. An imported row stays readable, but its fields are locked.
 */
import { ScrollView, StyleSheet, View } from 'react-native';
import { Text } from '@/components/base/Text';
import { useLocalData } from '@/components/data';
import { Banner, StatusBadge } from '@/components/kit';
import { FilterSelect } from '@/components/kit/FilterSelect';
import { IconButton } from '@/components/kit/IconButton';
import { SectionHeading } from '@/components/kit/SectionHeading';
import { Hint } from '@/components/kit/Words';
import { canImportAsNew } from '@/lib/intake/import-results';
import type { ReviewReason } from '@/lib/intake/review';
import type { BulkProductRow } from '@/lib/intake/row';
import { rowPackaging } from '@/lib/intake/row-packaging';
import { packagingRowProblem } from '@/lib/intake/row-problems';
import { lowStockLevel } from '@/lib/intake/said';
import { canApplyUnits, canBeSingle, canConfirmUnits, canSellWhole } from '@/lib/intake/unit-fixes';
import { UNIT_REVIEW_CHANGED_MESSAGE } from '@/lib/intake/unit-review';
import { pluralUnit } from '@/lib/intake/unit-words';
import { getCategories } from '@/services/catalog/shelf-labels';
import { CatalogFix, TypedField, useWorkbenchStyles, WorkbenchButton } from '../kit';
import { RowChoices, useUnitTypes } from '../questions/RowChoices';
import { useOpenDraft, useReviewOptions, useWorkbench, useWorkbenchState } from '../workbench';
import { PackagingSection } from './PackagingSection';
import { PhotoSection } from './PhotoSection';

interface RowEditorProps {
  row: BulkProductRow;
  reason?: ReviewReason;
  /** Without it the editor stands in a dialog that has a head. */
  onClose?: () => void;
}

/** One product with everything that can be said of it. */
export function RowEditor({ row, reason, onClose }: RowEditorProps) {
  const styles = useWorkbenchStyles();
  const workbench = useWorkbench();
  const busy = useWorkbenchState((state) => state.busy);
  // A dialog covers the page, which shows it otherwise.
  const error = useWorkbenchState((state) => state.error);
  // A name of nothing but spaces counts as empty, so the heading and the labels built from it
  // always have words.
  const title = row.name.trim() || 'New product';
  const isFinished = Boolean(row.publishedProductId);
  // Locks the fields while the workbench is busy and for good once the product is imported. The
  // photos and "Remove from the draft" go by `busy` alone; the photo section checks for an
  // imported product itself.
  const disabled = busy || isFinished;
  // Without a low stock level the factor falls back to 1 and the label gets no unit. A level with
  // factor 12 adds its unit's plural in lower case, so it is clear that the threshold isn't
  // counted in the smallest unit.
  const { name: lowUnit = '', factor = 1 } = lowStockLevel(row) ?? {};
  const ofLowStock = factor > 1 ? ` · ${pluralUnit(lowUnit).toLowerCase()}` : '';
  // `name` is both the value shown and the key of the patch, so a commit changes that one property
  // and leaves the rest of the row alone.
  const field = (name: 'name' | 'sku' | 'barcode' | 'lowStockThreshold', label: string, numeric = false) => (
    <TypedField
      label={label}
      numeric={numeric}
      value={row[name]}
      disabled={disabled}
      onCommit={(text) => workbench.editRow(row.id, { [name]: text })}
    />
  );
  // The key on the packaging section makes React mount it anew for another product, so nothing
  // held in its fields carries over from the one before.
  return (
    <ScrollView keyboardShouldPersistTaps="handled" contentContainerStyle={own.stack} tabIndex={-1}>
      {onClose ? (
        <View style={styles.between}>
          <Text role="heading" aria-level={2} numberOfLines={2} style={[styles.body, styles.flex, own.title]}>
            {title}
          </Text>
          <IconButton icon="close" label="Close the editor" onPress={onClose} />
        </View>
      ) : null}
      {isFinished ? <StatusBadge label="Imported" tone="primary" /> : null}
      {error && !onClose ? <Banner tone="danger">{error}</Banner> : null}
      {reason ? <Banner tone="warning">{reason.message}</Banner> : null}
      {row.publishWarning ? <Text style={styles.muted}>{row.publishWarning}</Text> : null}
      {isFinished ? null : <RowFixes row={row} title={title} busy={busy} reason={reason} />}

      {field('name', 'Product name')}
      <PackagingSection key={row.id} row={row} disabled={disabled} />
      {disabled ? null : <SoldUnits row={row} />}
      <SectionHeading inCard>Codes</SectionHeading>
      <View style={styles.twoUp}>
        {field('barcode', 'Barcode')}
        {field('sku', 'SKU')}
      </View>
      <ShelfLabel row={row} disabled={disabled} />
      {field('lowStockThreshold', `Warn when stock falls to${ofLowStock}`, true)}
      <PhotoSection row={row} disabled={busy} />
      <WorkbenchButton
        variant="ghost"
        title="Remove from the draft"
        disabled={busy}
        onPress={() => workbench.removeRow(row)}
      />
    </ScrollView>
  );
}

/** Once the units were looked through: this product's own. */
function SoldUnits({ row }: { row: BulkProductRow }) {
  const workbench = useWorkbench();
  const { unitReview, decisions, visited, profile } = useOpenDraft().state.wizard;
  const typeOf = useUnitTypes();
  // Either sign is enough: a unit review that exists, or the units step among those visited.
  const wereLookedThrough = unitReview || visited.includes('units');
  // A product with a single level has no units to choose between, so it is left out unless the
  // draft's profile is 'weighed'.
  if (!wereLookedThrough || (rowPackaging(row).levels.length < 2 && profile !== 'weighed')) return null;
  // `onChange` hands over a function, which is run on the wizard's state at that moment, so
  // changes in quick succession build on each other.
  return (
    <RowChoices
      row={row}
      state={unitReview}
      typeOf={typeOf}
      allowFractions={decisions.allowFractions}
      onChange={(change) => workbench.setWizard((now) => ({ ...now, unitReview: change(now.unitReview) }))}
    />
  );
}

/**
 * Stands for a null `shelfLabelId`, as the select works with string values.
 */
const NO_SHELF = '';

/** Shelves are the open outlet's. */
function ShelfLabel({ row, disabled }: { row: BulkProductRow; disabled: boolean }) {
  const { editRow } = useWorkbench();
  const storeId = useWorkbenchState((state) => state.storeId);
  // Until the labels are read the list is empty, and the shelf appears as a plain hint or, if none
  // is set, not at all.
  const labels = useLocalData(storeId, ['product_categories'], () => getCategories(storeId ?? '')).data ?? [];
  const { shelfLabelId, shelfLabelName } = row;
  // These options hold only the open outlet's shelves; the row's own shelf is added below when it
  // isn't among them.
  const known = labels.map(({ id, name }) => ({ value: id, label: name }));
  // Chosen while another outlet was open, it still has to be seen to be changed.
  const foreign = shelfLabelId && !known.some(({ value }) => value === shelfLabelId);
  // A locked row, or an outlet without shelves, still shows the name of the shelf it has.
  if (disabled || !labels.length) return shelfLabelName ? <Hint>{`Shelf: ${shelfLabelName}`}</Hint> : null;
  return (
    <FilterSelect
      fill
      label="Shelf"
      value={shelfLabelId ?? NO_SHELF}
      options={[
        { value: NO_SHELF, label: 'No shelf' },
        ...known,
        ...(foreign ? [{ value: shelfLabelId, label: `${shelfLabelName} (of another outlet)` }] : []),
      ]}
      onChange={(id) => {
        // "No shelf" matches no label, so the id becomes null and the name is emptied; both are
        // stored together to keep them in step.
        const label = labels.find((each) => each.id === id);
        // Picking another outlet's shelf again must change nothing: it isn't in `labels`, so
        // without this check the lookup would fail and clear it.
        if (id !== shelfLabelId)
          editRow(row.id, { shelfLabelId: label?.id ?? null, shelfLabelName: label?.name ?? '' });
      }}
    />
  );
}

/** What settles this row's reason with one press. */
function RowFixes({
  row,
  title,
  busy,
  reason,
}: {
  row: BulkProductRow;
  title: string;
  busy: boolean;
  reason?: ReviewReason;
}) {
  const styles = useWorkbenchStyles();
  const workbench = useWorkbench();
  const options = useReviewOptions();
  // Undefined when the packaging has no problem, which rules out the two fixes that ask for 'pack'
  // or 'names'.
  const problem = packagingRowProblem(row, options)?.code;
  // Applying units comes before confirming the pack size, and just one of them is offered. The
  // other fixes are tested independently, so a row with the problem 'pack' can offer selling whole
  // and selling as single items side by side. The price in the title is the uncounted unit's own,
  // or the row's if it has none.
  return (
    <View style={styles.wrap}>
      {canApplyUnits(row, options) ? (
        <WorkbenchButton
          variant="outline"
          title="Apply units"
          disabled={busy}
          onPress={() => workbench.applyUnits([row.id])}
        />
      ) : canConfirmUnits(row) ? (
        <WorkbenchButton
          variant="outline"
          title="This pack size is right"
          disabled={busy}
          onPress={() => workbench.confirmUnits(row)}
        />
      ) : null}
      {canSellWhole(row) && problem === 'pack' ? (
        <WorkbenchButton
          variant="secondary"
          title={`Sell by the ${row.packaging?.uncounted?.unit.toLowerCase()}, at ${row.packaging?.uncounted?.price ?? row.price}`}
          disabled={busy}
          onPress={() => workbench.sellWhole([row.id])}
        />
      ) : null}
      {(problem === 'names' || problem === 'pack') && canBeSingle(row) ? (
        <WorkbenchButton
          variant="secondary"
          title="Sell as single items"
          disabled={busy}
          onPress={() => workbench.ignorePack([row.id])}
        />
      ) : null}
      {reason?.message === UNIT_REVIEW_CHANGED_MESSAGE ? (
        <WorkbenchButton
          variant="outline"
          title="Sell it as it is packed now"
          disabled={busy}
          onPress={() => workbench.keepUnits([row.id])}
        />
      ) : null}
      {reason?.code === 'catalog' ? (
        <CatalogFix
          row={row}
          title={title}
          busy={busy}
          onInclude={workbench.include}
          onClear={(ids, by) => void workbench.clearMatchedCodes(ids, by)}
        />
      ) : null}
      {canImportAsNew(row) ? (
        <WorkbenchButton
          variant="secondary"
          title="Import as new"
          disabled={busy}
          onPress={() => workbench.importAsNew([row.id])}
        />
      ) : null}
    </View>
  );
}

const own = StyleSheet.create({
  stack: { gap: 12, padding: 16 },
  title: { fontSize: 18, fontWeight: '700' },
});
