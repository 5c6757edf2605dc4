/*
 * Lays down the whole menu as fixed tables, in drawing order, each entry with its place, its icon
 * and perhaps a rule about who sees it. The tables are built once, when the module loads, and
 * nothing is filtered here: `buildRetailDrawerSections` walks `MENU`, asks the rules and drops
 * what has no screen. Rules get the viewer as an argument, so the same tables serve different
 * people and can be walked again when the facts change. `resolveRetailDrawerHref` searches them
 * without asking the rules, so a rule hides an entry but doesn't close its route.
 */
import type { IconName } from '@/components/base/Icon';
import { canOpenOwnFieldReports } from '@/lib/access/field-report-access';
import { OWN_FIELDWORK_ROUTE } from '@/lib/field/own-report';
import { FISCAL_INBOX_HREF, FISCAL_INBOX_REPORT_ID } from '@/lib/fiscal/inbox';
import { REGISTER_HREF, TILL_HOME_HREF } from '@/lib/landing/routes';
import {
  CASH_UP_HREF,
  COLLECTIONS_ROUTES,
  collectionsParentMatchRoutes,
  PARTNERS_ROUTES,
  PAYOUTS_ROUTES,
  partnersModuleOpen,
} from '@/lib/navigation/route-tables';
import { isNative } from '@/platform/app/runtime';
import type { TeamOpsVisibility } from '../chrome-rules';
import type { DrawerOption } from './drawer-option';

// Every place of the workspace, one line each. An entry shows by itself once its route file exists, a group once one of
// its entries does. A key that is part of a path makes its entry the current one there, so keys are specific.

export interface MenuViewer {
  /**
   * Has to work without its object: several rules take `can` out of the viewer and call it bare,
   * so an implementation that reads `this` would break.
   */
  can(resource: string, action: string): boolean;
  /**
   * True takes the till entry away and brings the van inventory and the person's own reports. The
   * map of their own visits asks for access to those reports as well.
   */
  isField: boolean;
  /**
   * Decides alone about the `end-shift` entry; no right is asked there.
   */
  endsShift: boolean;
  hasFiscalInbox: boolean;
  /**
   * `showTeamOps` opens the team group, the other two open entries within it. If `showTeamOps` is
   * false, `tillStaff` and `salesReps` bring nothing into view, because the group's rule is asked
   * first.
   */
  teamOps: TeamOpsVisibility;
}

/**
 * Asked anew each time the sections are built, and the answer is used at once, so a rule must be
 * synchronous. An entry without a rule is open to everyone who gets as far as its group.
 */
type Rule = (viewer: MenuViewer) => boolean;

/**
 * Stays a `DrawerOption`, so that the lookup by key can search `MENU` just as it searches a
 * finished drawer. `when` is taken off as the sections are built and doesn't reach the drawn
 * options.
 */
export interface MenuEntry extends DrawerOption {
  /**
   * On a group it guards all the entries below, whose own rules can only narrow it further.
   * `stockloom-receive` thus takes both `inventory:read`, from its group, and `warehouse:update`.
   */
  when?: Rule;
  /**
   * Having this field at all makes the entry a group: it is then kept for the children that remain
   * and no longer for its own `href`. An empty list therefore hides it.
   */
  children?: readonly MenuEntry[];
}

/** Any one of these rights, each as `resource:action`. */
const may =
  (...rights: string[]): Rule =>
  ({ can }) =>
    rights.some((right) => {
      // `warehouse:transfer_out` becomes `warehouse` and `transfer_out`. A right written without a
      // colon asks for an empty action, and anything after a second colon is lost. With no rights
      // at all `some` finds nothing, so `may()` would hide its entry from everybody.
      const [resource = '', action = ''] = right.split(':');
      return can(resource, action);
    });

/**
 * The key does more than name the entry. Unless `CURRENT_WHEN` has a rule for it, any path that
 * contains it makes the entry current: `messages` is lit at `/messages` and at a page below it.
 * Badges and open groups hang on the key too, so renaming one means changing those that pass it
 * in. Extra fields such as `matchRoutes` are spread on afterwards, as `customer-list` does.
 */
const place = (key: string, label: string, icon: IconName, href: string, when?: Rule): MenuEntry => ({
  key,
  label,
  icon,
  href,
  when,
});

/**
 * `children` is set last and so replaces a list that the entry may bring along. The groups in
 * these tables have no `href`: they open in the drawer and lead nowhere themselves.
 */
