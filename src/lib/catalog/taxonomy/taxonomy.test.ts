/*
 * Runs the taxonomy helpers on small made-up trees: reading hints out of a product name, scoring
 * and choosing leaves, walking a tree by its segments and prefilling spec values. Two builders
 * turn path strings into leaves and an index, so a case shows its whole input. The parsed name
 * hints feed both the scoring and the prefill cases.
 */
import { expect, it } from 'vitest';
import {
  classifyProductNameLocally,
  findBestLeafForPartialPath,
  findLeafByPath,
  getSiblingSegments,
  parseProductNameHints,
  scoreLeafMatch,
  searchChannelLeaves,
} from './matching';
import { prefillSpecValues } from './spec-prefill';
import { buildChannelTaxonomyIndex, leafCategoryName } from './tree';

/**
 * The id is the path itself, so an expected id tells which of two leaves with the same name was
 * chosen.
 */
const leaf = (breadcrumb_path: string, channel_id = 'food') => {
  const name = breadcrumb_path.split(' / ').at(-1) ?? '';
  return { id: breadcrumb_path, name, breadcrumb_path, slug: name.toLowerCase().replaceAll(' ', '-'), channel_id };
};
const indexOf = (...paths: string[]) =>
  buildChannelTaxonomyIndex(
    'food',
    'Food',
    paths.map((path) => leaf(path)),
    0,
  );

// The size loses its inner space but keeps its case, so "5 KG" gives "5KG". Tokens are
// lower-cased, and a number standing alone, such as the 2 of "2 lb", is not among them.
it.each([
  ['Evaporated milk 160g tin', '160g', 'Tin', ['evaporated', 'milk', '160g', 'tin']],
  ['Nails 2 lb', '2lb', null, ['nails', 'lb']],
  ['Rice 5 KG bag', '5KG', 'Bag', ['rice', 'kg', 'bag']],
  ['Canned beans', null, 'Can', ['canned', 'beans']],
])('reads %s', (name, sizeText, packagingHint, tokens) => {
  expect(parseProductNameHints(name)).toEqual({ sizeText, packagingHint, tokens });
});

it.each([
  ['Food / Dairy / Milk', 'Fresh Milk 500ml', 0.883],
  ['Beverages / Soft drinks', 'Orange soft drink', 0.667],
  ['Food / Canned Food / Canned Beans', 'Baked beans in tomato sauce 400g can', 0.386],
])('scores %s for %s', (path, name, score) => {
  // Three digits let a score be off by less than 0.0005.
  expect(scoreLeafMatch(leaf(path), name, parseProductNameHints(name))).toBeCloseTo(score, 3);
});

it('takes the first of two leaves that fit alike, and none that hardly fits', () => {
  const index = indexOf('Food / Dairy / Milk', 'Food / Drinks / Milk');
  expect(classifyProductNameLocally(index, 'Fresh milk')?.leafId).toBe('Food / Dairy / Milk');
  expect(classifyProductNameLocally(index, 'Hammer')).toBeNull();
  expect(classifyProductNameLocally(index, 'm')).toBeNull();
  const drinks = { leaves: [leaf('Food / Milk'), leaf('Baby / Milk', 'baby')] };
  // The preferred channel comes first though it is listed second, and the other channel's leaf
  // still follows.
  expect(searchChannelLeaves(drinks, 'milk', 8, 'baby').map(({ id }) => id)).toEqual(['Baby / Milk', 'Food / Milk']);
});

it('walks the tree by its segments', () => {
  // The blank segment in the third path is dropped, which leaves "food" and "Dairy".
  const index = indexOf('Food / Dairy / Milk', 'Food / Bakery', 'food /  / Dairy', 'Sweets');
  // Siblings keep their letter case, so "food" and "Food" are two entries here, while the depth
  // keys below are lower-cased and gather three leaves under "0:food".
  expect(getSiblingSegments(index, [], 0)).toEqual(['food', 'Food', 'Sweets']);
  expect(getSiblingSegments(index, ['Food', 'Dairy'], 1)).toEqual(['Bakery', 'Dairy']);
  expect(index.leavesByDepthSegment.get('0:food')).toHaveLength(3);
  expect(findBestLeafForPartialPath(index, ['food'])?.name).toBe('Bakery');
  expect(findLeafByPath(index, ['FOOD', 'dairy', ' milk '])?.name).toBe('Milk');
  // A path that goes on below a leaf finds nothing, not the leaf it passes through.
  expect(findLeafByPath(index, ['Food', 'Dairy', 'Milk', 'Fresh'])).toBeNull();
  expect(['Food / Drinks / Soft drinks', 'Food / Drinks'].map((path) => leafCategoryName(leaf(path)))).toEqual([
    'Drinks',
    'Drinks',
  ]);
});

it('fills in what the name tells, and leaves what is there', () => {
  const fields = [
    { key: 'net_weight', label: 'Net weight', field_type: 'text' },
    { key: 'packaging', label: 'Packaging', field_type: 'list', enum_options: ['Bottle', 'Tin can'] },
    { key: 'maker', label: 'Brand', field_type: 'text' },
    { key: 'size', label: 'Size', field_type: 'text' },
    { key: 'volume', label: 'Litres', field_type: 'decimal' },
  ];
  // The name offers "400g", yet the size already there stays "Large".
  const values = prefillSpecValues(fields, parseProductNameHints('Beans can 400g'), { size: 'Large' });
  expect(values).toEqual({ net_weight: '400g', packaging: 'Tin can', maker: 'Beans', size: 'Large' });
});
