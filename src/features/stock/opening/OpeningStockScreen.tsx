import { useEffect, useState } from 'react';
import { FlatList, StyleSheet, View } from 'react-native';
import { Pressable } from '@/components/base/Pressable';
import { Text } from '@/components/base/Text';
import { useIsInFront } from '@/components/data';
import { EmptyState } from '@/components/kit';
import { useTabBarSafePadding } from '@/components/navigation/tab-bar-clearance';
import { useLeaveQuestion } from '@/components/navigation/use-leave-question';
import { showErrorToast } from '@/components/overlays/toast';
import { useReportScreenStyles } from '@/components/report';
import { useNetworkStatus } from '@/components/status/use-network-status';
import { NeedsStockRight } from '@/components/stock/NeedsStockRight';
import { useRouteText } from '@/components/stock/use-route-text';
import {
  eligibleOpeningPlaces,
  findStockProducts,
  flattenOpeningLines,
  OPENING_OFFLINE_HINT,
  OPENING_OFFLINE_REASON,
  type OpeningDraftLine,
  openingDraftLines,
  type StockloomProduct,
  uomSummary,
} from '@/lib/stock/workspace';
import { countOf } from '@/lib/text/count';
import { groupBy } from '@/lib/values/group-by';
import { useIsKeyboardOpen } from '@/platform/screen/keyboard-cover';
import { rowHighlight } from '@/theme/interaction';
import { useThemeColor } from '@/theme/theme-store';
import {
  PrimaryButton,
  StockloomScreen,
  toastStockSaved,
  useFirstRows,
  useStockloomStyles,
  useStockWithRecords,
} from '../workspace';
import { useSingleSave } from '../workspace/document/hooks';
import { useIsWide } from '../workspace/document/parts';
import { TypedTotal } from '../workspace/entry/TypedTotal';
import { OpeningLines } from './OpeningLines';
import { OPENING_HINT, OPENING_TITLE, openingRemainingLabel } from './opening-labels';

export function OpeningStockScreen() {
  return (
    <NeedsStockRight title={OPENING_TITLE} anyOf={['inventory:adjust']} refusal="Cashiers cannot record opening stock.">
      <Opening />
    </NeedsStockRight>
  );
}

/** The products that match, with the one that the address names on top. */
function listFor(products: readonly StockloomProduct[], query: string, askedId: string | undefined) {
  const found = findStockProducts(products, query, (product) => product);
  const asked = found.find(({ id }) => id === askedId);
  return asked ? [asked, ...found.filter((product) => product !== asked)] : found;
}

