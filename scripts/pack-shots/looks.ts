/*
 * Chooses a pack's shape and colours from the words in a product's name. `lookOf` tries the name
 * against two ordered tables, where the first pattern that fits wins, so a narrow pattern has to
 * stand before a wider one. A name that fits no shape becomes a box, and one that fits no colour
 * gets one worked out from its letters, so it looks the same on each run.
 */
import type { Shape } from './shapes';

/** The pack, its dark trim, and the accent on its label. */
export type Colours = readonly [body: string, trim: string, accent: string];

/**
 * `satisfies` checks each entry as three colours but keeps the keys, so that `COLOURS` can't name
 * a colour that isn't here.
 */
const C = {
  red: ['#d92d27', '#8f1613', '#ffcf3f'],
  orange: ['#f58220', '#b4500a', '#ffe9a8'],
  gold: ['#f5b921', '#a8590c', '#d92d27'],
  lime: ['#8cc63f', '#3f7d1c', '#fff06a'],
  green: ['#1d9a55', '#0c5c31', '#ffd84a'],
  teal: ['#14a5a0', '#0a615f', '#ffe08a'],
  sky: ['#5cb8ee', '#1666b0', '#ffffff'],
  blue: ['#1f62c9', '#12367a', '#ffcf3f'],
  purple: ['#7d4bc2', '#48238a', '#ffb8dd'],
  pink: ['#f0719f', '#ad2a60', '#fff1c9'],
  brown: ['#7a4526', '#42210f', '#f3b64a'],
  cola: ['#3b1d14', '#c4201b', '#ffffff'],
  cream: ['#eedcb4', '#9a5b1e', '#1d9a55'],
  black: ['#30343c', '#14161a', '#f5b921'],
} satisfies Record<string, Colours>;

/** The first that fits the name holds. */
const SHAPES: readonly [RegExp, Shape][] = [
  [/tomatoes|onions|oranges|loose|fresh pepper/i, 'bowl'],
  [/^eggs/i, 'eggs'],
  [/ bread/i, 'loaf'],
  [/toilet roll|kitchen towel|tape$|washing line/i, 'roll'],
  [/bucket|basin/i, 'bucket'],
  [/book|copy paper|envelopes/i, 'book'],
  [
    /airtime|batteries|charger|cable|earphones|power bank|torch|padlock|brush|comb|pen$|pencil|marker|shaving|glue|bulb/i,
    'card',
  ],
  [/sardines|tuna|corned|luncheon|margarine|Hilltop butter|cheese/i, 'flatTin'],
  [/honey|jam|butter|mayonnaise|coffee$|jelly|hair food|yoghurt|relaxer/i, 'jar'],
  [/ paste$|mackerel in|baked beans|milk powder|evaporated|condensed|baby milk|cocoa|malt drink|baking powder/i, 'tin'],
  [/energy|malt$|spray|freshener|coconut water|deodorant|scouring/i, 'can'],
  [/vegetable oil|palm oil|bleach|softener|cleaner|jerrycan/i, 'jug'],
  [/juice|calf/i, 'carton'],
  [/sachet/i, 'sachet'],
  [
    /star$|water| oil$|sauce|ketchup|vinegar|bissap|beer|squash|liquid|lotion|gel|shampoo|wash$|sanitiser|bottle|flavour/i,
    'bottle',
  ],
  [/soap|chocolate|gum|biscuits|shortbread|spaghetti|foil|film|eraser|matches/i, 'bar'],
  [
    /noodles|chips|popcorn|sweets|toffees|roasted|mix$|yeast|powder$|dried (?!maize)|pepper|leaves|wipes|frozen|herring|sausages/i,
    'sachet',
  ],
  [/rice|gari|maize|beans|groundnuts|flour|sugar$|salt|charcoal|nappies|macaroni|couscous|bags$(?<!tea bags)/i, 'sack'],
];

/**
 * The order matters here too: "corned" has to be met before "corn", and "vegetable oil" before
 * "vegetable".
 */
const COLOURS: readonly [RegExp, keyof typeof C][] = [
  [/kola/i, 'cola'],
  [/orange|mango|carrot/i, 'orange'],
  [/lemon|lime/i, 'lime'],
  [/bissap|onions/i, 'purple'],
  [/tomato|ketchup|pepper sauce|chilli|palm oil|corned|sausages/i, 'red'],
  [/water|salt|white sugar|wipes|soft cloud/i, 'sky'],
  [/vegetable oil|groundnut oil|honey|pineapple|margarine|yellow|corn|plantain|maize|curry|chicken|golden/i, 'gold'],
  [/choco|coffee|malt|brown|soy sauce|peanut|toffees/i, 'brown'],
  [/cocoa|mint|pine |thyme|bay|jasmine|vegetable|pepper$(?<=fresh pepper)/i, 'green'],
  [/evaporated|anchor|brilliant|bleach/i, 'blue'],
  [/black|charcoal|lightning|batteries/i, 'black'],
  [/baby|lady|icing|yoghurt/i, 'pink'],
  [/gari|flour|loose|mayonnaise|shea|oats|beans$/i, 'cream'],
];
/**
 * The remainder in `lookOf` points into this list, so a change of its length or order recolours
 * products that no pattern fits.
 */
const ANY = [C.teal, C.red, C.blue, C.orange, C.green, C.purple, C.pink, C.gold];

/**
 * The result is spread into the argument of `drawPackShot`, so its keys must stay those of
 * `PackShot`.
 */
export function lookOf(name: string): { shape: Shape; colours: Colours } {
  const named = COLOURS.find(([pattern]) => pattern.test(name))?.[1];
  // The remainder keeps the sum small and exact. For "Ab" it is 65 * 31 + 98 = 2113, and 2113 % 8
  // = 1 picks red.
  const chance = [...name].reduce((sum, letter) => (sum * 31 + letter.charCodeAt(0)) % 9973, 0);
  return {
    shape: SHAPES.find(([pattern]) => pattern.test(name))?.[1] ?? 'box',
    colours: named ? C[named] : (ANY[chance % ANY.length] ?? C.teal),
  };
}
