/*
 * Draws the parts around the guided questions: chips that fill in or add a unit, a summary of cost
 * and margin, and a chain of cards from purchase to single item. The panels hold no state. They
 * receive cents and labels as props, report presses through callbacks, and share useMoney, which
 * writes amounts with the outlet's currency sign.
 */
import { View } from 'react-native';
import { Card, FilterChip, StatusBadge } from '@/components/kit';
import { useOutletMoney } from '@/components/payments/use-outlet-money';
import { computeSavingsCents, type Economics } from '@/lib/catalog/unit-editing/economics';
import { QUICK_ADD_CHIP_LABELS } from '@/lib/catalog/unit-editing/presets';
import { moneyWithSign } from '@/lib/money';
import { useThemeColor } from '@/theme/theme-store';
import { Body, Hint, layout, Strong } from '../../parts';
import { isSameName } from './guided-form';

/**
 * Takes cents, whereas moneyWithSign takes the main unit: 10800 is passed on as 108.
 */
function useMoney() {
  const { sign } = useOutletMoney();
  return (cents: number) => moneyWithSign(sign, cents / 100);
}

export function SuggestionRow(props: {
  suggestions: readonly string[];
  disabled?: boolean;
  onPick(text: string): void;
}) {
  // Disabled suggestions vanish altogether instead of staying as greyed chips.
  if (props.disabled) return null;
  return (
    <View style={layout.wrap}>
      {props.suggestions.map((text) => (
        <FilterChip key={text} label={text} onPress={() => props.onPick(text)} />
      ))}
    </View>
  );
}

export function QuickAddUnitChips({
  disabledLabels = [],
  onAdd,
}: {
  /**
   * Compared by normalized name, so a unit already in the form blocks its chip even when case or
   * outer spaces differ.
   */
  disabledLabels?: readonly string[];
  onAdd(label: string): void;
}) {
  return (
    <View style={layout.wrap}>
      <Hint>Quick add:</Hint>
      {QUICK_ADD_CHIP_LABELS.map((label) => (
        <FilterChip
          key={label}
          iconName="add"
          label={label}
          disabled={disabledLabels.some((taken) => isSameName(taken, label))}
          onPress={() => onAdd(label)}
        />
      ))}
    </View>
  );
}

export function MarginSummaryPanel({
  baseUnitLabel,
  economics,
}: {
  baseUnitLabel: string;
  economics: Economics | null;
}) {
  const colors = useThemeColor();
  const money = useMoney();
  // Null economics means there is no result yet, so a hint stands in for the figures rather than
  // zeros.
  if (!economics) return <Hint>Add what you pay the supplier to see your cost, profit, and margin.</Hint>;
  // Profit alone sets both colours, and exactly 0 still counts as success. The margin can be null,
  // shown as a dash; otherwise it gets two decimals, so 41.6667 reads 41.67%.
  const { costPerBaseCents, profitPerBaseCents: profit, marginPercent } = economics;
  const one = baseUnitLabel.toLowerCase();
  return (
    <View style={layout.tight}>
      <View style={layout.row}>
        <Body style={layout.fill}>{`Cost on one ${one}`}</Body>
        <Strong>{money(costPerBaseCents)}</Strong>
      </View>
      <View style={layout.row}>
        <Body style={layout.fill}>{`Profit on one ${one}`}</Body>
        <Strong style={{ color: profit < 0 ? colors.danger : colors.success }}>{money(profit)}</Strong>
      </View>
      <View style={layout.row}>
        <Body style={layout.fill}>Your margin</Body>
        <StatusBadge
          tone={profit < 0 ? 'danger' : 'success'}
          label={marginPercent === null ? '—' : `${marginPercent.toFixed(2)}%`}
        />
      </View>
    </View>
  );
}

export interface PackagingLayer {
  id: string;
  kind: 'purchase' | 'middle' | 'base';
  label: string;
  /**
   * How many base units one of this layer holds, not how many of the next layer down.
   */
  conversionFactor: number;
  priceCents?: number | null;
  buyCostCents?: number | null;
}

/**
 * The const assertion keeps the tones as literal types, so an entry can be spread straight into
 * StatusBadge.
 */
const HEADINGS = {
  purchase: { label: 'HOW YOU BUY', tone: 'warning' },
  middle: { label: 'WAY TO SELL', tone: 'primary' },
  base: { label: 'ONE ITEM', tone: 'success' },
} as const;

export function PackagingChainPreview(props: {
  layers: readonly PackagingLayer[];
  baseUnitLabel: string;
  basePriceCents: number;
}) {
  const { baseUnitLabel, basePriceCents } = props;
  const money = useMoney();

  // A purchase layer shows its cost if there is one. With a cost of null or 0 it falls through to
  // the price, and without that to an empty text that still fills the right side of the row.
  function figureOf({ kind, buyCostCents, priceCents }: PackagingLayer) {
    if (kind === 'purchase' && buyCostCents) return `Cost ${money(buyCostCents)}`;
    return priceCents ? money(priceCents) : '';
  }

  // The base and purchase layers return early, so savings are worked out for middle layers alone.
  function sentenceOf({ kind, label, conversionFactor: factor, priceCents }: PackagingLayer) {
    if (kind === 'base') return `Smallest unit. All stock is counted in ${baseUnitLabel.toLowerCase()}s.`;
    if (kind === 'purchase') return `Receiving 1 ${label} adds +${factor} ${baseUnitLabel}s to stock.`;
    const contents = `Contains ${factor} ${baseUnitLabel}s`;
    // A missing price counts as no saving. The sentence mentions savings just when they are above
    // 0, so a pack that costs as much as its singles, or more, lists its contents only.
    const saving = priceCents ? computeSavingsCents(basePriceCents, factor, priceCents) : 0;
    return saving > 0 ? `${contents}. Saves ${money(saving)} vs singles.` : contents;
  }

  // Returns a bare array in the order given, so the order of the layers and the space between
  // cards are up to the caller.
  return props.layers.map((layer) => (
    <Card key={layer.id} style={layout.tight}>
      <View style={layout.row}>
        <View style={layout.fill}>
          <StatusBadge {...HEADINGS[layer.kind]} />
        </View>
        <Strong>{figureOf(layer)}</Strong>
      </View>
      <Strong>{`1 x ${layer.label}`}</Strong>
      <Hint>{sentenceOf(layer)}</Hint>
    </Card>
  ));
}
