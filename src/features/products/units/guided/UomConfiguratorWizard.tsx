/*
 * Asks for a product's units in three questions and shows the resulting margin and packaging chain
 * as the person types. The saved draft is turned into a form of plain texts, which useUnitsForm
 * holds; toDraft turns them back with the first draft and the unit pool at hand. Presets,
 * suggestions and quick chips only fill in that form. What the panels show is derived from it at
 * each render, so there is no second state to keep in step.
 */
import type { ReactNode } from 'react';
import { StyleSheet, View } from 'react-native';
import { Banner, Card, FORM_SCREEN_WIDE_MAX_WIDTH, FormScreenLayout, TextField } from '@/components/kit';
import { showAlert } from '@/components/overlays/alerts';
import { useOutletMoney } from '@/components/payments/use-outlet-money';
import { computeEconomics } from '@/lib/catalog/unit-editing/economics';
import { GH_FMCG_PRESETS } from '@/lib/catalog/unit-editing/presets';
import { baseUnitChangeText } from '@/lib/catalog/unit-editing/summaries';
import { DEFAULT_QUICK_UNITS, FALLBACK_BASE_UNIT_NAMES } from '@/lib/catalog/unit-editing/unit-choices';
import { Hint, layout, Strong } from '../../parts';
import { EditorFooter } from '../editor/EditorFooter';
import { fieldRow, MoneyField, NumberField } from '../NumberField';
import { useUnitPool } from '../use-unit-pool';
import { type UnitsFormProps, useUnitsForm } from '../use-units-form';
import {
  centsOf,
  draftFromForm,
  findFormProblem,
  formFromDraft,
  formFromPreset,
  type GuidedForm,
  hasPurchaseUnit,
  isSameName,
  numberOf,
  quickPack,
} from './guided-form';
import { PackRows } from './PackRows';
import {
  MarginSummaryPanel,
  PackagingChainPreview,
  type PackagingLayer,
  QuickAddUnitChips,
  SuggestionRow,
} from './panels';

