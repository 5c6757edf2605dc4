/*
 * Shows the bulk prices of a unit as a switch and one row for each tier. It keeps no tiers of its
 * own: a change goes out as a whole new list and comes back through the props. The switch is on
 * exactly when there are tiers, so no separate flag can disagree with them. New minimums and
 * removals pass through finishTiers here, while adding, suggesting and typing a price hand on the
 * list that their helper returns.
 */
import { StyleSheet, View } from 'react-native';
import { Button } from '@/components/kit';
import { IconButton } from '@/components/kit/IconButton';
import { useOutletMoney } from '@/components/payments/use-outlet-money';
import {
  addTier,
  applySuggestedTiers,
  type BulkPricing,
  commitTierPriceFromText,
  minimumsOf,
} from '@/lib/catalog/volume-tiers/bulk-prices';
import { finishTiers, type VolumeTierDraft } from '@/lib/catalog/volume-tiers/tier-draft';
import {
  bulkMarginNoteText,
  checkTierMinValidity,
  computeTierEconomics,
  type TierDiscountRule,
  tierMinDuplicateRowMessage,
  tierSavingLabel,
  volumeNoteText,
} from '@/lib/catalog/volume-tiers/tier-maths';
import { useThemeColor } from '@/theme/theme-store';
import { Hint, layout } from '../../parts';
import { SwitchRow } from '../editor/rows';
import { NumberField } from '../NumberField';
import { TierPriceField } from './TierPriceField';

/** What each proposed tier takes off the one before it. */
const STEP_DOWN: TierDiscountRule = { mode: 'percent', value: 5 };

/**
 * The rule is left out because the editor sets it itself, to the step defined above.
 */
interface BulkPriceTiersEditorProps extends Omit<BulkPricing, 'rule'> {
  unitName: string;
  cost: number | null;
  tiers: readonly VolumeTierDraft[];
  disabled: boolean;
  /** In the first price. */
  autoFocus?: boolean;
  /**
   * Gets the complete ladder, not the changed row. An empty list means that bulk prices are off.
   */
  onChangeTiers(tiers: VolumeTierDraft[]): void;
  onEditRanges(): void;
}

/**
 * Switching on starts a ladder by adding a tier to an empty list. Switching off hands back an
 * empty one, so the tiers that were there are not kept for switching on again.
 */
export function BulkPriceTiersEditor(props: BulkPriceTiersEditorProps) {
  const { tiers, disabled, onChangeTiers } = props;
  // Holds the props together with the rule, so that one object serves the tier helpers and the
  // rows alike.
  const unit = { ...props, rule: STEP_DOWN };
  const action = { variant: 'secondary', size: 'sm', disabled } as const;
  return (
    <>
      <SwitchRow
        title="Cheaper in bulk"
        hint={volumeNoteText(unit.moq, unit.maxOrder)}
        value={tiers.length > 0}
        disabled={disabled}
        onValueChange={(isOn) => onChangeTiers(isOn ? addTier([], unit) : [])}
      />
      {tiers.map((tier, row) => (
        <TierRow key={tier.clientRowId} {...unit} tier={tier} row={row} />
      ))}
      {tiers.length > 0 ? (
        <>
          <View style={layout.wrap}>
            <Button {...action} title="Add tier" onPress={() => onChangeTiers(addTier(tiers, unit))} />
            <Button {...action} title="Suggest tiers" onPress={() => onChangeTiers(applySuggestedTiers(tiers, unit))} />
            <Button {...action} title="Edit as ranges" onPress={props.onEditRanges} />
          </View>
          <Hint>{bulkMarginNoteText(props.cost)}</Hint>
        </>
      ) : null}
    </>
  );
}

/**
 * The tier must be the very object from the list, since edits find it by identity and not by its
 * values. The row must be its index there, as the duplicate check and the price helper go by
 * position.
 */
function TierRow({
  tier,
  row,
  ...unit
}: BulkPriceTiersEditorProps & BulkPricing & { tier: VolumeTierDraft; row: number }) {
  const { tiers, unitListPrice: listPrice, cost, disabled } = unit;
  const colors = useThemeColor();
  const { sign } = useOutletMoney();
  // Stored in cents, compared in whole currency: 4,050 becomes 40.5, in line with the list price.
  const tierPrice = tier.unitPriceCents / 100;
  const validity = checkTierMinValidity(tier.minQuantity, unit.moq, unit.maxOrder);
  // The validity of the minimum goes in too, so that a wrong one comes back as an invalid saving
  // with its text.
  const { saving, margin } = computeTierEconomics({ listPrice, tierPrice, cost }, 'value', sign, validity);
  // A wrong minimum is reported before a duplicate one. Null means that the facts are shown
  // instead.
  const problem = saving.kind === 'invalid' ? saving.text : tierMinDuplicateRowMessage(minimumsOf(tiers), row);
  // Each entry is a text or false, and the false ones are filtered out before joining. A last tier
  // without an upper end thus shows no "Up to".
  const facts = [
    tier.maxQuantity !== null && `Up to ${tier.maxQuantity}`,
    saving.kind !== 'empty' &&
      `${saving.text}${saving.kind === 'premium' ? '' : ' off'} (${tierSavingLabel(listPrice, tierPrice).text})`,
    margin.kind !== 'empty' && (margin.kind === 'loss' ? margin.text : `Margin ${margin.text}`),
  ];
  const name = `${unit.unitName} tier ${row + 1}`;
  // The whole ladder is finished again after a change, not just the row that was edited.
  const change = (changed: readonly VolumeTierDraft[]) => unit.onChangeTiers(finishTiers(changed, unit));
  // Reads the leading digits, so "12a" gives 12. A blank gives 0 instead of NaN, and the field
  // shows 0 as blank again, which lets somebody clear it and type anew.
  const setMinimum = (text: string) =>
    change(tiers.map((other) => (other === tier ? { ...tier, minQuantity: Number.parseInt(text, 10) || 0 } : other)));

  return (
    <View style={styles.tier}>
      <View style={styles.fields}>
        <NumberField
          label="From"
          accessibilityLabel={`${name} from`}
          inputMode="numeric"
          stepping={{}}
          value={String(tier.minQuantity || '')}
          editable={!disabled}
          onChangeText={setMinimum}
          containerStyle={styles.from}
        />
        <TierPriceField
          name={name}
          tier={tier}
          editable={!disabled}
          autoFocus={unit.autoFocus && row === 0}
          onChangeText={(text) => unit.onChangeTiers(commitTierPriceFromText(tiers, row, text, unit))}
        />
        <IconButton
          icon="trash-outline"
          label={`Remove ${name}`}
          disabled={disabled}
          onPress={() => change(tiers.filter((other) => other !== tier))}
        />
      </View>
      <Hint style={(problem !== null || margin.kind === 'loss') && { color: colors.warningStrong }}>
        {problem ?? facts.filter(Boolean).join(' · ')}
      </Hint>
    </View>
  );
}

const styles = StyleSheet.create({
  tier: { gap: 4 },
  fields: { flexDirection: 'row', alignItems: 'flex-end', gap: 8 },
  from: { flexBasis: 64 },
});