const group = (entry: MenuEntry, children: MenuEntry[]): MenuEntry => ({ ...entry, children });

/**
 * The right to create sales is not enough by itself. Somebody in the field who has it gets no till
 * entry, though the same right does show them `device-settings`.
 */
const sells: Rule = (viewer) => !viewer.isField && viewer.can('sales', 'create');
const inField: Rule = ({ isField }) => isField;
/** Whoever sees everybody's visits finds the same map among the field reports. */
const mapsOwnVisits: Rule = ({ isField, can }) => isField && canOpenOwnFieldReports(can);
const leadsTill: Rule = ({ teamOps }) => teamOps.tillStaff;
/**
 * Guards entries one by one and not the group. With `salesReps` false and `tillStaff` true the
 * team group can still show its members, staff cash-ups and activity, while the roster, the vans
 * and the settlement go.
 */
const leadsReps: Rule = ({ teamOps }) => teamOps.salesReps;
/**
 * Repeated on single field reports because their group opens for other rights too. Somebody with
 * `visits:read_all` alone gets in and finds the map of visits, the shelf photos and the field
 * ledger, but not the scoreboard or the runs.
 */
const seesStaff = may('reports:view_staff');
/**
 * The right to read partners is handed on as a fact, and `partnersModuleOpen` has the last word.
 * It guards the group once, so its entries need no rule of their own; the price books ask for a
 * further right.
 */
const hasPartners: Rule = ({ can }) => partnersModuleOpen({ canAccessPartners: can('partners', 'read') });

// biome-ignore format: a table
const SELLING: MenuEntry[] = [
  place('home', 'Home', 'home-outline', TILL_HOME_HREF),
  place('store', 'Till', 'cart-outline', REGISTER_HREF, sells),
  place('field-stock', 'Van Inventory', 'car-outline', '/(tabs)/field-stock', inField),
  place('field-own-reports', 'My reports', 'stats-chart-outline', OWN_FIELDWORK_ROUTE, inField),
  place('field-own-visits', 'My visits', 'map-outline', '/agent-map', mapsOwnVisits),
  place('sales-history', 'Sales', 'bag-check-outline', '/(tabs)/sales', may('sales:read')),
  group({ key: 'orders', label: 'Orders', icon: 'receipt-outline', description: 'Deliveries and pick-ups', when: may('orders:read') }, [
    place('orders-inbox', 'Open orders', 'file-tray-outline', '/(tabs)/orders'),
    place('orders-serve', 'Serve', 'ticket-outline', '/(tabs)/serve'),
    place('orders-warehouse-list', 'Warehouse list', 'list-outline', '/warehouse-list-report'),
    place('orders-packing-list', 'Packing list', 'cube-outline', '/packing-list-report'),
    place('orders-delivery-schedule', 'Delivery schedule', 'calendar-outline', '/delivery-schedule-report'),
    place('orders-history', 'Order history', 'time-outline', '/order-history-report'),
    place('orders-product-sales', 'Product sales', 'pricetags-outline', '/sales-line-items-report', may('reports:view_sales')),
  ]),
  { ...place('customer-list', 'Customers', 'people-outline', '/(tabs)/customers', may('customers:read')), matchRoutes: ['/customers', '/customer/'] },
  group({ key: 'money-owed', label: 'Collections', icon: 'wallet-outline', description: 'Debts and cheques', matchRoutes: collectionsParentMatchRoutes(), when: may('customers:read') }, [
    place('collections-debts', 'Debts', 'cash-outline', COLLECTIONS_ROUTES.debts),
    place('collections-debtors', 'Debtors', 'people-outline', COLLECTIONS_ROUTES.debtors),
    place('collections-cheques', 'Cheques', 'document-text-outline', COLLECTIONS_ROUTES.cheques),
  ]),
  place('end-shift', 'End shift', 'calculator-outline', CASH_UP_HREF, ({ endsShift }) => endsShift),
];

