/*
 * Turns a text tree of channels, categories and leaves into lookup tables once, when the module
 * loads, and sorts product names into it. Each line of TREE becomes leaves in FOUND, which is then
 * split into the public LEAVES and a map from leaf id to detail fields. classifiedByName runs the
 * whole path: it finds the best leaf for a name, fetches that leaf's fields and fills them from
 * hints in the same name.
 */
import { chosenCategory } from '../../../src/lib/catalog/taxonomy/chosen';
import {
  classifyProductNameLocally,
  orderLeavesByStoreChannel,
  parseProductNameHints,
} from '../../../src/lib/catalog/taxonomy/matching';
import type { SpecField } from '../../../src/lib/catalog/taxonomy/spec-form';
import { prefillSpecValues } from '../../../src/lib/catalog/taxonomy/spec-prefill';
import type { Row } from '../../data/rows';

/**
 * The keys join the tables: each one picks its block in TREE and is the first part of its leaves'
 * ids. Their order here is also the order of LEAVES.
 */
export const CHANNELS = Object.entries({
  provisions: 'Provisions and groceries',
  food: 'Food and drinks',
  health: 'Health and beauty',
  fashion: 'Clothes and fabrics',
  electronics: 'Phones and electronics',
  hardware: 'Hardware and building',
  home: 'Home and kitchen',
  general: 'General goods',
}).map(([id, name]) => ({ id, name }));

/** A line a category: its name, the details that its products have, and its leaves. */
const TREE: Record<string, string> = {
  provisions: `
Rice and grains (pack): Rice; Gari; Maize; Beans; Groundnuts; Millet; Soya beans
Flour and baking (pack): Flour; Baking powder; Yeast; Margarine; Icing sugar; Flavourings
Oils and fats (bottle): Vegetable oil; Palm oil; Groundnut oil; Coconut oil
Sauces (pack): Tomato paste; Tomato mix; Pepper sauce; Mayonnaise; Ketchup; Soy sauce; Vinegar
Tinned food (tin): Sardines; Mackerel; Tuna; Corned beef; Luncheon meat; Baked beans
Milk and dairy (tin): Evaporated milk; Condensed milk; Milk powder; Chocolate drink; Yoghurt; Butter; Cheese
Hot drinks (pack): Cocoa drink; Malt drink powder; Tea; Coffee
Sugar, salt and honey (pack): Sugar; Salt; Honey
Noodles and pasta (pack): Noodles; Spaghetti; Macaroni; Couscous; Lasagne
Seasoning (pack): Stock cubes; Curry powder; Thyme; Pepper; Garlic powder; Bay leaves
Breakfast (pack): Corn flakes; Oats; Peanut butter; Jam; Bread
Baby food (pack): Baby cereal; Baby milk`,
  food: `
Soft drinks (bottle): Cola; Fruit soda; Ginger beer; Malt; Energy drink; Bissap
Water and juice (bottle): Spring water; Sachet water; Pineapple juice; Mango juice; Orange juice; Squash; Coconut water
Biscuits and sweets (pack): Biscuits; Shortbread; Chips; Sweets; Toffees; Chewing gum; Chocolate; Popcorn
Fresh food: Tomatoes; Onions; Oranges; Fresh pepper; Eggs
Meat and fish (pack): Chicken; Frozen mackerel; Smoked herring; Sausages; Gizzards
Meals: Cooked meals; Pastries; Snacks to go`,
  health: `
Soap and bathing (care): Bar soap; Black soap; Medicated soap; Shower gel; Bath sponge
Skin care (care): Body lotion; Shea butter; Petroleum jelly; Baby oil; Baby powder
Mouth care (care): Toothpaste; Toothbrush; Mouthwash
Hair care (care): Relaxer; Shampoo; Hair food; Comb
Hygiene (care): Sanitary pads; Nappies; Baby wipes; Cotton wool; Hand sanitiser; Deodorant; Shaving sticks`,
  fashion: `
Clothes (wear): Shirts; Dresses; Trousers; Children's clothes; Underwear
Fabrics: Wax print; Kente; Lace; Plain cloth
Shoes and bags (wear): Shoes; Sandals; Handbags; School bags`,
  electronics: `
Phones (device): Smartphones; Feature phones; Airtime card
Phone accessories (device): Phone charger; USB cable; Earphones; Power bank; Phone cases
Power (device): Extension board; Batteries; Torch; LED bulb`,
  hardware: `
Tools: Cutlass; Garden hoe; Paint brush; Hammers; Screwdrivers
Fixing: Wire nails; Super glue; Insulating tape; Padlock; Screws
Building: Cement; Paint; Roofing sheets; Pipes`,
  home: `
Laundry (care): Washing powder; Bar soap for washing; Bleach; Fabric softener; Starch; Clothes pegs
Cleaning (care): Dish liquid; Floor cleaner; Toilet cleaner; Scouring powder; Insect spray; Mosquito coils; Air freshener; Broom; Rubber gloves
Paper (care): Toilet roll; Kitchen towel; Tissues; Napkins
Kitchen: Aluminium foil; Cling film; Disposable cups; Takeaway packs; Matches; Candles; Charcoal
Storage: Bucket; Basin; Jerrycan; Washing line; Polythene bags`,
  general: `
School and office: Exercise book; Note book; Pen; Pencil; Mathematical set; Eraser; Crayons; Copy paper; Glue; Sticky tape; Envelopes; Marker
Gifts and toys: Toys; Greeting cards; Party goods
Other: Other goods`,
};

