/*
 * Lists the customers of a store with their owner, cover and open amount, as a table or as cards
 * on a narrow screen. Search text and filter chip form one question, which the book hook reads
 * from local data together with a growing row limit. The hook keeps the last answer, and the
 * screen draws that until the next one arrives. A tap on a row marks it and opens the customer.
 * Columns and cards take the same row type, and both judge a debt by `dueCents` being above zero.
 */
import { router } from 'expo-router';
import { useState } from 'react';
import { StyleSheet, View } from 'react-native';
import { Text } from '@/components/base/Text';
import { CrmQueueRow, crmMoneyDisplay } from '@/components/crm';
import { Loaded, useLocalData } from '@/components/data';
import { EmptyState, StatusBadge } from '@/components/kit';
import { useScreenExists } from '@/components/navigation/use-screen-exists';
import { useOutletMoney } from '@/components/payments/use-outlet-money';
import type { PageHeaderAction } from '@/components/report';
import {
  NeedsDeskRight,
  OwnerChipStrip,
  type TeamOpsColumn,
  TeamOpsList,
  TeamOpsScreenLayout,
  useTeamOpsListStyles,
} from '@/components/team-ops';
import { buildCustomerDetailHref } from '@/lib/customers/detail-route';
import {
  type ManagerRepBookFilter,
  managerRepBookFilterKey,
  mobileOwnerCoverSubtitle,
  ordersCountLabel,
  parseManagerRepBookFilter,
} from '@/lib/rep-books/book';
import { CUSTOMER_BOOK_TABLES } from '@/services/customers/book';
import { listManagerRepBook, type ManagerRepBook, type ManagerRepBookRow } from '@/services/session/rep-books';
import { getThemeAvatarPalette } from '@/theme/avatar-palettes';
import { KIT_RADIUS, resolveBadgeColors } from '@/theme/kit-tokens';
import { useResponsive } from '@/theme/responsive';
import { useThemeColor } from '@/theme/theme-store';
import * as texts from './texts';

/**
 * Both the first limit and the smallest step by which it grows.
 */
const PAGE_SIZE = 50;

/** All customers of the outlet, with whose they are and who stands in. */
export function RepCustomersScreen() {
  // The store id comes through a function, so the list sits in a component of its own: its hooks,
  // and with them the reading, start when that component is drawn with an id.
  return (
    <NeedsDeskRight title={texts.REP_CUSTOMERS_TITLE} refusal={texts.REP_CUSTOMERS_DENIED_COPY}>
      {(storeId) => <RepCustomers storeId={storeId} />}
    </NeedsDeskRight>
  );
}

/** What is shown so far is read again as one page when something changes, so that no row is missed or doubled. */
function useRepBook(storeId: string, query: string, filter: ManagerRepBookFilter) {
  // Written as JSON so that the parts can't run into each other. The query is trimmed here, so a
  // space at its end doesn't count as a new question and the limit reached by scrolling is kept.
  const question = JSON.stringify([storeId, query.trim(), filter]);
  // The limit is stored with the question it was reached for, which lets the next line tell an
  // outdated one.
  const [shown, setShown] = useState({ question, limit: PAGE_SIZE });
  // A new search or filter starts at 50 in the same render. Resetting by an effect would first ask
  // the new question with the old, larger limit.
  const limit = shown.question === question ? shown.limit : PAGE_SIZE;
  const read = useLocalData(`${question} ${limit}`, [...CUSTOMER_BOOK_TABLES, 'store_members', 'users'], () =>
    listManagerRepBook({ storeId, query, filter, limit }),
  );
  // The last answer stays until the next is there: the list doesn't blink at each letter.
  const [page, setPage] = useState<ManagerRepBook>();
  // Sets state while rendering, which React allows when a condition stops it: once `page` is this
  // same answer, the test fails. Without the comparison it would render without end.
  if (read.data && read.data !== page) setPage(read.data);
  return {
    read,
    page,
    loadMore() {
      // Each step adds 50 or half the limit, whichever is more: 50, 100, 150, 225, 337. Since
      // every step reads from the top again, growing steps keep the number of repeated reads low
      // in a long book. While no answer is there, or it has no more rows, a call does nothing.
      if (read.data?.hasMore) setShown({ question, limit: limit + Math.max(PAGE_SIZE, Math.floor(limit / 2)) });
    },
  };
}

