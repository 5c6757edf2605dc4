/*
 * Leads through choosing a product's category and then filling in the details that this category
 * asks for. The taxonomy must be loaded before the steps appear; until then a sheet shows the
 * loading state. The choice lives in the wizard and outlasts a move between the steps, while typed
 * details live in the second step and end with it. Nothing reaches the caller before the second
 * step has been validated and saved.
 */
import { useState } from 'react';
import { View } from 'react-native';
import { Loaded, useServerData } from '@/components/data';
import { Banner, Button, EmptyState, Sheet } from '@/components/kit';
import { SheetActions } from '@/components/kit/SheetActions';
import { askToDrop } from '@/components/navigation/use-leave-question';
import type { TaxonomyMatch } from '@/lib/catalog/taxonomy/matching';
import { type SpecField, type SpecValues, validateSpecForm } from '@/lib/catalog/taxonomy/spec-form';
import { type ChannelTaxonomyIndex, leafLabel, type TaxonomyLeaf } from '@/lib/catalog/taxonomy/tree';
import { resolvePlatformChannelId } from '@/lib/settings/platform-channel';
import { buildSpecPrefillFromName } from '@/services/catalog/classification';
import { useAuthStore } from '@/stores/auth-store';
import { DynamicSpecForm } from '../fields/DynamicSpecForm';
import { Hint, layout, Strong } from '../parts';
import { CategoryFinder } from './CategoryFinder';
import { useCategorySuggestion } from './use-category-suggestion';
import { useTaxonomy } from './use-taxonomy';

/** A product's category with the details that it asks for. */
export interface ProductCategory {
  /**
   * Null means that no category is set. The version and the values describe this category's
   * fields, so the three belong together.
   */
  subcategoryId: string | null;
  specSchemaVersion: number;
  specValues: SpecValues;
}

export const NO_CATEGORY: ProductCategory = { subcategoryId: null, specSchemaVersion: 1, specValues: {} };

/**
 * Adds the readable name, so the receiver can show the category without looking it up in the
 * taxonomy.
 */
export interface SavedCategory extends ProductCategory {
  label: string;
}

interface ProductCategoryWizardModalProps {
  onClose(): void;
  storeId: string | null;
  productName: string;
  initialClassifier: ProductCategory;
  /** The wizard stays open and busy until it is done. */
  onSave(category: SavedCategory): void | Promise<void>;
}

/**
 * `confidence` is a share of 1: 0.83 is shown as "83% sure". A manual choice carries 1, and its
 * banner shows no percentage.
 */
interface Choice {
  leaf: TaxonomyLeaf;
  source: TaxonomyMatch['source'] | 'manual';
  confidence: number;
}

/** First the category, then its details. What the product's name tells is filled in already. */
export function ProductCategoryWizardModal(wizard: ProductCategoryWizardModalProps) {
  const taxonomy = useTaxonomy();
  // The steps mount only once there is data, which lets the wizard look up the saved category in
  // its very first state.
  if (taxonomy.data) return <Wizard {...wizard} index={taxonomy.data} />;
  return (
    <Sheet visible title="Category" onClose={wizard.onClose}>
      <Loaded from={taxonomy} what="the categories">
        {() => <EmptyState icon="pricetags-outline" title="There are no categories yet." />}
      </Loaded>
    </Sheet>
  );
}

function Wizard({
  onClose,
  storeId,
  productName,
  initialClassifier: initial,
  onSave,
  index,
}: ProductCategoryWizardModalProps & { index: ChannelTaxonomyIndex }) {
  const storeChannelId = useAuthStore(({ selectedStore }) => resolvePlatformChannelId(selectedStore));
  // A category saved earlier counts as manual, so no suggestion replaces it. If its id is null or
  // no longer among the leaves, the wizard starts without a choice.
  const [choice, setChoice] = useState<Choice | null>(() => {
    const leaf = index.leaves.find(({ id }) => id === initial.subcategoryId);
    return leaf ? { leaf, source: 'manual', confidence: 1 } : null;
  });
  const [isAtDetails, setIsAtDetails] = useState(false);
  // Suggestions stop once the person has chosen or moved on to the details, so a late match can't
  // swap the category under them. While the choice is itself a suggestion, a newer match may still
  // replace it.
  const isSuggesting = useCategorySuggestion({
    name: productName,
    storeId,
    isSuppressed: isAtDetails || choice?.source === 'manual',
    onMatch: (match) => setChoice(match),
  });
  if (choice && isAtDetails) {
    // Saved values go along only if the category is still the saved one. After a switch from leaf
    // A to leaf B the details start from an empty set, because A's answers belong to A's fields.
    const existing = choice.leaf.id === initial.subcategoryId ? initial.specValues : {};
    // Going back unmounts the details and drops what was typed there; the chosen leaf stays.
    const back = () => setIsAtDetails(false);
    return <Details leaf={choice.leaf} {...{ productName, existing, back, onClose, onSave }} />;
  }
  return (
    <Sheet
      visible
      scroll
      title="Category"
      onClose={onClose}
      footer={
        <SheetActions
          title="Next: Details"
          disabled={!choice}
          onCancel={onClose}
          onPress={() => setIsAtDetails(true)}
        />
      }
    >
      <View style={layout.stack}>
        {choice ? (
          <Banner tone={choice.source === 'manual' ? 'success' : 'info'} title={leafLabel(choice.leaf)}>
            {choice.source === 'manual'
              ? 'Chosen for this product.'
              : `Suggested from the name, ${Math.round(choice.confidence * 100)}% sure. Choose another if it doesn’t fit.`}
          </Banner>
        ) : (
          <Hint>{isSuggesting ? 'Looking for what fits the name…' : 'Choose where customers find this product.'}</Hint>
        )}
        <CategoryFinder
          productName={productName}
          index={index}
          storeChannelId={storeChannelId}
          selectedId={choice?.leaf.id ?? null}
          onSelect={(leaf) => setChoice({ leaf, source: 'manual', confidence: 1 })}
        />
      </View>
    </Sheet>
  );
}

