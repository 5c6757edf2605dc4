import { formatStockFigure } from '@/lib/quantities';
import { getPackagingByProductLocal } from '@/services/catalog/units/packaging';
import {
  type BagLocation,
  type BagStockLine,
  fetchMyAgentBag,
  getLocalAgentBagLocation,
  listLocalAgentBagLocations,
  listLocalBagStockByLocationId,
} from '../agent-bag-service';

type Van = Omit<BagLocation, 'code'>;

export interface VanStock {
  van: Van | null;
  /** For somebody who looks after all vans and has none. */
  choices: Van[];
  lines: VanLine[];
}

export interface VanLine extends BagStockLine {
  /** "1 ctn · 5 pc" of a stock unit that is broken down, else its number. */
  heldLabel: string;
}

export async function listVanLines(storeId: string, vanId: string): Promise<VanLine[]> {
  const lines = await listLocalBagStockByLocationId(storeId, vanId);
  const packs = await getPackagingByProductLocal(lines.map((line) => line.product_id));
  return lines.map((line) => ({
    ...line,
    heldLabel: formatStockFigure(line.quantity_base, packs.get(line.product_id) ?? []),
  }));
}

/** Asks the server which van the rep has, and what is in it; `loadVanStock` then reads it here. */
export async function refreshOwnVan(storeId: string): Promise<void> {
  await fetchMyAgentBag(storeId, { suppressPermissionDenied: true }).catch((error) =>
    console.warn('[FieldStock] The server didn’t answer', error),
  );
}

export async function loadVanStock(asked: {
  storeId: string;
  userId: string;
  seesAll: boolean;
  chosenId: string | null;
}): Promise<VanStock> {
  const { storeId, userId, seesAll, chosenId } = asked;
  const own = await getLocalAgentBagLocation(storeId, userId);
  if (own) return { van: own, choices: [], lines: await listVanLines(storeId, own.id) };
  const choices = seesAll ? await listLocalAgentBagLocations(storeId) : [];
  const van = choices.find((choice) => choice.id === chosenId) ?? choices[0] ?? null;
  return { van, choices, lines: van ? await listVanLines(storeId, van.id) : [] };
}
