/*
 * Works out how many units a pack holds from its packaging text and its name. The shared text
 * readers and the phrase patterns each propose structures, and the ratio of pack price to unit
 * price picks among them. Without a fitting price the first proposal stands, so the order in which
 * they are gathered matters.
 */
import { priceRatio } from '../../../src/lib/intake/evidence';
import type { PackStructure } from '../../../src/lib/intake/packaging';
import {
  nameWithoutPackaging,
  readNamePackaging,
  readPackagingText,
  unitHint,
} from '../../../src/lib/intake/packaging-text';

// Pack sizes that the application couldn't settle. Rules, no model: where they find nothing, nothing is claimed.

export interface PackQuestion {
  /**
   * Handed back unchanged, so that the caller can match answers to questions.
   */
  ref: string;
  name: string;
  uom?: string;
  packaging?: string;
  price?: number;
  unitPrice?: number;
}

const NUMBERS: Record<string, number> = { dozen: 12, half: 6, gross: 144, pair: 2 };

/** How people say a pack without writing one. */
const PHRASES: readonly [RegExp, (match: RegExpExecArray) => number][] = [
  [/\b(\d+)\s*(?:in|per)\s*(?:1|one|a)?\s*(?:ctn|carton|pack|box|case)?\b/i, ([, count]) => Number(count)],
  [/\b(?:pack|box|carton|case|set|bag)s?\s*of\s*(\d+)\b/i, ([, count]) => Number(count)],
  [/\b(\d+)\s*'?s\b/i, ([, count]) => Number(count)],
  [/\bhalf\s+(?:a\s+)?dozen\b/i, () => 6],
  [
    /\b(\d+)?\s*(dozen|gross|pair)s?\b/i,
    ([, count, word = '']) => Number(count ?? 1) * (NUMBERS[word.toLowerCase()] ?? 1),
  ],
];

/**
 * Turns a decimal comma into a point only where one digit and a unit of measure follow: "1,5 l"
 * becomes "1.5 l", while "1,000 g" stays as it is.
 */
const spelled = (text: string) => text.replace(/(\d),(\d)(?=\s*(?:l|kg|g|ml|cl)\b)/gi, '$1.$2');

function structuresIn(question: PackQuestion): PackStructure[] {
  const options = { unit: unitHint(question.uom) ?? 'Piece' };
  const texts = [question.packaging ?? '', question.name].map(spelled);
  // Packaging text goes before the name, here and in the phrases below, so it wins where prices
  // decide nothing.
  const read = [readPackagingText(texts[0] ?? '', options), readNamePackaging(texts[1] ?? '', options)];
  const known = read.flatMap(({ candidates }) => candidates.map(({ structure }) => structure));
  const size = read.find(({ single }) => single)?.single ?? null;
  const phrased = texts.flatMap((text) =>
    PHRASES.flatMap(([phrase, countOf]) => {
      const match = phrase.exec(text);
      const count = match ? countOf(match) : 0;
      // A phrase gives two levels: "12 in a carton" becomes an outer one that contains 12 and an
      // inner one named after the unit. Counts of 1 or less make no pack.
      return count > 1 ? [{ levels: [{ contains: count }, { name: options.unit }], content: size }] : [];
    }),
  );
  return [...known, ...phrased].filter(({ levels }) => levels.length > 1);
}

/**
 * The innermost level has no count and stands for 1, so 4 packs of 6 come to 4 × 6 × 1 = 24.
 */
const unitsIn = ({ levels }: PackStructure) => levels.reduce((product, { contains }) => product * (contains ?? 1), 1);

/** Of several readings the one that the prices bear out. */
export function readPack(question: PackQuestion) {
  const structures = structuresIn(question);
  const ratio = priceRatio(String(question.price ?? ''), String(question.unitPrice ?? ''));
  const fitting = structures.filter((structure) => unitsIn(structure) === ratio);
  const structure = fitting[0] ?? structures[0];
  // Readings are compared by shape, not by total: 4 × 6 and 24 both fit a ratio of 24 but leave
  // the question open. The same shape found twice does not, nor do readings that the prices rule
  // out.
  const isOpen = new Set(fitting.map(({ levels }) => levels.map(({ contains }) => contains).join('x'))).size > 1;
  // A size can stand without any pack. It fills in when the chosen structure has no content, and
  // with no structure at all it marks the product as sold singly.
  const size =
    readPackagingText(spelled(question.packaging ?? '')).single ?? readNamePackaging(spelled(question.name)).single;
  return {
    ref: question.ref,
    // What a level in the middle is called nobody said.
    levels: (structure?.levels ?? []).map(({ name, contains }, index, { length }) => ({
      name: name ?? (index === 0 ? 'Carton' : index === length - 1 ? (unitHint(question.uom) ?? 'Piece') : null),
      contains: contains ?? null,
    })),
    item_content: structure?.content ?? size ?? null,
    issues: isOpen ? ['This can be read in two ways. Look at the pack.'] : [],
    base_name: nameWithoutPackaging(question.name) || null,
    sold_as_single: !structure && Boolean(size),
  };
}
