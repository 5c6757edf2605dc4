import { router } from 'expo-router';
import { FlatList, StyleSheet, useWindowDimensions, View } from 'react-native';
import { Icon } from '@/components/base/Icon';
import { Text } from '@/components/base/Text';
import { Button, StatusBadge } from '@/components/kit';
import { useTabBarSafePadding } from '@/components/navigation/tab-bar-clearance';
import { useScreenExists } from '@/components/navigation/use-screen-exists';
import { useNetworkStatus } from '@/components/status/use-network-status';
import { NeedsStockRight } from '@/components/stock/NeedsStockRight';
import { countVarianceTotals } from '@/lib/stock/count/variance';
import { ISOLATION_DEPOT_ROUTE, MOVEMENTS_ROUTE } from '@/lib/stock/inventory-paths';
import { qtyAt } from '@/lib/stock/workspace';
import { useAuthStore } from '@/stores/auth-store';
import { useThemeColor } from '@/theme/theme-store';
import { productOptions, StockloomBanner, StockloomScreen, useStockloom, useStockloomStyles } from '../workspace';
import { CountHeaderCard, PrintCountSheet, PrintDraftVariance } from './CountHeaderCard';
import { CountLineRow, CountLineWell, CountTableHead } from './CountLines';
import { CountPostedCard } from './CountPostedCard';
import { COUNT_TITLE, countOutcomeText, shouldUseCountLineCards } from './count-look';
import { useCostText } from './use-cost-text';
import { type CountDraft, useCountDraft } from './use-count-draft';

const COUNTING = ['inventory:count', 'inventory:adjust', 'warehouse:update'];
const NEIGHBOURS = [
  { key: ISOLATION_DEPOT_ROUTE, label: 'Isolation depot', icon: 'medkit-outline' },
  { key: MOVEMENTS_ROUTE, label: 'Movements', icon: 'git-compare-outline' },
] as const;

export function PhysicalCountScreen() {
  return (
    <NeedsStockRight title={COUNT_TITLE} anyOf={COUNTING} refusal="Cashiers cannot post a count.">
      <Count />
    </NeedsStockRight>
  );
}

function Count() {
  const draft = useCountDraft();
  const shared = useStockloomStyles();
  const storeName = useAuthStore((auth) => auth.selectedStore?.name ?? '');
  const isNarrow = shouldUseCountLineCards(useWindowDimensions().width);
  const exists = useScreenExists();
  const { isOnline } = useNetworkStatus();
  const needsConnection = !isOnline && draft.place && draft.place.locationType !== 'floor';
  return (
    <StockloomScreen
      title={COUNT_TITLE}
      actions={NEIGHBOURS.filter(({ key }) => exists(key)).map((to) => ({ ...to, onPress: () => router.push(to.key) }))}
      loading={draft.isLoading || undefined}
      banner={
        draft.lostPlace || needsConnection ? (
          <StockloomBanner message={draft.lostPlace ?? 'Connect to update warehouse stock.'} />
        ) : null
      }
      scrollable={false}
      bodyStyle={shared.document}
    >
      {draft.posted ? (
        <CountPostedCard posted={draft.posted} storeName={storeName} stacked={isNarrow} onDismiss={draft.startAnew} />
      ) : (
        <>
          <CountList draft={draft} storeName={storeName} isNarrow={isNarrow} />
          <PostBar draft={draft} isNarrow={isNarrow} />
        </>
      )}
    </StockloomScreen>
  );
}

function CountList({ draft, storeName, isNarrow }: { draft: CountDraft; storeName: string; isNarrow: boolean }) {
  const colors = useThemeColor();
  const shared = useStockloomStyles();
  const { products, productsById, balances } = useStockloom();
  const costText = useCostText();
  const catalog = productOptions(products);
  const Line = isNarrow ? CountLineWell : CountLineRow;
  const head = (
    <View style={styles.parts}>
      <CountHeaderCard draft={draft} />
      <View style={shared.chipLine}>
        <Text role="heading" aria-level={2} style={shared.heading}>
          Audited items
        </Text>
        <StatusBadge label="AUDIT" tone="primary" style={styles.badge} />
      </View>
      {isNarrow ? null : <CountTableHead />}
    </View>
  );
  const foot = (
    <View style={shared.chipLine}>
      <Button
        title="Add line item"
        variant="outline"
        icon={<Icon name="add" size={18} color={colors.neutralStrong} />}
        onPress={draft.addLine}
        style={isNarrow ? styles.whole : styles.first}
      />
      <PrintCountSheet draft={draft} storeName={storeName} />
      <PrintDraftVariance draft={draft} storeName={storeName} />
    </View>
  );
  return (
    <FlatList
      data={draft.lines}
      keyExtractor={(line) => line.key}
      ListHeaderComponent={head}
      ListFooterComponent={foot}
      keyboardShouldPersistTaps="handled"
      windowSize={5}
      contentContainerStyle={styles.list}
      style={draft.isPosting && styles.untouchable}
      renderItem={({ item: line, index }) => (
        <Line
          line={line}
          row={index + 1}
          product={productsById.get(line.productId)}
          catalog={catalog}
          systemQty={qtyAt(balances, line.productId, draft.place?.id ?? '')}
          costText={costText}
          onChange={(qtyByUom) => draft.setQuantities(line.key, qtyByUom)}
          onPickProduct={(productId) => draft.pickProduct(line.key, productId)}
          onRemove={() => draft.removeLine(line.key)}
        />
      )}
    />
  );
}

function PostBar({ draft, isNarrow }: { draft: CountDraft; isNarrow: boolean }) {
  const shared = useStockloomStyles();
  const { productsById } = useStockloom();
  const costText = useCostText();
  const totals = countVarianceTotals(draft.rows, productsById);
  const { isEmpty } = draft;
  return (
    <View style={[styles.bar, !isNarrow && shared.row, { paddingBottom: useTabBarSafePadding(12) }]}>
      <View style={[shared.row, !isNarrow && shared.fill]}>
        <Text style={[shared.label, shared.fill]}>
          {isEmpty ? 'Add at least one product.' : countOutcomeText(totals, costText?.(totals.value))}
        </Text>
        <Button
          title="Discard"
          variant="ghost"
          size="sm"
          disabled={isEmpty || draft.isPosting}
          onPress={draft.discard}
        />
      </View>
      <Button
        title="Post Stock Reconciliation"
        fullWidth={isNarrow}
        disabled={isEmpty}
        loading={draft.isPosting}
        onPress={draft.post}
      />
    </View>
  );
}

const styles = StyleSheet.create({
  list: { gap: 8, paddingBottom: 12 },
  parts: { gap: 12 },
  badge: { alignSelf: 'center' },
  whole: { width: '100%' },
  first: { marginRight: 'auto' },
  bar: { gap: 8 },
  untouchable: { pointerEvents: 'none' },
});
