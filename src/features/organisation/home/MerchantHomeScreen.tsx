/*
 * Lists the outlets of a merchant as cards, in as many columns as fit, with search, invitations
 * and notices around them. useMerchantHome supplies the outlets, the counts, the loading state and
 * `enter`, which opens an outlet; the auth store tells which one is open already. All of it sits
 * in a single FlatList, whose header, empty state and footer carry the rest of the page, so
 * everything scrolls together. The demo user gets a different page and none of this loading.
 */
import { useLocalSearchParams, useRouter } from 'expo-router';
import { useState } from 'react';
import { ActivityIndicator, FlatList, StyleSheet, useWindowDimensions, View } from 'react-native';
import { Text } from '@/components/base/Text';
import { Banner, Button, EmptyState, FormScreenLayout } from '@/components/kit';
import { useScreenExists } from '@/components/navigation/use-screen-exists';
import { type MerchantMetric, MerchantQuickOverview } from '@/components/organisation/merchant-chrome';
import { useMerchantPageHeader, useMerchantShellOptional } from '@/components/organisation/shell/context';
import { SearchField } from '@/components/report';
import { DemoEnd } from '@/components/signup/DemoEnd';
import { entityTypeLabel, kycStatusLabel, merchantIdentityLabel } from '@/lib/access/merchant-identity';
import { TILL_HOME_HREF } from '@/lib/landing/routes';
import { textSearch } from '@/lib/values/fold';
import type { HubOutlet, MerchantRecord } from '@/services/access/merchants/merchant-records';
import { type OverviewCounts, overviewCountLabel } from '@/services/organisation/overview-counts';
import { useAuthStore } from '@/stores/auth-store';
import { DEMO_USER_ID } from '@/stores/onboarding-store';
import { AVATAR_PALETTES, AVATAR_PALETTES_DARK } from '@/theme/avatar-palettes';
import { useThemeColor } from '@/theme/theme-store';
import { FONT_SIZE } from '@/theme/type-scale';
import { useTextEnlargement } from '@/theme/use-type-scale';
import { startNewOutlet } from './create-outlet';
import { MerchantStoreChannelPrompt } from './MerchantStoreChannelPrompt';
import { OutletCard } from './OutletCard';
import { PayoutsCard } from './PayoutsCard';
import { PriceReviewNotice } from './price-review/PriceReviewNotice';
import { useMerchantHome } from './use-merchant-home';

/** From here on a list is searched faster than it is scrolled. */
const SEARCH_FROM = 9;
/**
 * The least width of a card at normal text size; it grows with the text. A list with 1088 to fill
 * gets floor(1088 / 340) = 3 columns. With text enlarged 1.2 times a card needs 408, and 2 columns
 * remain.
 */
const CARD_MIN_WIDTH = 340;
const MAX_WIDTH = 1120;

/** Where owners and administrators stand without an open outlet: all of theirs, each one tap away. */
export function MerchantHomeScreen() {
  // The demo check stands in a component of its own, so that the hooks of MerchantHome, which load
  // the merchant's data, don't run for the demo user.
  const isDemo = useAuthStore((state) => state.user?.id === DEMO_USER_ID);
  if (!isDemo) return <MerchantHome />;
  return (
    <FormScreenLayout title="Your stores">
      <DemoEnd />
    </FormScreenLayout>
  );
}

const factsOf = (merchant: MerchantRecord | null) =>
  merchant ? `${entityTypeLabel(merchant.entity_type)} · ${kycStatusLabel(merchant.kyc_status)}` : undefined;

