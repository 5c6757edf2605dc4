import { StyleSheet, View } from 'react-native';
import { Card } from '@/components/kit';
import { Toggle } from '@/components/kit/Toggle';
import { useOutletMoney } from '@/components/payments/use-outlet-money';
import type { OverviewUnit } from '@/lib/catalog/workspace/overview-model';
import { priceSourceLabel } from '@/lib/catalog/workspace/price-sources';
import type { OverviewSwitch, SwitchKey } from '@/lib/catalog/workspace/switches';
import { useThemeColor } from '@/theme/theme-store';
import { Hint, layout, Strong } from '../parts';

interface OverviewUnitRowProps {
  unit: OverviewUnit;
  compact?: boolean;
  isBusy: boolean;
  /** True only for the moment, and not worth a line. */
  unsaidReason?: string;
  onFlip(key: SwitchKey, next: boolean): void;
}

export function OverviewUnitRow({ unit, compact, isBusy, unsaidReason, onFlip }: OverviewUnitRowProps) {
  const colors = useThemeColor();
  const { money } = useOutletMoney();
  const { price, sold, fractionLabel, switches } = unit;
  const availability = switches.find(({ key }) => key === 'sell');
  const remarks = new Set(switches.flatMap(({ reason, note }) => [reason === unsaidReason ? undefined : reason, note]));
  const toggle = ({ key, label, value, disabled }: OverviewSwitch) => (
    <Toggle
      accessibilityLabel={`${label}, ${unit.label}`}
      value={value}
      disabled={disabled || isBusy}
      onChange={(next) => onFlip(key, next)}
    />
  );
  return (
    <Card padded={!compact} style={[layout.tight, compact && styles.compact]}>
      <View style={layout.row}>
        {availability ? toggle(availability) : null}
        <View style={layout.fill}>
          <Strong>{unit.isBase ? `${unit.label} (base)` : unit.label}</Strong>
          <Hint>{availability?.label ?? (sold ? fractionLabel : `Not sold, ${fractionLabel.toLowerCase()}`)}</Hint>
        </View>
        {price ? (
          <View style={styles.price}>
            <Strong style={layout.figure}>{money(price.priceCents)}</Strong>
            <Hint style={styles.source}>
              {/* How many outlets charge another takes four lines here. */}
              {[priceSourceLabel(price.source), price.source !== 'catalog' && price.detail].filter(Boolean).join(', ')}
            </Hint>
          </View>
        ) : null}
        {!price && sold ? <Hint>No price</Hint> : null}
      </View>
      {unit.extraPrices
        .map(
          ({ source, detail, priceCents }) =>
            `${priceSourceLabel(source)}${detail ? ` (${detail})` : ''}: ${money(priceCents)}`,
        )
        .filter((line, at, lines) => lines.indexOf(line) === at)
        .map((line) => (
          <Hint key={line}>{line}</Hint>
        ))}
      <View style={[styles.tray, { borderColor: colors.surfaceBorder }]}>
        {switches
          .filter((each) => each !== availability)
          .map((each) => (
            <View key={each.key} style={styles.entry}>
              {toggle(each)}
              <Hint style={!each.disabled && availability?.value !== false && { color: colors.neutralStrong }}>
                {each.inherited ? `${each.label} (catalog)` : each.label}
              </Hint>
            </View>
          ))}
      </View>
      {[...remarks].map((remark) => remark && <Hint key={remark}>{remark}</Hint>)}
    </Card>
  );
}

const styles = StyleSheet.create({
  compact: { padding: 12 },
  price: { alignItems: 'flex-end', maxWidth: '45%' },
  source: { textAlign: 'right' },
  tray: { flexDirection: 'row', flexWrap: 'wrap', columnGap: 24, paddingTop: 4, borderTopWidth: 1 },
  entry: { flexDirection: 'row', alignItems: 'center', gap: 8, minHeight: 44 },
});
