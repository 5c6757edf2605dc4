import type { LocalDb } from '@/db';

export const TABLES_NAMING_A_CUSTOMER = [
  'sales',
  'transactions',
  'credit_transactions',
  'orders',
  'agent_visits',
  'customer_service_covers',
  'agent_route_stops',
  'sale_price_adjustments',
  'payment_allocations',
  'payment_balance_allocations',
  'use_credit_allocations',
  'partner_members',
];

const survivors = new Map<string, string>();

/**
 * Who stands for a customer now. A page or a payment may have been opened for one whom a sync has merged into another since.
 * Known until the next start, in the tab that synced.
 */
export function survivorOf(customerId: string): string {
  const survivorId = survivors.get(customerId);
  return survivorId ? survivorOf(survivorId) : customerId;
}

export function rememberSurvivor(loserId: string, winnerId: string): void {
  if (survivorOf(winnerId) !== loserId) survivors.set(loserId, winnerId);
}

/** Everything that named a customer who was merged into another names the other, and the first one's row goes. */
export async function moveCustomerRows(db: Pick<LocalDb, 'runAsync'>, loserId: string, winnerId: string) {
  for (const table of TABLES_NAMING_A_CUSTOMER) {
    try {
      await db.runAsync(`UPDATE ${table} SET customer_id = ? WHERE customer_id = ?`, [winnerId, loserId]);
    } catch (error) {
      if (!/no such table/i.test(String(error))) throw error;
    }
  }
  await db.runAsync('DELETE FROM customers WHERE id = ?', [loserId]);
}
