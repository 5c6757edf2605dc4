import { Fragment } from 'react';
import { ScrollView, StyleSheet, View } from 'react-native';
import { RowText, Rule } from '@/components/kit/LongList';
import { asUnitsHeader, timesUnitsHint, unitsWord } from '@/lib/stock/workspace';
import { type StockListRow, stockBreakdown } from './stock-rows';

const STOCK_HELP = 'Largest pack first. + means leftover in a smaller pack. Stored as units.';

export function StockBreakdownPanel({ row, stackPhone }: { row: StockListRow; stackPhone: boolean }) {
  return (
    <View style={styles.panel}>
      <RowText tone="neutral" numberOfLines={3}>
        {STOCK_HELP}
      </RowText>
      {stackPhone ? <Stacked row={row} /> : <Table row={row} />}
    </View>
  );
}

function Stacked({ row }: { row: StockListRow }) {
  const { packs, lines } = stockBreakdown(row);
  // With nothing but the base unit both sides would say the same.
  const inUnits = (qty: number | string) => (packs.length > 1 ? ` = ${qty} ${unitsWord(row.product)}` : '');
  return lines.map(({ key, name, counts, qty }) => (
    <View key={key} style={styles.place}>
      <Rule />
      <RowText weight="semiBold">{name}</RowText>
      <RowText numberOfLines={3}>
        {packs.map(({ label }, at) => `${counts[at]} ${label}`).join(' · ') + inUnits(qty)}
      </RowText>
    </View>
  ));
}

function Table({ row }: { row: StockListRow }) {
  const { packs, lines } = stockBreakdown(row);
  return (
    <ScrollView keyboardShouldPersistTaps="handled" horizontal tabIndex={0} contentContainerStyle={styles.grows}>
      <View style={styles.grows}>
        <View style={styles.line}>
          <RowText tone="neutral" weight="semiBold" style={styles.name}>
            Warehouse
          </RowText>
          {packs.map(({ id, label, factor }) => (
            <View key={id} style={styles.figure}>
              <RowText tone="neutral" weight="semiBold">
                {label}
              </RowText>
              <RowText tone="neutral">{timesUnitsHint(row.product, factor)}</RowText>
            </View>
          ))}
          <View style={styles.figure}>
            <RowText tone="neutral" weight="semiBold">
              {asUnitsHeader(row.product)}
            </RowText>
          </View>
        </View>
        {lines.map(({ key, name, counts, qty }) => (
          <Fragment key={key}>
            <Rule />
            <View style={styles.line}>
              <RowText weight={key === 'total' ? 'bold' : 'medium'} numberOfLines={2} style={styles.name}>
                {name}
              </RowText>
              {packs.map(({ id }, at) => (
                <View key={id} style={styles.figure}>
                  <RowText>{counts[at]}</RowText>
                </View>
              ))}
              <View style={styles.figure}>
                <RowText weight="semiBold">{qty}</RowText>
              </View>
            </View>
          </Fragment>
        ))}
      </View>
    </ScrollView>
  );
}

const styles = StyleSheet.create({
  panel: { gap: 8 },
  place: { gap: 4 },
  grows: { flexGrow: 1 },
  line: { flexDirection: 'row', alignItems: 'center', gap: 8, minHeight: 44, paddingVertical: 4 },
  name: { flexGrow: 1, width: 120 },
  figure: { width: 92, alignItems: 'flex-end' },
});
