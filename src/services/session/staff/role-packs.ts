import { apiClient } from '@/services/api';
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

interface PackText {
  name: string;
  /** Null clears it. */
  description?: string | null;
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
  async createPack(merchantId: string, body: PackText & { role_ids: string[] }): Promise<RolePackRecord> {
    return (await apiClient.post<{ pack: RolePackRecord }>(packsPath(merchantId), body)).pack;
  },
  async updatePack(merchantId: string, packId: string, body: PackText): Promise<RolePackRecord> {
    return (await apiClient.patch<{ pack: RolePackRecord }>(packsPath(merchantId, packId), body)).pack;
  },
  async setPackItems(merchantId: string, packId: string, role_ids: string[]): Promise<RolePackRecord> {
    return (await apiClient.put<{ pack: RolePackRecord }>(packsPath(merchantId, packId, 'items'), { role_ids })).pack;
  },
  async deletePack(merchantId: string, packId: string): Promise<void> {
    await apiClient.delete(packsPath(merchantId, packId));
  },
};
