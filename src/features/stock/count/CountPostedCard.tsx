import { StyleSheet, View } from 'react-native';
import { Icon } from '@/components/base/Icon';
import { Text } from '@/components/base/Text';
import { DocumentPrintButton } from '@/components/documents/DocumentPrintButton';
import { Button } from '@/components/kit';
import type { CountPrintRow } from '@/lib/stock/count/lines';
import { buildCountVarianceDoc, type CountHeader, countVarianceTitle } from '@/lib/stock/count/variance';
import { buildCountVarianceHtml } from '@/lib/stock/count/variance-page';
import { countOf } from '@/lib/text/count';
import { useThemeColor } from '@/theme/theme-store';
import { useStockloom, useStockloomStyles } from '../workspace';
import { countOutcomeText } from './count-look';
import { useCostText } from './use-cost-text';

export type PostedCount = Omit<CountHeader, 'status' | 'storeName'> & { countLines: readonly CountPrintRow[] };

interface CountPostedCardProps {
  posted: PostedCount;
  storeName: string;
  stacked: boolean;
  /** Counts the next shelf of the same place. */
  onGoOn: (() => void) | null;
  onDismiss: () => void;
}

export function CountPostedCard({ posted, storeName, stacked, onGoOn, onDismiss }: CountPostedCardProps) {
  const colors = useThemeColor();
  const shared = useStockloomStyles();
  const costText = useCostText();
  const { productsById: products } = useStockloom();
  const doc = buildCountVarianceDoc({ ...posted, storeName, lines: posted.countLines, products, status: 'posted' });
  const { short, over, matched, totals } = doc;
  const outcome = { short: short.length, over: over.length, matched: matched.length };
  const job = {
    title: countVarianceTitle(doc),
    noun: 'Count variance report',
    rowCount: totals.countedLines,
    buildA4: () => buildCountVarianceHtml(doc, costText),
  };
  return (
    <View role="status" style={shared.card}>
      <View style={shared.row}>
        <Icon name="checkmark-circle" size={28} color={colors.success} />
        <Text style={shared.heading}>Count posted</Text>
      </View>
      <Text style={shared.meta}>
        {[doc.ref, doc.placeName, countOf(totals.countedLines, 'line')].filter(Boolean).join(' · ')}
      </Text>
      <Text style={shared.qty}>{countOutcomeText(outcome, costText?.(totals.netValueGhs))}</Text>
      <View style={[shared.productRow, styles.buttons, !stacked && shared.row]}>
        <DocumentPrintButton kind="count_variance" label="Print variance" job={job} style={!stacked && shared.fill} />
        {onGoOn ? (
          <Button
            title={`Go on in ${posted.placeName}`}
            fullWidth={stacked}
            onPress={onGoOn}
            style={!stacked && shared.fill}
          />
        ) : null}
        <Button
          title="New count"
          variant="ghost"
          fullWidth={stacked}
          onPress={onDismiss}
          style={!stacked && shared.fill}
        />
      </View>
    </View>
  );
}

const styles = StyleSheet.create({
  buttons: { paddingBottom: 0 },
});
