/*
 * Decides what an outlet can do with its products in a campaign, and words the result. A row and a
 * bulk opt-in read the typed discount with the same function and check it against the same bounds,
 * so they agree on what is valid. For a bulk opt-in the candidates are picked first, the requests
 * run in batches, and the settled outcomes are counted for the notice. Nothing is kept between
 * calls.
 */
import { payableCents } from '@/lib/money';
import { wholeNumberAtStart } from './discount-entry';

// Campaigns of the marketplace, which an outlet joins with products of its choice.

export interface MarketplaceCampaign {
  id: string;
  title: string;
  type: string;
  start_date: string;
  end_date: string;
  /**
   * When false, the campaign is paused whatever its dates say.
   */
  is_active: boolean;
  /** Whole percents, both included. */
  min_discount_percentage: number;
  max_discount_percentage: number;
}

/** One product in one campaign. */
export interface CampaignOptIn {
  /** "approved" or "rejected"; anything else still waits. */
  status: string;
  /**
   * The percent it takes part with now, against which a new entry is compared.
   */
  discount_percentage: number;
}

export interface CampaignProduct {
  id: string;
  name: string;
  sku: string | null;
  price_cents: number;
  image_url: string | null;
  image_thumbnail_url: string | null;
  /**
   * Null while the product takes no part.
   */
  subscription: CampaignOptIn | null;
  /** It takes part, though the outlet no longer sells it: all that can be done is to take it out. */
  isOffSale?: true;
}

type Bounds = Pick<MarketplaceCampaign, 'min_discount_percentage' | 'max_discount_percentage'>;

const HOT_DEALS_CAMPAIGN_TYPE = 'hot_deals';

const TYPE_LABELS = new Map([
  ['flash', 'Flash Sale'],
  ['seasonal', 'Seasonal Campaign'],
  ['weekly', 'Weekly Campaign'],
  [HOT_DEALS_CAMPAIGN_TYPE, 'Hot Deals'],
]);

/**
 * An unknown type is shown with its underscores as spaces: "back_to_school" becomes "back to
 * school".
 */
export const formatCampaignTypeLabel = (type: string): string => TYPE_LABELS.get(type) ?? type.replaceAll('_', ' ');

export type CampaignStatus = 'paused' | 'upcoming' | 'ended' | 'active';

export function getCampaignStatus(
  campaign: Pick<MarketplaceCampaign, 'is_active' | 'start_date' | 'end_date'>,
  now = Date.now(),
): CampaignStatus {
  // The switch is asked before the dates, so a paused campaign never shows as upcoming or ended.
  if (!campaign.is_active) return 'paused';
  // Both ends belong to the campaign: at the very start or end moment it is active. A date that
  // can't be read makes its comparison false, so it neither holds the campaign back nor ends it.
  if (now < Date.parse(campaign.start_date)) return 'upcoming';
  return now > Date.parse(campaign.end_date) ? 'ended' : 'active';
}

/**
 * Both tables need an entry for each status, or the lookup in the badge no longer passes the type
 * check.
 */
const STATUS_LABELS = { paused: 'Paused', upcoming: 'Upcoming', ended: 'Ended', active: 'Active' } as const;
const STATUS_TONES = { paused: 'neutral', upcoming: 'primary', ended: 'danger', active: 'success' } as const;

export function campaignStatusBadge(campaign: MarketplaceCampaign) {
  const status = getCampaignStatus(campaign);
  return { label: STATUS_LABELS[status], tone: STATUS_TONES[status] };
}

/** What can't be read as a date stands as it came. */
function formatDate(text: string): string {
  const date = new Date(text);
  if (Number.isNaN(date.getTime())) return text;
  return date.toLocaleDateString(undefined, { year: 'numeric', month: 'short', day: 'numeric' });
}

export function formatCampaignMeta(campaign: MarketplaceCampaign): string {
  const bounds = `Min ${campaign.min_discount_percentage}% / Max ${campaign.max_discount_percentage}%`;
  // Hot deals are shown as ongoing, so their dates are left out.
  if (campaign.type === HOT_DEALS_CAMPAIGN_TYPE) return `Ongoing • ${bounds} • Homepage ticker`;
  return `${formatDate(campaign.start_date)} – ${formatDate(campaign.end_date)} • ${bounds}`;
}

