/*
 * Forwards two report addresses to the holds and activity routes. Each redirect is returned from a
 * function given to the gate, so the gate decides whether it renders.
 */
import { Redirect, useLocalSearchParams } from 'expo-router';
import { PAYOUTS_ROUTES } from '@/lib/navigation/route-tables';
import { EscrowViewGate } from './frame/EscrowViewGate';

// Addresses that only lead on.

export const EscrowAttentionReportRoute = () => (
  <EscrowViewGate>
    {() => <Redirect href={{ pathname: PAYOUTS_ROUTES.holds, params: { view: 'review' } }} />}
  </EscrowViewGate>
);

export function EscrowHistoryReportRoute() {
  const { status } = useLocalSearchParams();
  // A repeated query parameter arrives as an array, so "failed" and ["failed", "paid"] both count
  // as failed. Any other status is dropped.
  const isFailed = [status].flat()[0] === 'failed';
  return (
    <EscrowViewGate>
      {() => <Redirect href={{ pathname: PAYOUTS_ROUTES.activity, params: isFailed ? { status: 'failed' } : {} }} />}
    </EscrowViewGate>
  );
}
