/*
 * Binds fixed report ids to routes that share one screen about the people of the session's outlet.
 * The screen asks for the staff permission first, then reads from the address whose work to start
 * with. So the address can choose the person, but not the report.
 */
import { useLocalSearchParams } from 'expo-router';
import { useSafeBackHandler } from '@/components/navigation/safe-back';
import { MayOpenReport } from '@/components/report/MayOpenReport';
import { REPORT_HUB_HREF } from '@/lib/reports/hub';
import { MerchantReportArtifactScreen } from './MerchantReportArtifactScreen';

/**
 * A blank counts as absent: '  ' trims to '' and becomes null, which lets the ?? of the caller go
 * on to the next parameter. A repeated parameter gives its first value.
 */
const firstOf = (parameter: string | string[] | undefined) =>
  (Array.isArray(parameter) ? parameter[0] : parameter)?.trim() || null;

/** At the till: a report of the organisation about this outlet's own people. */
export function OutletWorkforceReportScreen({ reportId }: { reportId: string }) {
  const { personId, agentId } = useLocalSearchParams<Record<string, string | string[]>>();
  const goBack = useSafeBackHandler(REPORT_HUB_HREF);
  const askedFor = firstOf(personId) ?? firstOf(agentId);
  return (
    <MayOpenReport title="Report" permission="reports:view_staff">
      {() => (
        <MerchantReportArtifactScreen
          // The screen stays open behind others, and another address may ask for somebody else.
          key={askedFor}
          lockToSessionOutlet
          reportId={reportId}
          initialAgentId={askedFor}
          onBack={goBack}
        />
      )}
    </MayOpenReport>
  );
}

/**
 * Called once for each export as the module loads, so the component types stay the same between
 * renders. Calling it during a render would make a new type and remount the screen.
 */
const routeOf = (reportId: string) => () => <OutletWorkforceReportScreen reportId={reportId} />;

export const FieldAgentNoSaleReportRoute = routeOf('agent_no_sale_reasons');
export const FieldAgentRunReportRoute = routeOf('field_agent_run');
export const FieldAgentScoreboardReportRoute = routeOf('agent_visits');
export const FieldMerchandisingReportScreen = routeOf('field_merchandising');
export const FieldStockCountReportScreen = routeOf('field_stock_count');
export const FieldTargetReportScreen = routeOf('field_target_attainment');
export const FieldVisitCollectionsReportScreen = routeOf('field_visit_collections');
export const TeamActivityRoute = routeOf('team_activity');
