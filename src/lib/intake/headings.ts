import { normalizeHeader } from './cells';
import { isPackagingMeasureUnit, isPackagingWrapperUnit, wrapperRank } from './packaging-text';
import { countNounName } from './unit-words';

// What the headings of a product list say.

const words = (text: string): readonly string[] => text.trim().split(/\s+/);

/** In the order in which they are offered; `names` are headings as `normalizeHeader` writes them, the best first. */
export const FIELDS = [
  {
    field: 'name',
    label: 'Product name',
    names: words(`
      name product_name productname product item_name itemname part_name item product_description item_description description
      products items particulars description_of_goods goods title desc item_desc designation libelle nom_du_produit nom
      produit produits article articles
    `),
  },
  {
    field: 'price',
    label: 'Selling price',
    // Beside the price until now, or the supplier's, the one that holds is named.
    names: words(`
      new_price current_price selling_price sell_price sales_price retail_price rrp mrp srp recommended_retail_price
      recommended_price retail s_price price sale_price selling sell list_price rate u_price sp regular_price
      default_price prix_de_vente prix_vente p_vente pv pu_vente prix_public prix_detail p_detail prix_de_detail
      prix_unitaire pu prix tarif
    `),
  },
  {
    field: 'cost',
    label: 'Cost',
    names: words(`
      cost cost_price buying_price buying_cost buying purchase_price supplier_price wholesale_cost landed_cost
      average_cost avg_cost cp bp b_price c_price prix_d_achat prix_achat p_achat pa pu_achat prix_de_revient
      prix_cession cout
    `),
  },
  {
    field: 'sku',
    label: 'SKU',
    names: words(`
      sku sku_code item_code product_code stock_code code item_no item_number part_no plu reference
      reference_article ref code_article code_produit
    `),
  },
  {
    field: 'barcode',
    label: 'Barcode',
    names: words(`
      barcode bar_code unit_barcode piece_barcode ean ean13 upc gtin barcode_number code_barre code_barres
      code_a_barres
    `),
  },
  {
    field: 'quantity',
    label: 'Opening stock',
    // A stock sheet says what there was, and what there is.
    names: words(`
      closing_stock closing closing_balance closing_qty current_stock stock_on_hand qty_on_hand quantity_on_hand
      qty_in_stock quantity_in_stock stock_final soh on_hand quantity qty stock_quantity stock_qty stock in_stock
      balance stock_balance qty_available available_qty available_stock remaining_stock inventory opening_stock
      opening_qty stock_actuel stock_physique stock_reel stock_theorique qte_reelle quantite_reelle qte_en_stock
      quantite_en_stock en_stock quantite qte stock_initial
    `),
  },
  {
    field: 'low_stock_threshold',
    label: 'Low-stock alert',
    names: words(`
      low_stock_threshold low_stock low_stock_alert reorder_level reorder_point re_order_level reorder_qty reorder
      min_stock minimum_stock stock_minimum stock_mini seuil_d_alerte
    `),
  },
  {
    field: 'uom',
    label: 'Unit',
    names: words(`
      uom unit unit_of_measure unit_of_sale unit_of_measurement units measure um unit_of_issue unit_type unit_name unite
      unite_de_vente unite_de_mesure u
    `),
  },
  {
    field: 'opening_location',
    label: 'Stock location',
    names: words('opening_location opening_stock_location stock_location location warehouse'),
  },
  {
    field: 'packaging',
    label: 'Packaging',
    names: words(`
      packaging packaging_stack contents content stack pack_size packing pack carton_size case_size pcs_per_carton
      pcs_per_ctn pcs_ctn pieces_per_carton qty_per_carton qty_per_ctn units_per_carton qty_per_uom qty_per_unit
      qte_par_unite quantite_par_unite conversion conversion_factor conditionnement colisage
    `),
  },
  {
    field: 'unit_price',
    label: 'Price of one unit',
    names: words('unit_price price_per_unit price_each each_price piece_price price_per_piece single_price'),
  },
  {
    field: 'unit_cost',
    label: 'Cost of one unit',
    names: words('unit_cost cost_per_unit cost_each piece_cost cost_per_piece'),
  },
  {
    field: 'cost_unit',
    label: 'Cost is per',
    names: words('cost_unit cost_basis cost_is_per cost_per purchase_unit buying_unit'),
  },
  {
    field: 'selling_unit',
    label: 'Price is per',
    names: words(`
      selling_unit price_unit price_basis price_is_per price_per per sold_by sold_in sold_per sales_unit sale_unit
    `),
  },
  {
    field: 'stock_unit',
    label: 'Quantity is in',
    names: words('stock_unit quantity_unit quantity_is_in qty_unit'),
  },
  {
    field: 'unit_quantity',
    label: 'More stock, in single items',
    names: words('unit_quantity loose_stock loose loose_pcs loose_pieces loose_items loose_qty'),
  },
  { field: 'brand', label: 'Brand', names: words('brand brand_name make marque') },
  {
    field: 'size',
    label: 'Size',
    names: words(`
      size item_size weight net_weight volume strength strength_size size_strength dosage_strength dosage dose
    `),
  },
  {
    field: 'kind',
    label: 'Colour or kind',
    names: words('variant flavour flavor colour color scent shade'),
  },
  {
    field: 'tax',
    label: 'Tax',
    names: words(`
      tax_exempt vat_exempt exempt tax_free vat_free taxable vatable tax_status vat_status tax_rate vat_rate taux_tva
      taux_de_tva tax vat tva taxe
    `),
  },
] as const;

