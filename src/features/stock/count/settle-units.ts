/*
 * Asks whether doubtful quantities were meant in another unit, and gives the count lines back with
 * the confirmed ones swapped in. Two or more doubts get a joint question first; a single doubt, or
 * the choice to go one by one, leads to a question for each. Keep counting ends the asking at once
 * with isSure false, which tells the caller not to post yet.
 */
import { showAlert } from '@/components/overlays/alerts';
import type { CountLine } from '@/lib/stock/count/lines';
import type { UnitDoubt } from '@/lib/stock/count/units';
import { baseUnitsLabel, countOfUnit } from '@/lib/stock/workspace';

/** More would fill the question. */
export const MOST_NAMED = 8;

type Answer = 'meant' | 'typed' | 'each';

/**
 * Null stands for Keep counting and is kept apart from 'typed': both leave the lines alone, but
 * 'typed' lets the posting go on.
 */
const ask = (doubts: readonly UnitDoubt[], answers: readonly [text: string, answer: Answer][]) =>
  new Promise<Answer | null>((resolve) => {
    const named = doubts.slice(0, MOST_NAMED).map(questionOf);
    // With 10 doubts, 8 are named and the last row reads "And 2 more".
    const others = doubts.length - named.length;
    showAlert('Which unit was counted?', [...named, ...(others > 0 ? [`And ${others} more`] : [])].join('\n'), [
      ...answers.map(([text, answer]) => ({ text, onPress: () => resolve(answer) })),
      { text: 'Keep counting', style: 'cancel', onPress: () => resolve(null) },
    ]);
  });

const questionOf = ({ product, systemQty, qty, typed, likelier }: UnitDoubt) =>
  `${product.name}: ${countOfUnit(qty, typed.label)} or ${countOfUnit(qty, likelier.label)}? The books say ${baseUnitsLabel(product, systemQty)}.`;

/** One question for all of them, and one for each only if somebody wants that. Gives the lines as they were meant. */
export async function settleUnits(
  lines: readonly CountLine[],
  doubts: readonly UnitDoubt[],
): Promise<{ lines: readonly CountLine[]; isSure: boolean }> {
  // Lines are matched by key, and one without a confirmed doubt is passed on as it is, so order
  // and number stay the same.
  const settled = (meant: readonly UnitDoubt[], isSure = true) => ({
    lines: lines.map((line) => meant.find(({ meant }) => meant.key === line.key)?.meant ?? line),
    isSure,
  });
  if (doubts.length > 1) {
    const answer = await ask(doubts, [
      ['All in the smaller unit', 'meant'],
      ['All as typed', 'typed'],
      ['One by one', 'each'],
    ]);
    if (answer !== 'each') return settled(answer === 'meant' ? doubts : [], answer !== null);
  }
  const meant: UnitDoubt[] = [];
  for (const doubt of doubts) {
    const { product, qty, typed, likelier } = doubt;
    const answer = await ask(
      [doubt],
      [
        [countOfUnit(qty, likelier.label), 'meant'],
        [`${countOfUnit(qty, typed.label)} (${baseUnitsLabel(product, qty * typed.factor)})`, 'typed'],
      ],
    );
    // Earlier answers are kept. With three doubts, a yes to the first and Keep counting at the
    // second give the first line changed, the other two as typed, and isSure false.
    if (answer === null) return settled(meant, false);
    if (answer === 'meant') meant.push(doubt);
  }
  return settled(meant);
}
