/*
 * Shows a sheet that prints price labels for the chosen products, with a preview of the first
 * label and a stepper for the copies. Prices read from local data are joined with the products and
 * the selected outlet into `labels`, and that one list feeds the preview, the counts and both ways
 * of printing. A press runs `print`, which holds off a second run, and its answer goes to
 * `report`. That one closes the sheet after a success, leaves it open after a failure or a cancel,
 * and passes on to printer setup when the result asks for it.
 */
import { useState } from 'react';
import { StyleSheet, View } from 'react-native';
import { Icon } from '@/components/base/Icon';
import { Text } from '@/components/base/Text';
import { Loaded, useLocalData } from '@/components/data';
import { Button, Card, Sheet } from '@/components/kit';
import { showErrorToast, showSuccessToast } from '@/components/overlays/toast';
import { formatCurrency } from '@/lib/money';
import { MOST_LABEL_COPIES, type PriceLabelInput, resolveLabelEncodeValue } from '@/lib/receipts/labels';
import { messageOr } from '@/lib/values/error-message';
import { isNative } from '@/platform/app/runtime';
import { LABEL_PRICE_TABLES, readLabelPrices } from '@/services/catalog/label-prices';
import { requestPrinterSetup } from '@/services/documents/printer-setup';
import {
  type LabelPrintResult,
  printPriceLabels,
  printPriceLabelsInBrowser,
} from '@/services/printing/receipts/labels';
import { useAuthStore } from '@/stores/auth-store';
import { useThemeColor } from '@/theme/theme-store';
import { FONT_SIZE } from '@/theme/type-scale';

/**
 * Carries no price on purpose of the lookup: `id` is the key by which the price is found in the
 * data read below.
 */
interface LabelledProduct {
  id: string;
  name: string | null;
  sku?: string | null;
  barcode?: string | null;
}

interface PrintPriceLabelModalProps {
  visible: boolean;
  products: readonly LabelledProduct[];
  onClose: () => void;
  /**
   * Called just before `onClose`, and only after a successful result. The number is that of the
   * labels before copies, so products without a price aren't in it.
   */
  onPrinted?: (productCount: number) => void;
}

/**
 * The order of the checks matters: a browser print is told as a dialog even if `queued` is set as
 * well. `count` already includes the copies, so two products at three copies read "6 price labels
 * sent to printer", while a single label drops the number.
 */
function sentText({ mode, queued }: LabelPrintResult, count: number): string {
  if (mode === 'browser') return 'Opening print dialog…';
  if (queued) return `${count === 1 ? 'Label' : `${count} labels`} queued — will print when the printer reconnects`;
  return `${count === 1 ? 'Price label' : `${count} price labels`} sent to printer`;
}

