/*
 * Picks the screen for a report id and passes all its props on to it. Reports with a screen of
 * their own are found in `SCREENS`, and the rest share the plain table.
 */
import type { ComponentType } from 'react';
import { type CcReportId, isCcReportId } from '@/lib/reports/merchant/query';
import { MerchantCommandScreen } from './command/MerchantCommandScreen';
import { FieldAgentRunScreen } from './field/FieldAgentRunScreen';
import { TeamActivityScreen } from './field/TeamActivityScreen';
import { VisitCollectionsArtifactScreen } from './field/VisitCollectionsArtifactScreen';
import { StockMovementsEntry } from './library/StockMovementsEntry';
import { PivotBuilderScreen } from './pivot/PivotBuilderScreen';
import { P1ArtifactScreen } from './table/P1ArtifactScreen';
import { StandardMerchantReportArtifactScreen } from './table/StandardMerchantReportArtifactScreen';

export interface MerchantReportScreenProps {
  reportId: string;
  /** For a report that was opened at a till. */
  onBack?: () => void;
  /**
   * Goes unread here; the chosen screen receives it along with the other props.
   */
  initialAgentId?: string | null;
  lockToSessionOutlet?: boolean;
}

/** The screen of each report, one line each. Any other is a plain table. */
const SCREENS: Partial<Record<CcReportId, ComponentType<MerchantReportScreenProps>>> = {
  command_dashboard: MerchantCommandScreen,
  field_agent_run: FieldAgentRunScreen,
  team_activity: TeamActivityScreen,
  field_visit_collections: VisitCollectionsArtifactScreen,
  pivot_builder: PivotBuilderScreen,
  stock_movements: StockMovementsEntry,
  product_sales: StandardMerchantReportArtifactScreen,
  payment_mix: StandardMerchantReportArtifactScreen,
  channel_mix: StandardMerchantReportArtifactScreen,
};

/** Any report of the organisation's library, by its id. */
export function MerchantReportArtifactScreen(props: MerchantReportScreenProps) {
  // Falls back in two cases: the id isn't a known one, or it is known but has no entry in the map,
  // which is why the map is `Partial`.
  const Screen = (isCcReportId(props.reportId) && SCREENS[props.reportId]) || P1ArtifactScreen;
  // Several ids share one component. The key makes React mount it anew for another report, so
  // filters and other state don't carry over.
  return <Screen key={props.reportId} {...props} />;
}