function Opening() {
  const shared = useStockloomStyles();
  const report = useReportScreenStyles();
  const { products, productsById, openingPlaces, balances, records, hydrate, reload, saveOpening } =
    useStockWithRecords();
  const firstRows = useFirstRows();
  const { isOnline } = useNetworkStatus();
  const isInFront = useIsInFront();
  const clearance = useTabBarSafePadding(12);
  const askedId = useRouteText('productId');
  const [query, setQuery] = useState('');
  const [expandedId, setExpandedId] = useState<string | null>(null);
  const [drafts, setDrafts] = useState<Record<string, OpeningDraftLine[]>>({});
  const { isSaving, once } = useSingleSave();
  const isWide = useIsWide();
  // Beside a phone's keyboard these words would leave the field that is typed in no room.
  const isBrief = useIsKeyboardOpen() && !isWide;

  // The first products stand there until it is known where each of them was opened.
  const isWhole = hydrate !== 'loading';
  const begins = !isWhole && !query && !askedId ? firstRows?.products : undefined;
  const list = listFor(begins ?? products, query, askedId);
  const obviousId = isWhole && (list.length === 1 || list[0]?.id === askedId) ? list[0]?.id : undefined;
  useEffect(() => {
    if (obviousId) setExpandedId(obviousId);
  }, [obviousId]);
  useEffect(() => {
    if (isInFront) void reload();
  }, [isInFront, reload]);

  const eligibleFor = (productId: string) => eligibleOpeningPlaces(productId, openingPlaces, balances, records);
  const expanded = isWhole ? list.find(({ id }) => id === expandedId) : undefined;
  const linesOf = (product: StockloomProduct, drafted = drafts[product.id]) =>
    openingDraftLines(product, eligibleFor(product.id), drafted, `init-${product.id}`);
  // Also those that a search hides, and those of a place that has taken stock since: saving them says so.
  const typed = Object.entries(drafts).flatMap(([id, drafted]) => {
    const product = productsById.get(id);
    const lines = product ? flattenOpeningLines(product, drafted) : [];
    return product && lines.length > 0 ? [{ product, lines }] : [];
  });
  const typedIds = new Set(typed.map(({ product }) => product.id));
  useLeaveQuestion({
    isAsked: typed.length > 0,
    message: `The opening stock of ${countOf(typed.length, 'product')} hasn’t been saved.`,
    drop: () => setDrafts({}),
  });

  /** What is typed during a save would be neither saved nor kept. */
  const edit = (productId: string, changed: OpeningDraftLine[]) => {
    if (!isSaving) setDrafts((now) => ({ ...now, [productId]: changed }));
  };

  const save = async () => {
    for (const { product, lines } of typed) {
      // What the Floor has taken isn't sent again when the warehouse can't be reached.
      for (const [placeId, ofPlace] of groupBy(lines, (line) => line.placeId)) {
        const result = await saveOpening({ productId: product.id, lines: ofPlace });
        if (!result.ok) {
          // What no place takes any more would hold up the others at each further save, once it was told.
          if (result.reason !== OPENING_OFFLINE_REASON)
            setDrafts((now) => ({ ...now, [product.id]: linesOf(product, now[product.id]) }));
          setQuery(product.name);
          setExpandedId(product.id);
          return showErrorToast(`${product.name}: ${result.reason}`);
        }
        const isLeft = (line: OpeningDraftLine) => line.placeId !== placeId;
        setDrafts((now) => ({ ...now, [product.id]: (now[product.id] ?? []).filter(isLeft) }));
      }
      setDrafts(({ [product.id]: _, ...others }) => others);
      // The next one may be open by now.
      setExpandedId((now) => (now === product.id ? null : now));
    }
    toastStockSaved(typed.length > 1 ? countOf(typed.length, 'product') : typed[0]?.product.name);
  };

  const heading = (
    <View style={styles.heading}>
      <Text style={shared.name}>Catalog</Text>
      <Text style={shared.meta}>
        {isWhole ? countOf(list.length, 'product') : 'Loading…'} · expand to enter qty on Floor or a warehouse · all
        defined packs
      </Text>
    </View>
  );
  return (
    <StockloomScreen
      title={OPENING_TITLE}
      loading={!isWhole && !begins}
      subtitle={isBrief ? undefined : isOnline ? OPENING_HINT : OPENING_OFFLINE_HINT}
      searchQuery={query}
      onSearchChange={setQuery}
      searchPlaceholder="Search product, SKU, or unit"
      scrollable={false}
      bodyStyle={shared.document}
    >
      {list.length === 0 ? (
        <EmptyState
          icon="cube-outline"
          title={products.length === 0 ? 'No products in this outlet yet.' : 'No product matches that search.'}
          style={shared.fill}
        />
      ) : (
        <View style={[report.tableShell, shared.fill, isSaving && styles.untouchable]}>
          <FlatList
            data={list}
            keyExtractor={({ id }) => id}
            ListHeaderComponent={heading}
            keyboardShouldPersistTaps="handled"
            windowSize={5}
            renderItem={({ item: product }) => (
              <>
                <ProductRow
                  product={product}
                  remaining={isWhole ? openingRemainingLabel(eligibleFor(product.id)) : ''}
                  typed={typedIds.has(product.id) ? (drafts[product.id] ?? []) : []}
                  isExpanded={product === expanded}
                  onPress={() => setExpandedId(product === expanded ? null : product.id)}
                />
                {product === expanded ? (
                  <OpeningLines
                    product={product}
                    lines={linesOf(product)}
                    onChange={(changed) => edit(product.id, changed)}
                  />
                ) : null}
              </>
            )}
          />
        </View>
      )}
      <View style={[styles.footer, isWide && shared.row, { paddingBottom: clearance }]}>
        {isBrief ? null : (
          <Text style={[shared.meta, isWide && shared.fill]}>
            {isWhole ? `${countOf(list.length, 'product')} · ` : ''}opening is once per place · Physical Count to
            correct qty
          </Text>
        )}
        <PrimaryButton
          fill={!isWide}
          label={typed.length > 1 ? `Save opening · ${typed.length}` : 'Save opening'}
          disabled={typed.length === 0 || !isOnline}
          loading={isSaving}
          onPress={() => once(save)}
        />
      </View>
    </StockloomScreen>
  );
}

interface ProductRowProps {
  product: StockloomProduct;
  remaining: string;
  /** What waits to be saved. */
  typed: readonly OpeningDraftLine[];
  isExpanded: boolean;
  onPress: () => void;
}

function ProductRow({ product, remaining, typed, isExpanded, onPress }: ProductRowProps) {
  const colors = useThemeColor();
  const shared = useStockloomStyles();
  return (
    <Pressable
      role="button"
      accessibilityLabel={product.name}
      accessibilityState={{ selected: isExpanded }}
      onPress={onPress}
      style={({ pressed, hovered }) => [
        shared.productRow,
        shared.row,
        styles.row,
        (pressed || hovered || isExpanded) && rowHighlight(colors),
      ]}
    >
      <View style={shared.fill}>
        <Text style={shared.name}>{product.name}</Text>
        <Text style={shared.meta}>{[product.sku, remaining].filter(Boolean).join(' · ')}</Text>
      </View>
      {typed.length > 0 && !isExpanded ? (
        typed.map((line) => <TypedTotal key={line.key} product={product} qtyByUom={line.qtyByUom} />)
      ) : (
        <Text style={[shared.meta, styles.packs]}>{uomSummary(product)}</Text>
      )}
    </Pressable>
  );
}

const styles = StyleSheet.create({
  heading: { padding: 16 },
  row: { paddingHorizontal: 16, outlineOffset: -3 },
  packs: { maxWidth: '32%', textAlign: 'right' },
  footer: { gap: 8 },
  untouchable: { pointerEvents: 'none' },
});
