/*
 * Turns an untyped cheque record into a readable sheet with the amount, a status badge, a few
 * facts and the status history. The raw value is parsed on each render, and everything but the
 * amount and the actor's name is derived from that parsed result. Whether the sheet is open
 * belongs to the caller; the sheet itself and its Close button report through the same onClose.
 */
import { StyleSheet, View } from 'react-native';
import { Text } from '@/components/base/Text';
import { Button, Sheet, StatusBadge } from '@/components/kit';
import { SectionHeading } from '@/components/kit/SectionHeading';
import { formatReportDateTime } from '@/lib/dates/report-date-time';
import { formatCurrency } from '@/lib/money';
import { chequeHistoryOf, chequeTone } from '@/lib/orders/timeline/cheque-steps';
import { joinFacts } from '@/lib/orders/timeline/records';
import { chequeStatus, parseChequeDetails } from '@/lib/receivables/cheque-details';
import { chequeDueDate, chequeListStatusLabel } from '@/lib/receivables/cheque-list';
import { formatChequeQueueDate } from '@/lib/receivables/cheque-texts';
import { useThemeColor } from '@/theme/theme-store';
import { Fact, type } from './text';

interface ChequeSheetProps {
  visible: boolean;
  onClose: () => void;
  currencyCode: string;
  amountCents: number;
  /**
   * Left as unknown so that no field can be read before parseChequeDetails has given the record a
   * shape.
   */
  chequeDetails?: unknown;
  actorName?: string | null;
}

export function OrderTimelineChequeSheet({
  visible,
  onClose,
  currencyCode,
  amountCents,
  chequeDetails,
  actorName,
}: ChequeSheetProps) {
  const strong = { color: useThemeColor().neutralStrong };
  const details = parseChequeDetails(chequeDetails);
  // A record that yields no status counts as pending, so the badge label and tone have a status to
  // work from.
  const status = chequeStatus(details) ?? 'pending';
  const due = formatChequeQueueDate(chequeDueDate(details));
  // A missing due date or actor removes its line, while number, bank code and cheque date keep
  // theirs and show a dash. Using || instead of ?? makes an empty string show the dash too. Each
  // text is also its React key below, which works because every line starts with a different
  // prefix.
  const facts = [
    ...(due ? [`Due ${due}`] : []),
    `Cheque no.: ${details?.cheque_number || '—'}`,
    `Bank code: ${details?.bank_code || '—'}`,
    `Cheque date: ${formatChequeQueueDate(details?.cheque_date) || '—'}`,
    ...(actorName ? [`Recorded by: ${actorName}`] : []),
  ];
  // The position becomes the React key, so two entries with the same status and time stay apart.
  // Spreading makes new objects and leaves those returned by chequeHistoryOf unchanged.
  const history = chequeHistoryOf(details).map((entry, position) => ({ ...entry, position }));
  return (
    <Sheet
      visible={visible}
      onClose={onClose}
      title="View cheque"
      scroll
      footer={<Button title="Close" variant="secondary" fullWidth onPress={onClose} />}
    >
      <View style={styles.group}>
        <Text style={[type.large, type.figure, strong]}>{formatCurrency(amountCents, currencyCode)}</Text>
        <StatusBadge label={chequeListStatusLabel(status)} tone={chequeTone(status)} />
        {facts.map((fact) => (
          <Text key={fact} style={[type.body, strong]}>
            {fact}
          </Text>
        ))}
        <View style={[styles.group, styles.history]}>
          <SectionHeading>Status history</SectionHeading>
          {history.length === 0 ? <Fact text="Issued when recorded." /> : null}
          {history.map((entry) => (
            <Fact
              key={entry.position}
              text={joinFacts(chequeListStatusLabel(entry.status), formatReportDateTime(entry.at), entry.by_name)}
            />
          ))}
        </View>
      </View>
    </Sheet>
  );
}

const styles = StyleSheet.create({ group: { gap: 8 }, history: { paddingTop: 12 } });