/** Headings of a car maker's numbers, below which some lists have the names. */
export const PART_NUMBERS = words(`
  part_number oem_no oem_number oe_no oe_number catalogue_no catalogue_number catalog_no catalog_number
`);

export type ImportField = (typeof FIELDS)[number]['field'];
/** What a column of a list is read into. */
export type ColumnField = ImportField | 'skip';

export const BULK_IMPORT_FIELDS: readonly { field: ImportField; label: string }[] = FIELDS.map(({ field, label }) => ({
  field,
  label,
}));

/** The first nine columns of a list as the application writes it, and of one without headings. */
export const BULK_CSV_HEADERS = [
  'name',
  'selling_price',
  'cost',
  'sku',
  'barcode',
  'quantity',
  'low_stock_threshold',
  'uom',
  'opening_location',
] as const;

const namesByField = new Map<ImportField, readonly string[]>(
  // First the column that names the whole pack itself. Its barcode would sell a piece, and its size is what it holds.
  FIELDS.map(({ field, names }) => [
    field,
    ['barcode', 'size'].includes(field) ? names : [`carton_${field}`, ...names],
  ]),
);

export const namesOf = (field: ImportField): readonly string[] => namesByField.get(field) ?? [];

/** The column with the best of the names; of two with one name the leftmost. */
export function headerIndex(headers: readonly string[], names: readonly string[]): number {
  const best = names.find((name) => headers.includes(name));
  return best === undefined ? -1 : headers.indexOf(best);
}

/** "24" below "Qty/Ctn" counts what a pack holds; below "Pack size" it may be a weight. */
export const countsPack = (heading: string): boolean =>
  /(^|_)(per|par|pcs|pieces|qty|quantity|units|conversion)(_|$)/.test(normalizeHeader(heading));

const TAXED =
  /\b(?:(t\.?t\.?c|inc\w*[. ]*(?:of )?(?:vat|tva|tax\w*)|(?:vat|tva|tax\w*) inc\w*)|h\.?t|ex\w*[. ]*(?:of )?(?:vat|tva|tax\w*)|(?:vat|tva|tax\w*) ex\w*)\b/i;
export const BEFORE_TAX = 'before_tax';

/** Programs write "price_inc_vat" too. */
const spaced = (heading: string) => heading.replace(/[_-]/g, ' ');