export function PrintPriceLabelModal(props: PrintPriceLabelModalProps) {
  const { products, onClose, onPrinted } = props;
  const outlet = useAuthStore((auth) => auth.selectedStore);
  const colors = useThemeColor();
  const [copies, setCopies] = useState(1);
  const [isBusy, setIsBusy] = useState(false);
  // A price may change while products are chosen.
  const ids = products.map(({ id }) => id);
  // The key is text made of the outlet and the product ids, because `ids` is a new array on each
  // render and would never compare equal by itself. It is null while the sheet is hidden or no
  // outlet is selected.
  const prices = useLocalData(
    props.visible && outlet ? JSON.stringify([outlet.id, ids]) : null,
    LABEL_PRICE_TABLES,
    () => readLabelPrices(outlet?.id ?? '', ids),
  );
  // A product whose price is missing or not loaded yet gives an empty array and drops out, so
  // `labels` can be shorter than `products`: three products with one unpriced make two labels.
  const labels = products.flatMap(({ id, name, sku, barcode }): PriceLabelInput[] => {
    const price = prices.data?.get(id);
    const at = { storeName: outlet?.name, currencyCode: outlet?.currency_code };
    return price ? [{ productId: id, name, sku, barcode, ...price, ...at }] : [];
  });
  // What comes out on paper: 3 labels at 2 copies make 6. It is 0 as long as no price is there,
  // and that disables the print button.
  const count = labels.length * copies;

  // Only the last branch reaches `onPrinted` and `onClose`. After a cancel or an error the sheet
  // stays as it was, with the chosen number of copies, for another try.
  const report = (result: LabelPrintResult) => {
    // `inBrowser` is declared further down. That works because `report` runs only once a print has
    // answered, long after the render body is through.
    if (result.needsPrinterSetup) return requestPrinterSetup(undefined, isNative() ? undefined : inBrowser);
    if (result.cancelled) return;
    if (!result.success) return showErrorToast(result.error || 'Could not print price labels');
    showSuccessToast(sentText(result, count));
    onPrinted?.(labels.length);
    onClose();
  };
  // `printPage` passes its own `send`, so both ways share the guard, the busy flag and the
  // reporting. The button must call `print()` without arguments: given `print` itself, it would
  // hand over the press event as `send`.
  const print = async (send = () => printPriceLabels(labels, { copies })) => {
    if (labels.length === 0 || isBusy) return;
    setIsBusy(true);
    // Handling the rejection here lets the awaited promise resolve after a failed send too, so the
    // busy flag below is cleared and the button works again.
    await send().then(report, (error) => {
      console.error('[PrintPriceLabelModal] print failed', error);
      showErrorToast(messageOr(error, 'Print failed'));
    });
    setIsBusy(false);
  };

  // When printer setup calls this, it is the function of the render in which print was pressed. It
  // still sees `isBusy` as false there, and prints the labels and copies of that moment.
  const printPage = () => void print(() => printPriceLabelsInBrowser(labels, copies));
  // The browser's dialog saves as PDF too.
  const inBrowser = { share: printPage, print: printPage };

  // The callers work out `isAtEnd`, which keeps the copies between 1 and `MOST_LABEL_COPIES`. Both
  // buttons are locked during a print as well, so the number on show stays the one being printed.
  const step = (by: 1 | -1, label: string, isAtEnd: boolean) => (
    <Button
      variant="secondary"
      accessibilityLabel={label}
      icon={<Icon name={by > 0 ? 'add' : 'remove'} size={20} color={colors.neutralStrong} />}
      disabled={isAtEnd || isBusy}
      onPress={() => setCopies(copies + by)}
    />
  );
  const strong = [styles.strong, { color: colors.neutralStrong }];
  return (
    <Sheet scroll visible={props.visible} title="Print price labels" onClose={onClose}>
      <View style={styles.stack}>
        <Loaded from={prices} what="the prices">
          {() => (labels[0] ? <LabelPreview label={labels[0]} /> : null)}
        </Loaded>
        {labels.length > 1 ? (
          <Text style={[styles.small, { color: colors.neutral }]}>{`and ${labels.length - 1} more`}</Text>
        ) : null}
        <View style={styles.row}>
          <Text style={[strong, styles.grows]}>{labels.length > 1 ? 'Copies of each' : 'Copies'}</Text>
          {step(-1, 'One copy fewer', copies <= 1)}
          <Text aria-live="polite" style={[strong, styles.copies]}>
            {copies}
          </Text>
          {step(1, 'One copy more', copies >= MOST_LABEL_COPIES)}
        </View>
        <View style={styles.row}>
          <Button variant="secondary" title="Cancel" onPress={onClose} />
          <Button
            title={count === 1 ? 'Print label' : `Print ${count} labels`}
            disabled={count === 0}
            loading={isBusy}
            onPress={() => print()}
            style={styles.grows}
          />
        </View>
      </View>
    </Sheet>
  );
}

/**
 * Lines for the store and the unit are left out when they are empty, and a product without a name
 * shows as "Product".
 */
function LabelPreview({ label }: { label: PriceLabelInput }) {
  const colors = useThemeColor();
  const quiet = [styles.small, { color: colors.neutral }];
  return (
    <Card style={styles.label}>
      {label.storeName ? <Text style={quiet}>{label.storeName}</Text> : null}
      <Text numberOfLines={2} style={[styles.strong, styles.centred, { color: colors.neutralStrong }]}>
        {label.name || 'Product'}
      </Text>
      <Text style={[styles.price, { color: colors.neutralStrong }]}>
        {formatCurrency(label.priceCents, label.currencyCode)}
      </Text>
      {label.unitName ? <Text style={quiet}>{`per ${label.unitName}`}</Text> : null}
      <Text style={quiet}>{resolveLabelEncodeValue(label)}</Text>
    </Card>
  );
}

const styles = StyleSheet.create({
  stack: { gap: 16 },
  row: { flexDirection: 'row', alignItems: 'center', gap: 12 },
  grows: { flex: 1 },
  label: { alignItems: 'center', gap: 4, borderStyle: 'dashed' },
  small: { fontSize: FONT_SIZE.sm, fontWeight: '400', textAlign: 'center' },
  strong: { fontSize: FONT_SIZE.md, fontWeight: '600' },
  centred: { textAlign: 'center' },
  copies: { minWidth: 28, textAlign: 'center', fontVariant: ['tabular-nums'] },
  price: { fontSize: FONT_SIZE.xl, fontWeight: '800' },
});
