/*
 * Edits a ladder of volume prices as ranges with a start, an end and a price. The sheet works on
 * its own copy, to which it adds the stretch at the normal price before the first tier. The editor
 * inside it changes that copy, and finishes the ladder after each change. Only the button at the
 * bottom takes the normal range out again and hands the tiers to the owner; closing the sheet
 * drops the edits.
 */
import { useState } from 'react';
import { StyleSheet, View } from 'react-native';
import { Button, Sheet } from '@/components/kit';
import { useOutletMoney } from '@/components/payments/use-outlet-money';
import { finishTiers, type Ladder, type VolumeTierDraft, withTypedPrice } from '@/lib/catalog/volume-tiers/tier-draft';
import { checkTierMinValidity } from '@/lib/catalog/volume-tiers/tier-maths';
import {
  addRange,
  type BreakUnit,
  priceRange,
  rangeLegend,
  suggestSmartVolumeBreaks,
  withoutNeedlessEnds,
  withTypedEnd,
} from '@/lib/catalog/volume-tiers/volume-breaks';
import { moneyWithSign } from '@/lib/money';
import { useThemeColor } from '@/theme/theme-store';
import { Hint, layout, Strong } from '../../parts';
import { NumberField } from '../NumberField';
import { TierPriceField } from './TierPriceField';

interface VolumeBreaksEditorProps extends Ladder {
  /** Of the edited unit. */
  tiers: readonly VolumeTierDraft[];
  /**
   * Must include the edited unit, whose price the legends need; the others are there for the
   * suggestion.
   */
  units: readonly BreakUnit[];
  onChangeTiers(tiers: VolumeTierDraft[]): void;
}

/**
 * Shows nothing when the edited unit isn't among the units. It holds no ranges itself, so each
 * change must come back through the props.
 */
export function VolumeBreaksEditor({ tiers, units, onChangeTiers, ...ladder }: VolumeBreaksEditorProps) {
  const colors = useThemeColor();
  const { sign, currencyCode } = useOutletMoney();
  const edited = units.find(({ uomId }) => uomId === ladder.uomId);
  if (!edited) return null;
  // The colours repeat by row: the fifth range, row 4, gets the first one again, as 4 % 4 is 0.
  const dots = [colors.primary, colors.success, colors.warning, colors.brandSky];
  // Worked out at each render from the current units. Without a result its button isn't shown.
  const suggested = suggestSmartVolumeBreaks(edited, units, ladder, currencyCode);
  const change = (ranges: readonly VolumeTierDraft[]) => onChangeTiers(finishTiers(ranges, ladder));
  // Finds the range by identity, so it must be the object from the current list; a copy would
  // match nothing and the edit would be lost.
  const replace = (range: VolumeTierDraft, by: VolumeTierDraft) =>
    change(tiers.map((other) => (other === range ? by : other)));
  return (
    <View style={layout.stack}>
      {tiers.map((range, row) => (
        <View key={range.clientRowId} style={layout.tight}>
          <View style={layout.wrap}>
            <View style={[styles.dot, { backgroundColor: dots[row % dots.length] }]} />
            <Strong>{moneyWithSign(sign, range.unitPriceCents / 100)}</Strong>
            <Hint>{rangeLegend(range, row, edited.sellPriceCents ?? 0)}</Hint>
          </View>
          <View style={styles.fields}>
            <NumberField
              label="From"
              accessibilityLabel={`Range ${row + 1} from`}
              containerStyle={styles.quantity}
              value={String(range.minQuantity || '')}
              onChangeText={(text) => replace(range, { ...range, minQuantity: Number.parseInt(text, 10) || 0 })}
            />
            <NumberField
              label="To"
              accessibilityLabel={`Range ${row + 1} to`}
              placeholder="Any"
              containerStyle={styles.quantity}
              value={String(range.maxQuantity ?? '')}
              onChangeText={(text) => replace(range, withTypedEnd(range, text))}
            />
            <TierPriceField
              name={`Range ${row + 1}`}
              tier={range}
              onChangeText={(text) => replace(range, withTypedPrice(range, text))}
            />
          </View>
        </View>
      ))}
      <View style={layout.wrap}>
        <Button
          variant="secondary"
          size="sm"
          title="Add range"
          onPress={() => change(addRange(tiers, edited, ladder))}
        />
        {suggested ? (
          <Button variant="secondary" size="sm" title="Suggest from the pack price" onPress={() => change(suggested)} />
        ) : null}
      </View>
    </View>
  );
}

type VolumeBreaksSheetProps = VolumeBreaksEditorProps & { unitName: string; moq: number; onClose(): void };

/** The ladder starts at 1 here. That first range at the normal price is no tier, and isn't handed back. */
export function VolumeBreaksSheet({ unitName, moq, onClose, ...editor }: VolumeBreaksSheetProps) {
  // A unit without a price counts as 0 here.
  const normalCents = editor.units.find(({ uomId }) => uomId === editor.uomId)?.sellPriceCents ?? 0;
  const [ranges, setRanges] = useState(() => {
    // A first tier from 10 puts a range of 1 to 9 at the normal price before it. With no tiers, or
    // a first one from 1, there is no gap to fill and nothing is added.
    const firstBreak = editor.tiers[0]?.minQuantity ?? 0;
    const normal = firstBreak > 1 ? [priceRange(editor, 1, firstBreak - 1, normalCents)] : [];
    return finishTiers([...normal, ...editor.tiers], editor);
  });
  // Both must hold. A range at the normal price that isn't below the minimum order is kept, and so
  // is one below it at another price.
  const isNormal = ({ minQuantity, unitPriceCents }: VolumeTierDraft) =>
    unitPriceCents === normalCents && checkTierMinValidity(minQuantity, moq, null) === 'below_moq';

  function apply() {
    // The normal range goes first, so that the ends are tidied and the ladder finished on just the
    // tiers that are handed back.
    editor.onChangeTiers(finishTiers(withoutNeedlessEnds(ranges.filter((range) => !isNormal(range))), editor));
    onClose();
  }

  return (
    <Sheet
      visible
      scroll
      title={`Price ranges: ${unitName}`}
      onClose={onClose}
      footer={<Button title="Use these ranges" onPress={apply} style={styles.apply} />}
    >
      <VolumeBreaksEditor {...editor} tiers={ranges} onChangeTiers={setRanges} />
    </Sheet>
  );
}

const styles = StyleSheet.create({
  dot: { width: 12, height: 12, borderRadius: 6 },
  fields: { flexDirection: 'row', alignItems: 'flex-end', gap: 8 },
  quantity: { flexBasis: 72 },
  apply: { marginTop: 12 },
});