function MerchantHome() {
  const colors = useThemeColor();
  const router = useRouter();
  // The shell may be absent here; the page then counts no pending invitations.
  const shell = useMerchantShellOptional();
  const { focus, deviceLocked } = useLocalSearchParams<{ focus?: string; deviceLocked?: string }>();
  const openId = useAuthStore(({ selectedStore }) => selectedStore?.id ?? null);
  const { home, counts, isSettled, progress, error, enteringId, retry, enter } = useMerchantHome();
  const [query, setQuery] = useState('');
  // Begins with the window's width, then takes what onLayout measures: at most MAX_WIDTH, less 32
  // for the space at the sides. A phone 390 wide leaves 358, which is one column.
  const [width, setWidth] = useState(useWindowDimensions().width);
  // At least one column, even where a card is wider than the list, and at most three.
  const columns = Math.max(1, Math.min(3, Math.floor(width / (CARD_MIN_WIDTH * useTextEnlargement()))));
  useMerchantPageHeader({
    title: merchantIdentityLabel(home?.merchant) ?? 'Your outlets',
    subtitle: factsOf(home?.merchant ?? null),
    onBack: null,
  });

  const outlets = home?.outlets ?? [];
  const isFound = textSearch(query);
  // Name and code are joined into one text, so a query may match either. An outlet without a code
  // is found by its name.
  const shown = outlets.filter(({ name, storeCode }) => isFound(`${name} ${storeCode ?? ''}`));
  const invitations = shell?.pendingInvitations ?? 0;
  // Somebody who came by a link about invitations is treated like somebody who has one pending:
  // the page offers the invitations, and an account without outlets isn't urged to create its
  // first.
  const isJoining = focus === 'invitations' || invitations > 0;
  const isWide = columns > 1;
  const overview = outlets.length > 0 ? <Overview counts={counts} /> : null;
  // “Last opened” appears only while no outlet is open, so the two notes never stand on the page
  // together.
  const noteOf = ({ id }: HubOutlet) =>
    id === openId ? 'Open now' : id === home?.lastStoreId && !openId ? 'Last opened' : null;
  // The open outlet needs no entry, unless its data never arrived. Its till comes on top, so that a step back leads here.
  const open = (outlet: HubOutlet) =>
    outlet.id === openId && outlet.offlineAvailable ? router.push(TILL_HOME_HREF) : void enter(outlet);

  // Handed to the list as an element, not as a component defined in here. A component created anew
  // on each render would be mounted again at each key press, and the search field would lose its
  // focus.
  const head = (
    <View style={styles.head}>
      {deviceLocked === '1' ? (
        <Banner tone="warning" title="This device may not open your outlets">
          Ask the owner to allow it, or use another device.
        </Banner>
      ) : null}
      {error ? (
        <View style={styles.failure}>
          <Banner tone="danger">{error}</Banner>
          <Button title="Retry" onPress={retry} style={styles.retry} />
        </View>
      ) : null}
      {isJoining && outlets.length > 0 ? (
        <Button variant="outline" title="See your invitations" onPress={() => router.push('/invitations')} />
      ) : null}
      {isWide ? overview : null}
      {outlets.length > 0 ? (
        <View style={styles.listHead}>
          <Text role="heading" aria-level={2} style={[styles.heading, { color: colors.neutralStrong }]}>
            {outlets.length === 1 ? 'Your outlet' : `${outlets.length} outlets`}
          </Text>
          <Button size="sm" variant="outline" title="Add outlet" onPress={() => void startNewOutlet(router)} />
        </View>
      ) : null}
      {outlets.length >= SEARCH_FROM ? (
        <SearchField value={query} onChangeText={setQuery} placeholder="Name or code of an outlet" />
      ) : null}
    </View>
  );

  // Three cases share this place. Before the data is there it shows the progress, or nothing if
  // there is none, as after an error that the header reports. With outlets present, an empty list
  // means that the search found none. Otherwise there are no outlets yet, and the button leads to
  // the invitations or to a first outlet.
  const empty = !home ? (
    progress ? (
      <View style={styles.waiting}>
        <ActivityIndicator size="large" color={colors.primary} accessibilityLabel="Loading" />
        <Text aria-live="polite" style={[styles.progress, { color: colors.neutral }]}>
          {progress}
        </Text>
      </View>
    ) : null
  ) : outlets.length > 0 ? (
    <EmptyState icon="search-outline" title="No outlet has that name or code" />
  ) : (
    <EmptyState
      icon="storefront-outline"
      title="No outlets yet"
      actionLabel={isJoining ? 'See your invitations' : 'Create your first outlet'}
      onAction={() => (isJoining ? router.push('/invitations') : void startNewOutlet(router))}
    />
  );

  // The key mounts a new list when the column count changes, as numColumns can't change on a
  // mounted one, and columnWrapperStyle is allowed only with several columns. Each card takes its
  // share of the row, 33.3% with three columns, so a lone card in the last row isn't stretched.
  // While one outlet is being entered all cards are disabled, so a second tap can't start another.
  // The overview goes into the footer on a single column and into the header otherwise.
  return (
    <FlatList
      key={columns}
      data={shown}
      numColumns={columns}
      keyExtractor={({ id }) => id}
      keyboardShouldPersistTaps="handled"
      onLayout={({ nativeEvent }) => setWidth(Math.min(nativeEvent.layout.width, MAX_WIDTH) - 32)}
      columnWrapperStyle={columns > 1 ? styles.row : undefined}
      contentContainerStyle={styles.page}
      ListHeaderComponent={head}
      ListEmptyComponent={empty}
      ListFooterComponent={
        <View style={styles.foot}>
          {/* They come late: above the outlets they would push them away under a finger. */}
          <MerchantStoreChannelPrompt outlets={outlets} />
          {isSettled && home?.merchantId ? (
            <PriceReviewNotice key={home.merchantId} merchantId={home.merchantId} />
          ) : null}
          {isWide ? null : overview}
          {isSettled && home?.merchantId ? <PayoutsCard merchantId={home.merchantId} /> : null}
        </View>
      }
      renderItem={({ item }) => (
        <View style={{ width: `${100 / columns}%`, padding: 6 }}>
          <OutletCard
            outlet={item}
            note={noteOf(item)}
            isEntering={item.id === enteringId}
            disabled={enteringId !== null}
            onPress={() => open(item)}
          />
        </View>
      )}
    />
  );
}

