/*
 * Lists the issues behind one card as lines, of which at most one is open at a time. Opening a
 * line shows its IssueRow without frame or title, as the line already names the issue. The holder
 * supplies the drafts, which decide what is open at the start.
 */
import { useState } from 'react';
import { StyleSheet, View } from 'react-native';
import { Button, Card } from '@/components/kit';
import { LinkRow } from '@/components/kit/LinkRow';
import { issueHeadline, type ReconciliationIssue, type ReconciliationReport } from '@/lib/reports/reconciliation';
import { IssueRow } from './IssueRow';
import { DeviceRecords } from './ReconciliationRecords';
import type { ReconciliationHolder } from './use-reconciliation-report';

/**
 * The least that is shown at first, and the step for "Show more".
 */
const FEW = 8;

interface ReviewIssuesProps {
  issues: readonly ReconciliationIssue[];
  report: ReconciliationReport;
  holder: ReconciliationHolder;
}

/** What stands behind a card: a line for each thing, which opens to its records and its review. */
export function ReviewIssues({ issues, report, holder }: ReviewIssuesProps) {
  // After a line that dropped, what somebody was writing stands open again.
  const [openKey, setOpenKey] = useState<string | null>(() => {
    // A single issue opens right away. Among several, the first with an unsaved draft opens, or
    // none.
    const [first] = issues.length === 1 ? issues : issues.filter(({ key }) => holder.drafts.unsaved.includes(key));
    return first?.key ?? null;
  });
  const [showsPhones, setShowsPhones] = useState(false);
  // Reaches far enough to include the open line. At index 11 the limit is 12; with nothing open,
  // findIndex gives -1 and the limit is 8.
  const [limit, setLimit] = useState(() => Math.max(FEW, 1 + issues.findIndex(({ key }) => key === openKey)));
  return (
    <View style={styles.column}>
      <Card>
        {issues.slice(0, limit).map((issue) => {
          const { title, line } = issueHeadline(issue);
          // Pressing the open line sets the key to null, and pressing another one moves it there.
          const isOpen = issue.key === openKey;
          return (
            <View key={`${holder.scopeKey}:${issue.key}`}>
              <LinkRow label={title} hint={line} onPress={() => setOpenKey(isOpen ? null : issue.key)} />
              {isOpen ? (
                <View style={styles.details}>
                  <IssueRow issue={issue} report={report} holder={holder} historical detailsOnly />
                </View>
              ) : null}
            </View>
          );
        })}
        {issues.length > limit ? (
          <Button variant="outline" title="Show more" onPress={() => setLimit(limit + FEW)} style={styles.start} />
        ) : null}
      </Card>
      {issues[0]?.area === 'devices' ? (
        <Button
          variant="secondary"
          title={showsPhones ? 'Hide the phones' : 'Show all phones in use'}
          onPress={() => setShowsPhones(!showsPhones)}
          style={styles.start}
        />
      ) : null}
      {showsPhones ? <DeviceRecords data={report} /> : null}
    </View>
  );
}

const styles = StyleSheet.create({
  column: { gap: 8, paddingTop: 4 },
  details: { paddingBottom: 12 },
  start: { alignSelf: 'flex-start' },
});