/**
 * Fields are optional unless more says otherwise, since it is spread last and wins over the
 * defaults.
 */
const field = (key: string, label: string, field_type: string, more: Partial<SpecField> = {}): SpecField => ({
  id: key,
  key,
  label,
  field_type,
  is_required: false,
  ...more,
});
const BRAND = field('brand', 'Brand', 'text', { placeholder: 'As printed on the product' });
/**
 * Optional as it stands, as care uses it. Pack, bottle and tin spread it into a copy with
 * is_required: true, which leaves this object alone.
 */
const SIZE = field('net_size', 'Size', 'text', { placeholder: '400g', help_text: 'Weight or volume of one item.' });
const packaging = (...enum_options: string[]) => field('packaging', 'Packaging', 'select', { enum_options });

/**
 * The keys are the words in brackets in TREE. A category without such a word, like Tools, gets no
 * fields.
 */
const DETAILS: Record<string, SpecField[]> = {
  pack: [BRAND, { ...SIZE, is_required: true }, packaging('Bag', 'Box', 'Carton', 'Pack', 'Sachet', 'Jar')],
  bottle: [BRAND, { ...SIZE, is_required: true }, packaging('Bottle', 'Can', 'Sachet', 'Carton')],
  tin: [
    BRAND,
    { ...SIZE, is_required: true },
    packaging('Tin', 'Sachet', 'Bottle', 'Carton'),
    field('easy_open', 'Opens without a tin opener', 'bool'),
  ],
  care: [BRAND, SIZE, field('for_whom', 'For', 'multiselect', { enum_options: ['Adults', 'Children', 'Babies'] })],
  wear: [
    BRAND,
    field('size', 'Size', 'select', { enum_options: ['S', 'M', 'L', 'XL', 'Other'] }),
    field('colour', 'Colour', 'text'),
  ],
  device: [BRAND, field('model', 'Model', 'text'), field('warranty', 'Warranty', 'integer', { unit: 'months' })],
};

export const SCHEMA_VERSION = 1;

/**
 * A run of other characters becomes one hyphen: "Sugar, salt and honey" gives
 * "sugar-salt-and-honey", and "Children's clothes" gives "children-s-clothes".
 */
const slugOf = (name: string) => name.toLowerCase().replaceAll(/[^a-z0-9]+/g, '-');

function leavesOfLine(channel: { id: string; name: string }, line: string) {
  // "Oils and fats (bottle): Vegetable oil; Palm oil" gives the category "Oils and fats", the
  // details "bottle" and the rest as names. The first group is lazy because a greedy one would
  // swallow " (bottle)", which the pattern lets be absent. For "Tools: Cutlass" that group is
  // undefined and details falls back to ''.
  const [, category = '', details = '', names = ''] = /^(.+?)(?: \((\w+)\))?: (.+)$/.exec(line) ?? [];
  // Ids are made from the names, as in "provisions.oils-and-fats.palm-oil". Rewording a category
  // or leaf in TREE therefore changes its id, and isLeaf no longer knows the old one.
  return names.split('; ').map((name) => ({
    id: `${channel.id}.${slugOf(category)}.${slugOf(name)}`,
    name,
    breadcrumb_path: [channel.name, category, name].join(' / '),
    slug: slugOf(name),
    channel_id: channel.id,
    parent_id: `${channel.id}.${slugOf(category)}`,
    details,
  }));
}

/**
 * Each block starts with a line break. Without trim() the split would yield an empty first line,
 * and from that a leaf without a name.
 */
const FOUND = CHANNELS.flatMap((channel) =>
  (TREE[channel.id] ?? '')
    .trim()
    .split('\n')
    .flatMap((line) => leavesOfLine(channel, line)),
);

export const LEAVES = FOUND.map(({ details: _, ...leaf }) => leaf);
/**
 * Leaves with the same details share one array from DETAILS, so a change to it would show in all
 * of them.
 */
const fieldsByLeaf = new Map(FOUND.map(({ id, details }) => [id, DETAILS[details] ?? []]));

export const isLeaf = (id: unknown): boolean => typeof id === 'string' && fieldsByLeaf.has(id);
/**
 * An empty list means a leaf without details of its own; undefined means that there is no such
 * leaf.
 */
export const fieldsOf = (leafId: string): readonly SpecField[] | undefined => fieldsByLeaf.get(leafId);

/** The leaf that a name fits best. Of two that fit alike, the one of the outlet's own channel. */
export const bestLeaf = (name: string, channelId: unknown) =>
  classifyProductNameLocally(
    { leaves: orderLeavesByStoreChannel(LEAVES, typeof channelId === 'string' ? channelId : null) },
    name,
  );

/** The columns of a product that somebody sorted into the leaf its name fits, with its details. */
export function classifiedByName(name: string, channelId: string, at: Date): Row {
  const match = bestLeaf(name, channelId);
  // An empty row adds no columns when it is spread into a product, so a name that fits nothing
  // leaves it unsorted.
  if (!match) return {};
  const values = prefillSpecValues(fieldsOf(match.leafId) ?? [], parseProductNameHints(name), {});
  // The JSON round trip makes spec_values a plain copy and drops keys whose value is undefined.
  return {
    ...chosenCategory({ subcategoryId: match.leafId, specSchemaVersion: SCHEMA_VERSION }, at.toISOString()),
    spec_values: JSON.parse(JSON.stringify(values)),
  };
}
