import { useState } from 'react';
import { pluralUnitLabel } from '@/lib/catalog/unit-editing/summaries';
import { wrapperRank } from '@/lib/intake/packaging-text';
import { countInOne } from '@/lib/quantities/base';
import { positiveQuantity } from '@/lib/quantities/typed';

interface SizedUnit {
  name: string;
  baseName: string;
  /** Base units in one of it, as text. */
  qty: string;
  onChange(qty: string): void;
}

/**
 * Asks how many of the smaller unit the larger one holds, since nobody types how much of a carton a packet is. Which is the
 * larger one tells the size, and before that is typed the names do. They may mislead, so it can be turned round.
 */
export function useSizeField({ name, baseName, qty, onChange }: SizedUnit) {
  const factor = positiveQuantity(qty);
  const [isPart, setIsPart] = useState(() =>
    factor === null ? wrapperRank(name) < wrapperRank(baseName) : factor < 1 && Number.isInteger(countInOne(1, factor)),
  );
  const [held, holder] = isPart ? [name, baseName] : [baseName, name];
  const inOne = `${pluralUnitLabel(held)} in one ${holder}`;
  const partOf = (count: number) => String(1 / count);
  return {
    field: {
      label: isPart ? inOne : `${pluralUnitLabel(held)} inside`,
      accessibilityLabel: inOne,
      value: isPart && factor ? String(countInOne(1, factor)) : qty,
      onChangeText(typed: string) {
        const count = positiveQuantity(typed);
        onChange(isPart && count ? partOf(count) : typed);
      },
    },
    turn:
      wrapperRank(name) <= wrapperRank(baseName)
        ? {
            title: `One ${held} holds several ${pluralUnitLabel(holder)}`,
            onPress() {
              setIsPart(!isPart);
              if (factor) onChange(isPart ? String(countInOne(1, factor)) : partOf(factor));
            },
          }
        : null,
  };
}
