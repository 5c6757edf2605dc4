/*
 * Works out which switches a unit shows, their positions, and why one can't be moved. Two kinds of
 * obstacle are kept apart: a lock, such as being offline, freezes a switch, while a reason, such
 * as a paused product, stops it from being turned on but lets it be turned off. Both are picked
 * from ordered lists in which the first that applies wins. The outlet's view lets its own choices
 * go before the catalog's; the catalog's view reads the rule first and then the unit.
 */
import { type CatalogUnitRule, listingUnitOf, type OutletListing, type WorkspaceUnit } from './data';

export const REASON = {
  offline: 'Go online to change these switches.',
  asking: 'Looking up what you may change…',
  noPermissionStore: 'Only business owners and admins can change outlet units.',
  noPermissionCatalog: 'You need permission to edit this product.',
  paused: 'Product is paused.',
  notListed: 'Not listed at this outlet.',
  catalogNoSell: 'The catalog does not sell this unit.',
  outletOff: 'Turn availability on first.',
  controlsOff: 'In-store switches are not turned on for this outlet.',
  noRules: 'Unit settings could not be loaded.',
  noOutletData: 'Outlet settings are not on this device yet.',
} as const;

const LABELS = { sell: 'Availability', pos: 'In store', online: 'Online', fractions: 'Fractions' } as const;

export type SwitchKey = keyof typeof LABELS;

export interface OverviewSwitch {
  key: SwitchKey;
  label: string;
  value: boolean;
  disabled: boolean;
  /**
   * May be set while the switch is still enabled, namely when it is on and no lock applies.
   */
  reason?: string;
  /** The outlet has no choice of its own, and follows the catalog. */
  inherited?: boolean;
  note?: string;
}

export interface SwitchSetting {
  unit: WorkspaceUnit;
  rule: CatalogUnitRule | undefined;
  productActive: boolean;
  online: boolean;
  /** Null until the server has said so. */
  canEdit: boolean | null;
  /**
   * Missing counts as not allowed.
   */
  canEditFractions?: boolean;
}

/**
 * The order of the arguments is the order of priority.
 */
const firstReason = (...reasons: (string | false | undefined)[]) => reasons.find(Boolean) || undefined;

/** A lock holds the switch as it is. A mere reason keeps it from being turned on, never from being turned off. */
const switchOf = (key: SwitchKey, value: boolean, lock?: string, reason?: string): OverviewSwitch => ({
  key,
  label: LABELS[key],
  value,
  disabled: Boolean(lock || (!value && reason)),
  reason: lock ?? reason,
});

/**
 * Fractions are allowed unless the rule says false, or the unit does where the rule is silent.
 */
export const allowsFractions = (unit: Pick<WorkspaceUnit, 'is_fractional'>, rule?: CatalogUnitRule): boolean =>
  (rule?.is_fractional ?? unit.is_fractional) !== false;

function fractionsSwitch({ unit, rule }: SwitchSetting, lock: string | undefined): OverviewSwitch {
  const value = allowsFractions(unit, rule);
  const note = value && rule?.has_fractional_stock ? 'Some stock is already in fractions.' : undefined;
  return { ...switchOf('fractions', value, lock), note };
}

export function outletSwitches(setting: SwitchSetting, listing: OutletListing | undefined): OverviewSwitch[] {
  const { unit, rule, productActive, online, canEdit, canEditFractions } = setting;
  const own = listingUnitOf(listing, unit.uom_id);
  const catalogSells = unit.allow_selling !== false;
  // A unit that the outlet has no row for counts as available, but never one that the catalog
  // doesn't sell.
  const isAvailable = (own?.is_active ?? true) && catalogSells;
  const inStore = isAvailable && (own?.pos_override ?? own?.pos_enabled ?? unit.pos_enabled ?? true);
  const onWeb =
    isAvailable && (own?.marketplace_override ?? own?.marketplace_enabled ?? unit.marketplace_enabled ?? true);

  const offline = !online && REASON.offline;
  // "Asking" has to come before the missing right, because a canEdit of null would pass that test
  // too.
  const lock = firstReason(
    offline,
    canEdit === null && REASON.asking,
    !canEdit && REASON.noPermissionStore,
    !listing && REASON.noOutletData,
  );
  // Outlets without channel controls lose just the in-store switch; the online one uses the
  // general lock.
  const inStoreLock = firstReason(lock, !listing?.channel_controls_active && REASON.controlsOff);
  // Fractions are a setting of the catalog's rule, so they need their own right and the rule's
  // token, not a listing.
  const fractionsLock = firstReason(
    offline,
    !canEditFractions && REASON.noPermissionCatalog,
    !rule?.snapshot_token && REASON.noRules,
  );
  const listingReason = firstReason(
    !listing?.listed && REASON.notListed,
    !productActive && REASON.paused,
    !catalogSells && REASON.catalogNoSell,
  );
  // A unit that the catalog doesn't sell is also unavailable. Putting the listing's reasons first
  // names that cause instead of telling the user to turn availability on.
  const channelReason = firstReason(listingReason, !isAvailable && REASON.outletOff);
  return [
    switchOf('sell', isAvailable, lock, listingReason),
    { ...switchOf('pos', inStore, inStoreLock, channelReason), inherited: own?.pos_override == null },
    { ...switchOf('online', onWeb, lock, channelReason), inherited: own?.marketplace_override == null },
    fractionsSwitch(setting, fractionsLock),
  ];
}

export function catalogSwitches(setting: SwitchSetting): OverviewSwitch[] {
  const { unit, rule, productActive, online, canEdit } = setting;
  const sells = (rule?.allow_selling ?? unit.allow_selling) !== false;
  // No separate "asking" here: a canEdit of null shows as a missing permission.
  const lock = firstReason(!online && REASON.offline, !canEdit && REASON.noPermissionCatalog, !rule && REASON.noRules);
  // Not passed to the fractions switch, which can thus be turned on while the product is paused.
  const reason = firstReason(!productActive && REASON.paused, !sells && REASON.catalogNoSell);
  return [
    switchOf('pos', sells && (rule?.pos_enabled ?? unit.pos_enabled ?? true), lock, reason),
    switchOf('online', sells && (rule?.marketplace_enabled ?? unit.marketplace_enabled ?? true), lock, reason),
    fractionsSwitch(setting, lock),
  ];
}
