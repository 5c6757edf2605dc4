import { Redirect } from 'expo-router';
import { type ComponentType, useState } from 'react';
import { useSafeBackHandler } from '@/components/navigation/safe-back';
import { useActiveMerchantId } from '@/components/organisation/use-active-merchant';
import { ReportScreenLayout } from '@/components/report/ReportScreenLayout';
import { CC_ARTIFACT_META } from '@/lib/reports/merchant/library';
import { type CcReportId, isCcReportId } from '@/lib/reports/merchant/query';
import { useAuthStore } from '@/stores/auth-store';
import { openStoreIdOf } from '@/stores/session-state';
import { MerchantCommandScreen } from './command/MerchantCommandScreen';
import { FieldAgentRunScreen } from './field/FieldAgentRunScreen';
import { TeamActivityScreen } from './field/TeamActivityScreen';
import { VisitCollectionsArtifactScreen } from './field/VisitCollectionsArtifactScreen';
import { OutletChooser } from './library/OutletChooser';
import { MERCHANT_REPORTS_HREF } from './MerchantReportFrame';
import { P1ArtifactScreen } from './table/P1ArtifactScreen';
import { StandardMerchantReportArtifactScreen } from './table/StandardMerchantReportArtifactScreen';
import { useMerchantCatalog } from './use-merchant-catalog';

export interface MerchantReportScreenProps {
  reportId: string;
  /** For a report that was opened at a till. */
  onBack?: () => void;
  initialAgentId?: string | null;
  lockToSessionOutlet?: boolean;
}

/** The screen of each report, one line each. Any other is a plain table. */
const SCREENS: Partial<Record<CcReportId, ComponentType<MerchantReportScreenProps>>> = {
  command_dashboard: MerchantCommandScreen,
  field_agent_run: FieldAgentRunScreen,
  team_activity: TeamActivityScreen,
  field_visit_collections: VisitCollectionsArtifactScreen,
  stock_movements: StockMovements,
  product_sales: StandardMerchantReportArtifactScreen,
  payment_mix: StandardMerchantReportArtifactScreen,
  channel_mix: StandardMerchantReportArtifactScreen,
};

/** Any report of the organisation's library, by its id. */
export function MerchantReportArtifactScreen(props: MerchantReportScreenProps) {
  const Screen = (isCcReportId(props.reportId) && SCREENS[props.reportId]) || P1ArtifactScreen;
  return <Screen key={props.reportId} {...props} />;
}

const MOVEMENTS_HREF = '/(tabs)/stockloom/movements';

/** They are an outlet's own, so there has to be one. */
function StockMovements() {
  const { merchantId } = useActiveMerchantId();
  // Not the one that is being entered from here: its own landing leads on.
  const [hasOutlet] = useState(() => openStoreIdOf(useAuthStore.getState()) !== null);
  const goBack = useSafeBackHandler(MERCHANT_REPORTS_HREF);
  const { data } = useMerchantCatalog(hasOutlet ? null : merchantId);
  if (hasOutlet) return <Redirect href={MOVEMENTS_HREF} />;
  const outlets = data?.catalog.outlets.flatMap(({ store_id: id, store_name: name }) =>
    id ? { id, name: name ?? '' } : [],
  );
  return (
    <ReportScreenLayout title="Stock movements" subtitle={CC_ARTIFACT_META.stock_movements.description} onBack={goBack}>
      {outlets ? (
        <OutletChooser
          title="Stock movements"
          href={MOVEMENTS_HREF}
          outlets={outlets}
          onClose={(isOpened) => isOpened || goBack()}
        />
      ) : null}
    </ReportScreenLayout>
  );
}