// biome-ignore format: a table
const STOCK: MenuEntry[] = [
  group({ key: 'inventory', label: 'Inventory', icon: 'cube-outline', description: 'Products and what is on the shelves', matchRoutes: ['/inventory-adjust', '/inventory-isolation', '/merchant/add-product', '/product/'], when: may('inventory:read') }, [
    place('inventory-home', 'Products', 'pricetags-outline', '/(tabs)/products'),
    place('stockloom-stock', 'Stock', 'layers-outline', '/(tabs)/stockloom'),
    place('inventory-grid', 'Inventory table', 'grid-outline', '/(tabs)/inventory'),
    place('stockloom-low-stock', 'Low stock', 'alert-circle-outline', '/(tabs)/stockloom/low-stock'),
    place('stockloom-receive', 'Receive', 'download-outline', '/(tabs)/stockloom/receive', may('warehouse:update')),
    place('stockloom-transfer', 'Transfer', 'swap-horizontal-outline', '/(tabs)/stockloom/transfer', may('inventory:transfer', 'warehouse:transfer_out')),
    place('stockloom-count', 'Count', 'clipboard-outline', '/(tabs)/stockloom/count', may('inventory:count', 'inventory:adjust')),
    place('stockloom-opening', 'Opening stock', 'add-circle-outline', '/(tabs)/stockloom/opening', may('inventory:adjust')),
    place('stockloom-returns', 'Return notes', 'return-down-back-outline', '/(tabs)/stockloom/returns', may('inventory:adjust')),
    place('stockloom-movements', 'Movements', 'git-compare-outline', '/(tabs)/stockloom/movements'),
    place('inventory-returns', 'Customer returns', 'return-down-back-outline', '/inventory-returns'),
    place('stockloom-suppliers', 'Suppliers', 'briefcase-outline', '/(tabs)/stockloom/suppliers', may('inventory:update')),
  ]),
  group({ key: 'warehouse', label: 'Warehouse', icon: 'archive-outline', description: 'Stock kept outside the shop', when: may('warehouse:read') }, [
    place('warehouse-home', 'Overview', 'grid-outline', '/(tabs)/warehouse'),
    place('warehouse-stock', 'Warehouse stock', 'layers-outline', '/(tabs)/warehouse/product-catalog'),
    place('warehouse-deliveries', 'Deliveries', 'download-outline', '/(tabs)/warehouse/stock-receive'),
  ]),
];

