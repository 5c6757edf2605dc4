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
  lines: BagStockLine[];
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
  if (own) return { van: own, choices: [], lines: await listLocalBagStockByLocationId(storeId, own.id) };
  const choices = seesAll ? await listLocalAgentBagLocations(storeId) : [];
  const van = choices.find((choice) => choice.id === chosenId) ?? choices[0] ?? null;
  return { van, choices, lines: van ? await listLocalBagStockByLocationId(storeId, van.id) : [] };
}
