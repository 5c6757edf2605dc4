/*
 * Puts a page into the report frame with the desk's own title, spacing and controls. On wide
 * windows search and filters are open; on narrow ones two local flags decide, switched by buttons
 * that stand before the caller's own header actions. The search text and the filters' values stay
 * with the caller, so folding hides the controls and clears nothing.
 */
import { type ReactNode, useState } from 'react';
import { StyleSheet, View } from 'react-native';
import { Icon, type IconName } from '@/components/base/Icon';
import { Pressable } from '@/components/base/Pressable';
import { useSafeBackHandler } from '@/components/navigation/safe-back';
import { ReportScreenLayout, type ReportScreenLayoutProps } from '@/components/report/ReportScreenLayout';
import { useAuthStore } from '@/stores/auth-store';
import { OPACITY, TOUCH_TARGET } from '@/theme/interaction';
import { KIT_RADIUS, KIT_WIDE_BREAKPOINT } from '@/theme/kit-tokens';
import { useMinWidth } from '@/theme/responsive';
import { useThemeColor } from '@/theme/theme-store';
import { teamOpsPage } from './pages';
import { TeamOpsTitle } from './TeamOpsTitle';

/**
 * The frame's titleContent can't be passed, because the layout builds it from the title.
 */
export interface TeamOpsScreenLayoutProps extends Omit<ReportScreenLayoutProps, 'title' | 'titleContent'> {
  title: string;
  /** Controls that narrow the list. */
  filters?: ReactNode;
  /** Whether any of them is set. */
  filterActive?: boolean;
}

/** The frame of the sales team's desk. On narrow windows search and filters fold away behind a button each. */
export function TeamOpsScreenLayout({
  title,
  subtitle,
  searchQuery = '',
  onSearchChange,
  filters,
  filterActive = false,
  headerActionsEnd,
  headerExtension,
  ...screen
}: TeamOpsScreenLayoutProps) {
  const colors = useThemeColor();
  const isWide = useMinWidth(KIT_WIDE_BREAKPOINT);
  const outletName = useAuthStore((state) => state.selectedStore?.name);
  const goBack = useSafeBackHandler();
  // Both flags count on narrow windows only, but outlast a change of width: a search opened there
  // is open again when the window goes from wide back to narrow.
  const [isSearchOpen, setIsSearchOpen] = useState(false);
  const [areFiltersOpen, setAreFiltersOpen] = useState(false);
  const showsSearch = isWide || isSearchOpen;
  const showsFilters = Boolean(filters) && (isWide || areFiltersOpen);

  // With 'rice' typed and the search folded, the button is spoken as 'Search: rice' and has a dot.
  // Once opened it is spoken as 'Hide search' and keeps the dot until the text is empty.
  const folded = isWide ? null : (
    <>
      {onSearchChange ? (
        <Fold
          icon="search-outline"
          label={isSearchOpen ? 'Hide search' : searchQuery ? `Search: ${searchQuery}` : 'Search'}
          isOpen={isSearchOpen}
          isSet={searchQuery !== ''}
          onPress={() => setIsSearchOpen(!isSearchOpen)}
        />
      ) : null}
      {filters ? (
        <Fold
          icon="options-outline"
          label={areFiltersOpen ? 'Hide filters' : filterActive ? 'Show filters, filters active' : 'Show filters'}
          isOpen={areFiltersOpen}
          isSet={filterActive}
          onPress={() => setAreFiltersOpen(!areFiltersOpen)}
        />
      ) : null}
    </>
  );
  // Without this check the frame would get an empty row as its header actions. On wide windows
  // there are no fold buttons, so only the caller's actions count.
  const hasControls = Boolean(headerActionsEnd) || (!isWide && Boolean(onSearchChange || filters));
  // The order of props matters: onBack comes before the spread, so a caller can replace it, while
  // what follows the spread can't be overridden. A page that doesn't scroll gets its bodyStyle as
  // it is, without the room added at the end. While the search is folded its handler is held back,
  // though the query is still passed. The drawn title has a subtitle on wide windows only, and
  // there the one listed for the page goes before the caller's.
  return (
    <ReportScreenLayout
      onBack={goBack}
      {...screen}
      title={title}
      subtitle={subtitle}
      titleContent={
        <TeamOpsTitle
          title={title}
          subtitle={isWide ? (teamOpsPage(title).subtitle ?? subtitle) : undefined}
          context={(isWide && outletName) || undefined}
        />
      }
      bodyStyle={screen.scrollable === false ? screen.bodyStyle : [styles.body, screen.bodyStyle]}
      chromeHorizontalPadding={isWide ? 24 : 20}
      chromeBlockGap={isWide ? 16 : 8}
      headerStyle={isWide ? styles.wideHead : styles.narrowHead}
      searchAppearance="soft"
      searchQuery={searchQuery}
      onSearchChange={showsSearch ? onSearchChange : undefined}
      headerActionsEnd={
        hasControls ? (
          <View style={styles.controls}>
            {folded}
            {headerActionsEnd}
          </View>
        ) : undefined
      }
      headerExtension={
        headerExtension || showsFilters ? (
          <View style={styles.extension}>
            {headerExtension}
            {showsFilters ? (
              <View
                style={[styles.filters, { backgroundColor: colors.backgroundSoft, borderColor: colors.surfaceBorder }]}
              >
                {filters}
              </View>
            ) : null}
          </View>
        ) : undefined
      }
    />
  );
}

interface FoldProps {
  icon: IconName;
  label: string;
  isOpen: boolean;
  /**
   * Whether the hidden control has a value, whether or not it is open.
   */
  isSet: boolean;
  onPress(): void;
}

/** What it hides still counts, so a dot says that something is set. */
function Fold({ icon, label, isOpen, isSet, onPress }: FoldProps) {
  const colors = useThemeColor();
  // Being open is enough for the tint, but only a set value brings the dot: an open search without
  // text is tinted and has none.
  const isActive = isOpen || isSet;
  return (
    <Pressable
      role="button"
      accessibilityLabel={label}
      accessibilityState={{ expanded: isOpen }}
      onPress={onPress}
      style={({ pressed }) => [
        styles.fold,
        isActive && { backgroundColor: colors.primarySoft },
        pressed && { opacity: OPACITY.pressedIcon },
      ]}
    >
      <Icon name={icon} size={20} color={isActive ? colors.primary : colors.neutralStrong} />
      {isSet ? <View style={[styles.dot, { backgroundColor: colors.primary }]} /> : null}
    </Pressable>
  );
}

/**
 * The dot is positioned absolutely, so that its coming and going doesn't move the icon.
 */
const styles = StyleSheet.create({
  // The frame keeps the sides; a scrolling page adds only room at its end.
  body: { paddingTop: 0, paddingBottom: 24 },
  wideHead: { paddingTop: 20, paddingBottom: 16 },
  narrowHead: { paddingTop: 8, paddingBottom: 8 },
  controls: { flexDirection: 'row', alignItems: 'center', gap: 4 },
  extension: { gap: 8 },
  filters: { gap: 8, padding: 8, borderWidth: 1, borderRadius: KIT_RADIUS.control },
  fold: {
    width: TOUCH_TARGET,
    height: TOUCH_TARGET,
    alignItems: 'center',
    justifyContent: 'center',
    borderRadius: KIT_RADIUS.control,
  },
  dot: { position: 'absolute', top: 8, right: 8, width: 8, height: 8, borderRadius: 4 },
});