/**
 * Positions in AVATAR_PALETTES and AVATAR_PALETTES_DARK alike. Both lists must keep a colour at
 * the same position, or an icon and its background would no longer match.
 */
const BLUE = 1;
const VIOLET = 0;
const TEAL = 6;

function Overview({ counts }: { counts: OverviewCounts }) {
  const router = useRouter();
  const screenExists = useScreenExists();
  const { mode } = useThemeColor();
  // Builds one tile. The icon's colour is chosen here by theme, while both backgrounds are passed
  // on for the overview to choose from. A position missing from a palette gives an empty colour
  // instead of an error. Where the app has no screen for `href`, the tile still shows its count
  // but can't be tapped.
  const metric = (
    key: string,
    label: string,
    sublabel: string,
    icon: MerchantMetric['icon'],
    count: number | null,
    hue: number,
    href: string,
  ): MerchantMetric => ({
    key,
    label,
    sublabel,
    icon,
    value: overviewCountLabel(count),
    iconColor: (mode === 'dark' ? AVATAR_PALETTES_DARK : AVATAR_PALETTES)[hue]?.foreground ?? '',
    iconBgLight: AVATAR_PALETTES[hue]?.background ?? '',
    iconBgDark: AVATAR_PALETTES_DARK[hue]?.background ?? '',
    onPress: screenExists(href) ? () => router.push(href) : undefined,
  });
  return (
    <MerchantQuickOverview
      metrics={[
        metric(
          'products',
          'Products',
          'In your catalogs',
          'pricetags-outline',
          counts.products,
          BLUE,
          '/merchant/products',
        ),
        metric('team', 'People', 'In the team', 'people-outline', counts.users, VIOLET, '/merchant/team'),
        metric('devices', 'Devices', 'In use', 'phone-portrait-outline', counts.devices, TEAL, '/merchant/devices'),
      ]}
    />
  );
}

/**
 * The side paddings count in the width that onLayout works out: 10 on the page and 6 around the
 * header and the cards, on both sides, make the 32 taken off there. Change them together.
 */
const styles = StyleSheet.create({
  page: { width: '100%', maxWidth: MAX_WIDTH, paddingHorizontal: 10, paddingBottom: 32 },
  head: { gap: 16, paddingHorizontal: 6, paddingTop: 8, paddingBottom: 6 },
  failure: { gap: 8 },
  retry: { alignSelf: 'flex-start' },
  listHead: { flexDirection: 'row', alignItems: 'center', gap: 12 },
  heading: { flex: 1, fontSize: FONT_SIZE.md, fontWeight: '700' },
  row: { justifyContent: 'flex-start' },
  foot: { gap: 18, paddingHorizontal: 6, paddingTop: 18 },
  waiting: { alignItems: 'center', gap: 12, paddingVertical: 64 },
  progress: { fontSize: FONT_SIZE.md, fontWeight: '400' },
});
