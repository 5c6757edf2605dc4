/*
 * Shows one issue with its text, difference and evidence, and lets somebody with the right to do
 * so record what they made of it. IssueRow decides what may be seen and opened, and Review holds
 * the form. What is typed lives in the holder's drafts under the issue's key, while open, saving
 * and error are state of the row. A save sends the draft with the revision of the report, and only
 * when that succeeds is the draft dropped and the report read again.
 */
import { router } from 'expo-router';
import { useState } from 'react';
import { StyleSheet, View } from 'react-native';
import { usePermission } from '@/components/access/use-permission';
import { Button, Card, FilterChip, TextField } from '@/components/kit';
import { RowText } from '@/components/kit/LongList';
import { Hint, Label } from '@/components/kit/Words';
import { useScreenExists } from '@/components/navigation/use-screen-exists';
import { openAtOutlet } from '@/components/organisation/enter-outlet';
import { usePlace } from '@/components/place';
import { formatCurrency } from '@/lib/money';
import {
  DEVICE_ISSUE_DISMISS_REASON,
  plainIssueText,
  plainTime,
  REVIEW_STATUS_LABELS,
  type ReconciliationIssue,
  type ReconciliationReport,
  type ReviewStatus,
} from '@/lib/reports/reconciliation';
import { COUNT_ROUTE } from '@/lib/stock/inventory-paths';
import { newSyncUuid } from '@/lib/sync/outbox/sync-ids';
import { saveReconciliationReview } from '@/services/reports/reconciliation';
import type { ReconciliationHolder, ReviewDraft } from './use-reconciliation-report';

/**
 * Compared as a whole, so only this exact path asks for the rights to cash up.
 */
const CASH_UP_HREF = '/cash-up';
/** The pages of single records, which the list of screens doesn't name. */
const RECORD_PAGE = /^\/(customer|product)\/[\w-]+$/;
/**
 * Records beyond the first five aren't shown in the row.
 */
const MOST_EVIDENCE = 5;

export interface IssueRowProps {
  issue: ReconciliationIssue;
  report: ReconciliationReport;
  holder: Pick<ReconciliationHolder, 'query' | 'reload' | 'drafts'>;
  /** Also offers that it was put right. */
  historical?: boolean;
  /** Without frame and title, for a row inside another card. */
  detailsOnly?: boolean;
}

/** One thing that doesn't match or can't be told, the way to its records, and what somebody made of it. */
export function IssueRow({ issue, report, holder, historical = false, detailsOnly = false }: IssueRowProps) {
  const { currencyCode: currency, name } = usePlace();
  // Rights are asked for the outlet of the report, as that is where the records are opened and the
  // review is saved.
  const { can } = usePermission(report.storeId);
  const screenExists = useScreenExists();
  const isDevice = issue.area === 'devices';
  // Both must agree: what the report says and what the rights on this side say.
  const mayReview = report.canReview && can('reconciliation', 'review');
  const { href, review, difference } = issue;
  // Count pages need the right to count or adjust, and the cash-up page needs the right to settle
  // or to view staff reports. Other paths pass here, and so does an issue without a path, which is
  // why the button below tests href as well.
  const mayOpen = href?.startsWith(COUNT_ROUTE)
    ? can('inventory', 'count') || can('inventory', 'adjust')
    : href !== CASH_UP_HREF || can('agents', 'settle') || can('reports', 'view_staff');
  // Looked up by plain string, so a status that has no label gives undefined and the row falls
  // back to the raw status.
  const statusLabel = new Map<string, string>(Object.entries(REVIEW_STATUS_LABELS)).get(review?.status ?? '');
  // Device issues leave out the earlier review and the evidence. A stock difference is shown as a
  // bare number, others are formatted as money in the currency of the place.
  const content = (
    <View style={styles.column}>
      {detailsOnly ? null : <Label>{issue.title}</Label>}
      <Hint>{plainIssueText(issue)}</Hint>
      {review && !isDevice ? (
        <RowText numberOfLines={3} tone={review.changed ? 'warningStrong' : 'neutral'}>
          {review.changed ? 'This changed after it was marked' : (statusLabel ?? review.status)} · {review.reason}
        </RowText>
      ) : null}
      {difference == null ? null : (
        <RowText numberOfLines={3} tone="warningStrong">
          The difference is {issue.area === 'stock' ? difference : formatCurrency(difference, currency)}. Please check
          it.
        </RowText>
      )}
      {isDevice
        ? null
        : issue.evidence.slice(0, MOST_EVIDENCE).map((record) => {
            // The first of the two that is a string wins. Its last eight characters are shown in
            // capitals, so "ab12-cd34ef56" reads "CD34EF56". With neither, the row says just
            // "Record" and the time, if there is one.
            const id = [record.id, record.customerId].find((value) => typeof value === 'string');
            const time = typeof record.at === 'string' ? ` · ${plainTime(record.at)}` : '';
            return (
              <Hint key={`${id}:${time}`}>
                Record {typeof id === 'string' ? id.slice(-8).toUpperCase() : ''}
                {time}
              </Hint>
            );
          })}
      <View style={styles.actions}>
        {href && mayOpen && (screenExists(href) || RECORD_PAGE.test(href)) ? (
          <Button
            size="sm"
            variant="secondary"
            title="Open the records"
            onPress={() => void openAtOutlet({ id: report.storeId, name }, href, router)}
          />
        ) : null}
        {mayReview ? <Review {...{ issue, report, holder, historical }} /> : null}
      </View>
      {mayReview || isDevice ? null : <Hint>Ask your manager to fix the stock or the cash.</Hint>}
    </View>
  );
  return detailsOnly ? content : <Card>{content}</Card>;
}