function RepCustomers({ storeId }: { storeId: string }) {
  const { width } = useResponsive();
  const exists = useScreenExists();
  const [query, setQuery] = useState('');
  const [filter, setFilter] = useState<ManagerRepBookFilter>({ kind: 'all' });
  const [selectedId, setSelectedId] = useState<string | null>(null);
  const { read, page, loadMore } = useRepBook(storeId, query, filter);
  // Chooses between the two empty texts: no customers at all, or none that match. A query of
  // spaces alone doesn't narrow.
  const isNarrowed = query.trim() !== '' || filter.kind !== 'all';
  const columns = useColumns();

  // The mark is set before the push, so the row is highlighted when the user comes back to this
  // list.
  const open = (row: ManagerRepBookRow) => {
    setSelectedId(row.id);
    router.push(buildCustomerDetailHref(row.id));
  };
  // Decides on the header action and the hint here. The width test is shared through the texts
  // module, so the break stands in one place.
  const isPhone = texts.shouldUseRepCustomersListCards(width);
  // A phone has it in its menu, and needs the room for the title.
  const actions: PageHeaderAction[] =
    !isPhone && exists(texts.ASSIGNMENT_ROUTE)
      ? [
          {
            key: 'assignment',
            label: 'Assignment',
            icon: 'swap-horizontal-outline',
            onPress: () => router.push(texts.ASSIGNMENT_ROUTE),
          },
        ]
      : [];
  // A function of the book, because it is called from two places: directly with the kept page, and
  // by `Loaded` with an answer of its own.
  const list = (book: ManagerRepBook) => (
    <TeamOpsList
      title={texts.repCustomersMetaTitle(book.totalCount)}
      hint={isPhone ? texts.REP_CUSTOMERS_PHONE_HINT : texts.REP_CUSTOMERS_HINT}
      rows={book.rows}
      keyOf={({ id }) => id}
      columns={columns}
      labelOf={({ name }) => name}
      selectedKey={selectedId}
      onRowPress={open}
      renderCard={(row) => <BookCard row={row} isSelected={row.id === selectedId} onPress={() => open(row)} />}
      onEndReached={loadMore}
      empty={
        <EmptyState
          icon="people-outline"
          title={isNarrowed ? texts.REP_CUSTOMERS_FILTERED_EMPTY_COPY : texts.REP_CUSTOMERS_EMPTY_COPY}
        />
      }
    />
  );
  // The kept page is drawn as long as the current read hasn't failed. After a failure `Loaded`
  // takes over, even if an older page is there, so that old rows don't pass for the answer. It
  // also covers the time before the first answer, when the chips are absent too, as they come with
  // the page.
  return (
    <TeamOpsScreenLayout
      title={texts.REP_CUSTOMERS_TITLE}
      subtitle={texts.REP_CUSTOMERS_SUBTITLE}
      actions={actions}
      searchQuery={query}
      onSearchChange={setQuery}
      searchPlaceholder={texts.REP_CUSTOMERS_SEARCH_PLACEHOLDER}
      filters={
        page && (
          <OwnerChipStrip
            chips={page.chips}
            selectedKey={managerRepBookFilterKey(filter)}
            onSelect={({ key }) => setFilter(parseManagerRepBookFilter(key))}
            accessibilityLabel="Whose customers"
          />
        )
      }
      filterActive={filter.kind !== 'all'}
      scrollable={false}
    >
      {page && read.status !== 'failed' ? (
        list(page)
      ) : (
        <Loaded from={read} what="the customers">
          {list}
        </Loaded>
      )}
    </TeamOpsScreenLayout>
  );
}

/**
 * The subtitle joins owner and cover with a dot and leaves out whichever is empty, so no separator
 * is left hanging.
 */
function BookCard({ row, isSelected, onPress }: { row: ManagerRepBookRow; isSelected: boolean; onPress(): void }) {
  const { currencyCode } = useOutletMoney();
  // Zero and anything below it count as paid; the amount at the end of the row is then left out
  // altogether.
  const isDue = row.dueCents > 0;
  const due = crmMoneyDisplay(row.dueCents, currencyCode);
  return (
    <CrmQueueRow
      title={row.name}
      subtitle={[mobileOwnerCoverSubtitle(row), texts.repCustomersCoverBadge(row.isCovered)]
        .filter(Boolean)
        .join(' · ')}
      subtitleWraps
      avatarSeed={row.id}
      statusLabel={isDue ? texts.REP_CUSTOMERS_DUE_LABEL : texts.REP_CUSTOMERS_PAID_LABEL}
      statusTone={isDue ? 'warning' : 'neutral'}
      trailingDisplay={isDue ? due.value : undefined}
      trailingFull={isDue ? due.fullValue : undefined}
      trailingIsMoney
      showChevron
      selected={isSelected}
      onPress={onPress}
    />
  );
}

