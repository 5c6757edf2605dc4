/*
 * Lets the user count opening stock in each unit of a product and reports one total in the base
 * unit. The typed text is kept per unit, and countOf turns all of it into a total or a problem.
 * That runs at each render for the line under the fields, and at each edit for the parent. The
 * parent hears nothing before the first edit.
 */
import { useState } from 'react';
import { View } from 'react-native';
import { Loaded, useLocalData } from '@/components/data';
import { usePlace } from '@/components/place';
import { pluralUnitLabel } from '@/lib/catalog/unit-editing/summaries';
import { unitLabelOf } from '@/lib/catalog/workspace/data';
import {
  addBaseQuantities,
  entryBaseQuantity,
  formatStockLong,
  stackRowsToPackagingUnits,
  unitSizeText,
  unitsPart,
  WHOLE_UNIT_QUANTITY_MESSAGE,
} from '@/lib/quantities';
import { typedWeight } from '@/lib/quantities/typed-weight';
import { type ProductUnit, readUnits } from '@/services/catalog/units/unit-stacks';
import { useThemeColor } from '@/theme/theme-store';
import { Hint, Strong } from '../../parts';
import { fieldRow, NumberField } from '../../units/NumberField';

interface InitialStockByUnitsProps {
  productId: string;
  disabled: boolean;
  /** Not a number while an entry can't be read. */
  onBaseQuantityChange(quantity: number): void;
  onSubmit(): void;
}

/**
 * Text by uom_id. A unit that nobody has typed in has no key and reads as ''.
 */
type Typed = Readonly<Record<string, string>>;

/**
 * With 2 typed for a keg of 24 and 5 for the single jar, the total is 48 + 5 = 53. A single entry
 * that can't be read spoils the whole total, so that a part of the count is never taken for all of
 * it.
 */
function countOf(units: readonly ProductUnit[], typed: Typed): { total: number; problem?: string } {
  const entries = units.flatMap(({ uom_id, is_fractional, conversion_factor }) => {
    const text = typed[uom_id] ?? '';
    // Number('') is 0, so blank fields are skipped like typed zeros, and an untouched form totals
    // 0. Text such as "abc" gives NaN, goes on to entryBaseQuantity and can be refused there.
    return Number(text) === 0
      ? []
      : entryBaseQuantity(text, is_fractional, conversion_factor ?? 1, WHOLE_UNIT_QUANTITY_MESSAGE);
  });
  const refused = entries.find((entry) => !entry.ok);
  if (refused) return { total: Number.NaN, problem: refused.message };
  // No refused entry gets this far. The test of ok is there for the type checker.
  return { total: addBaseQuantities(entries.map((entry) => (entry.ok ? entry.base : 0))) };
}

/**
 * The part of the label after the unit's name. A factor of 24 gives "Kegs of 24", the base unit
 * gets nothing, and a factor below 1 is put in brackets in terms of the base unit, since "of 0.5"
 * would read badly.
 */
function sizeOf({ conversion_factor }: ProductUnit, baseName: string): string {
  if (conversion_factor === 1) return '';
  return (conversion_factor ?? 1) < 1
    ? ` (${unitSizeText(conversion_factor ?? 1, baseName)})`
    : ` of ${conversion_factor}`;
}

/**
 * If the units have nothing to say beyond the base, the total is a plain count: "1 Jar", "3 Jars".
 */
function totalOf(total: number, units: readonly ProductUnit[], baseName: string): string {
  const packaging = stackRowsToPackagingUnits(units);
  if (unitsPart(packaging)) return formatStockLong(total, packaging);
  return `${total} ${total === 1 ? baseName : pluralUnitLabel(baseName)}`;
}

export function InitialStockByUnits({ productId, disabled, onBaseQuantityChange, onSubmit }: InitialStockByUnitsProps) {
  const colors = useThemeColor();
  const { currencyCode } = usePlace();
  const [typed, setTyped] = useState<Typed>({});
  const stack = useLocalData(productId, [], () => readUnits([productId]));
  return (
    <Loaded from={stack} what="the units">
      {(units) => {
        const { total, problem } = countOf(units, typed);
        // The unit with factor 1 is the base. Without one, unitLabelOf gets an empty object and
        // has to supply a name itself.
        const baseName = unitLabelOf(units.find((unit) => unit.conversion_factor === 1) ?? {});
        // Copied first because sort changes its array in place, and this one belongs to the loaded
        // data. Factors of 1, 24 and 0.5 come out as 24, 1, 0.5, and the first field takes the
        // focus.
        const largestFirst = [...units].sort((a, b) => (b.conversion_factor ?? 1) - (a.conversion_factor ?? 1));
        return (
          <>
            <View style={fieldRow}>
              {largestFirst.map((unit, position) => (
                <NumberField
                  key={unit.id}
                  label={pluralUnitLabel(unitLabelOf(unit)) + sizeOf(unit, baseName)}
                  placeholder="0"
                  autoFocus={position === 0}
                  inputMode={unit.is_fractional ? 'decimal' : 'numeric'}
                  editable={!disabled}
                  value={typed[unit.uom_id] ?? ''}
                  onSubmitEditing={onSubmit}
                  onChangeText={(text) => {
                    // The state in typed is still the old one inside this handler, so the new
                    // record is built once and used for both the state and the total.
                    const next = {
                      ...typed,
                      [unit.uom_id]: unit.is_fractional ? typedWeight(text, currencyCode) : text,
                    };
                    setTyped(next);
                    // NaN goes to the parent as well, which lets it tell an unreadable entry from
                    // a count of 0.
                    onBaseQuantityChange(countOf(units, next).total);
                  }}
                />
              ))}
            </View>
            {problem ? (
              <Hint role="alert" style={{ color: colors.warningStrong }}>
                {problem}
              </Hint>
            ) : (
              <Strong>{`Total: ${totalOf(total, units, baseName)}`}</Strong>
            )}
          </>
        );
      }}
    </Loaded>
  );
}
