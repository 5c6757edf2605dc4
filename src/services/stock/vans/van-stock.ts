import { resolveAssignedFieldStockId } from '@/lib/field/field-selling';
import {
  type BagLocation,
  type BagStockLine,
  fetchMyAgentBag,
  getLocalAgentBagLocation,
  listLocalAgentBagLocations,
  listLocalBagStock,
  listLocalBagStockByLocationId,
} from '../agent-bag-service';

type Van = Omit<BagLocation, 'code'>;

export interface VanStock {
  van: Van | null;
  /** For somebody who looks after all vans and has none. */
  choices: Van[];
  lines: BagStockLine[];
}

/** The rep's own van. Undefined where the server said nothing: then what is kept here counts. */
export async function refreshOwnVan(storeId: string): Promise<Van | null | undefined> {
  try {
    return (await fetchMyAgentBag(storeId, { suppressPermissionDenied: true }))?.bag;
  } catch (error) {
    console.warn('[FieldStock] The server didn’t answer', error);
    return undefined;
  }
}

export async function loadVanStock(asked: {
  storeId: string;
  userId: string;
  seesAll: boolean;
  chosenId: string | null;
  /** What `refreshOwnVan` answered. */
  remote: Van | null | undefined;
}): Promise<VanStock> {
  const { storeId, userId, seesAll, chosenId, remote } = asked;
  const local = await getLocalAgentBagLocation(storeId, userId);
  const remoteBagId = remote === undefined ? undefined : (remote?.id ?? null);
  const id = resolveAssignedFieldStockId({ remoteBagId, localBagId: local?.id });
  if (id) {
    const name = remote?.name ?? local?.name ?? null;
    return { van: { id, name }, choices: [], lines: await listLocalBagStock(storeId, userId) };
  }
  const choices = seesAll ? await listLocalAgentBagLocations(storeId) : [];
  const van = choices.find((choice) => choice.id === chosenId) ?? choices[0] ?? null;
  return { van, choices, lines: van ? await listLocalBagStockByLocationId(storeId, van.id) : [] };
}