/** "Price (excl. VAT)" and "P.U. HT": a till's prices hold their tax. */
export function isBeforeTax(heading: string): boolean {
  const [words, paid] = TAXED.exec(spaced(heading)) ?? [];
  return words !== undefined && !paid;
}

const KIND_OF_PRICE = /(?:^|_)(?:selling|sales?|de|vente)(?=_|$)/g;

/** Headings without what they say of tax. Beside "Price incl. VAT" or "Prix TTC" the price before tax says nothing. */
export function withoutTax(headings: readonly string[]): string[] {
  const read = headings.map(spaced).map((heading) => {
    const plain = heading.replace(TAXED, ' ');
    const amount = normalizeHeader(plain).replace(KIND_OF_PRICE, '').replace(/^_/, '');
    return { heading, plain, amount, isPaid: TAXED.test(heading) && !isBeforeTax(heading) };
  });
  return read.map(({ heading, plain, amount, isPaid }) => {
    if (!amount) return heading;
    return !isPaid && read.some((other) => other.isPaid && other.amount === amount) ? BEFORE_TAX : plain;
  });
}

/** "Base unit" alone is the unit. Beside another one, or a pack, nobody knows which of them has the price. */
export function withoutBase(headings: readonly string[]): readonly string[] {
  const isBase = (heading: string) => normalizeHeader(heading) === 'base_unit';
  const named = (['selling_unit', 'packaging', 'size'] as const).flatMap(namesOf);
  const isOther = (heading: string) =>
    !['', 'each'].includes(unitNamedBy(heading)) ||
    named.includes(normalizeHeader(heading)) ||
    /^(?!.*(?:price|cost)).*(?:unit|uom|measure|pack|conver|factor|content|size)/i.test(heading);
  const isAlone = headings.some(isBase) && !headings.some((heading) => !isBase(heading) && isOther(heading));
  return isAlone ? headings.map((heading) => (isBase(heading) ? 'Unit' : heading)) : headings;
}

type Amount = 'price' | 'cost' | 'quantity';

export interface HeadingUnit {
  field: Amount | 'packaging';
  /** "Carton", "Piece", "kg"; "outer" and "each" where the heading names only the kind. */
  unit: string;
  of: 'pack' | 'one';
  /** What is in the pack: "Bottles/crate". */
  item?: string;
}

const SMALL_WORDS = ['per', 'of', 'in', 'a', 'the', 'for', 'by', 'is', 'par', 'du', 'de', 'd', 'la', 'le', 'l'];
const EACH = ['unit', 'units', 'each', 'single', 'pce', 'unite', 'unites'];
/** What a heading may count: "Carton Qty", "No. of pcs per ctn". */
const COUNTING = words(
  'qty quantity no number count size contents content items item pack packing qte quantite nb nbre nombre',
);

/** Without sizes: "4 litres" over prices is what one holds. */
const wordsOf = (text: string) =>
  normalizeHeader(text.replace(/(?!1\b)\b\d[\d.,]*\s*[a-z]+/gi, ' '))
    .split('_')
    .filter((word) => word && !SMALL_WORDS.includes(word));

/** Sachets come by the roll and tablets by the strip. */
const isOuter = (word: string) => /^(?:outer|rolls?|strips?)$/.test(word) || isPackagingWrapperUnit(word);
/** What only headings call a unit: in a name, "LED strip" is none. */
const FURTHER_UNITS = /^(strip|vial|ampoule|olonka|mudu)s?$/;
const isOne = (word: string) =>
  EACH.includes(word) ||
  FURTHER_UNITS.test(word) ||
  (!isOuter(word) && countNounName(word) !== undefined) ||
  isMeasure(word);
const isMeasure = (word: string) => word.length > 1 && isPackagingMeasureUnit(word);
const nameOfUnit = (word: string) =>
  EACH.includes(word) ? 'each' : (countNounName(word) ?? FURTHER_UNITS.exec(word)?.[1] ?? word);

/** "Packs per carton" are what a carton holds. */
const unitIn = (words: readonly string[]) =>
  words.filter(isOuter).toSorted((a, b) => wrapperRank(b) - wrapperRank(a))[0] ?? words.find(isOne);

