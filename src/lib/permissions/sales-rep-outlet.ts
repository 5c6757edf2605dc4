/*
 * Turns a failed request, or what is known about an outlet, into the text that a sales rep reads.
 * One check recognises the error, another gathers the outlets where the user could go on, and the
 * copy functions put such names into sentences. Nothing is kept between calls. Names and ids are
 * trimmed before use, and blank ones count as missing.
 */
import {
  SALES_REPS_OUTLET_UNAVAILABLE_CODE,
  SALES_REPS_OUTLET_UNAVAILABLE_COPY,
  SALES_REPS_OUTLET_UNAVAILABLE_TITLE,
} from '@/lib/access/device-access';
import { isRecord } from '@/lib/values/guards';

// Field sales run on trade outlets only. These rules recognise the server's refusal at a shop outlet and word it.

export {
  SALES_REPS_OUTLET_UNAVAILABLE_CODE,
  SALES_REPS_OUTLET_UNAVAILABLE_COPY,
  SALES_REPS_OUTLET_UNAVAILABLE_TITLE,
} from '@/lib/access/device-access';

export const SALES_REPS_ADMIN_TRADE_OUTLET_COPY =
  'Sales rep runs on a trade outlet, which platform or support can add.';
export const B2B_OUTLET_REQUIRED_COPY = 'This feature is only available on a trade (B2B) outlet.';
export const FIELD_WORKSPACE_PERMISSION_DENIED_COPY =
  'Your role at this outlet does not include Field Operations. Ask the store admin.';

export function isSalesRepsOutletUnavailable(error: unknown): boolean {
  if (!isRecord(error)) return false;
  const { code, payload, statusCode } = error;
  // An empty code falls through to the payload as well, which ?? would not allow.
  const refusal = code || (isRecord(payload) ? payload.code : undefined);
  // An error without a status is judged by its code alone; with one, only 403 will do.
  return refusal === SALES_REPS_OUTLET_UNAVAILABLE_CODE && (!statusCode || statusCode === 403);
}

interface OutletOfMerchant {
  id?: string | null;
  merchantId?: string | null;
}

/** Where else in the same organisation the user is a sales rep. */
export function otherTradeSalesRepStoreNames(
  stores: readonly (OutletOfMerchant & { role?: string | null; name?: string | null })[],
  current: OutletOfMerchant,
): string[] {
  const currentId = current.id?.trim();
  const merchantId = current.merchantId?.trim();
  // Without this check, outlets that lack a merchant id would match each other and pass for one
  // organisation.
  if (!currentId || !merchantId) return [];
  const nameById = new Map<string, string>();
  for (const store of stores) {
    const id = store.id?.trim();
    const name = store.name?.trim();
    // Only accepted outlets are in the map, so a 'cashier' row doesn't block a later 'agent' row
    // with the same id. Among accepted rows the first name stays.
    if (!id || !name || id === currentId || nameById.has(id)) continue;
    if (store.role === 'agent' && store.merchantId?.trim() === merchantId) nameById.set(id, name);
  }
  return [...nameById.values()];
}

export function salesRepShopOutletCopy(
  outletName: string | null | undefined,
  tradeStoreNames: readonly string[],
): string {
  const opening = `${outletName?.trim() || 'This'} is a shop outlet.`;
  // Blank names must go before the count, or ['Depot', ' '] would read as two stores.
  const names = tradeStoreNames.map((name) => name.trim()).filter(Boolean);
  if (names.length === 0) {
    return `${opening} Sales Rep only runs on a trade outlet. Switch store, or ask the store admin.`;
  }
  const places = names.length === 1 ? names[0] : 'your trade stores';
  return `${opening} You are a Sales Rep at ${places}. Switch store to continue.`;
}

export interface FieldWorkspaceNotice {
  show: true;
  title: string;
  copy: string;
}

/** Why the field workspace can't open, or null when it can. */
export function resolveFieldWorkspaceNotice(state: {
  salesRepsUnavailable: boolean;
  canEnterFieldWorkspace: boolean;
  outletName?: string | null;
}): FieldWorkspaceNotice | null {
  const { salesRepsUnavailable, canEnterFieldWorkspace, outletName } = state;
  const notice = (copy: string): FieldWorkspaceNotice => ({
    show: true,
    title: SALES_REPS_OUTLET_UNAVAILABLE_TITLE,
    copy,
  });
  // The outlet's refusal comes before the user's own permission: the text about the role appears
  // only where sales reps are available.
  if (!salesRepsUnavailable) return canEnterFieldWorkspace ? null : notice(FIELD_WORKSPACE_PERMISSION_DENIED_COPY);
  const name = outletName?.trim();
  return notice(
    name ? `Sales Rep is not available at ${name}. Ask the store admin.` : SALES_REPS_OUTLET_UNAVAILABLE_COPY,
  );
}

/** The team's own screens say nothing about it. */
export function resolveTeamAdminSalesRepNotice(_state?: unknown): null {
  return null;
}

export function staffListHasActiveSalesRep(
  staff: readonly { role?: string | null; status?: string | null }[],
): boolean {
  // Only null or undefined stands for 'active'; an empty status doesn't count.
  return staff.some(({ role, status }) => role === 'agent' && (status ?? 'active') === 'active');
}
