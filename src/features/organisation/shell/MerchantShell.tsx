/*
 * Draws the rail or the menu button, the page header and the current page, and shares the shell's
 * controls with the pages through contexts. The address gives the organisation, from which come
 * its identity, its place and the entries to offer. Pages are held back until the place is known
 * for the first time. The number of outlets arrives separately and decides, with the stored
 * preference, which of the two menus opens.
 */
import { useGlobalSearchParams, usePathname } from 'expo-router';
import { type ReactNode, useEffect, useEffectEvent, useRef, useState } from 'react';
import { ActivityIndicator, StyleSheet, useWindowDimensions, View } from 'react-native';
import { useIsInFront } from '@/components/data/in-front';
import { FrameMenuContext, MenuPlacesContext } from '@/components/navigation/frame-menu';
import {
  MERCHANT_DEVICE_SUPPORT_ITEM,
  MERCHANT_HUB_ITEM,
  MERCHANT_NAV_ITEMS,
  matchMerchantNavKey,
  titleForMerchantPath,
} from '@/components/organisation/navigation/places';
import { useOpenPlaces } from '@/components/organisation/navigation/use-places';
import {
  MerchantShellContext,
  type MerchantShellValue,
  PageHeaderSlotContext,
} from '@/components/organisation/shell/context';
import {
  type ActiveMerchant,
  useActiveMerchantId,
  useMerchantIdentity,
} from '@/components/organisation/use-active-merchant';
import { type OutletFacts, PlaceOf, placeOf, useOutletPlaces } from '@/components/place';
import { MERCHANT_SHELL_WIDE_BREAKPOINT } from '@/components/report/frame/layout';
import { useUnsoldScans } from '@/components/shortcuts';
import { normalizeNavPath } from '@/lib/navigation/paths';
import { groupAsMoney } from '@/lib/text/grouping';
import { enterPage } from '@/platform/screen/focus';
import { loadMerchantChromeHints } from '@/services/session/outlet-entry';
import { staffService } from '@/services/session/staff';
import { useAuthStore } from '@/stores/auth-store';
import { type MerchantMenuMode, resolveMerchantChromeMode, useMerchantShellStore } from '@/stores/merchant-shell-store';
import { useThemeColor } from '@/theme/theme-store';
import { BelowHeader, HeaderSlot, useHeaderSlot } from './header-slot';
import { HeadButton, Rail, type ShellFacts } from './Rail';
import { ListMenu, TileMenu } from './ShellMenus';
import { useShellActions } from './use-shell-actions';

/** How many people ask this one to join them; asked again on every page. */
function usePendingInvitations(pathname: string): number {
  const [count, setCount] = useState(0);
  const isInFront = useIsInFront();
  // biome-ignore lint/correctness/useExhaustiveDependencies: the next page is what it waits for
  useEffect(() => {
    // Screens that are covered don't ask; coming back to the front runs the effect again, as does
    // a new pathname.
    if (!isInFront) return;
    let isCurrent = true;
    const show = (invitations: readonly unknown[]) => {
      // Answers can overtake each other when pages change quickly, and just the latest request may
      // set the count.
      if (isCurrent) setCount(invitations.length);
    };
    // A failure counts as no invitations, so the badge goes away and the frame carries on without
    // an error.
    staffService.listMyInvitations('pending').then(show, () => show([]));
    return () => {
      isCurrent = false;
    };
  }, [pathname, isInFront]);
  return count;
}

/**
 * The open outlet if it is this organisation's, else its first. A form keeps the country with which it opens, so the pages
 * wait until that is known, and stay where they were while the next address is looked up.
 */
function useMerchantPlace({ merchantId, loading }: ActiveMerchant) {
  // The Boolean check keeps a missing merchantId from matching an outlet that has no merchant_id
  // either.
  const isOpenHere = useAuthStore(
    ({ selectedStore }) => Boolean(merchantId) && selectedStore?.merchant_id === merchantId,
  );
  const outlets = useOutletPlaces();
  // Two kinds of nothing are kept apart: null means not looked up yet, while an object with an
  // undefined outlet means the search is over and gave none, or the open outlet is used.
  const [known, setKnown] = useState<{ outlet: OutletFacts | undefined } | null>(null);
  // The open outlet settles it at once; otherwise both the organisation and the list of outlets
  // must have arrived.
  const isKnown = isOpenHere || (!loading && outlets !== null);
  const outlet = isOpenHere ? undefined : outlets?.find((one) => one.merchantId === merchantId);
  // State is set during render, which React allows as long as a condition ends it. On the next
  // pass known.outlet is the same object as outlet, so it stops there. This relies on the list
  // giving the same objects between renders; fresh copies each time would loop.
  if (isKnown && (!known || known.outlet !== outlet)) {
    // An open outlet has said it already.
    if (!useAuthStore.getState().selectedStore) groupAsMoney(outlet?.currencyCode);
    setKnown({ outlet });
  }
  // Reads from known and not from outlet, so during a later lookup the former place stays and the
  // pages aren't unmounted.
  return { place: known?.outlet && placeOf(known.outlet), isKnown: known !== null };
}

