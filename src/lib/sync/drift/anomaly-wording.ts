/*
 * Puts the differences found on a till into words. The details become anomaly kinds, each kind is
 * looked up in one table, and the lists and the summary sentence are built from the entries found,
 * in the order that listAnomalyKinds gives. The banner first looks for conditions that have a
 * sentence of their own.
 */
import { type AnomalyDetails, type AnomalyKind, listAnomalyKinds } from './anomaly';

type Details = AnomalyDetails | null | undefined;

/**
 * The record type makes the compiler ask for an entry here whenever a kind is added. The verb
 * serves only the sentence about a single area.
 */
const AREAS: Record<AnomalyKind, { key: string; label: string; verb: 'is' | 'are' }> = {
  products: { key: 'products', label: 'Product list', verb: 'is' },
  inventory: { key: 'stock', label: 'Stock levels', verb: 'is' },
  location_balances: { key: 'location stock', label: 'Stock by location', verb: 'is' },
  orders: { key: 'online orders', label: 'Online orders', verb: 'are' },
  settings: { key: 'settings', label: 'Shop settings', verb: 'are' },
  pending_errors: { key: 'uploads', label: 'Pending uploads', verb: 'are' },
  verification_stale: { key: 'sync check', label: 'Sync verification', verb: 'is' },
};

const areasOf = (details: Details) => listAnomalyKinds(details).map((kind) => AREAS[kind]);

export const formatMismatchLines = (details: Details): string[] => areasOf(details).map(({ key }) => key);

export const formatMismatchAreasForDisplay = (details: Details): string[] => areasOf(details).map(({ label }) => label);

export function summarizeAreas(details: Details): string {
  // A third area is only tested for, never named: products, stock and settings together read
  // "Product list, Stock levels, and more".
  const [first, second, third] = areasOf(details);
  if (!first) return 'Some data on this till needs checking.';
  if (second && third) return `${first.label}, ${second.label}, and more on this till need checking.`;
  if (second) return `${first.label} and ${second.label} on this till need checking.`;
  // Comparing by identity works because areasOf hands out the table's own objects; copies would
  // never match.
  if (first === AREAS.products) return 'The product list on this till needs checking.';
  return `${first.label} on this till ${first.verb} different from the server.`;
}

/**
 * The order ranks the messages: failing uploads hide everything else, and a count of 0 falls
 * through. The failed query and the stale check raise the same kind, so they have to be told apart
 * here, before the summary.
 */
export function getAnomalyBannerMessage(details: Details): string {
  if (details?.pendingErrorsCount) return 'Some uploads on this till need attention.';
  if (details?.localQueryFailed) return 'This till could not check its local data.';
  if (details?.verificationStale) return 'This till has not checked its data recently.';
  return summarizeAreas(details);
}
