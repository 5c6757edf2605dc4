/*
 * Shows one van count as expected against counted, for cash and for goods, and lets a reviewer
 * approve it or send it back with a reason. The differences are worked out from the count on each
 * render and never stored. Both decisions pass through one wrapper, which keeps the error text,
 * closes the reason sheet on success and tells the parent to read again. The buttons for deciding
 * appear only while the count is pending review.
 */
import { useState } from 'react';
import { StyleSheet, View } from 'react-native';
import { AppText } from '@/components/base/Text';
import { useOneAtATime } from '@/components/data/use-one-at-a-time';
import { useStoreTimezone } from '@/components/dates/use-store-timezone';
import { Banner, Button, Sheet, StatusBadge, TextField } from '@/components/kit';
import { SectionHeading } from '@/components/kit/SectionHeading';
import { SheetActions } from '@/components/kit/SheetActions';
import { FigureRow } from '@/components/payments/FigureRow';
import { Note } from '@/components/payments/Note';
import { useOutletMoney } from '@/components/payments/use-outlet-money';
import { formatStoreDateTime } from '@/lib/dates/store-instant';
import { roundBaseQuantity } from '@/lib/quantities';
import { messageOr } from '@/lib/values/error-message';
import { approveVanCount, sendVanCountBack, type VanCountReview } from '@/services/stock/vans';
import { useAuthStore } from '@/stores/auth-store';
import { useThemeColor } from '@/theme/theme-store';
import type { CountState } from './VanCountsScreen';

interface VanCountDetailProps {
  storeId: string;
  count: VanCountReview;
  state: CountState;
  /**
   * Called after each attempt to decide, whether it worked or failed.
   */
  onChanged(): void;
}

/** What a count found beside what there should have been, differences first. */
export function VanCountDetail({ storeId, count, state, onChanged }: VanCountDetailProps) {
  const { money } = useOutletMoney();
  const colors = useThemeColor();
  const [problem, setProblem] = useState('');
  const timezone = useStoreTimezone(useAuthStore((auth) => auth.selectedStore?.id));
  // Starts with the differences only; the button that flips this appears only if at least one
  // product matches, as otherwise both views would be equal.
  const [showsAll, setShowsAll] = useState(false);
  const [isSendingBack, setIsSendingBack] = useState(false);
  // One guard serves approving and sending back, so busy disables or marks as loading the buttons
  // of both while either is running.
  const [busy, run] = useOneAtATime();
  // The gap is counted minus expected, rounded so that a tiny remainder of decimal arithmetic
  // doesn't pass for a difference. Sorting puts non-zero gaps first, then the lowest gap, then the
  // name. Gaps of 0, 3 and -2 come out as -2, 3, 0: what is missing leads, what is over follows,
  // and what agrees is last. The map makes a new array, so the sort leaves count.lines as it was.
  const lines = count.lines
    .map((line) => ({ ...line, gap: roundBaseQuantity(line.counted - line.expected) }))
    .sort((a, b) => Number(b.gap !== 0) - Number(a.gap !== 0) || a.gap - b.gap || nameOf(a).localeCompare(nameOf(b)));
  const wrong = lines.filter(({ gap }) => gap !== 0);
  // Whole cents, negative when money is missing. Counted 4500 against expected 5000 gives -500,
  // shown as "Cash short" with the amount 500, because the label carries the sign and the figure
  // is made absolute.
  const cashGap = count.cash_counted_cents - count.cash_expected_cents;

  // Runs a decision from start to finish. The caller hands over a function and not a promise, so
  // the work starts only once the guard lets it run.
  const decide = (work: () => Promise<void>) =>
    run(async () => {
      try {
        // Clears the message of the last attempt, so an old error doesn't stand beside a new try.
        setProblem('');
        await work();
        // Reached only if the work succeeded. After a failure the sheet stays open with the typed
        // reason, and the message is shown inside it instead of on the page behind.
        setIsSendingBack(false);
      } catch (error) {
        setProblem(messageOr(error, 'Something went wrong.'));
      }
      // Stands after the catch, so a failed decision also reloads the count. The reviewer then
      // sees the state the server holds, for instance if the count had been decided elsewhere
      // meanwhile.
      onChanged();
    });

  return (
    <View style={styles.detail}>
      <View style={styles.head}>
        <View style={styles.fill}>
          <AppText role="heading" aria-level={2} variant="lg" weight="bold" style={{ color: colors.neutralStrong }}>
            {count.rep_name ?? 'Sales rep'}
          </AppText>
          <Note>
            {[count.van_name, `counted ${formatStoreDateTime(count.count_cutoff, timezone)}`]
              .filter(Boolean)
              .join(' · ')}
          </Note>
        </View>
        <StatusBadge label={state.label} tone={state.tone} />
      </View>

      <View style={styles.part}>
        <FigureRow isMain label={cashLabel(cashGap)} figure={money(Math.abs(cashGap))} />
        <FigureRow label="Cash counted" figure={money(count.cash_counted_cents)} />
        <FigureRow label="Should be" figure={money(count.cash_expected_cents)} />
      </View>
      <View style={styles.part}>
        <SectionHeading inCard level={3}>
          {wrong.length === 0 ? 'All goods are there' : `${wrong.length} of ${lines.length} products differ`}
        </SectionHeading>
        {(showsAll ? lines : wrong).map((line) => (
          <View key={line.product_id} style={styles.line}>
            <View style={styles.fill}>
              <AppText weight={line.gap === 0 ? 'regular' : 'semiBold'} style={{ color: colors.neutralStrong }}>
                {nameOf(line)}
              </AppText>
              <Note>{`Counted ${line.counted}, should be ${line.expected}${line.packs ?? ''}`}</Note>
            </View>
            <AppText
              weight="semiBold"
              style={[
                styles.figure,
                { color: line.gap < 0 ? colors.danger : line.gap > 0 ? colors.warningStrong : colors.neutral },
              ]}
            >
              {gapLabel(line.gap)}
            </AppText>
          </View>
        ))}
        {wrong.length < lines.length ? (
          <Button
            title={showsAll ? 'Show differences only' : `Show all ${lines.length} products`}
            size="sm"
            variant="outline"
            onPress={() => setShowsAll(!showsAll)}
            style={styles.more}
          />
        ) : null}
      </View>

      {count.notes ? <Note>{count.notes}</Note> : null}
      {count.return_reason ? <Note>{`Sent back: ${count.return_reason}`}</Note> : null}
      {count.settled_by_name ? <Note>{`${state.label} by ${count.settled_by_name}`}</Note> : null}
      {problem && !isSendingBack ? <Banner tone="danger">{problem}</Banner> : null}
      {count.status === 'pending_review' ? (
        <View style={styles.part}>
          <Note>Approving sets the van to what was counted and takes in the cash. The goods stay on the van.</Note>
          <View style={styles.buttons}>
            <Button
              title="Send back"
              variant="outline"
              disabled={busy}
              onPress={() => setIsSendingBack(true)}
              style={styles.button}
            />
            <Button
              title="Approve"
              loading={busy}
              onPress={() => decide(() => approveVanCount(storeId, count))}
              style={styles.button}
            />
          </View>
        </View>
      ) : null}
      {isSendingBack ? (
        <SendBackSheet
          busy={busy}
          problem={problem}
          onClose={() => setIsSendingBack(false)}
          onSend={(reason) => decide(() => sendVanCountBack(storeId, count, reason))}
        />
      ) : null}
    </View>
  );
}