/**
 * Null, which stands for no usable number, is refused before comparing, since JavaScript would
 * take it for 0. A true answer also tells the compiler that the percent is a number.
 */
export const isDiscountValid = (percent: number | null, campaign: Bounds): percent is number =>
  percent !== null && percent >= campaign.min_discount_percentage && percent <= campaign.max_discount_percentage;

/** Halves go up. */
export const computeCampaignPriceCents = (priceCents: number, percent: number, currency?: string | null): number =>
  payableCents(Math.round(priceCents * (1 - percent / 100)), currency);

export const getSubscriptionStatusLabel = (status: string): string =>
  status === 'approved' ? 'Approved' : status === 'rejected' ? 'Rejected' : 'Pending approval';

/** Runs some at a time, and gives every outcome in the order of the items. */
export async function subscribeInBatches<Item, Result>(
  items: readonly Item[],
  work: (item: Item) => Promise<Result>,
  batchSize = 5,
): Promise<PromiseSettledResult<Result>[]> {
  const outcomes: PromiseSettledResult<Result>[] = [];
  // With 12 items the batches are 5, 5 and 2, and each waits until the one before has settled
  // entirely. A failure doesn't stop the rest. The async wrapper turns an error thrown before the
  // first promise into a rejected outcome as well.
  for (let start = 0; start < items.length; start += batchSize)
    outcomes.push(...(await Promise.allSettled(items.slice(start, start + batchSize).map(async (item) => work(item)))));
  return outcomes;
}

/** What a row offers, by what is typed in it and what the marketplace knows. */
export function promotionRowState(
  product: CampaignProduct,
  entry: string,
  campaign: MarketplaceCampaign,
  currency?: string | null,
) {
  const discount = wholeNumberAtStart(entry);
  // A product no longer on sale is never valid, whatever is typed, which also rules out a price
  // and an update below.
  const isValid = !product.isOffSale && isDiscountValid(discount, campaign);
  const { subscription } = product;
  // For 1999 cents at 15 percent the rounding gives 1699, which payableCents then takes with the
  // currency. An update needs an existing subscription and a different percent, so a product that
  // has not joined can't be updated.
  return {
    discount,
    isValid,
    campaignPriceCents: isValid ? computeCampaignPriceCents(product.price_cents, discount, currency) : null,
    canUpdate: subscription !== null && isValid && discount !== subscription.discount_percentage,
  };
}

/** Those of the selection that can be opted in as they are. */
export const optInCandidates = (
  products: readonly CampaignProduct[],
  selection: ReadonlySet<string>,
  entryOf: (product: CampaignProduct) => string,
  campaign: MarketplaceCampaign,
): { product: CampaignProduct; discount: number }[] =>
  products
    .filter(({ id, isOffSale }) => selection.has(id) && !isOffSale)
    .flatMap((product) => {
      const discount = wholeNumberAtStart(entryOf(product));
      // Returning a list of one or none drops the invalid entries and leaves the discount typed as
      // a number, without null.
      return isDiscountValid(discount, campaign) ? [{ product, discount }] : [];
    });

export function bulkOptInNotice(outcomes: readonly PromiseSettledResult<unknown>[]): {
  title: string;
  message: string;
} {
  // Filtering by status leaves only the rejected outcomes, which are the ones that carry a reason.
  const failures = outcomes.filter((outcome) => outcome.status === 'rejected');
  const added = outcomes.length - failures.length;
  // An empty list has no failures either, and reads "0 products opted in."
  if (failures.length === 0)
    return { title: 'Success', message: `${added} product${added === 1 ? '' : 's'} opted in.` };
  const reasons = failures.map(({ reason }) => (reason instanceof Error ? reason.message : 'Unknown error'));
  // Products often fail for the same reason, so each reason is given once, and two at most keep
  // the notice short.
  const said = [...new Set(reasons)].slice(0, 2);
  // The empty entry makes a blank line between the counts and the reasons.
  return { title: 'Partial success', message: [`${added} added, ${failures.length} failed.`, '', ...said].join('\n') };
}
