/*
 * Lists the reports a person can find at the till, grouped by domain and narrowed by a search text
 * and a domain chip. `useHubEntries` supplies the entries, already marked open or locked, and the
 * screen filters them on each render without loading anything. Both filters live in this screen's
 * state. A card either opens its report or explains which right is missing.
 */
import { router } from 'expo-router';
import { useState } from 'react';
import { StyleSheet, View } from 'react-native';
import { Icon } from '@/components/base/Icon';
import { AppText } from '@/components/base/Text';
import { useMeasuredSize } from '@/components/charts/ChartCard';
import { Card, EmptyState, FilterChip } from '@/components/kit';
import { SectionHeading } from '@/components/kit/SectionHeading';
import { Hint } from '@/components/kit/Words';
import { useSafeBackHandler } from '@/components/navigation/safe-back';
import { useTabBarSafePadding } from '@/components/navigation/tab-bar-clearance';
import { ReportDomainChipStrip } from '@/components/report/ReportDomainChipStrip';
import { ReportScreenLayout } from '@/components/report/ReportScreenLayout';
import { TILL_HOME_HREF } from '@/lib/landing/routes';
import { NEEDS_MANAGER } from '@/lib/reports/catalog';
import type { TillHubEntry } from '@/lib/reports/hub';
import { reportSearchHaystack } from '@/lib/reports/merchant/library';
import { textSearch } from '@/lib/values/fold';
import { groupBy } from '@/lib/values/group-by';
import { showPermissionDenied } from '@/stores/permission-denied-store';
import { KIT_RADIUS } from '@/theme/kit-tokens';
import { getReportAccent, withAlpha } from '@/theme/report-colors';
import { useResponsive } from '@/theme/responsive';
import { useThemeColor } from '@/theme/theme-store';
import { useTextEnlargement } from '@/theme/use-type-scale';
import { useHubEntries } from './use-hub-entries';

/**
 * The least width of a card at normal text size; larger text raises it in proportion.
 */
const LEAST_CARD_WIDTH = 320;

/**
 * Only the first letter changes, so "sales" becomes "Sales". An empty domain stays empty.
 */
const domainLabel = (domain: string) => domain.charAt(0).toUpperCase() + domain.slice(1);

export function ReportHubScreen() {
  const { isMobile } = useResponsive();
  const goBack = useSafeBackHandler(TILL_HOME_HREF);
  const paddingBottom = useTabBarSafePadding();
  // Null while the entries are still unknown, which is kept apart from an empty list so that "No
  // report found" doesn't flash up during loading.
  const entries = useHubEntries();
  const [search, setSearch] = useState('');
  const [domain, setDomain] = useState<string | null>(null);
  const [{ width }, onLayout] = useMeasuredSize();
  // A width of 1000 fits 3 cards of 320, but only 2 when text is enlarged 1.5 times and a card
  // needs 480. A width too small for one card still gives one column. The cell's share is rounded
  // down to two decimals, 33.33% for 3 columns, because a sum above 100% would push the last card
  // onto the next row.
  const columns = Math.max(1, Math.floor(width / (LEAST_CARD_WIDTH * useTextEnlargement())));

  // Taken from all entries and not from `found`, so the chips stay in place while a search narrows
  // the list. They keep the order in which domains first appear.
  const domains = [...new Set(entries?.map((entry) => entry.domain))];
  // An entry must pass both filters; a null domain lets every domain through.
  const found = (entries ?? []).filter(
    (entry) => (!domain || entry.domain === domain) && textSearch(search)(reportSearchHaystack(entry)),
  );
  // Clears both filters, since either one may be what left the list empty.
  const showAll = () => {
    setSearch('');
    setDomain(null);
  };
  return (
    <ReportScreenLayout
      title="Reports"
      onBack={isMobile ? goBack : undefined}
      searchQuery={search}
      onSearchChange={setSearch}
      searchPlaceholder="Find a report"
      headerExtension={
        <ReportDomainChipStrip accessibilityLabel="Kinds of report">
          {[null, ...domains].map((own) => (
            <FilterChip
              key={own ?? ''}
              label={own ? domainLabel(own) : 'All'}
              selected={own === domain}
              onPress={() => setDomain(own)}
            />
          ))}
        </ReportDomainChipStrip>
      }
    >
      <View onLayout={onLayout} style={[styles.sections, { paddingBottom }]}>
        {[...groupBy(found, (entry) => entry.domain)].map(([own, ofDomain]) => (
          <View key={own} style={styles.section}>
            <SectionHeading>{domainLabel(own)}</SectionHeading>
            <View style={styles.grid}>
              {ofDomain.map((entry) => (
                <View key={entry.id} style={[styles.cell, { width: `${Math.floor(10_000 / columns) / 100}%` }]}>
                  <ReportCard entry={entry} />
                </View>
              ))}
            </View>
          </View>
        ))}
        {entries && found.length === 0 ? (
          <EmptyState icon="search" title="No report found" actionLabel="Show all" onAction={showAll} />
        ) : null}
      </View>
    </ReportScreenLayout>
  );
}

/**
 * A locked report stays in the list and can still be pressed. It is greyed, shows a lock and says
 * "locked" in its accessible name, so its state doesn't rest on colour alone.
 */
function ReportCard({ entry }: { entry: TillHubEntry }) {
  // The general reason stands in only when the entry gives none of its own.
  const { id, title, description, href, icon, domain, permission, state, lockReason = NEEDS_MANAGER } = entry;
  const colors = useThemeColor();
  const isLocked = state === 'locked';
  const accent = isLocked ? colors.neutral : getReportAccent(id, domain, colors.mode);
  // A locked card never navigates: it hands the missing permission and the reason to the shared
  // notice.
  const open = () => (isLocked ? showPermissionDenied({ permission, message: lockReason }) : router.push(href));
  return (
    <Card accessibilityLabel={isLocked ? `${title}, locked` : title} onPress={open} style={styles.card}>
      <View style={[styles.tile, { backgroundColor: withAlpha(accent, 0.12) }]}>
        <Icon name={icon} size={20} color={accent} />
      </View>
      <View style={styles.words}>
        <AppText weight="semiBold" style={{ color: isLocked ? colors.neutral : colors.neutralStrong }}>
          {title}
        </AppText>
        <Hint>{description}</Hint>
      </View>
      <Icon name={isLocked ? 'lock-closed-outline' : 'chevron-forward'} size={16} color={colors.neutral} />
    </Card>
  );
}

const styles = StyleSheet.create({
  sections: { gap: 24 },
  section: { gap: 8 },
  grid: { flexDirection: 'row', flexWrap: 'wrap', margin: -4 },
  cell: { padding: 4 },
  card: { flexGrow: 1, flexDirection: 'row', alignItems: 'center', gap: 12, padding: 12 },
  tile: { width: 40, height: 40, alignItems: 'center', justifyContent: 'center', borderRadius: KIT_RADIUS.control },
  words: { flex: 1 },
});
