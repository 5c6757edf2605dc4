import { isOrgAdmin, may } from '../auth/roles';
import { recorderOf } from '../books/money/sales';
import type { Row } from '../data/rows';
import { type Operation, Refused } from './operation';

export const denied = (permission?: string) =>
  new Refused('PERMISSION_DENIED', 'Your role does not allow this change.', {
    reason: 'permission_denied',
    permission,
  });

/** Some steps go by the job and not by a permission. Who administers the organisation counts as its owner. */
export const hasJob = ({ member }: Operation, ...roles: string[]): boolean =>
  isOrgAdmin(member) || member.role === 'owner' || roles.includes(member.role);

/**
 * Returning, voiding and cancelling: whoever may refund, and a sales rep with a sale of their own, not a colleague's. An
 * online order, which nobody recorded, is theirs who were given it.
 */
export function mayUndo({ member, author, isBacked }: Operation, sale: Row | undefined): boolean {
  if (may(member, 'orders:refund') || may(member, 'sales:void')) return true;
  const ownerId = sale && (recorderOf(sale) ?? sale.cashier_id);
  return member.role === 'agent' && !isBacked && ownerId === author.id;
}

export function requireUndo(operation: Operation, sale: Row | undefined): void {
  if (!mayUndo(operation, sale)) throw denied('orders:refund');
}