/** The units of a product in three plain questions. Read-only, it shows the answers and saves nothing. */
export function UomConfiguratorWizard({ readOnly = false, ...props }: UnitsFormProps & { readOnly?: boolean }) {
  const { initialDraft } = props;
  const pool = useUnitPool();
  const { currencyCode } = useOutletMoney();
  const { form, setForm, footer } = useUnitsForm(props, () => formFromDraft(initialDraft), {
    findProblem: findFormProblem,
    // The currency comes last so that the outlet's own replaces whatever the converted draft
    // carries.
    toDraft: (typed) => ({ ...draftFromForm(typed, initialDraft, pool), currency: currencyCode }),
  });
  // A running save locks the answers just as read-only does, so the form cannot change under the
  // save.
  const isLocked = readOnly || footer.isSaving;
  // For labels and the preview only. The fallback "Item" is not written into the form, where the
  // name stays empty.
  const baseUnitLabel = form.baseName.trim() || 'Item';
  // An empty price counts as 0 for the economics and the preview, while the base layer below keeps
  // what centsOf returns.
  const basePriceCents = centsOf(form.basePrice) ?? 0;
  const layers = layersOf(form, baseUnitLabel);
  // Undefined when layersOf has left the purchase out; computeEconomics is then called without
  // one.
  const purchaseUnit = layers.find(({ kind }) => kind === 'purchase');
  // Ties a text field of the form to an input. The packs are excluded because they are a list, not
  // a text. Some suggestion rows borrow the onChangeText from here, so picking a name does the
  // same as typing it.
  const bound = (field: Exclude<keyof GuidedForm, 'packs'>) => ({
    value: form[field],
    editable: !isLocked,
    onChangeText: (text: string) => setForm({ ...form, [field]: text }),
  });

  // Replaces the whole form, packs and prices included, not just the empty answers. The name is
  // looked up in the list that the suggestions came from; one that is not there changes nothing.
  function applyPreset(name: string) {
    const preset = GH_FMCG_PRESETS.find((known) => known.name === name);
    if (preset) setForm(formFromPreset(preset, currencyCode));
  }

  // Names are compared with isSameName before anything is added, so a label already among the
  // packs gives a message and no second row. The chips are not told of the lock, so the check for
  // isLocked here is what stops them from adding a pack during a save.
  function handleQuickAdd(label: string) {
    if (form.packs.some(({ name }) => isSameName(name, label)))
      showAlert('Already added', `"${label}" is already in the list.`);
    else if (!isLocked) setForm({ ...form, packs: [...form.packs, quickPack(label, form, currencyCode)] });
  }

  return (
    <FormScreenLayout
      embedded
      maxWidth={FORM_SCREEN_WIDE_MAX_WIDTH}
      contentStyle={layout.stack}
      footer={readOnly ? null : <EditorFooter {...footer} />}
    >
      {props.children}
      <Hint>
        {readOnly
          ? 'Ask a manager to change units and prices.'
          : 'Start from an example, or answer the three questions.'}
      </Hint>
      <SuggestionRow suggestions={GH_FMCG_PRESETS.map(({ name }) => name)} disabled={isLocked} onPick={applyPreset} />
      <Question title="What is the smallest unit you sell?">
        <View style={fieldRow}>
          <TextField label="Base unit" containerStyle={styles.name} {...bound('baseName')} />
          <MoneyField label="Retail price" placeholder="0.00" {...bound('basePrice')} />
        </View>
        <SuggestionRow
          suggestions={FALLBACK_BASE_UNIT_NAMES}
          disabled={isLocked}
          onPick={bound('baseName').onChangeText}
        />
        {isSameName(form.baseName, initialDraft.base.name) ? null : (
          <Banner tone="warning">{baseUnitChangeText(initialDraft.base.name, `× ${baseUnitLabel}`)}</Banner>
        )}
      </Question>
      <Question title="How do you buy it?">
        <View style={fieldRow}>
          <TextField label="Bought by the" containerStyle={styles.name} {...bound('purchaseName')} />
          <NumberField label={`${baseUnitLabel}s in one`} placeholder="0" {...bound('purchaseQty')} />
          <MoneyField label="Cost" placeholder="0.00" {...bound('purchaseCost')} />
        </View>
        <SuggestionRow
          suggestions={DEFAULT_QUICK_UNITS}
          disabled={isLocked}
          onPick={bound('purchaseName').onChangeText}
        />
        <MarginSummaryPanel
          baseUnitLabel={baseUnitLabel}
          economics={computeEconomics({ purchaseUnit, basePriceCents })}
        />
      </Question>
      <Question title="Which packs do you sell?">
        <PackRows
          {...{ baseUnitLabel, isLocked }}
          packs={form.packs}
          onChange={(packs) => setForm({ ...form, packs })}
        />
        {readOnly ? null : (
          <QuickAddUnitChips disabledLabels={form.packs.map(({ name }) => name)} onAdd={handleQuickAdd} />
        )}
      </Question>
      <PackagingChainPreview {...{ layers, baseUnitLabel, basePriceCents }} />
    </FormScreenLayout>
  );
}

/**
 * Turns the typed answers into layers for the preview and the economics: the purchase unit first,
 * then the packs in the order of the form, the base unit last. Nothing is sorted by size. A carton
 * of 24 with a pack of 6 gives the factors 24, 6 and 1.
 */
function layersOf(form: GuidedForm, baseUnitLabel: string): PackagingLayer[] {
  // The one layer with a cost; the others carry a selling price instead. It is built in any case,
  // but joins the list only if hasPurchaseUnit accepts the form.
  const purchase: PackagingLayer = {
    id: 'purchase',
    kind: 'purchase',
    label: form.purchaseName,
    conversionFactor: numberOf(form.purchaseQty),
    buyCostCents: centsOf(form.purchaseCost),
  };
  // The packs keep their ids from the form, so a layer stays the same one while its name or count
  // is edited.
  const packs = form.packs.map(
    ({ id, name, qty, price }): PackagingLayer => ({
      id,
      kind: 'middle',
      label: name,
      conversionFactor: numberOf(qty),
      priceCents: centsOf(price),
    }),
  );
  // The factor is fixed at 1, because the counts of the other layers are given in this unit.
  const base: PackagingLayer = {
    id: 'base',
    kind: 'base',
    label: baseUnitLabel,
    conversionFactor: 1,
    priceCents: centsOf(form.basePrice),
  };
  return [...(hasPurchaseUnit(form) ? [purchase] : []), ...packs, base];
}

/**
 * The title is marked as a heading of level 2, so a screen reader can announce it as one and move
 * between the questions.
 */
function Question({ title, children }: { title: string; children: ReactNode }) {
  return (
    <Card style={layout.stack}>
      <Strong role="heading" aria-level={2} variant="lg">
        {title}
      </Strong>
      {children}
    </Card>
  );
}

/**
 * The names ask for a width of 180 and take the room that is left in their row.
 */
const styles = StyleSheet.create({ name: { flexGrow: 1, flexBasis: 180 } });
