/*
 * Keeps and draws the amounts typed for one product, as one line of text per pack. The hook holds
 * the lines and gives them out with a setter; the component draws a field for each and, on typing,
 * hands back a new array with that one line replaced. Both need the same units, because a line
 * finds its name and number format by its unit id.
 */
import { useState } from 'react';
import { StyleSheet, View } from 'react-native';
import { AppText } from '@/components/base/Text';
import { TextField } from '@/components/kit';
import { Note } from '@/components/payments/Note';
import { usePlace } from '@/components/place';
import { sanitizeQuantityInput } from '@/lib/cart/sell-quantity';
import {
  buildStockLinesForUnits,
  PLAIN_UNIT,
  type StockCountUnit,
  type StockEntryLine,
  unitConversionHint,
} from '@/lib/stock/count-units';
import { useThemeColor } from '@/theme/theme-store';

/** What is typed into the fields. */
export function useUnitCounts(units: readonly StockCountUnit[]) {
  // Compared as text, so a new array with the same units keeps what was typed. Another order of
  // the units counts as a change.
  const unitIds = units.map(({ uomId }) => uomId).join();
  const [entered, setEntered] = useState({ unitIds, lines: buildStockLinesForUnits(units) });
  // A unit that is taken away meanwhile takes its field along: its cartons would count as pieces.
  const lines = entered.unitIds === unitIds ? entered.lines : buildStockLinesForUnits(units);
  // Stamps the lines with the units of this render, so they hold until the units differ.
  return [lines, (next: StockEntryLine[]) => setEntered({ unitIds, lines: next })] as const;
}

interface UnitCountFieldsProps {
  units: readonly StockCountUnit[];
  lines: readonly StockEntryLine[];
  onChange: (lines: StockEntryLine[]) => void;
  /** Stands before the unit's name in the spoken label: "Opening stock in". */
  spokenAs: string;
  disabled?: boolean;
}

/** One field for each pack of a product, so that nobody has to multiply. */
export function UnitCountFields({ units, lines, onChange, spokenAs, disabled }: UnitCountFieldsProps) {
  const colors = useThemeColor();
  const { currencyCode } = usePlace();
  const baseName = units.find((unit) => unit.isBase)?.name;
  return lines.map((line) => {
    // Without units each line is taken in the plain unit. With units, a line whose unit isn't
    // among them is not drawn.
    const unit = units.length > 0 ? units.find(({ uomId }) => uomId === line.uomId) : PLAIN_UNIT;
    if (!unit) return null;
    const type = (text: string) => {
      const qty = sanitizeQuantityInput(text, unit.isFractional, currencyCode);
      // Found by identity, so the other lines keep their text and their ids.
      onChange(lines.map((other) => (other === line ? { ...line, qty } : other)));
    };
    return (
      <View key={line.id} style={styles.line}>
        <View style={styles.unit}>
          <AppText weight="semiBold" style={{ color: colors.neutralStrong }}>
            {unit.name}
          </AppText>
          <Note>{unitConversionHint(unit, baseName)}</Note>
        </View>
        <TextField
          accessibilityLabel={`${spokenAs} ${unit.name}`}
          value={line.qty}
          placeholder="0"
          keyboardType={unit.isFractional ? 'decimal-pad' : 'number-pad'}
          editable={!disabled}
          onChangeText={type}
          containerStyle={styles.field}
          inputStyle={styles.figure}
        />
      </View>
    );
  });
}

const styles = StyleSheet.create({
  line: { flexDirection: 'row', alignItems: 'center', gap: 12 },
  unit: { flex: 1 },
  field: { width: 128 },
  figure: { textAlign: 'right', fontVariant: ['tabular-nums'] },
});
