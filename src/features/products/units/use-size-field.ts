import { useState } from 'react';
import { pluralUnitLabel } from '@/lib/catalog/unit-editing/summaries';
import { isPackagingMeasureUnit, wrapperRank } from '@/lib/intake/packaging-text';
import { countInOne, roundBaseQuantity } from '@/lib/quantities/base';
import { positiveQuantity } from '@/lib/quantities/typed';

interface SizedUnit {
  name: string;
  baseName: string;
  /** Base units in one of it, as text. */
  qty: string;
  onChange(qty: string): void;
}

/** Nobody types 0.041666666666666664: that was worked out from 24. */
const isTypable = (figure: number) => Math.abs(figure - roundBaseQuantity(figure)) < 1e-9;

/** Whether a stored size was typed as so many in one base unit. Read the other way, 12.5 kg typed anew would be 12.5 bags. */
function isCountInBase(factor: number, name: string, baseName: string): boolean {
  const order = wrapperRank(name) - wrapperRank(baseName);
  const [isMeasure, ofMeasure] = [isPackagingMeasureUnit(name), isPackagingMeasureUnit(baseName)];
  // People say what a bag weighs, whichever of the two is the base unit: half a kilogram, though two of them make one.
  if (order < 0 && isMeasure && isTypable(1 / factor)) return true;
  if (ofMeasure && !isMeasure && isTypable(factor)) return false;
  return factor < 1 && (order < 0 || (isMeasure && !ofMeasure) || Number.isInteger(countInOne(1, factor)));
}

/**
 * Asks how many of the smaller unit the larger one holds, since nobody types how much of a carton a packet is. Which is the
 * larger one tells the size, and before that is typed the names do. They may mislead, so it can be turned round.
 */
export function useSizeField({ name, baseName, qty, onChange }: SizedUnit) {
  const factor = positiveQuantity(qty);
  const [isPart, setIsPart] = useState(() =>
    factor === null ? wrapperRank(name) < wrapperRank(baseName) : isCountInBase(factor, name, baseName),
  );
  const [held, holder] = isPart ? [name, baseName] : [baseName, name];
  const inOne = `${pluralUnitLabel(held)} in one ${holder}`;
  const partOf = (count: number) => String(1 / count);
  // Written anew from its size, "12." would lose its point on the way to "12.5".
  const [typed, setTyped] = useState('');
  const countOf = (size: number) =>
    partOf(positiveQuantity(typed) ?? 0) === qty ? typed : String(countInOne(1, size));
  return {
    field: {
      label: isPart ? inOne : `${pluralUnitLabel(held)} inside`,
      accessibilityLabel: inOne,
      value: isPart && factor ? countOf(factor) : qty,
      onChangeText(text: string) {
        setTyped(text);
        const count = positiveQuantity(text);
        onChange(isPart && count ? partOf(count) : text);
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
