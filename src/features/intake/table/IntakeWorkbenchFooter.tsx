/*
 * Shows where the draft stands and offers what can be done with it: stop a running import, retry
 * what failed, import what is ready. It holds no state of its own; the caller passes everything
 * in, and a press goes back out through requestStop, askRetry or onImport. A run in progress puts
 * its own count in place of the row counts and brings in the Stop button.
 */
import { View } from 'react-native';
import { Text } from '@/components/base/Text';
import { isRetryableFailure } from '@/lib/intake/buckets';
import type { RunProgress } from '@/lib/intake/import-results';
import type { BulkReview } from '@/lib/intake/review';
import type { BulkProductRow } from '@/lib/intake/row';
import type { SheetFilter } from '@/lib/intake/sheet';
import { countOf, formatCount } from '@/lib/text/count';
import { WorkbenchButton, type WorkbenchStyles } from '../kit';

interface IntakeWorkbenchFooterProps {
  styles: Pick<WorkbenchStyles, 'footer' | 'footerPhone' | 'flex' | 'label' | 'muted' | 'wrap'>;
  phone: boolean;
  /** The draft is on the device. */
  saved: boolean;
  review: BulkReview;
  run: RunProgress | null;
  stopping: boolean;
  requestStop: () => void;
  busy: boolean;
  /** Photos are being saved. */
  uploading: boolean;
  saveError: string;
  /**
   * Decides only whether the retry button shows. The ids to retry are picked from rows at the
   * press, so the two have to describe the same draft.
   */
  retryCount: number;
  retryText: { title: string; short: string; label: string };
  /**
   * On 'failed' the retry button stays out, since computeBucketAction offers a retry over that
   * pile.
   */
  filter: SheetFilter;
  rows: readonly BulkProductRow[];
  askRetry: (ids: readonly string[]) => void;
  onImport: () => void;
}

export function IntakeWorkbenchFooter({ styles, phone, review, run, ...props }: IntakeWorkbenchFooterProps) {
  const { saved, stopping, busy, uploading, saveError, retryCount, retryText, filter, rows } = props;
  const ready = review.ready.length;
  const state = saved
    ? phone
      ? 'Saved on device'
      : 'Draft saved on this device'
    : phone
      ? 'Saving…'
      : 'Saving draft…';
  const counts = `${formatCount(ready)} ready · ${formatCount(review.reasons.length)} ${phone ? 'to review' : 'still to review'}`;
  // Null while nothing runs, so the status falls back to the counts. With 50 done of 120 and 2
  // failed it reads “50 of 120 sent · 2 failed”; with no failures the last part is left out.
  const progress =
    run && `${formatCount(run.done)} of ${formatCount(run.total)} sent${run.failed ? ` · ${run.failed} failed` : ''}`;
  // Photos being saved or a standing save error block both retry and import; Stop stays usable.
  const isHeld = uploading || Boolean(saveError);
  return (
    <View style={[styles.footer, phone && styles.footerPhone]}>
      <View role="status" style={phone ? null : styles.flex}>
        <Text style={styles.label}>{progress || counts}</Text>
        <Text style={styles.muted}>{state}</Text>
      </View>
      <View style={[styles.wrap, phone && { justifyContent: 'flex-end' }]}>
        {run ? (
          <WorkbenchButton
            variant="secondary"
            title={stopping ? 'Stopping…' : 'Stop'}
            accessibilityLabel="Stop importing after the current batch"
            disabled={stopping}
            onPress={props.requestStop}
          />
        ) : null}
        {retryCount > 0 && !busy && filter !== 'failed' ? (
          <WorkbenchButton
            variant="secondary"
            title={phone ? retryText.short : retryText.title}
            accessibilityLabel={retryText.label}
            disabled={isHeld}
            onPress={() => props.askRetry(rows.filter(isRetryableFailure).map(({ id }) => id))}
          />
        ) : null}
        <WorkbenchButton
          title={phone ? `Import ${ready}` : `Import ${ready} ready`}
          accessibilityLabel={`Import ${countOf(ready, 'ready product')}`}
          loading={busy}
          disabled={busy || isHeld || ready === 0}
          onPress={props.onImport}
        />
      </View>
    </View>
  );
}
