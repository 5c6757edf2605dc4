/*
 * Opens the report named by the route's id, taking the first when the id is repeated and
 * 'command_dashboard' when it is absent or empty.
 */
import { useLocalSearchParams } from 'expo-router';
import { MerchantReportArtifactScreen } from './MerchantReportArtifactScreen';

export function MerchantReportRoute() {
  const { id } = useLocalSearchParams<{ id?: string | string[] }>();
  const reportId = Array.isArray(id) ? id[0] : id;
  return <MerchantReportArtifactScreen reportId={reportId || 'command_dashboard'} />;
}
