/*
 * Shows when data last came down and, while an anomaly is active, a banner naming the areas that
 * differ. The banner's title gets the full anomaly details, while its list of areas is made from a
 * copy with some fields blanked. The last download falls back to `lastPullAt` when no successful
 * pull is recorded.
 */
import { Banner } from '@/components/kit';
import { Hint } from '@/components/kit/Words';
import { formatReportDateTime } from '@/lib/dates/report-date-time';
import { formatMismatchAreasForDisplay, getAnomalyBannerMessage } from '@/lib/sync/drift/anomaly-wording';
import type { OwnerSyncStatusSnapshot } from '@/services/sync/outbox';
import { useSyncAnomalyStore } from '@/stores/sync-anomaly-store';
import { FactList } from '../FactList';
import { SectionCard } from '../SectionCard';

const when = (time: string | null) => (time ? formatReportDateTime(time) : 'Not yet');

/** How recent this device's data is, and where it was found to differ from the server's. */
export function DownloadsCard({ pull }: Pick<OwnerSyncStatusSnapshot, 'pull'>) {
  const { isAnomalyActive, anomalyDetails, resolutionState } = useSyncAnomalyStore();
  // Failing uploads and a check that couldn't be made are no difference.
  const differences = { ...anomalyDetails, pendingErrorsCount: 0, verificationStale: null, localQueryFailed: false };
  // Can be empty once those fields are blanked; the banner then shows `next` alone.
  const areas = formatMismatchAreasForDisplay(differences).join(', ');
  const next = resolutionState === 'in_progress' ? 'Repair in progress…' : 'It is checked again after the next sync.';
  return (
    <SectionCard title="Downloads">
      {isAnomalyActive ? (
        <Banner tone="warning" title={getAnomalyBannerMessage(anomalyDetails)}>
          {areas ? `Differs from the server: ${areas}. ${next}` : next}
        </Banner>
      ) : null}
      <FactList
        facts={[
          ['Last download', when(pull.lastSuccessfulPullAt ?? pull.lastPullAt)],
          ['Last successful sync', when(pull.lastSuccessfulSyncAt)],
        ]}
      />
      <Hint>{pull.note}</Hint>
    </SectionCard>
  );
}
