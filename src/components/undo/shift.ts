import { useLocalData } from '@/components/data';
import { findOpenDutySession } from '@/services/field';

/** A sales rep's shift is the day that they have started. It began by this phone's clock, as `created_at` of their sales goes. */
export const readShiftStart = async (storeId: string, userId: string): Promise<string | null> =>
  (await findOpenDutySession(storeId, userId))?.checkin_at ?? null;

export function useShiftStart(storeId: string | undefined, userId: string | undefined): string | null {
  const key = storeId && userId ? `${storeId}:${userId}` : null;
  return useLocalData(key, ['agent_duty_sessions'], () => readShiftStart(storeId ?? '', userId ?? '')).data ?? null;
}
