import { permissionKey } from '../../../src/lib/access/field-ops-grants';
import { isBareTeamMemberRole } from '../../../src/lib/access/job-roles';
import { SELLING_RIGHT } from '../../../src/lib/access/may-sell';
import { DYNAMIC_PRICING_PERMISSION } from '../../../src/lib/pricing/agreed-price';
import { may } from '../../auth/roles';
import type { MemberRow, Row } from '../../data/rows';
import type { Store, Writer } from '../../data/store';
import type { Input } from '../../http/input';
import type { Operation } from '../../sync/operation';
import type { CouponFault } from '../customers/partner-coupons';

/** A till may take money for somebody whose job changed while it was offline. Only somebody without any job never could. */
export const keepsSalesOf = (member: MemberRow): boolean => !isBareTeamMemberRole(member.role);

/** The money is in the drawer, so the sale stands. What nobody had the right to is noted for the owner to look at. */
export function noteJobException(
  write: Writer,
  store: Store,
  sale: Row,
  lines: readonly Row[],
  seller: MemberRow,
  couponFault: CouponFault | null = null,
): void {
  const { id, store_id, created_at, total_cents } = sale;
  const sells = may(seller, SELLING_RIGHT);
  const haggled = lines.filter((line) => !isApprovedPrice(store, String(store_id), line));
  if (sells && haggled.length === 0 && !couponFault) return;
  const { user_id, role } = seller;
  const unapproved_prices = haggled.map((line) => line.product_name ?? null);
  const what = {
    sells,
    unapproved_prices,
    wrong_coupon_cents: couponFault === 'not-offered' ? sale.discount_cents : null,
    used_up_coupon_cents: couponFault === 'used-up' ? sale.discount_cents : null,
  };
  write.put('job_exceptions', { id, store_id, created_at, total_cents, user_id, role, ...what });
}

/** The passcode was checked at the till and isn't sent; the person whom the till names must hold the right. */
export function isApprovedPrice(store: Store, storeId: string, line: Input): boolean {
  if (line.price_source !== 'agreed') return true;
  const approver = store
    .ofOutlet('store_members', storeId)
    .find(({ user_id }) => user_id === line.agreed_approver_user_id);
  return approver !== undefined && may(approver, permissionKey(...DYNAMIC_PRICING_PERMISSION));
}

/** What came with such a sale is kept too: its debts and payments, and the count of the cash. */
export function isOfKeptSale(store: Store, { entityType, payload, author, outlet }: Operation): boolean {
  if (entityType === 'cash_ups')
    return store.ofOutlet('job_exceptions', outlet.id).some((sale) => sale.user_id === author.id);
  const saleId =
    payload.transaction_id ?? store.get('credit_transactions', String(payload.credit_transaction_id))?.transaction_id;
  return typeof saleId === 'string' && store.get('job_exceptions', saleId)?.user_id === author.id;
}