/**
 * A hook and not a constant, since styles, currency and theme colours come from hooks. It has to
 * be called on phones as well, where cards are drawn, to keep the order of hooks the same.
 */
function useColumns(): TeamOpsColumn<ManagerRepBookRow>[] {
  const styles = useTeamOpsListStyles();
  const { money } = useOutletMoney();
  const colors = useThemeColor();
  const due = resolveBadgeColors('danger', colors).foreground;
  return [
    {
      label: 'Customer',
      flex: 3,
      // The badge is drawn for covered rows, for which the label is set; the empty string is there
      // for the type, which allows undefined.
      render: ({ name, isCovered, phone }) => (
        <>
          <View style={own.line}>
            <Text numberOfLines={1} style={[styles.tableCellStrong, own.name]}>
              {name}
            </Text>
            {isCovered ? <StatusBadge label={texts.repCustomersCoverBadge(isCovered) ?? ''} tone="warning" /> : null}
          </View>
          {phone ? <Text style={[styles.tableCell, own.tight]}>{phone}</Text> : null}
        </>
      ),
    },
    { label: 'Owner', flex: 2, render: (row) => <OwnerCell {...row} /> },
    {
      label: 'Territory',
      flex: 1.5,
      render: ({ area }) => (
        <Text numberOfLines={2} style={styles.tableCell}>
          {area ?? '—'}
        </Text>
      ),
    },
    {
      label: 'Orders',
      flex: 1.5,
      isFigure: true,
      // An empty count label drops its line, while the second line is drawn in any case, with
      // either the amount due or the paid label.
      render: ({ orderCount, dueCents }) => (
        <>
          {ordersCountLabel(orderCount) ? (
            <Text style={[styles.tableCell, own.tight]}>{ordersCountLabel(orderCount)}</Text>
          ) : null}
          <Text style={[styles.tableCellMono, dueCents > 0 ? { color: due } : { color: colors.neutral }]}>
            {dueCents > 0 ? money(dueCents) : texts.REP_CUSTOMERS_PAID_LABEL}
          </Text>
        </>
      ),
    },
  ];
}

/** Each rep has a colour of their own, so that a book stands out in the list of all. */
function OwnerCell({ ownerName, ownerUserId, coverRepName }: ManagerRepBookRow) {
  const colors = useThemeColor();
  const styles = useTeamOpsListStyles();
  // The colour hangs on the user id and not on the name, so renaming a rep doesn't change it. A
  // customer without an owner gets the danger colours and so stands out from those of the reps.
  const { background, foreground } = ownerUserId
    ? getThemeAvatarPalette(ownerUserId, colors.mode === 'dark')
    : resolveBadgeColors('danger', colors);
  const coverLine = texts.repCustomersCoverLine(coverRepName);
  return (
    <>
      <View style={[own.pill, { backgroundColor: background }]}>
        <Text numberOfLines={1} style={[styles.tableCellStrong, own.owner, { color: foreground }]}>
          {texts.repCustomersOwnerLabel(ownerName, ownerUserId)}
        </Text>
      </View>
      {coverLine ? <Text style={[styles.tableCell, own.tight]}>{coverLine}</Text> : null}
    </>
  );
}

/**
 * `name` may shrink, which cuts a long name short and leaves room for the cover badge beside it.
 * `tight` is listed after the shared cell style so that its zero padding wins and two lines in a
 * cell stay close.
 */
const own = StyleSheet.create({
  line: { flexDirection: 'row', alignItems: 'center', gap: 8, maxWidth: '100%' },
  name: { flexShrink: 1 },
  tight: { paddingVertical: 0 },
  pill: { maxWidth: '100%', borderRadius: KIT_RADIUS.pill, paddingHorizontal: 10, paddingVertical: 4 },
  owner: { fontSize: 14 },
});
