import type { StoreChoice } from '@/lib/session/store-choice';
import type { StoreAudience } from '@/lib/settings/store-audience';
import { authService } from '@/services/access/auth';
import { filterStoresByDeviceAllowlist, getLocalDeviceAllowlist } from '@/services/access/auth/device-allowlist';
import { type BootstrapMetadata, storeService } from '@/services/sync/store';

/** An outlet that the person may open, as lists of outlets show it. */
export interface OutletRow {
  id: string;
  name: string;
  /** The person's job there. */
  role: string;
  orgRole: 'admin' | null;
  merchantId: string | null;
  storeCode: string | null;
  logoUrl: string | null;
  phone: string | null;
  target: StoreAudience[];
  /** The membership to sign in with, while nobody is signed in. */
  memberId: string | null;
  /** The last snapshot on this device; null when the outlet's data isn't here and has to be downloaded first. */
  snapshot: BootstrapMetadata | null;
}

const allowed = (rows: OutletRow[]) => [...filterStoresByDeviceAllowlist(rows, getLocalDeviceAllowlist())];

/** The outlet's own row can be here long before its data, so only a snapshot counts. */
async function readSnapshot(storeId: string): Promise<BootstrapMetadata | null> {
  const { available, metadata } = await storeService.getLocalStoreStatus(storeId);
  return available ? metadata : null;
}

export async function listOutletsFromServer(): Promise<OutletRow[]> {
  const outlets = await authService.getUserStores();
  return allowed(
    await Promise.all(
      outlets.map(async ({ id, name, role, orgRole, merchantId, storeCode, logoUrl, phone, target }) => ({
        ...{ id, name, role, orgRole, merchantId, storeCode, logoUrl, phone, target },
        memberId: null,
        snapshot: await readSnapshot(id),
      })),
    ),
  );
}

export async function listOutletsOnDevice(): Promise<OutletRow[]> {
  const outlets = await storeService.listCachedStores();
  return allowed(
    outlets.map(({ id, name, role, merchantId, storeCode, logoUrl, target, metadata }) => ({
      ...{ id, role, merchantId, storeCode, logoUrl, target },
      name: name ?? 'Store',
      orgRole: null,
      phone: null,
      memberId: null,
      snapshot: metadata,
    })),
  );
}

/** The outlets of a passcode that opens several, dressed with what this device knows of them. */
export async function listChosenOutlets(choices: readonly StoreChoice[]): Promise<OutletRow[]> {
  const known = new Map((await storeService.listCachedStores()).map((outlet) => [outlet.id, outlet]));
  return Promise.all(
    choices.map(async ({ storeId, name, role, memberId, logoUrl }) => ({
      ...{ id: storeId, name, role, memberId },
      logoUrl: logoUrl ?? known.get(storeId)?.logoUrl ?? null,
      target: known.get(storeId)?.target ?? [],
      orgRole: null,
      merchantId: null,
      storeCode: null,
      phone: null,
      snapshot: await readSnapshot(storeId),
    })),
  );
}
