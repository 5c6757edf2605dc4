/*
 * Shows one unit of a product as a card that folds: its head sums up size, price and margin, its
 * body has the fields and further settings. The typed texts belong to the parent's draft; a change
 * goes up through onChange as the changed fields and comes back as a new card. The amounts are
 * worked out from the whole draft at each render, so a change to the base unit can show in a pack.
 * The card itself remembers whether it is open, which led it last saw and the figures it began
 * with.
 */
import { useState } from 'react';
import { StyleSheet, View } from 'react-native';
import { Icon } from '@/components/base/Icon';
import { Pressable } from '@/components/base/Pressable';
import { Button, Card } from '@/components/kit';
import { useOutletMoney } from '@/components/payments/use-outlet-money';
import { computeUnitMargin } from '@/lib/catalog/unit-editing/economics';
import { cardPeekParts, collapsedPeekFigures, pluralUnitLabel } from '@/lib/catalog/unit-editing/summaries';
import { cardFigures, type UnitsDraft } from '@/lib/catalog/unit-editing/units-draft';
import type { KeptPrice } from '@/lib/catalog/what-stays';
import { dollarsToCents, formatMoney } from '@/lib/money';
import { TOUCH_TARGET } from '@/theme/interaction';
import { useThemeColor } from '@/theme/theme-store';
import { Hint, layout, Strong } from '../../parts';
import { KeptPrices } from '../KeptPrices';
import { fieldRow, MoneyField, NumberField } from '../NumberField';
import { useSizeField } from '../use-size-field';
import type { CardPartProps } from './OrderLimits';
import { UnitSettings } from './UnitSettings';

interface UnitCardProps extends CardPartProps {
  draft: UnitsDraft;
  /**
   * Read once, when the card mounts; a later change neither opens nor folds it.
   */
  startsOpen: boolean;
  openPrice?: KeptPrice['kind'];
  led?: number;
  outletPriceCents?: number;
  /** Changing the base unit, or removing a pack. */
  action: { title: string; onPress(): void };
  onTillDefault(uomId: string): void;
}

/**
 * Null stays null, so that an amount nobody knows is kept apart from a price of zero.
 */
const centsOf = (amount: number | null) => (amount === null ? null : dollarsToCents(amount));

