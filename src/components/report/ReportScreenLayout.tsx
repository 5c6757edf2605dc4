import { createContext, type ReactNode, type Ref, use } from 'react';
import {
  ActivityIndicator,
  RefreshControl,
  ScrollView,
  type StyleProp,
  StyleSheet,
  View,
  type ViewStyle,
} from 'react-native';
import { AppSafeAreaView } from '@/components/base/AppSafeAreaView';
import { Text } from '@/components/base/Text';
import { useIsInMenu } from '@/components/navigation/frame-menu';
import { useIsLowOverTabBar } from '@/components/navigation/tab-bar-clearance';
import { useIsLowWindow, useResponsive } from '@/theme/responsive';
import { useThemeColor } from '@/theme/theme-store';
import { FONT_SIZE } from '@/theme/type-scale';
import { useUiDensity } from '@/theme/use-type-scale';
import { HorizontalCarouselScrollView } from './HorizontalCarouselScrollView';
import { PageHead, type PageHeadProps } from './PageHead';
import { SearchField, type SearchFieldProps } from './SearchField';
import { type ReportStatCard, renderStatCard } from './StatCard';

const EDGES = ['top', 'left', 'right'] as const;

interface TitleProps extends PageHeadProps {
  /** A screen that the menu leads to shows no arrow in any case. */
  showBackButton?: boolean;
}

interface SearchProps {
  searchQuery?: string;
  /** The search field is there when this is. */
  onSearchChange?: (query: string) => void;
  searchPlaceholder?: string;
  searchAppearance?: SearchFieldProps['appearance'];
  searchAccessory?: ReactNode;
  /** Beside the field, and below it on a phone, where that is left out. */
  searchAccessoryPlacement?: 'beside' | 'below';
}

export interface ReportScreenLayoutProps extends TitleProps, SearchProps {
  headerExtension?: ReactNode;
  headerStyle?: StyleProp<ViewStyle>;
  /** How fresh the figures are. */
  syncMessage?: string | null;
  banner?: ReactNode;
  collapsiblePanel?: ReactNode;
  statCards?: readonly ReportStatCard[];
  compactStats?: boolean;
  loading?: boolean;
  loadingLabel?: string;
  refreshing?: boolean;
  onRefresh?: () => void;
  /** False for screens whose list scrolls itself. */
  scrollable?: boolean;
  /** Its list begins with a `HeadInList`. */
  hasHeadInList?: boolean;
  scrollRef?: Ref<ScrollView>;
  bodyStyle?: StyleProp<ViewStyle>;
  /** The body is no wider. Words and controls read badly across a whole window; tables and lists take all of it. */
  columnWidth?: number;
  chromeHorizontalPadding?: number;
  chromeBlockGap?: number;
  children?: ReactNode;
}

const HeadContext = createContext<ReactNode>(null);

/** On a low window, what else stands between the search and the rows and would leave them no room. */
export const HeadInList = () => use(HeadContext);