/**
 * Given to both reading and changing a draft, so the two start from the same values.
 */
const NOTHING_SAID: ReviewDraft = { status: 'unresolved', reason: '', receipts: '' };

/**
 * Needs a holder whose drafts outlive this component: closing the form or dropping the row loses
 * the state below, but not the text.
 */
function Review({ issue, report, holder, historical }: IssueRowProps) {
  const { drafts, query } = holder;
  const { status, reason, receipts } = drafts.over(issue.key, NOTHING_SAID);
  const say = (change: Partial<ReviewDraft>) => drafts.change(issue.key, NOTHING_SAID, change);
  // Opens at once when text is waiting from before. A draft where only the status was changed
  // stays closed.
  const [isOpen, setIsOpen] = useState(Boolean(reason || receipts));
  const [isSaving, setIsSaving] = useState(false);
  const [error, setError] = useState<string | null>(null);
  // Remembers what was last sent and under which id, so that save can tell a repeat from something
  // new.
  const [lastTry, setLastTry] = useState({ signature: '', requestId: '' });

  // Never rejects because of a failed request: the failure is logged and shown, and the form stays
  // as it was. That lets the buttons call it without handling a promise.
  async function save(said: { status: ReviewStatus; reason: string; references: string[] }) {
    // Covers all that is sent besides the outlet and the query. Pressing Save again after a
    // failure gives the same signature and so the same id; a changed reason or a new revision of
    // the report gives a new one.
    const signature = JSON.stringify([report.revision, issue.key, said.status, said.reason, said.references]);
    // The same save tried again is known to the server by its id.
    const requestId = signature === lastTry.signature ? lastTry.requestId : newSyncUuid();
    // Stored before the request goes out, as a failed try is the very one that has to be
    // recognised next time.
    setLastTry({ signature, requestId });
    setIsSaving(true);
    setError(null);
    try {
      const body = { requestId, revision: report.revision, issueKey: issue.key, ...said };
      // What follows runs only once the server has accepted. Dropping the draft any earlier would
      // lose the text when the request fails.
      await saveReconciliationReview(report.storeId, query, body);
      setIsOpen(false);
      drafts.drop(issue.key);
      holder.reload();
    } catch (failure) {
      console.warn('[Reconciliation] Review not saved', failure);
      setError('Not saved. Try again. Nothing was changed.');
    }
    // Reached after success and failure alike, since the catch doesn't throw again.
    setIsSaving(false);
  }

  const problem = error ? (
    <RowText role="alert" numberOfLines={3} tone="danger">
      {error}
    </RowText>
  ) : null;
  // A device issue takes one press and a fixed reason. It has no form, so its draft isn't used.
  if (issue.area === 'devices') {
    return (
      <>
        <Button
          size="sm"
          variant="secondary"
          title={isSaving ? 'Dismissing…' : 'Dismiss'}
          disabled={isSaving}
          onPress={() => save({ status: 'explained', reason: DEVICE_ISSUE_DISMISS_REASON, references: [] })}
        />
        {problem}
      </>
    );
  }
  // "Corrected" is offered only where the caller asks for it, as ReviewIssues does and
  // ReconciliationPanel doesn't.
  const statuses: readonly ReviewStatus[] = historical
    ? ['unresolved', 'explained', 'corrected']
    : ['unresolved', 'explained'];
  // " A1, ,B2," becomes ["A1", "B2"], and an empty field becomes an empty list. Receipts are
  // optional, while a reason of nothing but spaces keeps Save disabled.
  const references = receipts
    .split(',')
    .map((receipt) => receipt.trim())
    .filter(Boolean);
  return (
    <>
      <Button size="sm" variant="secondary" title={isOpen ? 'Close' : 'Mark this'} onPress={() => setIsOpen(!isOpen)} />
      {isOpen ? (
        <View style={styles.form}>
          <View style={styles.actions}>
            {statuses.map((one) => (
              <FilterChip
                key={one}
                label={REVIEW_STATUS_LABELS[one]}
                selected={one === status}
                onPress={() => say({ status: one })}
              />
            ))}
          </View>
          <TextField
            label="Why"
            multiline
            value={reason}
            onChangeText={(text) => say({ reason: text })}
            editable={!isSaving}
          />
          <TextField
            label="Receipt numbers, if you have them"
            value={receipts}
            onChangeText={(text) => say({ receipts: text })}
            editable={!isSaving}
          />
          {problem}
          <Button
            title={isSaving ? 'Saving…' : 'Save'}
            disabled={isSaving || !reason.trim()}
            onPress={() => save({ status, reason, references })}
            style={styles.start}
          />
        </View>
      ) : null}
    </>
  );
}

const styles = StyleSheet.create({
  column: { gap: 6 },
  actions: { flexDirection: 'row', flexWrap: 'wrap', alignItems: 'center', gap: 8 },
  form: { width: '100%', gap: 12, paddingTop: 4 },
  start: { alignSelf: 'flex-start' },
});