// biome-ignore format: a table
const BUSINESS: MenuEntry[] = [
  place('reports-home', 'Reports', 'bar-chart-outline', '/(tabs)/reports', may('reports:view_sales', 'reports:view_inventory', 'reports:view_financial', 'reports:view_staff')),
  group({ key: 'team-ops', label: 'Team', icon: 'id-card-outline', description: 'Staff, cash-ups and sales reps', when: ({ teamOps }) => teamOps.showTeamOps }, [
    place('team-ops-members', 'Members', 'people-outline', '/(tabs)/users', may('staff:read')),
    place('reports-staff-cash-ups', 'Staff cash-ups', 'calculator-outline', '/staff-cash-ups-report', leadsTill),
    place('team-ops-activity', 'Team activity', 'pulse-outline', '/team-activity', leadsTill),
    place('team-ops-roster', 'Today’s roster', 'today-outline', '/store/today-roster', leadsReps),
    place('team-ops-visits', 'Open visits', 'walk-outline', '/store/open-visits', leadsReps),
    place('team-ops-plan', 'Field plan', 'map-outline', '/store/field-plan', leadsReps),
    place('team-ops-book', 'Rep customers', 'people-circle-outline', '/store/rep-customers', leadsReps),
    place('team-ops-assignment', 'Assignment', 'swap-horizontal-outline', '/store/cover-customers', leadsReps),
    place('team-ops-deletes', 'Recommended deletes', 'trash-outline', '/store/recommended-deletes', may('customers:delete')),
    place('field-stocks', 'Vans', 'car-outline', '/store/field-stock', leadsReps),
    place('team-ops-settlement', 'Settlement', 'checkmark-done-outline', '/rep-settlement', leadsReps),
    place('team-ops-devices', 'Devices', 'phone-portrait-outline', '/store/team-devices', leadsReps),
  ]),
  group({ key: 'field-reports', label: 'Field reports', icon: 'navigate-outline', description: 'What the sales reps did', when: may('reports:view_staff', 'visits:read_all', 'agents:manage') }, [
    place('reports-field-agent-scoreboard', 'Scoreboard', 'trophy-outline', '/field-agent-scoreboard-report', seesStaff),
    place('reports-field-agent-run', 'Runs', 'trail-sign-outline', '/field-agent-run-report', seesStaff),
    place('agent-map', 'Map of visits', 'map-outline', '/agent-map'),
    place('reports-field-agent-no-sale', 'Visits without a sale', 'close-circle-outline', '/field-agent-no-sale-report', seesStaff),
    place('reports-field-targets', 'Targets', 'flag-outline', '/field-target-report', seesStaff),
    place('reports-field-merchandising', 'Merchandising', 'storefront-outline', '/field-merchandising-report', seesStaff),
    place('reports-field-merchandising-gallery', 'Shelf photos', 'images-outline', '/field-merchandising-gallery'),
    place('reports-field-stock-count', 'Stock counts', 'clipboard-outline', '/field-stock-count-report', seesStaff),
    place('reports-field-visit-collections', 'Collected on visits', 'cash-outline', '/field-visit-collections', seesStaff),
    place('field-plan-ledger', 'Field ledger', 'book-outline', '/store/field-ledger'),
  ]),
  group({ key: 'payouts', label: 'Payouts', icon: 'card-outline', description: 'Wallet money that is held for you', when: may('payments:view_history') }, [
    place('payouts-holds', 'Payouts', 'wallet-outline', PAYOUTS_ROUTES.holds),
    place('payouts-attention', 'Needs attention', 'alert-circle-outline', PAYOUTS_ROUTES.attention),
    place('payouts-activity', 'Activity', 'pulse-outline', PAYOUTS_ROUTES.activity),
    place('payment-issues', 'Payment issues', 'help-buoy-outline', '/(tabs)/payment-issues', may('reconciliation:review')),
  ]),
  group({ key: 'partners', label: 'Partners', icon: 'ribbon-outline', description: 'Members, prices and benefits', when: hasPartners }, [
    place('partners-home', 'All partners', 'grid-outline', PARTNERS_ROUTES.home),
    place('partners-members', 'Partner members', 'people-outline', PARTNERS_ROUTES.members),
    place('partners-invitations', 'Partner invitations', 'mail-outline', PARTNERS_ROUTES.invitations),
    place('partners-price-books', 'Price books', 'book-outline', PARTNERS_ROUTES.priceBooks, may('price_books:read')),
    place('partners-benefits', 'Benefits', 'gift-outline', PARTNERS_ROUTES.benefits),
    place('partners-approvals', 'Approvals', 'checkmark-circle-outline', PARTNERS_ROUTES.approvals),
    place('partners-sales', 'Partner sales', 'bag-check-outline', PARTNERS_ROUTES.sales),
    place('partners-orders', 'Partner orders', 'receipt-outline', PARTNERS_ROUTES.orders),
    place('partners-till-preview', 'Till preview', 'eye-outline', PARTNERS_ROUTES.tillPreview),
  ]),
  place('promotions', 'Promotions', 'megaphone-outline', '/(tabs)/promotions', may('promotions:read')),
  place(FISCAL_INBOX_REPORT_ID, 'Fiscal inbox', 'shield-checkmark-outline', FISCAL_INBOX_HREF, ({ hasFiscalInbox }) => hasFiscalInbox),
  place('messages', 'Messages', 'chatbubbles-outline', '/(tabs)/messages'),
];

/**
 * Sync and printers have no rule, so they remain even for a person without any rights, as long as
 * their screens exist. The shortcuts ask `isNative()` inside a function, which puts the question
 * off until the sections are built instead of settling it when the module loads.
 */
const DEVICE: MenuEntry[] = [
  place('sync', 'Sync', 'cloud-upload-outline', '/sync'),
  place('printer-settings', 'Printers', 'print-outline', '/printer-settings'),
  place('keyboard-shortcuts', 'Shortcuts', 'keypad-outline', '/settings/keyboard-shortcuts', () => !isNative()),
  place('device-settings', 'Settings', 'settings-outline', '/(tabs)/settings', may('sales:create', 'inventory:read')),
];

/**
 * Keys must differ across all four tables, not just within one, since a lookup runs through them
 * in this order and stops at the first match; `field-stock` and `field-stocks` are two entries.
 * Building the drawer copies `title` and `options` alone, so a further field on a section here
 * would not arrive there.
 */
export const MENU: readonly { title: string | null; options: readonly MenuEntry[] }[] = [
  { title: null, options: SELLING },
  { title: 'Stock', options: STOCK },
  { title: 'Business', options: BUSINESS },
  { title: 'This device', options: DEVICE },
];