/** The frame of report and list screens: what the page is, what one can do with it, and its body. */
export function ReportScreenLayout({
  headerExtension,
  headerStyle,
  syncMessage,
  banner,
  collapsiblePanel,
  statCards = [],
  compactStats,
  loading = false,
  loadingLabel = 'Loading…',
  refreshing = false,
  onRefresh,
  scrollable = true,
  hasHeadInList = false,
  scrollRef,
  bodyStyle,
  columnWidth,
  chromeHorizontalPadding = 16,
  chromeBlockGap = 12,
  children,
  onBack,
  showBackButton = true,
  ...header
}: ReportScreenLayoutProps) {
  const colors = useThemeColor();
  const isInMenu = useIsInMenu();
  const { isMobile } = useResponsive();
  const isLow = useIsLowWindow();
  const refreshControl = onRefresh ? <RefreshControl refreshing={refreshing} onRefresh={onRefresh} /> : undefined;
  const side = { paddingHorizontal: chromeHorizontalPadding };
  const column = columnWidth ? { maxWidth: columnWidth + 2 * chromeHorizontalPadding } : null;
  const summary = (
    <>
      {statCards.length > 0 ? (
        <HorizontalCarouselScrollView contentContainerStyle={[side, styles.stats]}>
          {statCards.map((stat) => renderStatCard(stat, styles.stat, compactStats ?? isMobile))}
        </HorizontalCarouselScrollView>
      ) : null}
      {syncMessage ? <Text style={[styles.sync, side, { color: colors.neutral }]}>{syncMessage}</Text> : null}
      {banner ? <View style={side}>{banner}</View> : null}
    </>
  );
  // With large text or on a low window, a head that stays would leave the body a slit.
  const isTight = useUiDensity().stackTitleAndPrice || isLow;
  const summaryScrolls = isTight && scrollable && !loading;
  const headScrolls = useIsLowOverTabBar() && hasHeadInList;
  const head = (
    <>
      {headerExtension ? <View style={side}>{headerExtension}</View> : null}
      {collapsiblePanel ? <View style={side}>{collapsiblePanel}</View> : null}
      {summaryScrolls ? null : summary}
    </>
  );
  return (
    <AppSafeAreaView edges={EDGES} style={[styles.fill, { backgroundColor: colors.backgroundSoft }]}>
      <View
        style={[styles.chrome, { gap: chromeBlockGap, paddingVertical: header.compactChrome ? 8 : 12 }, headerStyle]}
      >
        <View style={side}>
          <PageHead {...header} onBack={showBackButton && !isInMenu ? onBack : undefined} />
        </View>
        {header.onSearchChange ? (
          <View style={side}>
            <SearchRow {...header} />
          </View>
        ) : null}
        {headScrolls ? null : head}
      </View>
      {loading ? (
        <View role="status" aria-label={loadingLabel} style={styles.loading}>
          <ActivityIndicator accessibilityLabel="Loading" color={colors.primary} />
          <Text style={[styles.loadingLabel, { color: colors.neutral }]}>{loadingLabel}</Text>
        </View>
      ) : scrollable ? (
        <ScrollView
          ref={scrollRef}
          style={styles.fill}
          contentContainerStyle={[styles.scrollContent, { gap: chromeBlockGap }]}
          keyboardShouldPersistTaps="handled"
          refreshControl={refreshControl}
        >
          {summaryScrolls ? summary : null}
          <View style={[side, styles.scrollBody, column, bodyStyle]}>{children}</View>
        </ScrollView>
      ) : (
        <View style={[styles.fill, side, column, bodyStyle]}>
          <HeadContext value={headScrolls ? <View style={styles.scrolledHead}>{head}</View> : null}>
            {children}
          </HeadContext>
        </View>
      )}
    </AppSafeAreaView>
  );
}

function SearchRow({ searchQuery = '', onSearchChange, searchAccessory, ...search }: SearchProps) {
  const { isMobile } = useResponsive();
  const isLow = useIsLowOverTabBar();
  if (!onSearchChange) return null;
  const isBeside = (search.searchAccessoryPlacement ?? (isMobile ? 'below' : 'beside')) === 'beside';
  // A phone on its side has no height to spare, and mostly the width for both.
  const wraps = isLow && !search.searchAccessoryPlacement && !isBeside;
  return (
    <View style={isBeside ? styles.searchBeside : wraps ? styles.searchWrapping : styles.searchAbove}>
      <SearchField
        value={searchQuery}
        onChangeText={onSearchChange}
        placeholder={search.searchPlaceholder}
        appearance={search.searchAppearance}
        style={isBeside ? styles.fill : wraps && styles.searchAlone}
      />
      {/* In a box of its own it stands level with the field, however it aligns itself. */}
      {searchAccessory ? <View style={wraps && styles.accessory}>{searchAccessory}</View> : null}
    </View>
  );
}

const styles = StyleSheet.create({
  fill: { flex: 1, minWidth: 0 },
  chrome: { flexShrink: 0 },
  searchBeside: { flexDirection: 'row', alignItems: 'center', gap: 8 },
  searchAbove: { gap: 8 },
  searchWrapping: { flexDirection: 'row', flexWrap: 'wrap', alignItems: 'center', gap: 8 },
  searchAlone: { flexGrow: 1, flexBasis: 280 },
  accessory: { maxWidth: '100%' },
  scrolledHead: { gap: 12, paddingVertical: 12 },
  stats: { flexDirection: 'row', flexGrow: 1, gap: 8 },
  stat: { flexGrow: 1, flexBasis: 0 },
  sync: { fontSize: FONT_SIZE.sm, fontWeight: '400' },
  scrollContent: { flexGrow: 1 },
  scrollBody: { flexGrow: 1, paddingBottom: 32 },
  loading: { flex: 1, alignItems: 'center', justifyContent: 'center', gap: 12, padding: 24 },
  loadingLabel: { fontSize: FONT_SIZE.sm, fontWeight: '600', textAlign: 'center' },
});
