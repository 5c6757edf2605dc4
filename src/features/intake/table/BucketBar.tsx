/*
 * Draws the strip of help over one pile of rows: a hint, a main action where there is one, and
 * further fixes as secondary buttons. The outer component looks at the filter alone and draws
 * nothing for piles without help, so the hooks of the inner one run just where a bar is shown. The
 * inner one gathers draft, review and workbench state, and hands them to helpers that decide which
 * buttons exist. A margin typed here goes into the workbench store and comes back from there as
 * input to the main action.
 */
import { StyleSheet, View } from 'react-native';
import { useCaptureStatus } from '@/components/intake/use-intake-draft';
import { Hint } from '@/components/kit/Words';
import { reviewBucketActions } from '@/lib/intake/buckets';
import type { BulkReview, ReasonCode } from '@/lib/intake/review';
import type { SheetFilter } from '@/lib/intake/sheet';
import type { IntakeDraftState } from '@/services/catalog/intake/draft-state';
import { useResponsive } from '@/theme/responsive';
import { TypedField, WorkbenchButton } from '../kit';
import { useOpenDraft, useReviewOptions, useWorkbench, useWorkbenchState } from '../workbench';
import { computeBucketAction } from './bucket-action';
import { BUCKET_HINTS, furtherFixes } from './further-fixes';

interface BucketBarProps {
  filter: SheetFilter;
  draft: IntakeDraftState;
  review: BulkReview;
}

/**
 * The hint table decides what counts as a reason code, so a code without an entry there gets no
 * bar and no hint.
 */
const isCode = (filter: SheetFilter): filter is ReasonCode => Object.hasOwn(BUCKET_HINTS, filter);

/** Over the rows of one pile: what they need, and what settles many of them at once. */
export const BucketBar = (props: BucketBarProps) =>
  isCode(props.filter) || props.filter === 'skipped' || props.filter === 'imported' ? <Fixes {...props} /> : null;

function Fixes({ filter, draft, review }: BucketBarProps) {
  const workbench = useWorkbench();
  const { isMobile } = useResponsive();
  const { online } = useCaptureStatus(workbench.capture);
  const { saveError } = useOpenDraft();
  const margin = useWorkbenchState((state) => state.margin);
  const queueing = useWorkbenchState((state) => state.queueing);
  const busy = useWorkbenchState((state) => state.busy);
  const { canReadMedia } = useWorkbenchState(({ rights }) => rights);
  const actions = reviewBucketActions(review, useReviewOptions());
  // The workbench is spread first so that the values named after it win where keys coincide, as
  // with suggestWithAi and processPhotos. `void` drops what processPhotos returns, so the button
  // doesn't wait for it.
  const main = computeBucketAction({
    ...workbench,
    filter,
    actions,
    captureOnline: online,
    rows: draft.rows,
    margin,
    saveError,
    queueing,
    canReadMedia,
    suggestWithAi: (ids) => workbench.suggestWithAi(ids),
    processPhotos: (ids) => void workbench.processPhotos(ids),
  });
  const fixes = furtherFixes(filter, actions, review, workbench, draft.rows);
  // The margin field needs both the price pile and a main action to feed. On a phone the button
  // takes the short title, or the full one if there is no short one, while the accessibility label
  // is the same on both. Fix titles serve as keys, so they must differ within a pile.
  return (
    <View style={styles.bar}>
      {isCode(filter) ? <Hint style={styles.hint}>{BUCKET_HINTS[filter]}</Hint> : null}
      {filter === 'price' && main ? (
        <View style={styles.margin}>
          <TypedField
            label="Gross margin, %"
            compact
            numeric
            value={margin}
            onCommit={(text) => workbench.store.setState({ margin: text })}
          />
        </View>
      ) : null}
      {main ? (
        <WorkbenchButton
          variant="outline"
          title={(isMobile && main.short) || main.title}
          accessibilityLabel={main.label}
          disabled={main.disabled || busy}
          onPress={main.run}
        />
      ) : null}
      {fixes.map(({ title, run }) => (
        <WorkbenchButton key={title} variant="secondary" title={title} disabled={busy} onPress={run} />
      ))}
    </View>
  );
}

const styles = StyleSheet.create({
  bar: { flexDirection: 'row', flexWrap: 'wrap', alignItems: 'center', gap: 8 },
  hint: { flexShrink: 1, marginRight: 8 },
  margin: { width: 72 },
});
