/*
 * Shows what a visit brought and collects the answer with which it is ended. The sheet is mounted
 * only while visible, so reason, note and discard question start afresh at each opening. A confirm
 * first passes endVisitConfirmBlock, which gives either a message to show or nothing, and then
 * goes to onConfirm; throwing the visit away takes a second sheet. Nothing is saved here: the
 * caller does that, and keeps ending true meanwhile.
 */
import { useState } from 'react';
import { StyleSheet, View } from 'react-native';
import { Text } from '@/components/base/Text';
import { Banner, Button, FilterChip, Sheet, TextField } from '@/components/kit';
import { SheetActions } from '@/components/kit/SheetActions';
import {
  END_VISIT_BLANK_TITLE,
  END_VISIT_CONFIRM_LABEL,
  END_VISIT_FORCE_TITLE,
  END_VISIT_TITLE,
  endVisitConfirmBlock,
  endVisitNeedsReason,
  UNPRODUCTIVE_REASON_LABELS,
  UNPRODUCTIVE_REASONS,
  type UnproductiveReason,
  type VisitBreakdown,
} from '@/lib/field/visit-end';
import { formatCurrency } from '@/lib/money';
import { useThemeColor } from '@/theme/theme-store';
import { FONT_SIZE } from '@/theme/type-scale';

export interface EndVisitAnswer {
  /**
   * Null when no reason was needed, and with every discard.
   */
  unproductiveReason: UnproductiveReason | null;
  /**
   * Trimmed; null when nothing but spaces was typed, and with every discard.
   */
  notes: string | null;
  /** The visit is thrown away: nothing was recorded on it. */
  discard: boolean;
}

export interface EndVisitModalProps {
  visible: boolean;
  /** How long the visit has lasted. */
  durationLabel: string;
  /** Null until it is known. */
  breakdown: VisitBreakdown | null;
  currencyCode?: string | null;
  /**
   * While true, the sheet ignores onClose, and the chips, the note and the discard button are
   * locked.
   */
  ending: boolean;
  /** Somebody else's visit: no reason is asked, and it can't be thrown away. */
  forceClose?: boolean;
  /** Goods in the cart that weren't sold yet. */
  unsoldLines?: number;
  onCancel(): void;
  /**
   * The sheet doesn't close itself after this. The caller hides it once the visit has ended, or
   * leaves it open after a failure so that the answer is kept.
   */
  onConfirm(answer: EndVisitAnswer): void;
}

export function EndVisitModal({ visible, ...visit }: EndVisitModalProps) {
  return visible ? <EndVisitSheet {...visit} /> : null;
}

