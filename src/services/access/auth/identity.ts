/*
 * Answers two questions about the signed-in person: whether they have a password, and whether they
 * may list one more product. Both ask the server first and turn a failed call into null. The
 * password status then falls back on what the profile mirror kept on this device, while the
 * product check falls back on allowing.
 */
import { withLocalDb } from '@/db';
import { readAppState } from '@/db/app-state';
import { withinServerWait } from '@/lib/async/server-or-device';
import { apiClient } from '@/services/api';
import { hasPasswordKey, refreshProfileFromServer } from './profile';

export type PasswordStatus = 'set' | 'none' | 'unknown';

/** As the server says, else as it said last. */
export async function loadPasswordStatus(userId: string): Promise<PasswordStatus> {
  // A failed call, a missing live session and an answer without the field all end as undefined
  // here, and only then is the kept value read.
  const told = (await refreshProfileFromServer().catch(() => null))?.has_password;
  if (told !== undefined) return told ? 'set' : 'none';
  const kept = await withLocalDb((db) => readAppState(db, hasPasswordKey(userId)));
  if (kept === null) return 'unknown';
  return kept === '1' ? 'set' : 'none';
}

export interface IdentitySummary {
  account_kind: 'personal' | 'business';
  has_photo_id: boolean;
  can_add_unlimited_products: boolean;
  personal_product_limit: number;
}

export const getIdentitySummary = (): Promise<IdentitySummary> => apiClient.get('/auth/identity-summary');

export const registerIdentityDocument = (document: {
  doc_type: string;
  file_key: string;
  original_filename?: string;
  mime_type?: string;
}): Promise<{ document: { id: string } }> => apiClient.post('/auth/identity-documents', document);

/** What the person can do about it themselves. */
export class PhotoIdNeededError extends Error {}

/** Allows it when the server can't be asked, or doesn't answer. */
export async function assertCanAddPersonalProduct(
  count: number,
): Promise<{ ok: true } | { ok: false; message: string }> {
  const summary = await withinServerWait(getIdentitySummary()).catch(() => null);
  // A null summary gives undefined, which is not 'personal', so an unanswered question lands here
  // too.
  if (summary?.account_kind !== 'personal' || summary.has_photo_id || summary.can_add_unlimited_products) {
    return { ok: true };
  }
  const limit = summary.personal_product_limit;
  // With a limit of 5, a count of 4 passes and 5 is refused, so count excludes the product about
  // to be added.
  if (count < limit) return { ok: true };
  const message = `Personal accounts can list up to ${limit} products without a photo ID. Upload your ID in Settings to add more.`;
  return { ok: false, message };
}
