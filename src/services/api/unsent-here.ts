import { withLocalDb } from '@/db';

/** What somebody did after they had lost access is never sent. */
const UNSENT_SQL = `
  SELECT 1 FROM sync_queue
  WHERE sync_status IN ('pending', 'processing', 'failed') AND COALESCE(retry_policy_reason, '') <> 'non_retriable' LIMIT 1`;

/** For whoever has lost access, and can't send what was sold here any more. */
export async function withUnsentWork(message: string): Promise<string> {
  const unsent = await withLocalDb((db) => db.getFirstAsync(UNSENT_SQL)).catch(() => null);
  if (!unsent) return message;
  return `${message}\n\nSome work is still only on this device. The owner or a manager sends it by signing in here.`;
}
