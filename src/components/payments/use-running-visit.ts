import { useCartStore } from '@/stores/cart';

/** The field visit that is running at this customer's: money taken meanwhile was taken there. */
export const useRunningVisitId = (customerId: string | null): string | null =>
  useCartStore(({ activeVisit }) =>
    customerId && activeVisit?.customerId === customerId ? activeVisit.visitId : null,
  );