/**
 * Used for sorting as well as display, so lines without a name sort under the fallback word.
 */
const nameOf = (line: VanCountReview['lines'][number]): string => line.product_name ?? 'Product';

const cashLabel = (gap: number): string => (gap === 0 ? 'Cash difference' : gap < 0 ? 'Cash short' : 'Cash over');

/**
 * The minus sign is dropped in favour of a word: -2 reads "2 missing", 3 reads "3 over" and 0
 * reads "OK".
 */
const gapLabel = (gap: number): string => (gap === 0 ? 'OK' : gap < 0 ? `${-gap} missing` : `${gap} over`);

interface SendBackSheetProps {
  busy: boolean;
  problem: string;
  onClose(): void;
  onSend(reason: string): void;
}

/**
 * Mounted only while sending back, so the reason starts empty each time the sheet opens. A reason
 * of nothing but spaces keeps the button disabled, and the text is trimmed before it is sent. The
 * field is locked while busy, so what is shown stays what was sent.
 */
function SendBackSheet({ busy, problem, onClose, onSend }: SendBackSheetProps) {
  const [reason, setReason] = useState('');
  return (
    <Sheet
      visible
      scroll
      title="Send back"
      onClose={onClose}
      footer={
        <SheetActions
          title="Send back"
          loading={busy}
          disabled={!reason.trim()}
          onPress={() => onSend(reason.trim())}
          onCancel={onClose}
        />
      }
    >
      <View style={styles.part}>
        <Note>The sales rep counts again. They see what you write here.</Note>
        <TextField
          label="What should they look at?"
          value={reason}
          placeholder="Two cartons of rice are missing"
          editable={!busy}
          onChangeText={setReason}
        />
        {problem ? <Banner tone="danger">{problem}</Banner> : null}
      </View>
    </Sheet>
  );
}

const styles = StyleSheet.create({
  detail: { gap: 16 },
  head: { flexDirection: 'row', alignItems: 'flex-start', gap: 12 },
  fill: { flex: 1, minWidth: 0 },
  part: { gap: 12 },
  line: { flexDirection: 'row', alignItems: 'center', gap: 12 },
  more: { alignSelf: 'flex-start' },
  figure: { fontVariant: ['tabular-nums'] },
  buttons: { flexDirection: 'row', flexWrap: 'wrap', gap: 12 },
  button: { flexGrow: 1, flexBasis: 140 },
});
