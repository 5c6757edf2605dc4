/*
 * Draws the facts of one cheque as rows of label and figure, then its dated history, then the
 * reason for a cancellation if there is one. Everything comes from the list row passed in, whose
 * details may be null: a missing fact shows a dash, and the history block is left out when it has
 * no entries. The history is merged here from two separate lists in the details, while the wording
 * of labels and dates is left to the receivables helpers.
 */
import { StyleSheet, View } from 'react-native';
import { AppText } from '@/components/base/Text';
import { FigureRow } from '@/components/payments/FigureRow';
import { Note } from '@/components/payments/Note';
import { useChequeBanks } from '@/components/payments/use-cheque-banks';
import { formatDateOnly } from '@/lib/dates/date-only';
import { type ChequeDetails, chequeLifecycleLabel } from '@/lib/receivables/cheque-details';
import { chequeDetailEditFieldLabel } from '@/lib/receivables/cheque-edit';
import type { ChequeListRow } from '@/lib/receivables/cheque-list';
import { formatChequeQueueDate, moneyInChequeBankLabel } from '@/lib/receivables/cheque-texts';
import { useThemeColor } from '@/theme/theme-store';

/** Every step and every edit, oldest first. The record may come from another release, so nothing in it is relied on. */
function historyOf(details: ChequeDetails | null) {
  // Anything but an array becomes an empty list, and null entries are dropped, so the maps below
  // can read fields of each entry. The comma in `<Entry,>` keeps a .tsx file from reading the type
  // parameter as a JSX tag.
  const listOf = <Entry,>(entries: Entry[] | undefined) => (Array.isArray(entries) ? entries.filter(Boolean) : []);
  // A step that carries a re-presenting attempt is named for that, whatever its status says.
  const steps = listOf(details?.status_history).map((step) => ({
    ...step,
    what: step.represent_attempt_id ? 'Presented again' : chequeLifecycleLabel(step.status),
  }));
  const edits = listOf(details?.edit_history).map((edit) => ({
    ...edit,
    what: `Edited: ${listOf(edit.changes)
      .map(({ field }) => chequeDetailEditFieldLabel(field))
      .join(', ')}`,
  }));
  // Compares moments in time, not text. The sort is stable, so a step and an edit with the same
  // time stand with the step first.
  return [...steps, ...edits].sort((a, b) => Date.parse(a.at) - Date.parse(b.at));
}

/** What is written on a cheque, and what has become of it. */
export function ChequeFacts({ cheque }: { cheque: ChequeListRow }) {
  const colors = useThemeColor();
  const banks = useChequeBanks();
  const details = cheque.chequeDetails;
  const history = historyOf(details);
  // The rows appear in the order written here. The last label depends on whether the cheque has a
  // visit.
  const facts = Object.entries({
    'Cheque no.': details?.cheque_number,
    Bank: moneyInChequeBankLabel(details?.bank_code, banks),
    'Cheque date': formatChequeQueueDate(details?.cheque_date),
    'Due date': formatChequeQueueDate(details?.due_date),
    Received: cheque.createdAt && formatDateOnly(cheque.createdAt),
    [cheque.visitId ? 'Taken on a visit by' : 'Recorded by']: cheque.recordedByName,
  });
  return (
    <View style={styles.facts}>
      {facts.map(([label, fact]) => (
        <FigureRow key={label} label={label} figure={fact || '—'} />
      ))}
      {history.length > 0 ? (
        <View style={[styles.history, { borderTopColor: colors.surfaceBorder }]}>
          <AppText variant="sm" weight="bold" style={{ color: colors.neutralStrong }}>
            History
          </AppText>
          {history.map(({ what, at, by_name }) => (
            <FigureRow
              key={`${what} ${at}`}
              label={by_name ? `${what} by ${by_name}` : what}
              figure={formatDateOnly(at)}
            />
          ))}
        </View>
      ) : null}
      <Note>{details?.cancel_reason ? `Cancelled because: ${details.cancel_reason}` : null}</Note>
    </View>
  );
}

const styles = StyleSheet.create({
  facts: { gap: 8 },
  history: { gap: 8, paddingTop: 12, marginTop: 4, borderTopWidth: 1 },
});
