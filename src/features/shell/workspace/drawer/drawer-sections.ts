/*
 * Turns the fixed menu and the facts about one person into the sections that the drawer draws. The
 * outlet's identity comes first, then the menu's sections, walked from the top down so that a
 * failed rule hides a whole branch and a group left without entries goes too. Badge counts are
 * laid over finished sections in a separate step. The functions return new objects and leave
 * `MENU` as it is.
 */
import { CONTROL_CENTRE_HOME_HREF } from '@/lib/landing/routes';
import {
  type FulfilmentMode,
  filterOrdersNavChildren,
  ordersParentMatchRoutes,
} from '@/lib/navigation/fulfilment-menu';
import { FIELD_HOME_PROFILE_HREF } from '../chrome-rules';
import { type DrawerOption, type DrawerSection, findRetailDrawerOption } from './drawer-option';
import { MENU, type MenuEntry, type MenuViewer } from './menu';

/** What the drawer's head and foot lead to. */
const FRAME_HREFS: Readonly<Record<string, string>> = {
  'merchant-home': CONTROL_CENTRE_HOME_HREF,
  'select-outlet': '/switch-store',
  notifications: '/(tabs)/notifications',
  help: '/(tabs)/help',
  profile: FIELD_HOME_PROFILE_HREF,
  invitations: '/invitations',
  'account-settings': '/(tabs)/settings',
};

/**
 * Searches the whole menu and not the person's own drawer, so it also answers for an entry that is
 * hidden from them. `stockloom-count` gives `/(tabs)/stockloom/count`; a group such as `orders`
 * has no `href` and gives undefined.
 */
export const resolveRetailDrawerHref = (key: string): string | undefined =>
  FRAME_HREFS[key] ?? findRetailDrawerOption(MENU, key)?.href;

export const isRetailDrawerCashUpSelectKey = (key: string): boolean =>
  ['end-shift', 'reports-staff-cash-ups', 'team-ops-settlement'].includes(key);

export interface OutletIdentity {
  outletName?: string | null;
  outletStoreCode?: string | null;
  canAccessMerchantHome: boolean;
  canSwitchStore: boolean;
}

export function buildOutletIdentitySection(outlet: OutletIdentity): DrawerSection[] {
  const name = outlet.outletName?.trim();
  const code = outlet.outletStoreCode?.trim();
  if (!name && !outlet.canAccessMerchantHome) return [];
  const codeLabel = code ? ({ subLabel: code, subLabelPlacement: 'inline-end' } as const) : null;
  const own: DrawerOption = {
    key: 'merchant-home',
    label: name || 'Outlet',
    icon: 'business-outline',
    pinnedActive: true,
    flushHighlight: true,
    staticLabel: true,
  };
  const other: DrawerOption = {
    key: 'select-outlet',
    label: 'Switch store',
    icon: 'swap-horizontal-outline',
    matchRoutes: ['/(auth)/store-selection'],
  };
  // The code appears once: on the switch entry if there is one, or else on the outlet itself.
  // Without a name there is no switch entry, and spreading null adds nothing.
  const options = outlet.canSwitchStore && name ? [own, { ...other, ...codeLabel }] : [{ ...own, ...codeLabel }];
  return [{ title: null, tightTop: true, options }];
}

export interface DrawerFacts extends OutletIdentity, MenuViewer {
  fulfilmentMode: FulfilmentMode;
  screenExists(href: string): boolean;
}

function shownOf(entries: readonly MenuEntry[], facts: DrawerFacts): DrawerOption[] {
  return entries.flatMap(({ when, children, ...option }): DrawerOption[] => {
    if (when && !when(facts)) return [];
    if (!children) return option.href && facts.screenExists(option.href) ? [option] : [];
    // Children are settled before their group, because what is left of them decides whether it
    // shows. A group's own `href` is not looked at.
    const shown = shownOf(filterOrdersNavChildren(children, facts.fulfilmentMode), facts);
    const matchRoutes = option.key === 'orders' ? ordersParentMatchRoutes(facts.fulfilmentMode) : option.matchRoutes;
    return shown.length > 0 ? [{ ...option, matchRoutes, children: shown }] : [];
  });
}

/** The places of the outlet's workspace that exist and that this person may go to. */
export function buildRetailDrawerSections(facts: DrawerFacts): DrawerSection[] {
  const sections = MENU.map(({ title, options }) => ({ title, options: shownOf(options, facts) }));
  return [...buildOutletIdentitySection(facts), ...sections.filter(({ options }) => options.length > 0)];
}

/** Puts counts on the entries by their keys. A group without a count of its own shows the sum of its entries'. */
export function withBadges(sections: readonly DrawerSection[], counts: Readonly<Record<string, number>>) {
  const badged = (option: DrawerOption): DrawerOption => {
    const children = option.children?.map(badged);
    // A count of 0 given for a group stands, even if its entries add up to more, since `??` passes
    // over null and undefined alone. Children are counted first, so sums rise through nested
    // groups.
    return { ...option, children, badgeCount: counts[option.key] ?? badgeTotal(children ?? []) };
  };
  return sections.map((section): DrawerSection => ({ ...section, options: section.options.map(badged) }));
}

export const badgeTotal = (options: readonly DrawerOption[]): number =>
  options.reduce((sum, { badgeCount = 0 }) => sum + badgeCount, 0);