export const isUnitWord = (word: string): boolean => isOuter(word) || isOne(word);

/** "55/kg" and "25 per yard" name the unit beside the amount. "9 each" may be a bottle's or a carton's. */
export function unitInAmount(cell: string): { amount: string; unit: string } | null {
  const [, amount = '', unit = ''] = /^(.*\d.*?)\s*(?:\/\s*|\bper\s+|(?=\beach\b))(\p{L}+)\.?$/iu.exec(cell) ?? [];
  const isUnit = isUnitWord(unit) || isPackagingMeasureUnit(unit);
  return isUnit ? { amount, unit: unit.toLowerCase() === 'each' ? '?' : unit } : null;
}

/** Names a field as a whole: "Selling unit" is no price of one unit. */
const isNamed = (heading: string) =>
  FIELDS.some(({ field, names }) => !field.startsWith('unit_') && names.includes(heading));

/** The word by which a heading names a unit, and whether that stands in brackets. */
function unitWordOf(text: string): { unit?: string; isBracketed: boolean } {
  const [, bracket = ''] = /\(([^()]*)\)/.exec(text) ?? [];
  const inBrackets = unitIn(wordsOf(bracket));
  if (inBrackets || isNamed(normalizeHeader(text))) return { unit: inBrackets, isBracketed: true };
  return { unit: unitIn(wordsOf(text.replace(/\([^()]*\)/g, ' '))), isBracketed: false };
}

/** What the amounts below a heading are for that nothing is read from: "Wholesale (ctn)". Somebody says what they are. */
export const unitNamedBy = (text: string): string => {
  const { unit } = unitWordOf(text);
  // "Pack" alone names the field, and a unit too.
  const alone = isPackagingWrapperUnit(text) ? countNounName(text) : undefined;
  return alone ?? (unit ? nameOfUnit(unit) : '');
};

/** Packs whose heading says nothing of what is in them: a dozen is twelve. */
const UNCOUNTED = /^(?:outer|pal+et|do?z)/;

/** The unit that a heading names: "Price/Ctn", "Cost (pcs)", "Closing stock (ctn)"; or that it counts a pack: "Qty/Ctn". */
export function readHeading(text: string): HeadingUnit | null {
  const { unit, isBracketed } = unitWordOf(text);
  if (!unit) return null;
  const words = wordsOf(text.replace(/\([^()]*\)/g, ' '));
  const rest = isBracketed ? words : words.filter((word) => word !== unit);
  const of = isOuter(unit) ? 'pack' : 'one';
  const isOfPack = of === 'pack' && !isBracketed && !UNCOUNTED.test(unit) && !/[^s]s$/.test(unit);
  // "Pack of" counts, while "Per carton" alone may have its price.
  const isCounted = rest.length > 0 || /\b(?:of|de)\s*$/i.test(text);
  if (isOfPack && isCounted && rest.every((word) => COUNTING.includes(word) || isUnitWord(word)))
    return {
      field: 'packaging',
      unit: nameOfUnit(unit),
      of,
      item: rest.find((word) => isUnitWord(word) && !COUNTING.includes(word) && !EACH.includes(word)),
    };
  const amount = rest.join('_');
  const field = (['price', 'cost', 'quantity'] as const).find((each) => namesOf(each).includes(amount));
  // "Qty/unit" too is what is in one.
  const isCount = field === 'quantity' && /\b(?:per|par)\b|\//i.test(text);
  return field ? { field: isCount ? 'packaging' : field, unit: nameOfUnit(unit), of } : null;
}

/** "Carton qty" may count what is in a carton, or the cartons in stock. "Qty in carton" and "Qty/ctn" say it. */
export const isEitherCount = (text: string): boolean =>
  readHeading(text)?.field === 'packaging' &&
  /(^|_)(qty|quantity|qte|quantite)(_|$)/.test(normalizeHeader(text)) &&
  !/\b(?:per|par|in|of|de|d|dans)\b|\//i.test(text);

