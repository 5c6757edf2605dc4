/*
 * Lets the cashier set a price for each line or agree one total that is spread over them. Prices
 * are held as text drafts, either the lines' own or those worked out from the total, and are
 * merged into the lines to give the cards and sums. An edit goes through `change`, which updates
 * the drafts and tells the parent. Nothing is applied until the button hands the merged lines to
 * `onApply`.
 */
import { useState } from 'react';
import { FlatList, StyleSheet, useWindowDimensions, View } from 'react-native';
import { useSafeAreaInsets } from 'react-native-safe-area-context';
import { Icon } from '@/components/base/Icon';
import { AppText } from '@/components/base/Text';
import { Button, Card, TextField } from '@/components/kit';
import { Hint } from '@/components/kit/Words';
import { FigureRow } from '@/components/payments/FigureRow';
import { amountText, cleanReceivedText, receivedCentsOf } from '@/lib/checkout/checkout-money';
import type { PricingLine } from '@/lib/checkout/pricing-lines';
import { formatCurrency, payableCents } from '@/lib/money';
import { lineTotalCents } from '@/lib/money/line-total';
import {
  agreedPriceSliderBounds,
  givenAwayCents,
  isBelowCost,
  marginPercent,
  mergePriceDraftsIntoLines,
  spreadTargetTotalAcrossLines,
} from '@/lib/pricing/agreed-price';
import { useThemeColor } from '@/theme/theme-store';
import { AgreedPriceSlider } from './AgreedPriceSlider';

/**
 * From this window width the total and sums stand beside the list instead of below it.
 */
const SIDE_PANEL_FROM = 720;

interface PricingStepProps {
  lines: readonly PricingLine[];
  currency: string;
  approverName: string;
  /**
   * Called with the merged lines after an edit, so the parent knows about prices that are not
   * applied yet.
   */
  onChange(lines: PricingLine[]): void;
  onApply(lines: PricingLine[]): void;
  onClose(): void;
}

export function PricingStep({ lines, currency, approverName, onChange, onApply, onClose }: PricingStepProps) {
  const colors = useThemeColor();
  const { bottom } = useSafeAreaInsets();
  const isWide = useWindowDimensions().width >= SIDE_PANEL_FROM;
  // A total is spread from these prices, not from the drafts. Typing 9, 90, 900 therefore starts
  // from the same base each time, and the steps in between leave no trace.
  const atShelfPrices = lines.map((line) => ({ ...line, unitPriceCents: line.priorUnitPriceCents }));
  // Turns pairs of line id and cents into the text shown in the fields, keyed by id.
  const draftsOf = (prices: Iterable<readonly [string, number]>) =>
    Object.fromEntries([...prices].map(([id, cents]) => [id, amountText(cents, currency)]));
  // Filled from the lines once, when the step mounts. It holds text, so an amount can stand half
  // typed.
  const [own, setOwn] = useState(() => draftsOf(lines.map((line) => [line.id, line.unitPriceCents])));
  const [target, setTarget] = useState('');
  /** Without a total the lines keep their own prices, also when a scanner had typed one that was taken back. */
  const draftsFor = (total: string) =>
    total ? draftsOf(spreadTargetTotalAcrossLines(atShelfPrices, receivedCentsOf(total), currency)) : own;
  // Worked out on each render: a total in the field decides the drafts, an empty field gives the
  // line prices back. The spread prices are not stored while the total stands.
  const drafts = draftsFor(target);
  const priced = mergePriceDraftsIntoLines(lines, drafts);
  // Adds up a figure over the priced lines and formats the sum once. Both figures follow a draft
  // at once, as they read `priced`.
  const sum = (of: (line: PricingLine) => number) =>
    formatCurrency(
      priced.reduce((total, line) => total + of(line), 0),
      currency,
    );

  // Takes the total and the drafts that belong to it. While a total stands, `own` is left alone,
  // so clearing the total can restore it. The parent gets lines merged from `changed`, because
  // `priced` still shows the state before this edit.
  function change(total: string, changed: Readonly<Record<string, string>>) {
    setTarget(total);
    if (!total) setOwn(changed);
    onChange(mergePriceDraftsIntoLines(lines, changed));
  }

  function spread(typed: string) {
    // Cleaned first, so the field, the spread and the test for an empty total work on the same
    // text.
    const text = cleanReceivedText(typed, currency);
    change(text, draftsFor(text));
  }

  // Built once for two places: the side panel on a wide window, the end of the list on a narrow
  // one.
  const targetField = (
    <TextField
      label="Or agree a total"
      inputMode="decimal"
      placeholder="Spread over all lines"
      value={target}
      onChangeText={spread}
    />
  );
  // Editing a line clears the total and keeps the other spread prices as the lines' own. If a
  // total gave 40 and 50 and the first is changed to 45, the lines stand at 45 and 50 and the
  // total field is empty. When wide, the page takes up to 640 + 272 + 16 = 928.
  return (
    <View style={[styles.page, { maxWidth: isWide ? 640 + 272 + 16 : 560 }]}>
      <View style={styles.header}>
        <View style={styles.fill}>
          <AppText role="heading" variant="lg" weight="bold" style={{ color: colors.neutralStrong }}>
            Dynamic Pricing
          </AppText>
          <Hint>Approved by {approverName}</Hint>
        </View>
        <Button
          variant="ghost"
          accessibilityLabel="Close Dynamic Pricing"
          onPress={onClose}
          icon={<Icon name="close" size={24} color={colors.neutralStrong} />}
        />
      </View>
      <View style={[styles.fill, isWide && styles.beside]}>
        <FlatList
          data={priced}
          style={styles.fill}
          contentContainerStyle={styles.lines}
          keyboardShouldPersistTaps="handled"
          ListFooterComponent={isWide ? null : targetField}
          renderItem={({ item }) => (
            <LineCard
              line={item}
              draft={drafts[item.id] ?? ''}
              currency={currency}
              onDraft={(draft) => change('', { ...drafts, [item.id]: draft })}
            />
          )}
        />
        <Card style={[styles.panel, isWide ? styles.side : [styles.foot, { paddingBottom: bottom + 12 }]]}>
          {isWide ? targetField : null}
          <FigureRow
            label="Given away"
            figure={sum((line) =>
              givenAwayCents(line.priorUnitPriceCents, line.unitPriceCents, line.quantity, currency),
            )}
          />
          <FigureRow
            isMain
            label="Total"
            figure={sum((line) => lineTotalCents(line.unitPriceCents, line.quantity, currency))}
          />
          <Button size="lg" title="Apply prices" onPress={() => onApply(priced)} />
        </Card>
      </View>
    </View>
  );
}

