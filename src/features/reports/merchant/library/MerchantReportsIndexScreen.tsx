/*
 * Shows the organisation's reports grouped by domain and opens the one that is pressed. The screen
 * holds the search text and the domain, since their controls sit in its header, and reads the
 * catalog; once that has loaded, Library turns it into entries, narrows them and draws shortcuts
 * and sections. Rows and shortcuts open through one function, which either goes straight to the
 * report's page or, for an operation, keeps the entry pending until an outlet chooser is done with
 * it.
 */
import { useRouter } from 'expo-router';
import { useState } from 'react';
import { StyleSheet, View } from 'react-native';
import { AppText } from '@/components/base/Text';
import { Loaded } from '@/components/data';
import { useStoreTimezone } from '@/components/dates/use-store-timezone';
import { Banner, Card, EmptyState, FilterChip } from '@/components/kit';
import { SectionHeading } from '@/components/kit/SectionHeading';
import { useSafeBackHandler } from '@/components/navigation/safe-back';
import { useActiveMerchantId } from '@/components/organisation/use-active-merchant';
import { ReportDomainChipStrip } from '@/components/report/ReportDomainChipStrip';
import { ReportScreenLayout } from '@/components/report/ReportScreenLayout';
import { formatStoreDateTime } from '@/lib/dates/store-instant';
import { FISCAL_INBOX_HREF } from '@/lib/fiscal/inbox';
import {
  REPORT_DOMAINS,
  type ReportLibraryEntry,
  reportLibraryEntries,
  reportSearchHaystack,
} from '@/lib/reports/merchant/library';
import { textSearch } from '@/lib/values/fold';
import { useAuthStore } from '@/stores/auth-store';
import { useResponsive } from '@/theme/responsive';
import { useThemeColor } from '@/theme/theme-store';
import { type MerchantCatalog, outletsIn, useMerchantCatalog } from '../use-merchant-catalog';
import { LibraryRow } from './LibraryRow';
import { OutletChooser } from './OutletChooser';
import { useMerchantReportLibraryPrefs } from './use-library-prefs';

const MAX_WIDTH = 1180;
/**
 * Looked up by an entry's `operation`, so a new operation needs its address here before the
 * chooser can take it.
 */
const OPERATION_HREFS = {
  day_close: '/(tabs)/day-close-report',
  sales_history: '/(tabs)/sales',
  fiscal_inbox: FISCAL_INBOX_HREF,
} as const;

/** Every report of the organisation, for all its outlets together. */
export function MerchantReportsIndexScreen() {
  const { merchantId, loading } = useActiveMerchantId();
  const onBack = useSafeBackHandler();
  const reading = useMerchantCatalog(merchantId);
  const [search, setSearch] = useState('');
  // Null is every domain.
  const [domain, setDomain] = useState<string | null>(null);
  // Undefined until the catalog is there. The subtitle is left out then, and for a count of 0 too;
  // 1 reads "One outlet" and 3 reads "3 outlets together".
  const outlets = reading.data?.catalog.outlets.length;
  // Pressing the selected domain again clears it, as "All" does. While the merchant is still being
  // found the loading branch is used, so the message about missing outlets doesn't flash up before
  // the answer is known.
  return (
    <ReportScreenLayout
      title="Reports & Analytics"
      subtitle={outlets ? (outlets === 1 ? 'One outlet' : `${outlets} outlets together`) : undefined}
      onBack={onBack}
      searchQuery={search}
      onSearchChange={setSearch}
      searchPlaceholder="Find a report"
      refreshing={reading.isRefreshing}
      onRefresh={reading.retry}
      headerExtension={
        <ReportDomainChipStrip accessibilityLabel="Kinds of report">
          <FilterChip label="All" selected={!domain} onPress={() => setDomain(null)} />
          {REPORT_DOMAINS.map(({ id, label, icon }) => (
            <FilterChip
              key={id}
              label={label}
              iconName={icon}
              selected={domain === id}
              onPress={() => setDomain(domain === id ? null : id)}
            />
          ))}
        </ReportDomainChipStrip>
      }
    >
      {merchantId || loading ? (
        <Loaded from={reading} what="the reports">
          {(found) => (
            <Library
              {...{ merchantId, found, search, domain }}
              onShowAll={() => {
                // Both are cleared, because either one alone can leave the list empty.
                setSearch('');
                setDomain(null);
              }}
            />
          )}
        </Loaded>
      ) : (
        <EmptyState icon="bar-chart-outline" title="No outlets for this organisation yet." />
      )}
    </ReportScreenLayout>
  );
}

interface LibraryProps {
  merchantId: string | null;
  found: MerchantCatalog;
  search: string;
  domain: string | null;
  onShowAll(): void;
}

/**
 * Narrowing happens here on entries already loaded; neither the text nor the domain causes another
 * reading of the catalog.
 */
