import { View } from 'react-native';
import { Card, FilterChip } from '@/components/kit';
import { RadioRow, RadioRows } from '@/components/kit/RadioRow';
import { Hint, Label } from '@/components/kit/Words';
import { formatPriceBasisExample } from '@/lib/intake/price-basis';
import type { BulkProductRow } from '@/lib/intake/row';
import {
  type AmountUnits,
  type PackUnit,
  unitQuestion,
  unnamedUnits,
  withAmountUnits,
} from '@/lib/intake/row-packaging';
import { isStockOff } from '@/lib/intake/row-problems';
import { useWorkbenchStyles } from '../kit';
import { useStockOff, useWorkbench, useWorkbenchState } from '../workbench';

interface UnitQuestionProps {
  unit: keyof AmountUnits;
  /** The product that it is asked by. */
  example: BulkProductRow;
  chosen?: PackUnit;
  onAnswer: (answer: PackUnit) => void;
}

/** What the amounts of a list are for, asked once for all its packs. */
export function UnitQuestion({ unit, example, chosen, onAnswer }: UnitQuestionProps) {
  const { title, each, outer } = unitQuestion(example, unit);
  // What the answer makes of the example: a slip shows in a carton for thousands.
  const answered = chosen && unit !== 'stockUnit' ? withAmountUnits(example, { [unit]: chosen }) : null;
  const read = answered && formatPriceBasisExample(answered, unit === 'costUnit' ? 'cost' : 'price');
  return (
    <View style={{ gap: 8 }}>
      <Label>{title}</Label>
      <RadioRows label={title}>
        <RadioRow label={each} checked={chosen === 'each'} onPress={() => onAnswer('each')} />
        <RadioRow label={outer} checked={chosen === 'outer'} onPress={() => onAnswer('outer')} />
      </RadioRows>
      <Hint>{read ?? 'Your answer holds for every pack of which the list doesn’t say it.'}</Hint>
    </View>
  );
}

interface OpenUnitsProps {
  rows: readonly BulkProductRow[];
  units: readonly (keyof AmountUnits)[];
  /** Over the rows of a table there is room for one question at a time. */
  isCompact?: boolean;
}

/** The questions that rows of the draft wait for. An answered one stays where there is room, so that a slip can be mended. */
export function OpenUnits({ rows, units, isCompact = false }: OpenUnitsProps) {
  const styles = useWorkbenchStyles();
  const { answerUnit } = useWorkbench();
  const answered = useWorkbenchState((state) => state.answered);
  const isOff = useStockOff();
  const isAsked = (row: BulkProductRow, unit: keyof AmountUnits) =>
    !row.publishedProductId && unnamedUnits(row).includes(unit) && !(unit === 'stockUnit' && isStockOff(row, isOff));
  const asked = units.flatMap((unit) => {
    const open = rows.find((row) => isAsked(row, unit));
    const last = isCompact ? undefined : answered[unit];
    return [
      ...(last && last.example.id !== open?.id ? [{ unit, example: last.example, chosen: last.answer }] : []),
      ...(open ? [{ unit, example: open, chosen: undefined }] : []),
    ];
  });
  const [first] = asked;
  if (!first) return null;
  if (isCompact) {
    const { title, each, outer } = unitQuestion(first.example, first.unit);
    return (
      <Card key={`${first.unit} ${first.example.id}`} style={{ gap: 8 }}>
        <Label>{title}</Label>
        <View style={styles.wrap}>
          <FilterChip label={each} onPress={() => answerUnit(first.unit, 'each', first.example)} />
          <FilterChip label={outer} onPress={() => answerUnit(first.unit, 'outer', first.example)} />
        </View>
      </Card>
    );
  }
  // The answer about costs tells what some prices are for: the next question follows it.
  const next = asked.findIndex(({ chosen }) => !chosen);
  const shown = next < 0 ? asked : asked.slice(0, next + 1);
  return (
    <Card style={{ gap: 16 }}>
      {shown.map(({ unit, ...question }) => (
        <UnitQuestion
          key={`${unit} ${question.example.id}`}
          unit={unit}
          {...question}
          onAnswer={(answer) => answerUnit(unit, answer, question.example)}
        />
      ))}
    </Card>
  );
}
