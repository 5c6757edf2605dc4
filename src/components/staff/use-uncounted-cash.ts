import { useOutletMoney } from '@/components/payments/use-outlet-money';
import { loadUncountedCents } from '@/services/reports/cash-up/summary';
import type { StaffMember } from '@/services/session/staff';

/** What to say before somebody leaves their job: nobody else can count the cash that they leave uncounted. */
export function useUncountedCash(storeId: string) {
  const { money } = useOutletMoney();
  return async ({ userId, role }: StaffMember): Promise<string | null> => {
    // A rep's cash is settled with the van, which the server asks for.
    const cents = role === 'agent' ? 0 : await loadUncountedCents(storeId, userId).catch(() => 0);
    return cents > 0 ? `${money(cents)} of their cash isn’t counted yet. Let them end their day first.` : null;
  };
}
