/*
 * Fetches an outlet's device overview and turns it into a list ordered by how urgent each device's
 * issue is. The raw answer can also be had alone, without reading or sorting.
 */
import { deviceStatusSeverity, readTeamDevice, type TeamDeviceEntry } from '@/lib/devices/team-device';
import { isRecord } from '@/lib/values/guards';
import { apiClient } from '@/services/api';
import { devicesPath } from './paths';

export const loadTeamDeviceOverview = (storeId: string): Promise<unknown> =>
  apiClient.get(devicesPath(storeId, '/overview'));

/**
 * The position is the rank: "bad" is 0 and "clear" is 3, so a "warn" minus a "bad" gives 1 and the
 * bad one goes first.
 */
const URGENCY = ['bad', 'warn', 'silent', 'clear'];

/** The outlet's phones of the last week, those in trouble first. */
export async function listTeamDevices(storeId: string): Promise<TeamDeviceEntry[]> {
  const answer = await loadTeamDeviceOverview(storeId);
  // The list may come bare or under `data`.
  const devices = isRecord(answer) ? answer.data : answer;
  // A device that can't be read gives an empty array, which flatMap drops.
  const entries = Array.isArray(devices) ? devices.flatMap((device) => readTeamDevice(device) ?? []) : [];
  const urgencyOf = ({ issue }: TeamDeviceEntry) => URGENCY.indexOf(deviceStatusSeverity(issue.tone));
  // Sorting in place is harmless, as flatMap made a new array. Devices of equal rank keep the
  // server's order.
  return entries.sort((a, b) => urgencyOf(a) - urgencyOf(b));
}
