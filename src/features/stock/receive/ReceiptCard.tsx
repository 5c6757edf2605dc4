import type { ComponentProps } from 'react';
import { StyleSheet, View } from 'react-native';
import { Icon } from '@/components/base/Icon';
import { Text } from '@/components/base/Text';
import type { DocumentPrintJob } from '@/components/documents';
import { DocumentPrintButton } from '@/components/documents/DocumentPrintButton';
import { Button } from '@/components/kit';
import { loadReceiptPrinting } from '@/components/receipts/load-receipt-printing';
import { buildReceiveGrnHtml, grnDocTitle } from '@/lib/stock/receive';
import { useThemeColor } from '@/theme/theme-store';
import { useStockloomStyles } from '../workspace';
import { DocumentScreen } from '../workspace/document/DocumentScreen';
import { useIsWide } from '../workspace/document/parts';
import type { SavedReceive } from './use-receive-form';

interface Props extends SavedReceive {
  frame: Pick<ComponentProps<typeof DocumentScreen>, 'title' | 'isAllowed' | 'deniedText'>;
  onNewReceive(): void;
}

/** Takes the form's place once the delivery is posted. */
export function ReceiptCard({ receipt, note, frame, onNewReceive }: Props) {
  const colors = useThemeColor();
  const shared = useStockloomStyles();
  const isWide = useIsWide();
  const facts = [`Invoice ${receipt.invoiceRef}`, receipt.when, receipt.actor, receipt.lines[0]?.supplierName];
  const footer = (
    <View style={[styles.buttons, isWide && styles.beside]}>
      <DocumentPrintButton kind="grn" job={printJobOf({ receipt, note })} />
      <Button title="New receive" onPress={onNewReceive} />
    </View>
  );
  return (
    <DocumentScreen {...frame} footer={footer}>
      <View style={shared.card}>
        <View style={shared.row}>
          <Icon name="checkmark-circle" size={24} color={colors.success} />
          <Text role="heading" aria-level={2} style={shared.heading}>
            Goods received
          </Text>
        </View>
        <Text style={shared.meta}>{facts.filter(Boolean).join(' · ')}</Text>
        <View>
          {receipt.lines.map((line, index) => (
            // biome-ignore lint/suspicious/noArrayIndexKey: the lines of a receipt never change
            <View key={index} style={[shared.productRow, shared.row]}>
              <View style={shared.fill}>
                <Text style={shared.name}>{line.productName}</Text>
                <Text style={shared.label}>{line.qtyLabel}</Text>
                <Text style={shared.meta}>{`${line.placeName} · ${line.supplierName}`}</Text>
              </View>
              {line.totalLabel ? <Text style={shared.qty}>{line.totalLabel}</Text> : null}
            </View>
          ))}
          {receipt.grandTotalLabel ? (
            <View style={[shared.productRow, shared.row]}>
              <Text style={[shared.name, shared.fill]}>Grand total</Text>
              <Text style={[shared.qty, shared.heading]}>{receipt.grandTotalLabel}</Text>
            </View>
          ) : null}
        </View>
        <Text style={shared.meta}>This receive is in Movements for this outlet.</Text>
      </View>
    </DocumentScreen>
  );
}

function printJobOf({ receipt, note }: SavedReceive): DocumentPrintJob {
  return {
    title: grnDocTitle(note),
    noun: 'Goods received note',
    rowCount: note.lines.length,
    buildA4: () => buildReceiveGrnHtml(note),
    printReceipt: async () =>
      (await loadReceiptPrinting()).printReceiveStockReceipt({ receipt, storeName: note.storeName }),
  };
}

const styles = StyleSheet.create({
  buttons: { gap: 8 },
  beside: { flexDirection: 'row', justifyContent: 'flex-end' },
});
