/*
 * Builds what is sent when someone flips a switch or edits a unit's selling options. A catalog
 * switch becomes a change to one flag of the unit's rule, tied to that rule's token. An outlet
 * switch takes a longer path: the unit becomes a draft, the choice is set on the draft, and the
 * draft is turned into a whole option row, so the outlet's other choices and its price travel with
 * it.
 */
import { dollarsToCents, typedAmount } from '@/lib/money';
import type { CatalogUnitRule, OutletListingUnit, SellOptionUnit, UnitRuleChange, WorkspaceUnit } from './data';
import type { SwitchKey } from './switches';

export function buildCatalogSwitchChange(
  rule: CatalogUnitRule | undefined,
  key: SwitchKey,
  next: boolean,
): UnitRuleChange | null {
  // Without a token there is nothing to tie the change to, so the caller gets null and has to
  // handle it.
  if (!rule?.snapshot_token) return null;
  const change = { product_id: rule.product_id, uom_id: rule.uom_id, expected_token: rule.snapshot_token };
  if (key === 'pos') return { ...change, pos_enabled: next };
  return key === 'online' ? { ...change, marketplace_enabled: next } : { ...change, is_fractional: next };
}

type DraftSource = Pick<OutletListingUnit, 'uom_id' | 'is_active'> & Partial<OutletListingUnit>;

/** One unit at one outlet while it is edited, its price as typed. */
export type SellOptionDraft<Unit extends DraftSource = DraftSource> = Unit & {
  price_ghs: string;
  catalog_pos?: boolean;
};

/**
 * Once the outlet has an override, pos_enabled may show that override and not the catalog's value,
 * so the answer is undefined.
 */
export const catalogPosFromUnit = (unit: DraftSource): boolean | undefined =>
  unit.catalog_pos_enabled ?? (unit.pos_override == null ? unit.pos_enabled : undefined);

export const draftFromUnit = <Unit extends DraftSource>(unit: Unit): SellOptionDraft<Unit> => ({
  ...unit,
  price_ghs: unit.sell_price_cents == null ? '' : (unit.sell_price_cents / 100).toFixed(2),
  catalog_pos: catalogPosFromUnit(unit),
});

export const effectivePosAfterChoice = (draft: SellOptionDraft, choice: boolean | null) => choice ?? draft.catalog_pos;

/**
 * Text that gives no finite amount, or a negative one, becomes null. Zero is accepted.
 */
function typedCents(text: string): number | null {
  const amount = typedAmount(text);
  return Number.isFinite(amount) && amount >= 0 ? dollarsToCents(amount) : null;
}

export function buildStoreSellOptionUnits(
  drafts: readonly SellOptionDraft[],
  { channelControlsActive }: { channelControlsActive: boolean },
): SellOptionUnit[] {
  // With channel controls off, pos_enabled is left out of the row altogether, which differs from
  // sending null.
  return drafts.map((draft) => ({
    uom_id: draft.uom_id,
    is_active: draft.is_active,
    marketplace_enabled: draft.marketplace_override ?? null,
    ...(channelControlsActive && { pos_enabled: draft.pos_override ?? null }),
    sell_price_cents: typedCents(draft.price_ghs),
  }));
}

/** A choice that equals the catalog's is sent as "follow the catalog". */
export function buildStoreSwitchPayload(change: {
  unit: WorkspaceUnit;
  listingUnit?: OutletListingUnit;
  key: SwitchKey;
  next: boolean;
  channelControlsActive: boolean;
}): SellOptionUnit[] {
  const { unit, listingUnit, key, next } = change;
  // A unit that the outlet has no row for starts as available, without overrides or a price.
  const draft: SellOptionDraft = draftFromUnit(
    listingUnit ?? { uom_id: unit.uom_id, is_active: true, catalog_pos_enabled: unit.pos_enabled },
  );
  // With the catalog on and the outlet off, switching on equals the catalog and sets null. If the
  // catalog's value is unknown, the choice is kept as it is.
  if (key === 'sell') draft.is_active = next;
  else if (key === 'pos') draft.pos_override = next === draft.catalog_pos ? null : next;
  else draft.marketplace_override = next === (unit.marketplace_enabled ?? true) ? null : next;
  return buildStoreSellOptionUnits([draft], change);
}

/** After the outlet's channel controls were switched on and its units read again: unsaved edits survive. */
export function mergeStoreChannelState<Unit extends DraftSource>(
  previousDrafts: readonly SellOptionDraft<Unit>[],
  serverUnits: readonly Unit[],
): SellOptionDraft<Unit>[] {
  // The server's list decides which units remain: a draft whose unit is gone disappears, and a new
  // unit gets a fresh draft.
  return serverUnits.map((unit) => {
    const fresh = draftFromUnit(unit);
    const previous = previousDrafts.find(({ uom_id }) => uom_id === unit.uom_id);
    if (!previous) return fresh;
    const catalog_pos = fresh.catalog_pos ?? previous.catalog_pos;
    // The previous draft goes first to keep its edits; the two fields after it are worked out
    // again, the outlet's override before the catalog's value.
    return { ...previous, catalog_pos, pos_enabled: previous.pos_override ?? catalog_pos ?? unit.pos_enabled };
  });
}