interface DetailsProps extends Pick<ProductCategoryWizardModalProps, 'productName' | 'onClose' | 'onSave'> {
  leaf: TaxonomyLeaf;
  existing: SpecValues;
  back(): void;
}

function Details({ leaf, productName, existing, back, onClose, onSave }: DetailsProps) {
  // Keyed by the leaf, and given the saved values along with the product's name, so the service
  // has both when it works out the starting values.
  const prefill = useServerData(leaf.id, () => buildSpecPrefillFromName(leaf.id, productName, existing));
  // Only what the person changed in this step. Keeping it apart from the prefill lets `close` tell
  // whether there is anything to lose.
  const [typed, setTyped] = useState<SpecValues>({});
  const [errors, setErrors] = useState<Record<string, string>>({});
  const [isSaving, setIsSaving] = useState(false);
  // Typed values come last and win: a prefill of { size: "1 kg" } with a typed { size: "2 kg" }
  // gives "2 kg". A prefill that arrives late can't overwrite typing either.
  const values = { ...prefill.data?.specValues, ...typed };
  // Empty until the prefill arrives. Validation would then have no fields to check, which is why
  // the save button stays disabled without prefill data.
  const fields: readonly SpecField[] = prefill.data?.fields ?? [];

  // Closing is ignored during a save. Otherwise the question appears only after some typing;
  // untouched prefilled values close without one.
  async function close() {
    if (isSaving) return;
    if (Object.keys(typed).length === 0 || (await askToDrop('These details aren’t saved yet.'))) onClose();
  }

  // Errors are stored even when there are none, which clears the marks of an earlier attempt. Any
  // error stops the save before `onSave` is called.
  async function save() {
    const found = validateSpecForm(fields, values);
    setErrors(found);
    if (isSaving || Object.keys(found).length > 0) return;
    setIsSaving(true);
    // The version comes from the same response as the fields, so the saved values match the schema
    // they were checked against.
    const specSchemaVersion = prefill.data?.schemaVersion ?? 1;
    // A detail that its category no longer has would travel with the product for ever.
    const specValues = Object.fromEntries(fields.flatMap(({ key }) => (key in values ? [[key, values[key]]] : [])));
    // `finally` frees the button whether `onSave` succeeds or fails, so a failed save leaves the
    // sheet open with its values and can be tried again. `onClose` isn't called here, so leaving
    // the sheet after a save is up to `onSave`.
    try {
      await onSave({ subcategoryId: leaf.id, specSchemaVersion, specValues, label: leafLabel(leaf) });
    } finally {
      setIsSaving(false);
    }
  }
  return (
    <Sheet
      visible
      scroll
      title="Category details"
      onClose={() => void close()}
      footer={
        <SheetActions
          title="Save category"
          loading={isSaving}
          disabled={!prefill.data}
          onCancel={() => void close()}
          onPress={() => void save()}
        />
      }
    >
      <View style={layout.stack}>
        <View style={layout.row}>
          <Strong style={layout.fill}>{leafLabel(leaf)}</Strong>
          <Button size="sm" variant="ghost" title="Change" disabled={isSaving} onPress={back} />
        </View>
        <Loaded from={prefill} what="the details of this category">
          {() =>
            fields.length > 0 ? (
              <DynamicSpecForm
                fields={fields}
                values={values}
                errors={errors}
                onChange={(key, value) => setTyped((last) => ({ ...last, [key]: value }))}
              />
            ) : (
              <Hint>This category asks for no further details.</Hint>
            )
          }
        </Loaded>
      </View>
    </Sheet>
  );
}
