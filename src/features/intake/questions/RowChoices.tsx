/*
 * Shows the units of one product as pairs of chips: whether a unit is sold, and whether it can be
 * sold in parts. The chips keep no state of their own; they are resolved from the row, the review
 * state and the unit types. A tap hands `onChange` a function that makes the next state.
 * `useUnitTypes` gives a lookup that fits `typeOf`.
 */
import { View } from 'react-native';
import { useLocalData } from '@/components/data';
import { FilterChip } from '@/components/kit';
import { Label } from '@/components/kit/Words';
import { normalizeUnitKey } from '@/lib/catalog/unit-editing/unit-choices';
import { measuredUnitType } from '@/lib/intake/packaging-text';
import type { BulkProductRow } from '@/lib/intake/row';
import {
  clearRowUnitChoices,
  resolveRowUnitChoices,
  setRowUnitChoice,
  type UnitReviewState,
} from '@/lib/intake/unit-review';
import { loadDeviceUnitCatalog } from '@/services/catalog/units/global-units';
import { useWorkbenchStyles, WorkbenchButton } from '../kit';

export type TypeOf = (unitName: string) => string | null | undefined;

/** What each unit counts or measures. */
export function useUnitTypes(): TypeOf {
  const units = useLocalData('device-units', ['global_units'], loadDeviceUnitCatalog).data ?? [];
  // Names that normalize to the same key share one entry, and the later unit's type wins.
  const types = new Map(units.map(({ name, type }) => [normalizeUnitKey(name), type]));
  // The device's own units go first. The fallback answers for a unit that is missing there or has
  // no type, and for all of them while the catalog is still being read.
  return (unit) => types.get(normalizeUnitKey(unit)) ?? measuredUnitType(unit);
}

interface RowChoicesProps {
  row: BulkProductRow;
  /**
   * An entry under `rows[row.id]` is this product's own choice; only while there is one does the
   * button appear that clears it.
   */
  state: UnitReviewState | undefined;
  typeOf: TypeOf;
  allowFractions?: boolean;
  /**
   * Gets a function instead of a finished state, so that a change can build on the newest state
   * and not on the one last drawn.
   */
  onChange: (change: (state: UnitReviewState | undefined) => UnitReviewState) => void;
}

/** Which units of one product are sold, and in parts. */
export function RowChoices({ row, state, typeOf, allowFractions, onChange }: RowChoicesProps) {
  const styles = useWorkbenchStyles();
  // Where no units can be resolved, the name stands without chips.
  const levels = resolveRowUnitChoices(row, state, typeOf, allowFractions) ?? [];
  return (
    <View style={{ gap: 6 }}>
      <Label numberOfLines={1}>{row.name}</Label>
      <View style={styles.wrap}>
        {levels.flatMap((level) => [
          <FilterChip
            key={`${level.key}-sell`}
            label={`${level.name}: ${level.sell ? 'sold' : 'not sold'}`}
            selected={level.sell}
            onPress={() => onChange((now) => setRowUnitChoice(now, row, level, { sell: !level.sell }))}
          />,
          <FilterChip
            key={`${level.key}-split`}
            label={level.fractional ? 'fractions' : 'whole'}
            accessibilityLabel={`${level.name}: ${level.fractional ? 'fractions' : 'whole'}`}
            selected={level.fractional}
            onPress={() => onChange((now) => setRowUnitChoice(now, row, level, { fractional: !level.fractional }))}
          />,
        ])}
        {state?.rows[row.id] ? (
          <WorkbenchButton
            variant="ghost"
            title="Use group"
            onPress={() => onChange((now) => clearRowUnitChoices(now, row))}
          />
        ) : null}
      </View>
    </View>
  );
}
