/*
 * Lists the ways to sync, diagnose and restore this device, and opens the problem report over
 * them. Counts from the sync queue, the review list and the waiting reports are worked into the
 * subtitles. Most rows lead to a page of their own, but reporting a problem is held in local state
 * and stays on this one.
 */
import { useState } from 'react';
import { useLocalData } from '@/components/data';
import { LinkItem, LinkSection, ScreenLink } from '@/components/kit/Links';
import { useReviewCount, useSyncQueueIndicator } from '@/components/status/use-sync-queue-indicator';
import { getDiagnosticOutboxCount } from '@/services/device/diagnostics-report-service';
import { AppUpdatesRow } from './AppUpdatesRow';
import { ProblemReportSheet } from './ProblemReportSheet';

/**
 * With 3 and 'waiting' the subtitle ends in ' · 3 waiting'; with 0 it stays as it was.
 */
const withCount = (text: string, count: number, words: string) => (count > 0 ? `${text} · ${count} ${words}` : text);

export function SyncAndHelpSection() {
  const { summary, kind } = useSyncQueueIndicator();
  const needsReview = useReviewCount();
  // The flag is also part of the key for the waiting reports, so that key changes when the sheet
  // opens and again when it closes, when a report may have been added. Until a count is there, 0
  // keeps the subtitle plain.
  const [isReporting, setIsReporting] = useState(false);
  // Waiting reports leave with the connection, as the outbox does.
  const { data: waitingReports = 0 } = useLocalData(`reports:${isReporting}:${kind}`, [], getDiagnosticOutboxCount);
  // Failed uploads count as waiting too: 2 pending and 1 failed show as '3 waiting'.
  const waitingUploads = summary.pending + summary.failed;
  // The review row is there only when its count is above 0. The sheet is mounted only while
  // reporting, so each opening starts with an empty note and no old outcome.
  return (
    <LinkSection title="Sync & help">
      <ScreenLink
        href="/settings/sync-status"
        icon="cloud-upload-outline"
        title="Sync status"
        subtitle={withCount(
          'Waiting uploads, download status, and share details with support',
          waitingUploads,
          'waiting',
        )}
      />
      <LinkItem
        icon="bug-outline"
        title="Report a problem"
        subtitle={withCount('Send device and sync diagnostics to support', waitingReports, 'waiting to send')}
        onPress={() => setIsReporting(true)}
      />
      <ScreenLink
        href="/settings/diagnostics"
        icon="pulse-outline"
        title="Simple diagnostics"
        subtitle="Device snapshot, share logs, and support tools when allowed"
      />
      <AppUpdatesRow />
      {needsReview > 0 ? (
        <ScreenLink
          href="/settings/sync-review"
          icon="git-compare-outline"
          title="Needs review"
          subtitle={withCount('Changes that need your choice', needsReview, 'waiting')}
        />
      ) : null}
      <ScreenLink
        href="/settings/attention"
        icon="alert-circle-outline"
        title="Review"
        subtitle="What needs you at this outlet and on this device"
      />
      <ScreenLink
        href="/settings/data-usage"
        icon="cellular-outline"
        title="Data usage"
        subtitle="How much this device has sent and received"
      />
      <ScreenLink
        href="/settings/restore-device"
        icon="cloud-download-outline"
        title="Restore from server"
        subtitle="Download this outlet's data to this device again"
      />
      {isReporting ? <ProblemReportSheet onClose={() => setIsReporting(false)} /> : null}
    </LinkSection>
  );
}
