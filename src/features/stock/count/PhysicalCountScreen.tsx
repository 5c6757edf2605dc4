import { router } from 'expo-router';
import { type ReactNode, useEffect, useEffectEvent, useRef } from 'react';
import { FlatList, StyleSheet, useWindowDimensions, View } from 'react-native';
import { Text } from '@/components/base/Text';
import { StatusBadge } from '@/components/kit';
import { useScreenExists } from '@/components/navigation/use-screen-exists';
import { countVarianceTotals } from '@/lib/stock/count/variance';
import { ISOLATION_DEPOT_ROUTE, MOVEMENTS_ROUTE } from '@/lib/stock/inventory-paths';
import { qtyAt } from '@/lib/stock/workspace';
import type { Can } from '@/services/stock/workspace';
import { useAuthStore } from '@/stores/auth-store';
import { PrimaryButton, productOptions, StockloomBanner, useStockloom, useStockloomStyles } from '../workspace';
import { DOCUMENT_CONTENT, DocumentScreen } from '../workspace/document/DocumentScreen';
import { AddLineButton, DocumentFooter } from '../workspace/document/parts';
import { useMomentText } from '../workspace/document/use-moment-text';
import { CountHeaderCard, PrintCountSheet, PrintDraftVariance } from './CountHeaderCard';
import { CountLineRow, CountLineWell, CountTableHead } from './CountLines';
import { CountPostedCard } from './CountPostedCard';
import { COUNT_TITLE, shouldUseCountLineCards } from './count-look';
import { useCostText } from './use-cost-text';
import { type CountDraft, useCountDraft } from './use-count-draft';

const NEIGHBOURS = [
  { key: ISOLATION_DEPOT_ROUTE, label: 'Isolation depot', icon: 'medkit-outline' },
  { key: MOVEMENTS_ROUTE, label: 'Movements', icon: 'git-compare-outline' },
] as const;

const mayCount = (can: Can): boolean =>
  can('inventory', 'count') || can('inventory', 'adjust') || can('warehouse', 'update');

export function PhysicalCountScreen() {
  const draft = useCountDraft();
  const storeName = useAuthStore((auth) => auth.selectedStore?.name ?? '');
  const isNarrow = shouldUseCountLineCards(useWindowDimensions().width);
  const exists = useScreenExists();
  const { posted, lostPlace } = draft;
  const frame = {
    title: COUNT_TITLE,
    isAllowed: mayCount,
    deniedText: 'Cashiers cannot post a count.',
    actions: NEIGHBOURS.filter(({ key }) => exists(key)).map((to) => ({ ...to, onPress: () => router.push(to.key) })),
  };
  return posted ? (
    <DocumentScreen {...frame}>
      <CountPostedCard
        posted={posted}
        storeName={storeName}
        stacked={isNarrow}
        onGoOn={draft.goOn}
        onDismiss={draft.startAnew}
      />
    </DocumentScreen>
  ) : (
    <DocumentScreen
      {...frame}
      isLoading={draft.isLoading}
      isSaving={draft.isPosting}
      onDiscard={draft.discard}
      banner={lostPlace ? <StockloomBanner message={lostPlace} /> : undefined}
      offlineText={draft.place?.locationType === 'floor' ? undefined : 'Connect to update warehouse stock.'}
      footer={<PostBar draft={draft} />}
      list={(end) => <CountList draft={draft} storeName={storeName} isNarrow={isNarrow} end={end} />}
    />
  );
}

interface ListProps {
  draft: CountDraft;
  storeName: string;
  isNarrow: boolean;
  end: ReactNode;
}

function CountList({ draft, storeName, isNarrow, end }: ListProps) {
  const shared = useStockloomStyles();
  const { products, productsById, balances } = useStockloom();
  const costText = useCostText();
  const momentText = useMomentText();
  const catalog = productOptions(products);
  const Line = isNarrow ? CountLineWell : CountLineRow;
  const head = (
    <View style={styles.parts}>
      <CountHeaderCard draft={draft} />
      <View style={shared.chipLine}>
        <Text role="heading" aria-level={2} style={shared.name}>
          Audited items
        </Text>
        <StatusBadge label="AUDIT" tone="primary" style={styles.badge} />
      </View>
      {isNarrow ? null : <CountTableHead />}
    </View>
  );
  const foot = (
    <View style={styles.parts}>
      <View style={isNarrow ? styles.parts : shared.row}>
        <AddLineButton onPress={draft.addLine} />
        {isNarrow ? null : <View style={shared.fill} />}
        <PrintCountSheet draft={draft} storeName={storeName} />
        <PrintDraftVariance draft={draft} storeName={storeName} />
      </View>
      {end}
    </View>
  );
  const list = useRef<FlatList>(null);
  const showLine = (index: number) => list.current?.scrollToIndex({ index, viewPosition: 0.5, animated: false });
  const nextAt = draft.lines.findIndex((line) => line.isNext);
  const showNext = useEffectEvent(() => showLine(nextAt));
  const asked = draft.lines[nextAt]?.isNext;
  // Whoever scans sees the line, wherever it stands. One that the scan has added is measured a moment later.
  useEffect(() => {
    if (!asked) return;
    const measured = setTimeout(showNext, 50);
    return () => clearTimeout(measured);
  }, [asked]);
  return (
    <FlatList
      ref={list}
      data={draft.lines}
      keyExtractor={(line) => line.key}
      ListHeaderComponent={head}
      ListFooterComponent={foot}
      keyboardShouldPersistTaps="handled"
      onScrollToIndexFailed={({ index, averageItemLength }) => {
        list.current?.scrollToOffset({ offset: averageItemLength * index, animated: false });
        setTimeout(() => showLine(index), 50);
      }}
      contentContainerStyle={DOCUMENT_CONTENT}
      style={draft.isPosting && styles.untouchable}
      renderItem={({ item: line, index }) => (
        <Line
          line={line}
          row={index + 1}
          product={productsById.get(line.productId)}
          catalog={catalog}
          systemQty={line.books?.systemQty ?? qtyAt(balances, line.productId, draft.place?.id ?? '')}
          costText={costText}
          momentText={momentText}
          onChange={draft.changeLine}
          onPickProduct={draft.pickProduct}
          onRemove={draft.removeLine}
        />
      )}
    />
  );
}

function PostBar({ draft }: { draft: CountDraft }) {
  const { productsById } = useStockloom();
  const costText = useCostText();
  const { short, over, matched, value } = countVarianceTotals(draft.rows, productsById);
  const figures = [
    ['Short', String(short)],
    ['Over', String(over)],
    ['Matched', String(matched)],
    ['Net', costText?.(value)],
    ['Count on', draft.place?.name],
  ] as const;
  return (
    <DocumentFooter isEmpty={draft.isEmpty} lines={draft.lines} figures={figures}>
      <PrimaryButton
        label="Post Stock Reconciliation"
        disabled={draft.isEmpty}
        loading={draft.isPosting}
        onPress={draft.post}
      />
    </DocumentFooter>
  );
}

const styles = StyleSheet.create({
  parts: { gap: 12 },
  badge: { alignSelf: 'center' },
  untouchable: { pointerEvents: 'none' },
});
