import { StyleSheet, View } from 'react-native';
import { Icon } from '@/components/base/Icon';
import { Text } from '@/components/base/Text';
import { DocumentPrintButton } from '@/components/documents/DocumentPrintButton';
import { Banner, Button } from '@/components/kit';
import { buildTransferNoteHtml, draftLinesOf, type TransferNoteDoc, transferNoteTitle } from '@/lib/stock/transfer';
import { lineCountLabel, placeById } from '@/lib/stock/workspace';
import type { UnfinishedTransfer } from '@/services/stock/workspace';
import { TOUCH_TARGET } from '@/theme/interaction';
import { useThemeColor } from '@/theme/theme-store';
import { useStockloom, useStockloomStyles } from '../workspace';
import { useIsWide } from '../workspace/document/parts';

const summaryOf = (fromName: string, toName: string, lines: number) =>
  `${fromName} → ${toName} · ${lineCountLabel(lines)}`;

export function TransferSavedCard({ note, onDismiss }: { note: TransferNoteDoc; onDismiss(): void }) {
  const colors = useThemeColor();
  const shared = useStockloomStyles();
  const isWide = useIsWide();
  const job = {
    title: transferNoteTitle(note),
    noun: 'Transfer note',
    rowCount: note.lines.length,
    buildA4: () => buildTransferNoteHtml(note),
  };
  const print = <DocumentPrintButton kind="transfer_note" job={job} />;
  return (
    <View style={[shared.card, { borderColor: colors.success }]}>
      <View style={shared.row}>
        <Icon name="checkmark-circle" size={24} color={colors.success} />
        <View style={shared.fill}>
          <Text style={shared.name}>{`Transfer ${note.ref} saved`}</Text>
          <Text style={shared.meta}>{summaryOf(note.fromName, note.toName, note.lines.length)}</Text>
        </View>
        {isWide ? print : null}
        <Button
          variant="ghost"
          accessibilityLabel="Dismiss saved transfer"
          icon={<Icon name="close" size={20} color={colors.neutral} />}
          onPress={onDismiss}
          style={styles.close}
        />
      </View>
      {isWide ? null : print}
    </View>
  );
}

export function UnfinishedTransferNotice({
  transfer,
  onFinish,
  onCancel,
}: {
  transfer: UnfinishedTransfer;
  onFinish(): void;
  onCancel(): void;
}) {
  const shared = useStockloomStyles();
  const { locations } = useStockloom();
  const { fromPlaceId, toPlaceId, lines } = transfer.input;
  const summary = summaryOf(
    placeById(locations, fromPlaceId)?.name ?? 'Source',
    placeById(locations, toPlaceId)?.name ?? 'Destination',
    draftLinesOf(lines).length,
  );
  return (
    <Banner tone="warning" title={`Transfer ${transfer.ref ?? transfer.id} is not finished`}>
      <Text style={shared.meta}>{`${summary}. Finishing it moves the stock once. Saving other lines cancels it.`}</Text>
      <View style={[shared.chipLine, styles.actions]}>
        <Button title="Finish transfer" variant="outline" onPress={onFinish} />
        <Button title="Cancel transfer" variant="ghost" onPress={onCancel} />
      </View>
    </Banner>
  );
}

const styles = StyleSheet.create({ close: { width: TOUCH_TARGET, paddingHorizontal: 0 }, actions: { marginTop: 8 } });
