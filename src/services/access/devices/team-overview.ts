import { readTeamDevice, type TeamDeviceEntry } from '@/lib/devices/team-device';
import { isRecord } from '@/lib/values/guards';
import { apiClient } from '@/services/api';
import { devicesPath } from './paths';

export const loadTeamDeviceOverview = (storeId: string): Promise<unknown> =>
  apiClient.get(devicesPath(storeId, '/overview'));

/** The outlet's phones of the last week, as the page shows them. */
export async function listTeamDevices(storeId: string): Promise<TeamDeviceEntry[]> {
  const answer = await loadTeamDeviceOverview(storeId);
  const devices = isRecord(answer) ? answer.data : answer;
  return Array.isArray(devices) ? devices.flatMap((device) => readTeamDevice(device) ?? []) : [];
}
