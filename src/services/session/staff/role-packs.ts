import { newId } from '@/lib/ids';
import { type Changes, withListChange } from '@/lib/values/changes';
import { apiClient, underKey } from '@/services/api';
import { pathOf } from './session-call';

/** A job, or a micro-role: a few rights that a pack can stack on top of any job. */
export interface RoleRecord {
  id: string;
  role_key: string;
  display_name: string;
  /** "micro" for a micro-role; anything else is a job. */
  role_kind: string;
  sort_order?: number | null;
}

export interface RolePackRecord {
  id: string;
  name: string;
  description: string | null;
  items: Pick<RoleRecord, 'id' | 'role_key' | 'display_name'>[];
}

export interface PackFields {
  name: string;
  /** Null clears it. */
  description?: string | null;
  role_ids: readonly string[];
}

const packsPath = (merchantId: string, ...parts: string[]) => pathOf('merchants', merchantId, 'role-packs', ...parts);

/** An organisation's jobs, and the packs of rights that it gives on top of them. They live on the server alone. */
export const rolePackService = {
  async listRoles(merchantId: string): Promise<RoleRecord[]> {
    const { roles } = await apiClient.get<{ roles?: RoleRecord[] }>(pathOf('merchants', merchantId, 'roles'));
    return roles ?? [];
  },
  async listPacks(merchantId: string): Promise<RolePackRecord[]> {
    const { packs } = await apiClient.get<{ packs?: RolePackRecord[] }>(packsPath(merchantId));
    return packs ?? [];
  },
  async createPack(merchantId: string, body: PackFields, key = newId()): Promise<RolePackRecord> {
    return (await apiClient.post<{ pack: RolePackRecord }>(packsPath(merchantId), body, underKey(key))).pack;
  },
  /** What a pack allows is sent whole: a right that somebody has taken out of it since stays out. */
  async updatePack(merchantId: string, packId: string, changes: Changes<PackFields>): Promise<void> {
    const { role_ids: ticked, ...text } = changes;
    if (Object.keys(text).length > 0) await apiClient.patch(packsPath(merchantId, packId), text);
    if (!ticked) return;
    const now = (await this.listPacks(merchantId)).find(({ id }) => id === packId);
    const held = now?.items.map(({ id }) => id) ?? [];
    await apiClient.put(packsPath(merchantId, packId, 'items'), { role_ids: withListChange(held, ticked) });
  },
  async deletePack(merchantId: string, packId: string): Promise<void> {
    await apiClient.delete(packsPath(merchantId, packId));
  },
};
