/*
 * Writes five demo campaigns with dates counted from now, then offers up to four of the shop's
 * products to the first one.
 */
import { CAMPAIGNS, OPT_INS } from '../calls/catalog/promotions';
import { DAY, type Shop, type Trade } from './trade';

/**
 * The from and to are days relative to now: -4 to 12 is running, 3 to 4 still lies ahead, and -16
 * to -9 is over.
 */
const CAMPAIGN_STORIES = [
  { title: 'New Year specials', type: 'seasonal', from: -4, to: 12, least: 5, most: 40 },
  { title: 'Friday flash', type: 'flash', from: 3, to: 4, least: 10, most: 50 },
  { title: 'Hot Deals', type: 'hot_deals', from: -60, to: 300, least: 5, most: 30 },
  { title: 'Pantry week', type: 'weekly', from: -16, to: -9, least: 5, most: 25 },
  { title: 'Back to school', type: 'seasonal', from: -2, to: 30, least: 5, most: 35, isPaused: true },
];

/** Campaigns in every state, one of them with products of the shop. */
export function runCampaigns({ write, random }: Trade, { outlet, products }: Shop, now: Date): void {
  const dayAt = (days: number) => new Date(now.getTime() + days * DAY).toISOString();
  const [first] = CAMPAIGN_STORIES.map(({ title, type, from, to, least, most, isPaused }) =>
    write.put(CAMPAIGNS, {
      id: random.id(),
      title,
      type,
      start_date: dayAt(from),
      end_date: dayAt(to),
      is_active: !isPaused,
      min_discount_percentage: least,
      max_discount_percentage: most,
    }),
  );
  // Takes products 0, 3, 6 and 9 at 10, 15, 20 and 25 percent, which fits the 5 to 40 of the first
  // campaign. A shop with fewer products gets fewer opt-ins.
  for (const [index, status] of ['approved', 'approved', 'rejected', 'pending'].entries()) {
    const product = products[index * 3];
    if (!first || !product) continue;
    const key = { campaign_id: String(first.id), store_id: outlet.id, product_id: String(product.id) };
    write.put(OPT_INS, { ...key, id: Object.values(key).join(':'), status, discount_percentage: 10 + index * 5 });
  }
}
