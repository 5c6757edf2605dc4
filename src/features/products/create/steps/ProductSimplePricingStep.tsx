/*
 * Lets the person choose the base unit, sell price and cost, and tick further outlets. The fields
 * keep nothing of their own: each edit goes to the wizard through onChange, and the new form comes
 * back as props. Margin and tax are worked out from the typed text on each render, so they follow
 * the typing before anything is saved. The only local state is whether the unit picker is open.
 */
import { useState } from 'react';
import { View } from 'react-native';
import { Card, FilterChip } from '@/components/kit';
import { CheckRow } from '@/components/kit/CheckRow';
import { useOutletMoney } from '@/components/payments/use-outlet-money';
import { computeUnitMargin } from '@/lib/catalog/unit-editing/economics';
import {
  FALLBACK_BASE_UNIT_NAMES,
  filterGlobalUnitCatalog,
  normalizeUnitKey,
  unitChoiceNamed,
} from '@/lib/catalog/unit-editing/unit-choices';
import { moneyWithSign } from '@/lib/money';
import { parseMoneyAmount, parseRequiredPriceCents } from '@/lib/money/typed-amount';
import { useThemeColor } from '@/theme/theme-store';
import { OutletTaxBreakdown } from '../../detail/price/TaxBreakdownDisplay';
import { Hint, layout, Strong } from '../../parts';
import { fieldRow, MoneyField } from '../../units/NumberField';
import { UnitPicker } from '../../units/UnitPicker';
import type { CreateWizard } from '../use-create-wizard';

/**
 * The hint under the fields has two forms. With a margin it states the profit without its minus
 * sign and lets the verb carry the direction: a profit of -2 reads "You lose" with the amount 2,
 * in the warning colour. Without a margin it explains that the price is for one item.
 */
export function ProductSimplePricingStep({ wizard }: { wizard: CreateWizard }) {
  const { form, disabled, onChange, onSubmit } = wizard.formStep;
  const colors = useThemeColor();
  const { sign } = useOutletMoney();
  const margin = computeUnitMargin(parseMoneyAmount(form.price), parseMoneyAmount(form.cost));
  // Null here means the typed price can't be used yet, and the tax breakdown stays hidden until it
  // can.
  const priceCents = parseRequiredPriceCents(form.price);
  // Shared by both money fields, so submitting from the keyboard in either one runs the same step
  // as the Next button.
  const field = { editable: !disabled, onSubmitEditing: onSubmit };
  return (
    <>
      <Card style={layout.stack}>
        <BaseUnitChoice wizard={wizard} />
        <View style={fieldRow}>
          <MoneyField
            {...field}
            autoFocus
            label="Sell price"
            placeholder="0.00"
            value={form.price}
            onChangeText={(price) => onChange({ price })}
          />
          <MoneyField
            {...field}
            label="Cost"
            placeholder="Optional"
            value={form.cost}
            onChangeText={(cost) => onChange({ cost })}
          />
        </View>
        {margin ? (
          <Hint style={margin.profit < 0 && { color: colors.warningStrong }}>
            {`You ${margin.profit < 0 ? 'lose' : 'make'} ${moneyWithSign(sign, Math.abs(margin.profit))} on each (${margin.marginPct.toFixed(0)}% margin).`}
          </Hint>
        ) : (
          <Hint>For one item. Cartons and packs come next.</Hint>
        )}
        {priceCents === null ? null : <OutletTaxBreakdown priceCents={priceCents} taxExempt={form.taxExempt} />}
      </Card>
      <OtherOutlets wizard={wizard} />
    </>
  );
}

function BaseUnitChoice({ wizard }: { wizard: CreateWizard }) {
  const { form, disabled, onChange } = wizard.formStep;
  const [isPicking, setIsPicking] = useState(false);
  // Units are matched by normalised name and not by id, so a unit that came from a capture or the
  // picker still lights up the chip of the same name.
  const isChosen = (name: string) => normalizeUnitKey(name) === normalizeUnitKey(form.unit?.name ?? '');
  const usual = filterGlobalUnitCatalog([], '').map(({ name }) => unitChoiceNamed(wizard.pool, name));
  // A chosen unit outside the usual list is added as a last chip. Without it the row would show
  // nothing selected although the form has a unit. When the name is already there, the list stays
  // as it is and no chip appears twice.
  const units = !form.unit || usual.some(({ name }) => isChosen(name)) ? usual : [...usual, form.unit];
  return (
    <View style={layout.tight}>
      <Strong>What is one item?</Strong>
      <View style={layout.wrap}>
        {units.map((unit) => (
          <FilterChip
            key={unit.id}
            label={unit.name}
            selected={isChosen(unit.name)}
            disabled={disabled}
            onPress={() => onChange({ unit })}
          />
        ))}
        <FilterChip iconName="search" label="Another unit" disabled={disabled} onPress={() => setIsPicking(true)} />
      </View>
      {isPicking ? (
        <UnitPicker
          title="Base unit"
          searchLabel="Search for a unit"
          pool={wizard.pool}
          fallbackNames={FALLBACK_BASE_UNIT_NAMES}
          onPick={(unit) => onChange({ unit })}
          onClose={() => setIsPicking(false)}
        />
      ) : null}
    </View>
  );
}

/** They are listed with the product's first save, and only then. */
function OtherOutlets({ wizard }: { wizard: CreateWizard }) {
  const { form, disabled, onChange } = wizard.formStep;
  const { outletsToTick } = wizard.whereabouts;
  // After the first save the card goes away, since the ticks count only for that save.
  if (outletsToTick.length === 0 || wizard.saved) return null;
  // Each tick builds a new array from this one: with ['a'], ticking b gives ['a', 'b'], and
  // unticking a then leaves ['b'].
  const ticked = form.alsoListAtStoreIds;
  return (
    <Card style={layout.tight}>
      <Strong>Also turn on at (optional)</Strong>
      <Hint>
        These branches choose products individually. Branches that list every catalog product still get this item
        automatically.
      </Hint>
      {outletsToTick.map(({ id, name }) => (
        <CheckRow
          key={id}
          label={name}
          checked={ticked.includes(id)}
          disabled={disabled}
          onChange={(isOn) =>
            onChange({ alsoListAtStoreIds: isOn ? [...ticked, id] : ticked.filter((other) => other !== id) })
          }
        />
      ))}
    </Card>
  );
}