function EndVisitSheet(props: Omit<EndVisitModalProps, 'visible'>) {
  const { durationLabel, breakdown, currencyCode, ending, forceClose = false, unsoldLines = 0 } = props;
  const { onCancel, onConfirm } = props;
  const colors = useThemeColor();
  const [reason, setReason] = useState<UnproductiveReason | null>(null);
  const [notes, setNotes] = useState('');
  // Drawn only inside the reason group, next to the chips that resolve it.
  const [problem, setProblem] = useState<string | null>(null);
  // Swaps one sheet for the other within the same component, so cancelling the question brings
  // back the picked reason and the typed note.
  const [asksToDiscard, setAsksToDiscard] = useState(false);
  // Worked out at each render, so a breakdown that arrives while the sheet is open can bring the
  // question or take it away. Ending somebody else's visit never asks it.
  const needsReason = !forceClose && endVisitNeedsReason(breakdown);

  const confirm = () => {
    // With a reason needed and none picked, this is the text to show, and onConfirm is not called.
    // Otherwise it is empty, which also clears an older message.
    const block = endVisitConfirmBlock(needsReason, reason);
    setProblem(block);
    if (!block) onConfirm({ unproductiveReason: reason, notes: notes.trim() || null, discard: false });
  };

  // Stands below all the hooks: an earlier return would change their number between renders, which
  // React doesn't allow.
  if (asksToDiscard) {
    return (
      <Sheet
        visible
        title={END_VISIT_BLANK_TITLE}
        onClose={() => !ending && setAsksToDiscard(false)}
        footer={
          <SheetActions
            title="Don’t save"
            variant="danger"
            loading={ending}
            onCancel={() => setAsksToDiscard(false)}
            onPress={() => onConfirm({ unproductiveReason: null, notes: null, discard: true })}
          />
        }
      >
        <Text style={{ color: colors.neutral }}>
          Nothing was recorded on this visit. It will not count as a visit, and can’t be brought back.
        </Text>
      </Sheet>
    );
  }

  // Confirming is disabled until the breakdown is there, because the need for a reason depends on
  // it.
  return (
    <Sheet
      visible
      scroll
      title={forceClose ? END_VISIT_FORCE_TITLE : END_VISIT_TITLE}
      onClose={() => !ending && onCancel()}
      footer={
        <SheetActions
          title={END_VISIT_CONFIRM_LABEL}
          loading={ending}
          disabled={!breakdown}
          onCancel={onCancel}
          onPress={confirm}
        />
      }
    >
      <View style={styles.body}>
        <View style={styles.facts}>
          {factsOf(breakdown, durationLabel, currencyCode).map(([label, value]) => (
            <View key={label} style={styles.fact}>
              <Text style={[styles.label, { color: colors.neutral }]}>{label}</Text>
              <Text style={[styles.value, { color: colors.neutralStrong }]}>{value}</Text>
            </View>
          ))}
        </View>
        {unsoldLines > 0 ? (
          <Banner tone="warning" title="The cart isn’t empty">
            Goods that weren’t sold are taken out of the cart when the visit ends.
          </Banner>
        ) : null}
        {needsReason ? (
          <View style={styles.group}>
            <Text style={[styles.question, { color: colors.neutralStrong }]}>Why was there no sale?</Text>
            <View style={styles.chips} role="group" aria-label="No-sale reason">
              {UNPRODUCTIVE_REASONS.map((key) => (
                <FilterChip
                  key={key}
                  label={UNPRODUCTIVE_REASON_LABELS[key]}
                  selected={reason === key}
                  disabled={ending}
                  onPress={() => {
                    setReason(key);
                    // The pick answers the message, so it goes now and not only at the next
                    // confirm.
                    setProblem(null);
                  }}
                />
              ))}
            </View>
            {problem ? (
              <Text role="alert" style={{ color: colors.danger }}>
                {problem}
              </Text>
            ) : null}
          </View>
        ) : null}
        <TextField
          label="Note (optional)"
          value={notes}
          onChangeText={setNotes}
          editable={!ending}
          maxLength={500}
          multiline
        />
        {needsReason ? (
          <Button
            title="End without saving"
            variant="ghost"
            disabled={ending}
            onPress={() => setAsksToDiscard(true)}
            style={styles.discard}
          />
        ) : null}
      </View>
    </Sheet>
  );
}

/** How long it took, and of the rest only what there was. */
function factsOf(
  breakdown: VisitBreakdown | null,
  durationLabel: string,
  currencyCode?: string | null,
): [label: string, value: string][] {
  // Null marks a fact to leave out: 0 cents gives null, 6000 cents gives the formatted amount.
  const money = (cents: number) => (cents > 0 ? formatCurrency(cents, currencyCode) : null);
  const count = (number: number) => (number > 0 ? String(number) : null);
  // The order here is the order on the sheet. The labels also serve as React keys, so no two may
  // be the same. While the breakdown is null, only the time is left.
  const facts: [string, string | null][] = [
    ['Time here', durationLabel || '—'],
    ['Van sales', money(breakdown?.vanSaleCents ?? 0)],
    ['Booked orders', money(breakdown?.bookedCents ?? 0)],
    ['Collected', money(breakdown?.collectedCents ?? 0)],
    ['Delivered', count(breakdown?.fulfilledCount ?? 0)],
    ['Activities', count(breakdown?.activityCount ?? 0)],
    ['Cheque', breakdown?.chequeRecorded ? 'Recorded' : null],
  ];
  // The time always stays, since an empty label became a dash. With 6000 cents of van sales and
  // the rest at zero, two facts remain: the time and the van sales.
  return facts.filter((fact): fact is [string, string] => fact[1] !== null);
}

/**
 * Digits of equal width keep the duration from shifting as it counts up.
 */
const styles = StyleSheet.create({
  body: { gap: 16 },
  facts: { flexDirection: 'row', flexWrap: 'wrap', gap: 16 },
  fact: { minWidth: 112, flexGrow: 1 },
  label: { fontSize: FONT_SIZE.sm },
  value: { fontSize: FONT_SIZE.lg, fontWeight: '600', fontVariant: ['tabular-nums'] },
  group: { gap: 8 },
  question: { fontWeight: '600' },
  chips: { flexDirection: 'row', flexWrap: 'wrap', gap: 8 },
  discard: { alignSelf: 'flex-start' },
});