export interface ReadHeading {
  /** As `normalizeHeader` writes it, or as the field that it feeds is called. */
  header: string;
  unit: string;
}

/** The price of a tablet, where the pack sizes count strips: no unit that comes in is so small. */
export const TOO_SMALL = 'too_small';

/**
 * What each column holds, once all are known: beside a price for the carton a plain price is that of one unit, and stock
 * in cartons has the loose pieces beside it. `isLower` compares the amounts in two columns.
 */
export function readHeadings(
  headings: readonly { header: string; said: HeadingUnit | null }[],
  isLower: (at: number, other: number) => boolean,
): ReadHeading[] {
  const next = headings.map(({ header, said }) => ({
    header: said?.field === 'packaging' ? 'packaging' : said ? '' : header,
    unit: said && said.field !== 'packaging' ? said.unit : '',
  }));
  const put = (at: number, header: string) => {
    const column = next[at];
    if (column) column.header = header;
  };
  // Beside "Strips per box" what is in a strip isn't what the box holds.
  const [counted, ...inner] = headings
    .flatMap(({ said }, at) => (said?.field === 'packaging' ? [{ at, unit: said.unit, item: said.item }] : []))
    .toSorted((a, b) => wrapperRank(b.unit) - wrapperRank(a.unit));
  for (const { at } of inner) put(at, '');
  const packs = (['packaging', 'uom', 'size'] as const).flatMap(namesOf);
  const hasPacks = next.some(({ header }) => packs.includes(header));
  const hasCounts = next.some(({ header }) => namesOf('packaging').includes(header));
  for (const field of ['price', 'cost', 'quantity'] as const) {
    const all = headings.flatMap(({ said }, at) => (said?.field === field ? [{ at, ...said }] : []));
    // A box of strips has no place for the amounts of a tablet, nor one of packets for those of a piece.
    const item = nameOfUnit(counted?.item ?? '');
    const hasItem = all.some(({ of, unit }) => of === 'pack' && unit === item);
    // Nor does a list without packs say how many are in a strip.
    const isOfStrips = item === 'strip' || (!hasPacks && all.some(({ unit }) => unit === 'strip'));
    const isTablet = (unit: string) => isOfStrips && ['Tablet', 'Capsule'].includes(unit);
    const tooSmall = all.filter(({ of, unit }) => of === 'one' && (hasItem || isTablet(unit)));
    for (const { at } of tooSmall) put(at, TOO_SMALL);
    const told = all.filter((one) => !tooSmall.includes(one));
    // Beside "Price per carton" that "per pack" is for one item.
    const [first, second] = told
      .filter(({ of }) => of === 'pack')
      .toSorted((a, b) => wrapperRank(b.unit) - wrapperRank(a.unit));
    const isInside = first && second && wrapperRank(second.unit) < wrapperRank(first.unit);
    // Nor is what a pack holds in the carton beside it.
    if (isInside && counted?.unit === second.unit) put(counted.at, '');
    const pack = first?.at ?? -1;
    const one = told.find(({ of }) => of === 'one')?.at ?? (isInside ? second.at : -1);
    const plain = headerIndex(
      next.map(({ header }) => header),
      namesOf(field),
    );
    // Beside a strip's price that of "10x10" is the box's, and a lower one a tablet's.
    const isOfStrip = hasCounts && first?.unit === 'strip' && counted?.unit !== 'strip' && one < 0;
    if (field !== 'quantity' && isOfStrip && plain >= 0 && !isLower(plain, pack)) {
      put(plain, `carton_${field}`);
      put(pack, `unit_${field}`);
      continue;
    }
    if (field === 'quantity') {
      put(one, pack < 0 ? 'carton_quantity' : 'unit_quantity');
      put(pack, 'carton_quantity');
      continue;
    }
    put(one, `unit_${field}`);
    if (pack >= 0 && one < 0) put(plain, `unit_${field}`);
    put(pack, `carton_${field}`);
  }
  return next;
}
