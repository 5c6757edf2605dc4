/*
 * Forwards to the debtors route, taking its address from the shared route table.
 */
import { Redirect } from 'expo-router';
import { COLLECTIONS_ROUTES } from '@/lib/navigation/route-tables';

export default function CollectionsDueReportRoute() {
  return <Redirect href={COLLECTIONS_ROUTES.debtors} />;
}
