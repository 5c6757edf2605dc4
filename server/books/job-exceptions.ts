import { isBareTeamMemberRole } from '../../src/lib/access/job-roles';
import type { MemberRow, Row } from '../data/rows';
import type { Store, Writer } from '../data/store';
import type { Operation } from '../sync/operation';

/** A till may take money for somebody whose job changed while it was offline. Only somebody without any job never could. */
export const keepsSalesOf = (member: MemberRow): boolean => !isBareTeamMemberRole(member.role);

/** The money is in the drawer, so the sale stands, and is noted for the owner to look at. */
export function noteJobException(write: Writer, sale: Row, { user_id, role }: MemberRow): void {
  const { id, store_id, created_at, total_cents } = sale;
  write.put('job_exceptions', { id, store_id, created_at, total_cents, user_id, role });
}

/** What came with such a sale is kept too: its debts and payments, and the count of the cash. */
export function isOfKeptSale(store: Store, { entityType, payload, author, outlet }: Operation): boolean {
  if (entityType === 'cash_ups')
    return store.ofOutlet('job_exceptions', outlet.id).some((sale) => sale.user_id === author.id);
  const saleId =
    payload.transaction_id ?? store.get('credit_transactions', String(payload.credit_transaction_id))?.transaction_id;
  return typeof saleId === 'string' && store.get('job_exceptions', saleId)?.user_id === author.id;
}