/** The frame around the organisation's screens: the way from one to another, to the till, and out. */
export function MerchantShell({ children }: { children: ReactNode }) {
  const colors = useThemeColor();
  const pathname = usePathname();
  const { merchantId: param } = useGlobalSearchParams();
  // A parameter given more than once arrives as a list, and is then treated as absent.
  const active = useActiveMerchantId(typeof param === 'string' ? param : null);
  const { merchantId } = active;
  const organisation = useMerchantIdentity(merchantId);
  const { place, isKnown } = useMerchantPlace(active);
  // Null means no outlet is open; an open one without a name shows as 'Till'.
  const openOutlet = useAuthStore(({ selectedStore }) => (selectedStore ? selectedStore.name || 'Till' : null));
  const { railCollapsed, menuModePreference, toggleRailCollapsed, setMenuModePreference } = useMerchantShellStore();
  const isWide = useWindowDimensions().width >= MERCHANT_SHELL_WIDE_BREAKPOINT;
  const [openMenu, setOpenMenu] = useState<MerchantMenuMode | null>(null);
  const { slot, setPageHeader } = useHeaderSlot();
  // Not known yet: the entries stay as most people have them.
  const [outletCount, setOutletCount] = useState<number | null>(null);
  const pendingInvitations = usePendingInvitations(pathname);
  const allPlaces = useOpenPlaces(MERCHANT_NAV_ITEMS);
  useUnsoldScans();

  const refreshChromeHints = async () => setOutletCount((await loadMerchantChromeHints()).outletCount);
  // As an effect event it can be called from an effect with no dependencies, so the hints load
  // once at mounting though refreshChromeHints is a new function on each render.
  const loadFirst = useEffectEvent(refreshChromeHints);
  useEffect(() => void loadFirst(), []);

  const { effectiveMode, forcedSimpleByEmpty } = resolveMerchantChromeMode({
    preference: menuModePreference,
    outletCount,
  });
  // Only a count of 0 makes it empty. Null, before the hints arrive, doesn't, so the rail keeps
  // all its entries instead of shrinking and growing again.
  const isEmpty = outletCount === 0;
  const atFirst = [MERCHANT_HUB_ITEM, MERCHANT_DEVICE_SUPPORT_ITEM];
  const closeMenu = () => setOpenMenu(null);
  const screens = useRef<View>(null);
  const actions = useShellActions(merchantId, closeMenu);
  // The rail stays on screen after a press, so focus is moved over to the screens by hand. Their
  // view has a tabIndex of -1: code can focus it, but the Tab key passes it by.
  const openFromRail = (href: string) => {
    actions.open(href);
    enterPage(screens.current);
  };
  const facts: ShellFacts = {
    organisation,
    places: isEmpty ? allPlaces.filter((place) => atFirst.includes(place)) : allPlaces,
    currentKey: matchMerchantNavKey(pathname),
    openOutlet,
    pendingInvitations,
    actions,
  };
  // A narrow window has the menu behind a button, so its pages keep their way back.
  const placesInView = new Set(isWide ? facts.places.map(({ href }) => normalizeNavPath(href)) : []);
  const showMenu = () => setOpenMenu(effectiveMode);
  // What pages reach through the context. They get 0 for an outlet count that isn't known yet,
  // whereas the shell itself works with the null.
  const shell: MerchantShellValue = {
    openMenu: showMenu,
    closeMenu,
    toggleRail: toggleRailCollapsed,
    railCollapsed,
    isWide,
    setPageHeader,
    chromeMode: effectiveMode,
    setMenuModePreference,
    outletCount: outletCount ?? 0,
    pendingInvitations,
    refreshChromeHints,
  };
  const menu = {
    ...facts,
    isWide,
    onClose: closeMenu,
    // The open menu remembers the mode it was opened in, so a new preference alone wouldn't change
    // it. It closes, and the next opening takes the mode worked out from the new preference.
    onSwitch: (mode: MerchantMenuMode) => {
      closeMenu();
      setMenuModePreference(mode);
    },
  };

  return (
    <MerchantShellContext value={shell}>
      <FrameMenuContext value={isWide ? null : <HeadButton icon="apps-outline" label="Open menu" onPress={showMenu} />}>
        <View style={[styles.frame, { backgroundColor: colors.backgroundSoft }]}>
          {isWide ? (
            <Rail
              {...facts}
              actions={{ ...actions, open: openFromRail }}
              collapsed={railCollapsed}
              onToggle={toggleRailCollapsed}
              onOpenMenu={showMenu}
            />
          ) : null}
          <MenuPlacesContext key="screens" value={placesInView}>
            <View ref={screens} tabIndex={-1} style={styles.screens}>
              <HeaderSlot slot={slot} title={titleForMerchantPath(pathname)} />
              <View key="stack" style={styles.fill}>
                <BelowHeader slot={slot}>
                  <PageHeaderSlotContext value={setPageHeader}>
                    <PlaceOf place={place}>
                      {isKnown ? (
                        children
                      ) : (
                        <ActivityIndicator accessibilityLabel="Loading" color={colors.primary} style={styles.fill} />
                      )}
                    </PlaceOf>
                  </PageHeaderSlotContext>
                </BelowHeader>
              </View>
            </View>
          </MenuPlacesContext>
        </View>
        {openMenu === 'simple' ? <TileMenu {...menu} isEmpty={isEmpty} isForcedSimple={forcedSimpleByEmpty} /> : null}
        {openMenu === 'full' ? <ListMenu {...menu} /> : null}
      </FrameMenuContext>
    </MerchantShellContext>
  );
}

/**
 * The minWidth of 0 lets the screens become narrower than their content beside the rail, and the
 * negative offset draws the focus outline inside the edge.
 */
const styles = StyleSheet.create({
  frame: { flex: 1, flexDirection: 'row' },
  screens: { flex: 1, minWidth: 0, outlineOffset: -3 },
  fill: { flex: 1 },
});
