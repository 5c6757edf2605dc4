import { newId } from '@/lib/ids';
import { dollarsToCents, payableCents, unformatMoney } from '@/lib/money';
import type { TierChannel } from '../product';
import type { TierRecord } from '../tier-save';

/** A volume price while it is edited. Only what `persistedTier` gives is stored. */
export interface VolumeTierDraft extends TierRecord {
  displayOrder: number;
  clientRowId?: string;
  /** The price as typed, while that isn't a price yet. */
  unitPriceInputDraft?: string;
}

export function persistedTier(tier: VolumeTierDraft): TierRecord {
  const { id, uomId, minQuantity, maxQuantity, unitPriceCents, channel, displayOrder } = tier;
  return { id, uomId, minQuantity, maxQuantity, unitPriceCents, channel, displayOrder };
}

export function buildVolumeTierDraft(tier: {
  uomId: string;
  minQuantity: number;
  unitPrice: number;
  channel?: TierChannel;
  displayOrder?: number;
  currency?: string | null;
}): VolumeTierDraft {
  const { uomId, minQuantity, unitPrice, channel = 'both', displayOrder = 0, currency } = tier;
  const unitPriceCents = payableCents(dollarsToCents(unitPrice), currency);
  // Nothing is sold for 0: before its unit has a price, a tier waits for one.
  const isOpen = unitPriceCents > 0 ? {} : { unitPriceInputDraft: '' };
  return { uomId, minQuantity, maxQuantity: null, unitPriceCents, channel, displayOrder, ...isOpen };
}

/** The one unit and channel whose tiers an editor holds. */
export interface Ladder {
  uomId: string;
  channel: TierChannel;
}

export const finishTiers = (tiers: readonly VolumeTierDraft[], { uomId, channel }: Ladder): VolumeTierDraft[] =>
  tiers.map((tier, displayOrder) => ({
    ...tier,
    clientRowId: tier.clientRowId ?? newId(),
    uomId,
    channel,
    displayOrder,
  }));

export const formatVolumeTierPriceEditing = (cents: number): string =>
  Number.isFinite(cents) ? String(Number((cents / 100).toFixed(2))) : '0';

export type TierPriceText = { status: 'ok'; cents: number } | { status: 'incomplete' | 'invalid' };

export function parseVolumeTierPriceInput(typed: string): TierPriceText {
  const text = unformatMoney(typed).trim();
  if (/^(\d*\.)?$/.test(text)) return { status: 'incomplete' };
  if (!/^\d+(\.\d{1,2})?$/.test(text) || !Number.isFinite(Number(text))) return { status: 'invalid' };
  return { status: 'ok', cents: dollarsToCents(Number(text)) };
}

export function withTypedPrice({ unitPriceInputDraft, ...tier }: VolumeTierDraft, text: string): VolumeTierDraft {
  const price = parseVolumeTierPriceInput(text);
  return price.status === 'ok' ? { ...tier, unitPriceCents: price.cents } : { ...tier, unitPriceInputDraft: text };
}

type Range = Pick<TierRecord, 'minQuantity' | 'maxQuantity'>;

export const formatVolumeTierBreak = (min: number, max: number | null): string =>
  max === null ? `${min}+` : `${min}–${max}`;

/** Looks at quantities only: a later tier may cost more. An open-ended tier ends where the next begins. */
export function validateVolumeTierLadder(tiers: readonly Range[], label: string): string | null {
  const sorted = [...tiers].sort((a, b) => a.minQuantity - b.minQuantity);
  const range = (tier: Range) => formatVolumeTierBreak(tier.minQuantity, tier.maxQuantity);
  for (const [position, tier] of sorted.entries()) {
    const next = sorted[position + 1];
    if (!next) break;
    if (tier.minQuantity === next.minQuantity) return `${label}: two prices start at ${tier.minQuantity}+`;
    if (tier.maxQuantity !== null && tier.maxQuantity >= next.minQuantity)
      return `${label}: ${range(tier)} overlaps ${range(next)}`;
  }
  return null;
}

interface Pack {
  id: string;
  uomId?: string | null;
}

export const packPriceTierUomKey = (pack: Pack): string => pack.uomId?.trim() || pack.id;

/** A tier that was made before its pack had a unit id is keyed by the pack's row. */
export const tierBelongsToPack = (key: string, pack: Pack): boolean =>
  key === packPriceTierUomKey(pack) || key === pack.id;
