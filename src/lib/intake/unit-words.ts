// The words that price lists use for units.

/** Units that are counted, each with its abbreviations and plurals. "pk" is a packet, not a pack. */
export const COUNT_NOUNS: Record<string, readonly string[]> = {
  Piece: ['pc', 'pcs', 'ea', 'pce', 'pces', 'piece', 'pieces', 'pièce', 'pièces'],
  Packet: ['pk', 'pks', 'pkt', 'pkts', 'packet', 'packets', 'paquet', 'paquets'],
  Pack: ['pack', 'packs'],
  Bottle: ['btl', 'btls', 'bottle', 'bottles', 'bouteille', 'bouteilles'],
  Carton: ['ctn', 'ctns', 'carton', 'cartons'],
  Box: ['bx', 'box', 'boxes', 'boite', 'boites', 'boîte', 'boîtes'],
  Roll: ['roll', 'rolls', 'rouleau', 'rouleaux'],
  Sachet: ['sachet', 'sachets'],
  Bag: ['bag', 'bags', 'sac', 'sacs'],
  Can: ['can', 'cans'],
  Tin: ['tin', 'tins'],
  Jar: ['jar', 'jars'],
  Bar: ['bar', 'bars'],
  Stick: ['stick', 'sticks'],
  Tube: ['tube', 'tubes'],
  Tray: ['tray', 'trays', 'plateau', 'plateaux'],
  Bundle: ['bundle', 'bundles'],
  Bale: ['bale', 'bales'],
  Case: ['case', 'cases'],
  Crate: ['crate', 'crates', 'casier', 'casiers'],
  Dozen: ['dozen', 'dozens', 'doz', 'dz', 'douzaine', 'douzaines'],
  Sack: ['sack', 'sacks'],
  Unit: ['unit', 'units', 'unite', 'unites', 'unité', 'unités'],
  Tablet: ['tab', 'tabs', 'tablet', 'tablets'],
  Capsule: ['capsule', 'capsules'],
};

/** Plurals that `COUNT_NOUNS` lacks. */
const UNIT_PLURALS: Record<string, readonly string[]> = {
  Box: ['bxs'],
  'Shrink-wrap': ['shrink-wraps', 'shrink wraps'],
  'Soap bar': ['soap bars'],
  'Inner pack': ['inner packs'],
  'Inner box': ['inner boxes'],
};

/** The sizes that one item can have, by their symbol. */
export const SIZE_UNITS: Record<string, readonly string[]> = {
  kg: ['kg', 'kgs', 'kilo', 'kilos'],
  g: ['g', 'gr', 'grs', 'grm', 'grms', 'gm', 'gms', 'gram', 'grams'],
  mg: ['mg'],
  ml: ['ml', 'mls'],
  cl: ['cl'],
  l: ['l', 'ls', 'lt', 'lts', 'ltr', 'ltrs', 'lit', 'lits', 'litre', 'litres', 'liter', 'liters'],
  lb: ['lb', 'lbs'],
  oz: ['oz'],
};

const byWord = (...tables: Record<string, readonly string[]>[]): ReadonlyMap<string, string> =>
  new Map(
    tables.flatMap((table) => Object.entries(table).flatMap(([name, words]) => words.map((word) => [word, name]))),
  );

const COUNTED = byWord(COUNT_NOUNS);
const UNIT_NAMES = byWord(COUNT_NOUNS, UNIT_PLURALS);
const SIZES = byWord(SIZE_UNITS);

/** How a unit word is looked up. */
export function unitWord(text: string): string {
  const word = text.trim().toLowerCase();
  return /[\s)]/.test(word) ? word.replace(/\s+/g, ' ').replace(/\(s\)$/, 's') : word;
}

export const countNounName = (text: string): string | undefined => COUNTED.get(unitWord(text));

export const sizeSymbol = (text: string): string | undefined => SIZES.get(unitWord(text));

export const capitalised = (text: string): string => text.charAt(0).toUpperCase() + text.slice(1);

/** "BOTTLES" and "btl" are a "Bottle", "Big  BAG" is a "Big bag". */
export function unitName(text: string): string {
  const word = unitWord(text);
  return UNIT_NAMES.get(word) ?? (capitalised(word) || 'Single');
}

/** As packaging texts write them: "BOTTLES", "BOXES". */
export function pluralUnit(name: string): string {
  const word = name.trim().toUpperCase();
  if (word.endsWith('S')) return word;
  return /(X|CH|SH)$/.test(word) ? `${word}ES` : `${word}S`;
}

/** The name of a unit that a packaging text may have in the plural: "CRATES" is a "Crate". */
export function countedUnitName(text: string): string {
  const word = unitWord(text);
  const known = UNIT_NAMES.get(word);
  if (known) return known;
  const singular = /(x|ch|sh)es$/.test(word) ? word.slice(0, -2) : word.replace(/([^s])s$/, '$1');
  return unitName(singular);
}