/**
 * Shows one line with its price field and slider. It keeps no state: both controls report text
 * through `onDraft`, and the new price comes back in `line` and `draft`.
 */
function LineCard(props: { line: PricingLine; draft: string; currency: string; onDraft(draft: string): void }) {
  const { line, draft, currency, onDraft } = props;
  const { unitPriceCents, priorUnitPriceCents, unitCostCents } = line;
  const colors = useThemeColor();
  const margin = marginPercent(unitPriceCents, unitCostCents);
  const isLoss = isBelowCost(unitPriceCents, unitCostCents);
  // Null means the cost is not known and shows a dash. A cost of 0 is still shown as an amount.
  const cost = unitCostCents === null ? '—' : formatCurrency(unitCostCents, currency);
  // The slider gives cents, which pass through `payableCents` and become text, so a drag ends in
  // the same kind of draft as typing. The slider's bounds come from the former price and the cost,
  // not from the draft, so they hold still while it moves.
  return (
    <Card style={styles.line}>
      <View style={styles.lineHead}>
        <AppText weight="semiBold" numberOfLines={2} style={[styles.fill, { color: colors.neutralStrong }]}>
          {line.name}
        </AppText>
        <TextField
          accessibilityLabel={`Price of ${line.name}`}
          inputMode="decimal"
          selectTextOnFocus
          value={draft}
          onChangeText={(typed) => onDraft(cleanReceivedText(typed, currency))}
          containerStyle={styles.price}
          inputStyle={styles.priceText}
        />
      </View>
      <Hint>
        Cost {cost} · Was {formatCurrency(priorUnitPriceCents, currency)} ·{' '}
        <AppText variant="sm" style={{ color: isLoss ? colors.danger : colors.neutral }}>
          Margin {margin === null ? '—' : `${margin.toFixed(1)}%`}
          {isLoss ? ' · below cost' : ''}
        </AppText>
      </Hint>
      <AgreedPriceSlider
        {...agreedPriceSliderBounds(priorUnitPriceCents, unitCostCents)}
        valueCents={unitPriceCents}
        onChange={(cents) => onDraft(amountText(payableCents(cents, currency), currency))}
      />
    </Card>
  );
}

/**
 * Digits of equal width keep the prices lined up from card to card. `side` aligns to the start so
 * that the panel keeps its own height beside the list, and `foot` leaves just a top border where
 * the panel meets the bottom of the screen.
 */
const styles = StyleSheet.create({
  fill: { flex: 1 },
  page: { flex: 1, alignSelf: 'center', width: '100%' },
  header: { flexDirection: 'row', alignItems: 'center', paddingLeft: 16, paddingVertical: 12 },
  beside: { flexDirection: 'row' },
  lines: { gap: 12, paddingHorizontal: 16, paddingBottom: 16 },
  line: { gap: 4 },
  lineHead: { flexDirection: 'row', alignItems: 'center', gap: 12 },
  price: { width: 104 },
  priceText: { textAlign: 'right', fontVariant: ['tabular-nums'] },
  panel: { gap: 8 },
  side: { width: 272, alignSelf: 'flex-start', marginRight: 16, gap: 12 },
  foot: { borderRadius: 0, borderWidth: 0, borderTopWidth: 1 },
});