function Library({ merchantId, found, search, domain, onShowAll }: LibraryProps) {
  const router = useRouter();
  const { isMobile } = useResponsive();
  const userId = useAuthStore(({ user }) => user?.id ?? null);
  const prefs = useMerchantReportLibraryPrefs(merchantId, userId);
  // The operation waiting for its outlet. Setting it shows the chooser and null takes it away.
  const [pending, setPending] = useState<ReportLibraryEntry | null>(null);
  const { catalog, reports } = found;
  // The first outlet's timezone serves for all, and only for the time in the banner about cached
  // data.
  const timezone = useStoreTimezone(catalog.outlets[0]?.store_id);

  // The whole list stays untouched beside `shown`, since the shortcuts look up their entries in
  // it.
  const entries = reportLibraryEntries(reports, catalog.outlets.length);
  // Trimmed, so a search of nothing but spaces still counts as none and keeps the shortcuts.
  const wanted = search.trim();
  // An entry has to pass both: the chosen domain, if there is one, and the text.
  const shown = entries.filter(
    (entry) => (!domain || entry.domain === domain) && textSearch(wanted)(reportSearchHaystack(entry)),
  );
  // The guard holds for every caller, even though the rows and chips disable themselves too. The
  // entry is marked as recent before the paths part, so an operation counts as opened even if its
  // chooser is then closed.
  const open = (entry: ReportLibraryEntry) => {
    if (!entry.enabled) return;
    prefs.markRecent(entry.id);
    if (entry.operation) setPending(entry);
    else router.push(`/merchant/reports/${entry.id}`);
  };
  // Keeps the order of the ids and drops those without an entry, as flatMap flattens the empty
  // array away: a, x, b with x unknown gives a and b.
  const named = (ids: readonly string[]) => ids.flatMap((id) => entries.find((entry) => entry.id === id) ?? []);
  // Undefined when the report or its list of outlets is absent, and the chooser's filter then lets
  // each outlet through. An empty list is different and offers none.
  const offeredAt = (entry: ReportLibraryEntry) => reports.find(({ id }) => id === entry.id)?.included_store_ids;
  const isWhole = !wanted && !domain;
  // The chooser is keyed by the entry, so one operation's choice can't carry over to the next.
  return (
    <View style={styles.library}>
      {catalog.source === 'cache' && catalog.cached_at ? (
        <Banner tone="info">{`As of ${formatStoreDateTime(catalog.cached_at, timezone)}. The figures need a connection.`}</Banner>
      ) : null}
      {isWhole ? (
        <>
          <Shortcuts title="Favorites" entries={named(prefs.favorites)} onOpen={open} />
          <Shortcuts title="Opened lately" entries={named(prefs.recent.map(({ id }) => id))} onOpen={open} />
        </>
      ) : null}
      {REPORT_DOMAINS.map(({ id, label }) => {
        // Sections follow the order of REPORT_DOMAINS, and one without matches draws no heading.
        // An entry needs a domain from that list to get a place.
        const own = shown.filter((entry) => entry.domain === id);
        return own.length > 0 ? (
          <View key={id} style={styles.section}>
            <SectionHeading>{label}</SectionHeading>
            <Card padded={false}>
              {own.map((entry) => (
                <LibraryRow
                  key={entry.id}
                  entry={entry}
                  isFavorite={prefs.favorites.includes(entry.id)}
                  compact={isMobile}
                  onOpen={() => open(entry)}
                  onToggleFavorite={() => prefs.toggleFavorite(entry.id)}
                />
              ))}
            </Card>
          </View>
        ) : null;
      })}
      {shown.length === 0 ? (
        <EmptyState icon="search" title="No report found" actionLabel="Show all" onAction={onShowAll} />
      ) : null}
      {pending?.operation ? (
        <OutletChooser
          key={pending.id}
          title={pending.title}
          href={OPERATION_HREFS[pending.operation]}
          outlets={outletsIn(catalog).filter(({ id }) => offeredAt(pending)?.includes(id) ?? true)}
          onClose={() => setPending(null)}
        />
      ) : null}
    </View>
  );
}

interface ShortcutsProps {
  title: string;
  entries: readonly ReportLibraryEntry[];
  onOpen(entry: ReportLibraryEntry): void;
}

/**
 * A disabled report keeps its chip, so a favorite doesn't vanish, but the chip can't be pressed.
 */
function Shortcuts({ title, entries, onOpen }: ShortcutsProps) {
  const colors = useThemeColor();
  // Without entries the title goes as well, or it would stand over nothing.
  if (entries.length === 0) return null;
  return (
    <View style={styles.shortcuts}>
      <AppText variant="sm" weight="semiBold" style={{ color: colors.neutral }}>
        {title}
      </AppText>
      <ReportDomainChipStrip accessibilityLabel={title}>
        {entries.map((entry) => (
          <FilterChip
            key={entry.id}
            label={entry.title}
            iconName={entry.icon}
            disabled={!entry.enabled}
            onPress={() => onOpen(entry)}
          />
        ))}
      </ReportDomainChipStrip>
    </View>
  );
}

/**
 * Full width up to the maximum, and centred beyond it.
 */
const styles = StyleSheet.create({
  library: { width: '100%', maxWidth: MAX_WIDTH, alignSelf: 'center', gap: 20 },
  section: { gap: 8 },
  shortcuts: { gap: 4 },
});
