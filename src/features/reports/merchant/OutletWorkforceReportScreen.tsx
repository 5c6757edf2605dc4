import { useLocalSearchParams } from 'expo-router';
import { useSafeBackHandler } from '@/components/navigation/safe-back';
import { MayOpenReport } from '@/components/report/MayOpenReport';
import { REPORT_HUB_HREF } from '@/lib/reports/hub';
import { MerchantReportArtifactScreen } from './MerchantReportArtifactScreen';

const firstOf = (parameter: string | string[] | undefined) =>
  (Array.isArray(parameter) ? parameter[0] : parameter)?.trim() || null;

/** At the till: a report of the organisation about this outlet's own people. */
export function OutletWorkforceReportScreen({ reportId }: { reportId: string }) {
  const { personId, agentId } = useLocalSearchParams<Record<string, string | string[]>>();
  const goBack = useSafeBackHandler(REPORT_HUB_HREF);
  return (
    <MayOpenReport title="Report" permission="reports:view_staff">
      {() => (
        <MerchantReportArtifactScreen
          lockToSessionOutlet
          reportId={reportId}
          initialAgentId={firstOf(personId) ?? firstOf(agentId)}
          onBack={goBack}
        />
      )}
    </MayOpenReport>
  );
}

export const FieldAgentNoSaleReportRoute = () => <OutletWorkforceReportScreen reportId="agent_no_sale_reasons" />;