export function UnitCard({ draft, startsOpen, openPrice, led, outletPriceCents, action, ...part }: UnitCardProps) {
  const { card, disabled, onChange } = part;
  const colors = useThemeColor();
  const { sign } = useOutletMoney();
  const [isOpen, setIsOpen] = useState(startsOpen);
  // Starts at the present count, so a card that mounts with led at 1 obeys startsOpen, and only a
  // later 2 opens it.
  const [lastLed, setLastLed] = useState(led);
  // State is set during render here, which React answers by rendering again before it draws the
  // children. Storing the new count in the same pass ends the loop; without it the condition would
  // stay true. A missing or zero led opens nothing. The count is also the key of the body, which
  // is therefore mounted afresh when it changes.
  if (led && led !== lastLed) {
    setLastLed(led);
    setIsOpen(true);
  }
  // Compared by identity, so the parent has to pass the very object that is in the draft, not a
  // copy.
  const isBase = card === draft.base;
  // Called for the base unit too, because hooks must run in the same order at each render; its
  // field and its turn button are drawn for packs only.
  const size = useSizeField({
    name: card.name,
    baseName: draft.base.name,
    qty: card.qty,
    onChange: (qty) => onChange({ qty }),
  });
  const { factor, sell, cost } = cardFigures(card, draft);
  // An unknown factor counts as 1 and takes the second wording. With the base unit Bottle, a
  // factor of 0.5 gives "its part of one bottle’s price", and 12 speaks of the price of its
  // bottles.
  const worth =
    (factor ?? 1) < 1
      ? `its part of one ${draft.base.name.toLowerCase()}’s price`
      : `the price of its ${pluralUnitLabel(draft.base.name).toLowerCase()}`;
  // Has no setter on purpose: these are the figures from the first render, against which
  // KeptPrices gets the present ones. They sit outside the folding body, so neither folding nor a
  // new led resets them. Tiers are matched by identity, so one that was added or replaced since is
  // left out of the comparison.
  const [opened] = useState({ sell, tiers: card.tiers });
  // A unit that is not sold has no margin, which also keeps the second figure out of the head.
  const margin = card.allowSelling ? computeUnitMargin(sell, cost) : null;
  const peek = cardPeekParts(
    {
      isBase,
      factor: card.qty,
      baseUnitLabel: draft.base.name,
      sellAmount: sell,
      marginPct: margin?.marginPct ?? null,
    },
    sign,
  );
  const { priceLabel, secondLabel } = collapsedPeekFigures(peek, { showSecond: margin !== null });
  // Builds both money fields. The value is the text as typed, and the derived amount is only a
  // placeholder, so an empty field stays empty in the draft. Typing a cost also sets costManual in
  // the same change; a sell price sets no such flag. An openPrice of 'quantity' focuses neither
  // field, as it opens the bulk prices instead.
  const amountField = (field: 'sellPrice' | 'buyCost', label: string, derived: number | null) => (
    <MoneyField
      label={label}
      accessibilityLabel={`${label} of one ${card.name}`}
      placeholder={derived === null ? '' : formatMoney(derived)}
      autoFocus={openPrice === (field === 'sellPrice' ? 'price' : 'cost')}
      value={card[field]}
      editable={!disabled}
      onChangeText={(text) => onChange({ [field]: text, ...(field === 'buyCost' && { costManual: true }) })}
    />
  );

  return (
    <Card padded={false} style={styles.card}>
      <Pressable
        role="button"
        accessibilityLabel={`${card.name}, ${peek.factorLabel ?? 'base unit'}`}
        accessibilityState={{ expanded: isOpen }}
        onPress={() => setIsOpen(!isOpen)}
        style={[layout.row, styles.head]}
      >
        <View style={layout.fill}>
          <Strong variant="lg">{card.name}</Strong>
          <Hint>{peek.factorLabel ?? 'Base unit: stock is counted in it'}</Hint>
        </View>
        <View style={layout.end}>
          <Strong style={layout.figure}>{card.allowSelling ? priceLabel : 'Not sold'}</Strong>
          {secondLabel ? (
            <Hint
              style={margin && margin.profit < 0 && { color: colors.warningStrong }}
            >{`${secondLabel} margin`}</Hint>
          ) : null}
        </View>
        <Icon name={isOpen ? 'chevron-up' : 'chevron-down'} size={18} color={colors.neutral} />
      </Pressable>
      {isOpen ? (
        // Drawn anew, the field that was asked for has the focus.
        <View key={lastLed} style={layout.stack}>
          <View style={fieldRow}>
            {isBase ? null : (
              <NumberField
                {...size.field}
                autoFocus={card.qty === ''}
                stepping={{ integer: false }}
                editable={!disabled}
                containerStyle={styles.factor}
              />
            )}
            {isBase || card.allowSelling ? amountField('sellPrice', 'Sell price', sell) : null}
            {amountField('buyCost', 'Cost', cost)}
          </View>
          {!isBase && size.turn ? (
            <Button variant="ghost" size="sm" disabled={disabled} style={styles.turn} {...size.turn} />
          ) : null}
          {!isBase && card.allowSelling && !card.sellPrice.trim() ? (
            <Hint>{`Left empty, it is saved at ${worth}.`}</Hint>
          ) : null}
          <KeptPrices
            cents={centsOf(sell)}
            beforeCents={centsOf(opened.sell)}
            costCents={centsOf(cost)}
            tiers={card.tiers.filter((tier) => opened.tiers.includes(tier))}
            outletCents={outletPriceCents}
          />
          <UnitSettings {...part} draft={draft} opensBulkPrices={openPrice === 'quantity'} />
          <Button variant="secondary" size="sm" disabled={disabled} style={styles.action} {...action} />
        </View>
      ) : null}
    </Card>
  );
}

const styles = StyleSheet.create({
  card: { paddingHorizontal: 16 },
  head: { minHeight: TOUCH_TARGET, paddingVertical: 12 },
  factor: { flexBasis: 180 },
  action: { alignSelf: 'flex-start', marginBottom: 16 },
  turn: { alignSelf: 'flex-start' },
});
