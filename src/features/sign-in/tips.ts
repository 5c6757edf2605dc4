/**
 * Holds the tips and deals them out. The texts are kept by category and flattened into `TIPS` when
 * the module loads; the functions read from that one shared list, in random order, by a single
 * random pick or by category. A rotation adds state of its own: a shuffled pile that is used up
 * before it is filled again.
 */
type TipCategory = 'productivity' | 'business' | 'inventory' | 'sales' | 'customer' | 'fun';

export interface Tip {
  /** One line that begins with its icon. */
  text: string;
  category: TipCategory;
  icon: string;
}

const TIPS_BY_CATEGORY: Readonly<Record<TipCategory, readonly (readonly [icon: string, text: string])[]>> = {
  productivity: [
    ['⚡', 'Scan the barcode: it is faster than any search.'],
    ['⏸️', 'Customer forgot the rice? Park the sale and serve the next one.'],
    ['🔎', 'Search by a part of the name: nobody has to type all of it.'],
    ['📶', 'No network? Keep selling. Everything is sent when it is back.'],
    ['🔋', 'Charge the till overnight, and the morning rush is yours.'],
  ],
  business: [
    ['📊', 'Look at the day before you close: five minutes now save an hour on Sunday.'],
    ['💵', 'Count the drawer at the same time every day.'],
    ['🧾', 'Write down every expense, even the taxi.'],
    ['🏦', 'Keep the shop’s money and your own apart.'],
    ['🎯', 'Pick one number to improve this week, and tell the team.'],
  ],
  inventory: [
    ['📦', 'Count one shelf a day instead of the whole shop once a year.'],
    ['🔔', 'Set a low-stock level for what must never run out.'],
    ['🥛', 'First in, first out: put new stock behind the old.'],
    ['🏷️', 'A clear shelf label answers a question before it is asked.'],
    ['🚚', 'Check a delivery against the note while the driver is still there.'],
  ],
  sales: [
    ['🛒', 'Place what goes together side by side: tea, sugar, milk.'],
    ['💬', '"Anything else?" is the cheapest advertisement there is.'],
    ['📐', 'Offer the carton price when somebody takes six.'],
    ['⭐', 'Put your best seller where people wait.'],
    ['🕐', 'Know your busiest hour and have two people at the till.'],
  ],
  customer: [
    ['😊', 'Greet by name: the customer list remembers it for you.'],
    ['🤝', 'Agree on the day of payment before goods leave on credit.'],
    ['📱', 'Take the phone number with the first order, not the tenth.'],
    ['🙏', 'A quick apology keeps a customer, a long excuse loses one.'],
    ['🎁', 'Thank your ten best customers once a year.'],
  ],
  fun: [
    ['🥨', 'The first thing ever sold by barcode was a pack of chewing gum, in 1974.'],
    ['🛍️', 'The shopping trolley was invented in 1937. At first, nobody wanted to push one.'],
    ['🧮', 'The first cash register was made to stop staff from stealing.'],
    ['🐚', 'In much of West Africa, cowrie shells were once small change.'],
    ['🧾', 'The oldest known receipts are clay tablets, some 5,000 years old.'],
    ['🍫', 'Every fifth cocoa bean in the world or so comes from Ghana.'],
    ['🪙', 'Before paper bags, shopkeepers folded a cone from old newspaper.'],
    ['⏰', 'People walk more slowly through a shop that plays slow music.'],
  ],
};

/**
 * Sets the order of `TIPS`. A category left out here would still compile, but its tips would be
 * missing from the list.
 */
const CATEGORIES: readonly TipCategory[] = ['productivity', 'business', 'inventory', 'sales', 'customer', 'fun'];

/**
 * Five categories of 5 and one of 8 make 33. The icon goes in front of the text and also into its
 * own field.
 */
export const TIPS: readonly Tip[] = CATEGORIES.flatMap((category) =>
  TIPS_BY_CATEGORY[category].map(([icon, text]) => ({ text: `${icon} ${text}`, category, icon })),
);

/**
 * `sort` works in place, so it gets a copy; otherwise a shuffle would reorder the shared `TIPS`.
 */
const shuffled = () => [...TIPS].sort(() => 0.5 - Math.random());

/**
 * No entry comes twice, as this is a cut of one shuffled copy. A `count` of 40 gives 33 tips, and
 * 0 gives none.
 */
export function getRandomTips(count: number): Tip[] {
  return shuffled().slice(0, count);
}

export function getRandomTip(): Tip {
  const tip = TIPS[Math.floor(Math.random() * TIPS.length)];
  // `Math.random` stays below 1, so the index runs from 0 to 32; 0.5 gives 16. Only an empty list
  // ends here.
  if (!tip) throw new Error('There are no tips');
  return tip;
}

/**
 * Takes any string: one that is no category gives an empty list, not an error.
 */
export function getTipsByCategory(category: string): Tip[] {
  return TIPS.filter((tip) => tip.category === category);
}

/** Each call of the returned function gives another tip, until all have been shown. */
export function createTipRotation(): () => Tip {
  let left: Tip[] = [];
  return () => {
    // With 33 tips, the 34th call shuffles a new pile. Each rotation has its own, so two of them
    // don't use up each other's tips.
    if (left.length === 0) left = shuffled();
    // `pop` may return undefined as far as the types know; after the refill that happens only if
    // `TIPS` is empty, and then `getRandomTip` throws.
    return left.pop() ?? getRandomTip();
  };
}
