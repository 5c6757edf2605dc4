/*
 * Holds the organisation's menu as data, with the functions that read it. Entries are built by
 * `place`, grouped into sections, and flattened into the lists that the menu and the archive use.
 * For a path, one function finds the entry to highlight and another the title, and both fall back
 * on something above it, so deep pages need no entry. For a person, a list is first filtered by
 * rights and can then be grouped again, which works because the same objects are handed on.
 */
import type { IconName } from '@/components/base/Icon';
import { CONTROL_CENTRE_HOME_HREF } from '@/lib/landing/routes';
import { normalizeNavPath } from '@/lib/navigation/paths';

// Every place of the organisation, one line each. An entry shows by itself once its route file exists: whoever adds a
// screen changes nothing in the shell, and nothing here unless the place is new.

export interface MerchantNavItem {
  /** Unique. "field-stock" and its like stand for Van Inventory, which has a glyph of its own. */
  key: string;
  label: string;
  icon: IconName;
  /**
   * Pages below this address belong to the entry too, unless another entry lies nearer to them.
   */
  href: string;
  description: string;
  /** Any one of these rights opens it, each as `resource:action`; without any it is for everybody here. */
  rights?: readonly string[];
  /** Left out of the tiles on a narrow window. */
  wideOnly?: boolean;
  /** The route that has to exist as well: the one that this address only leads to. */
  leadsTo?: string;
  /** It shows the open outlet's, so there is nothing to see without one. */
  needsOutlet?: boolean;
  /** A second address of the same page. */
  alsoAt?: string;
}

/**
 * A null title is a section without a heading, as the one with the home entry has.
 */
export interface MerchantNavSection {
  title: string | null;
  items: readonly MerchantNavItem[];
}

/**
 * The optional fields alone. The five required ones are left out, so they can't be given a second
 * time through `more`.
 */
type More = Omit<Partial<MerchantNavItem>, 'key' | 'label' | 'icon' | 'href' | 'description'>;

/**
 * Takes the required fields by position, which keeps an entry on one line. Label and description
 * are both strings, so the compiler won't notice when they are swapped.
 */
const place = (
  key: string,
  label: string,
  icon: IconName,
  href: string,
  description: string,
  more: More = {},
): MerchantNavItem => ({ key, label, icon, href, description, ...more });

/**
 * Named apart from the table because `matchMerchantNavKey` needs its address and its key: every
 * path that no other entry claims ends here.
 */
export const MERCHANT_HUB_ITEM = place(
  'hub',
  'Home',
  'home-outline',
  CONTROL_CENTRE_HOME_HREF,
  'Your outlets, and how they are doing',
);

/**
 * The table lists this same object. It asks for no rights, so the filter by permission lets it
 * through for everybody.
 */
export const MERCHANT_DEVICE_SUPPORT_ITEM = place(
  'device-support',
  'Settings',
  'settings-outline',
  '/merchant/device-support',
  'This device: its data, printers and updates',
);

/**
 * Used twice, as the address of Catalogs and as the route that Create product leads to, so the two
 * can't drift apart.
 */
const MASTER_CATALOGS = '/merchant/catalogs';

// biome-ignore format: a table
export const MERCHANT_NAV_SECTIONS: readonly MerchantNavSection[] = [
  { title: null, items: [MERCHANT_HUB_ITEM] },
  { title: 'Outlets', items: [
    place('outlets', 'Outlets', 'storefront-outline', '/merchant/outlets', 'Set up an outlet: prices, delivery, tax, payments', { rights: ['settings:update'], alsoAt: '/merchant/merchant-hub/outlets' }),
    place('warehouses', 'Warehouses', 'archive-outline', '/merchant/warehouses', 'Stock kept outside the shops', { rights: ['warehouse:read'] }),
    place('outlet-assets', 'Outlet assets', 'git-network-outline', '/merchant/outlet-assets', 'Which outlet uses which catalog, warehouse and supplier', { rights: ['settings:update'] }),
    place('assets-setup', 'Assets setup', 'construct-outline', '/merchant/merchant-hub/assets', 'Catalogs, warehouses, suppliers and price books in one place', { rights: ['settings:update'], wideOnly: true }),
    place('store-branding', 'Store branding', 'image-outline', '/store/branding', 'Icon and banner of the open outlet', { rights: ['settings:update'], needsOutlet: true }),
  ] },
  { title: 'Products', items: [
    place('catalogs', 'Catalogs', 'albums-outline', MASTER_CATALOGS, 'What your outlets can sell', { rights: ['products:read'] }),
    place('products', 'Products', 'pricetags-outline', '/merchant/products', 'All products of the organisation', { rights: ['products:read'] }),
    place('add-product', 'Create product', 'add-circle-outline', '/merchant/add-product', 'A new product in the main catalog', { rights: ['products:create'], leadsTo: MASTER_CATALOGS }),
    place('bulk', 'Bulk upload', 'cloud-upload-outline', '/merchant/bulk', 'Many products from a file or a photo', { rights: ['products:create', 'products:import'] }),
    place('price-update', 'Update prices', 'trending-up-outline', '/merchant/price-update', 'Change many prices at once', { rights: ['products:update'] }),
    place('price-books', 'Price books', 'book-outline', '/merchant/price-books', 'Prices for partners and wholesale', { rights: ['price_books:read'] }),
    place('catalog-listings', 'Catalog listings', 'list-outline', '/merchant/catalog-listings', 'What each outlet has on sale', { rights: ['products:update'] }),
    place('classify', 'Classify', 'file-tray-stacked-outline', '/merchant/classify', 'Products that have no category yet', { rights: ['products:update'], needsOutlet: true }),
    place('gallery', 'Image gallery', 'images-outline', '/merchant/gallery', 'Pictures for your products', { rights: ['product_media:read'] }),
  ] },
  { title: 'Buying', items: [
    place('suppliers', 'Suppliers', 'briefcase-outline', '/merchant/suppliers', 'Whom you buy from', { rights: ['warehouse:read', 'warehouse:update', 'settings:update'] }),
    place('sourcing', 'Sourcing', 'globe-outline', '/merchant/sourcing', 'Find goods from other sellers', { rights: ['inventory:read'] }),
  ] },
  { title: 'People', items: [
    place('team', 'Team', 'people-outline', '/merchant/team', 'Who works where, and as what', { rights: ['staff:read'] }),
    place('roles', 'Role packs', 'key-outline', '/merchant/roles', 'Rights that you give together', { rights: ['roles:manage'] }),
    place('field-stock', 'Van Inventory', 'car-outline', '/merchant/field-stock', 'What your sales reps carry', { rights: ['agents:manage'], leadsTo: '/store/field-stock', needsOutlet: true }),
    place('institutions', 'Buyer institutions', 'business-outline', '/merchant/institutions', 'Schools, hotels and others that buy on account', { rights: ['settings:update'] }),
  ] },
  { title: 'Money', items: [
    place('insights', 'Insights', 'speedometer-outline', '/merchant/insights', 'How all outlets are doing', { rights: ['reports:view_sales'] }),
    place('reports', 'Reports & Analytics', 'bar-chart-outline', '/merchant/reports', 'All outlets together', { rights: ['reports:view_sales', 'reports:view_inventory', 'reports:view_financial', 'reports:view_staff'] }),
    place('payouts', 'Payouts', 'card-outline', '/merchant/payouts', 'Wallet money that is held for your outlets', { rights: ['payments:view_history'] }),
  ] },
  { title: 'Organisation', items: [
    place('profile', 'Business profile', 'ribbon-outline', '/merchant/profile', 'Legal name, documents and verification', { rights: ['merchant:manage'] }),
    place('devices', 'Devices', 'phone-portrait-outline', '/merchant/devices', 'The phones and tills of your outlets', { rights: ['devices:manage'] }),
    MERCHANT_DEVICE_SUPPORT_ITEM,
    place('archive', 'Legacy screens', 'time-outline', '/merchant/archive', 'Earlier designs, kept for comparison', { rights: ['settings:update'], wideOnly: true }),
  ] },
];

/**
 * In the order of the sections, and the default list for matching. Legacy entries are not in it:
 * "/inventory-adjust" gives the home key unless the caller passes a list that has it.
 */
export const MERCHANT_NAV_ITEMS: readonly MerchantNavItem[] = MERCHANT_NAV_SECTIONS.flatMap(({ items }) => items);

// What newer screens took the place of. The archive lists them.

// biome-ignore format: a table
export const TILL_NAV_LEGACY_ITEMS: readonly MerchantNavItem[] = [
  place('legacy-inventory-grid', 'Inventory table', 'grid-outline', '/(tabs)/inventory', 'All products of the outlet in one table', { needsOutlet: true }),
  place('legacy-low-stock', 'Low stock', 'alert-circle-outline', '/inventory-low-stock', 'What runs out, before the stock pages', { needsOutlet: true }),
  place('legacy-adjust', 'Adjust stock', 'create-outline', '/inventory-adjust', 'One product at a time', { needsOutlet: true }),
  place('legacy-isolation', 'Isolated stock', 'warning-outline', '/inventory-isolation', 'Damaged and expired goods', { needsOutlet: true }),
];

// biome-ignore format: a table
export const TILL_NAV_FULFILMENT_LEGACY_ITEMS: readonly MerchantNavItem[] = [
  place('legacy-counter', 'Counter mode', 'desktop-outline', '/counter-mock', 'Serving at a counter, one ticket at a time', { needsOutlet: true }),
  place('legacy-orders-simple', 'Simple orders', 'file-tray-outline', '/orders-simple', 'One inbox for all orders', { needsOutlet: true }),
  place('legacy-single-fulfilment', 'Single fulfilment', 'cube-outline', '/single-fulfillment-prototype', 'Picking and packing on one page', { needsOutlet: true }),
  place('legacy-walk-up', 'Walk-up sale', 'walk-outline', '/walk-up-sale', 'One person picks, takes the money and hands over', { needsOutlet: true }),
  place('legacy-customer-lookup', 'Customer lookup', 'search-outline', '/customer-lookup', 'Customers to look up, without a new order', { rights: ['customers:read'], needsOutlet: true }),
];

// biome-ignore format: a table
export const REPORTS_NAV_LEGACY_ITEMS: readonly MerchantNavItem[] = [
  place('legacy-insights', 'Insights', 'bulb-outline', '/insights-report', 'Sales at a glance, before the reports', { rights: ['reports:view_sales'], needsOutlet: true }),
  place('legacy-stock-snapshot', 'Stock snapshot', 'camera-outline', '/stock-snapshot-report', 'The stock as it stood on a day', { rights: ['reports:view_inventory'], needsOutlet: true }),
];

/**
 * From "a" come the key "product-mock-a", the label "Product page A" and the address
 * "/product-mock-a".
 */
const mock = (letter: string) =>
  place(
    `product-mock-${letter}`,
    `Product page ${letter.toUpperCase()}`,
    'color-palette-outline',
    `/product-mock-${letter}`,
    'A drawing of the product page',
  );

/**
 * `map` also passes index and array, which `mock` ignores as it takes one argument.
 */
export const MERCHANT_NAV_LEGACY_ITEMS: readonly MerchantNavItem[] = ['a', 'b', 'c', 'd', 'e', 'f'].map(mock);

/**
 * Menu and legacy entries together. Keys have to be unique across all of them, not just within one
 * list, and a test checks that.
 */
export const MERCHANT_NAV_ALL_ITEMS: readonly MerchantNavItem[] = [
  ...MERCHANT_NAV_ITEMS,
  ...TILL_NAV_LEGACY_ITEMS,
  ...TILL_NAV_FULFILMENT_LEGACY_ITEMS,
  ...REPORTS_NAV_LEGACY_ITEMS,
  ...MERCHANT_NAV_LEGACY_ITEMS,
];

/** Titles of all pages below "/merchant", also of those without an entry. A part in brackets stands for any value. */
// biome-ignore format: a table
const TITLES: Readonly<Record<string, string>> = {
  '/merchant': 'Organisation',
  '/merchant/profile': 'Organisation',
  '/merchant/archive': 'Legacy screens',
  '/merchant/catalogs': 'Catalogs',
  '/merchant/catalogs/[id]': 'Catalog',
  '/merchant/catalogs/[id]/unit-rules': 'Unit rules',
  '/merchant/add-product': 'Create Product',
  '/merchant/products': 'Products',
  '/merchant/bulk': 'Bulk upload',
  '/merchant/price-update': 'Update prices',
  '/merchant/price-book': 'Update prices',
  '/merchant/price-books': 'Price books',
  '/merchant/price-books/[bookId]': 'Book prices',
  '/merchant/classify': 'Classify',
  '/merchant/gallery': 'Image gallery',
  '/merchant/insights': 'Insights',
  '/merchant/suppliers': 'Suppliers',
  '/merchant/suppliers/new': 'New supplier',
  '/merchant/suppliers/[supplierId]': 'Edit supplier',
  '/merchant/catalog-listings': 'Catalog listings',
  '/merchant/outlet-assets': 'Outlet assets',
  '/merchant/team': 'Team',
  '/merchant/roles': 'Role packs',
  '/merchant/devices': 'Devices',
  '/merchant/device-support': 'Settings',
  '/merchant/institutions': 'Buyer institutions',
  '/merchant/warehouses': 'Warehouses',
  '/merchant/warehouses/create': 'Create warehouse',
  '/merchant/warehouses/[warehouseId]': 'Warehouse products',
  '/merchant/field-stock': 'Van Inventory',
  '/merchant/outlets': 'Outlets',
  '/merchant/outlets/create': 'Add outlet',
  '/merchant/outlets/[storeId]': 'Outlet setup',
  '/merchant/payouts': 'Payouts',
  '/merchant/reports': 'Reports & Analytics',
  '/merchant/reports/[id]': 'Report',
  '/merchant/reports/sales-summary': 'Daily summary',
  '/merchant/reports/low-stock': 'Low stock',
  '/merchant/sourcing': 'Sourcing',
  '/merchant/sourcing/purchases': 'Purchases',
  '/merchant/sourcing/store/[id]': 'Seller',
  '/merchant/merchant-hub': 'Manage',
  '/merchant/merchant-hub/outlets': 'Outlets',
  '/merchant/merchant-hub/assets': 'Assets Setup',
  '/merchant/demo-hub': 'Manage',
};

/** Empty for no path. */
const normalizeMerchantPath = (path: string) => (path ? normalizeNavPath(path) : '');

/**
 * The slash makes whole parts count: "/merchant/products/7" is below "/merchant/products", but
 * "/merchant/price-books" is not below "/merchant/price-book".
 */
const isAtOrBelow = (path: string, href: string) => path === href || path.startsWith(`${href}/`);

/** The entry that a page belongs to: the nearest above it, or the home. */
export function matchMerchantNavKey(path: string, items: readonly MerchantNavItem[] = MERCHANT_NAV_ITEMS): string {
  // Made uniform first, so that a query such as "?step=2" doesn't get in the way of the
  // comparison.
  const current = normalizeMerchantPath(path);
  if (!current || current === MERCHANT_HUB_ITEM.href) return MERCHANT_HUB_ITEM.key;
  // Starts at length 0, so any entry that matches beats this fallback, however short its address.
  let best = { key: MERCHANT_HUB_ITEM.key, length: 0 };
  for (const { key, href, alsoAt = href } of items) {
    // Without a second address `alsoAt` is `href` again, and the repeated try changes nothing. A
    // second address is compared as it is written, so it has to be in the normal form already: no
    // query and no slash at the end.
    for (const own of [normalizeMerchantPath(href), alsoAt]) {
      // The longest address wins, whatever the order of the list. For "/merchant/a/b/c" the entry
      // at "/merchant/a" has length 11 and the one at "/merchant/a/b" has 13, so the second is
      // kept. With equal lengths the earlier entry stays.
      if (own.length > best.length && isAtOrBelow(current, own)) best = { key, length: own.length };
    }
  }
  return best.key;
}

/**
 * Compares part by part, and the number of parts has to agree.
 * "/merchant/catalogs/[id]/unit-rules" fits "/merchant/catalogs/7/unit-rules", because "[id]"
 * accepts the 7, but it doesn't fit "/merchant/catalogs/7".
 */
const fits = (pattern: string, path: readonly string[]) => {
  const parts = pattern.split('/');
  return parts.length === path.length && parts.every((part, at) => part === path[at] || part.startsWith('['));
};

/** A page without a title of its own has that of the page above it. */
export function titleForMerchantPath(path: string): string {
  // The leading slash gives an empty first part: "/merchant/reports/x/y" has five parts and
  // "/merchant" has two.
  const parts = normalizeMerchantPath(path).split('/');
  // Drops one part from the end at each turn. "/merchant/reports/x/y" finds nothing with five
  // parts, then fits "/merchant/reports/[id]" with four and is titled "Report". It stops before
  // two parts, as "/merchant" has the same title as the fallback.
  for (let length = parts.length; length > 2; length -= 1) {
    const above = parts.slice(0, length);
    // The exact address is asked first, so "/merchant/reports/low-stock" is "Low stock" although
    // "[id]" stands earlier in the table and fits it too. Among patterns the first that fits wins.
    const title = TITLES[above.join('/')] ?? Object.entries(TITLES).find(([pattern]) => fits(pattern, above))?.[1];
    if (title) return title;
  }
  // Reached by an empty path, by "/merchant" itself, and by pages outside it such as
  // "/store/branding".
  return 'Organisation';
}

/** The items by their sections, in the order of the table; a section without any is left out. */
export function groupMerchantNavItems(items: readonly MerchantNavItem[]): MerchantNavSection[] {
  // Entries are compared as objects, not by key: a copy made with a spread would vanish from the
  // result. Legacy entries are in no section and drop out too. The sections are new objects, so
  // the shared table stays as it is.
  return MERCHANT_NAV_SECTIONS.map(({ title, items: own }) => ({
    title,
    items: own.filter((item) => items.includes(item)),
  })).filter((section) => section.items.length > 0);
}

/**
 * Looks at `rights` alone. Whether an outlet is open, the window is wide or the route exists is
 * left to the caller. Order and objects are kept, so the result can go straight to
 * `groupMerchantNavItems`.
 */
export function filterMerchantNavItemsByPermission(
  items: readonly MerchantNavItem[],
  can: (resource: string, action: string) => boolean,
): MerchantNavItem[] {
  // One right out of several is enough: Bulk upload shows for "products:create" or for
  // "products:import". To open an entry to everybody, leave `rights` out; an empty list would hide
  // it from all, since `some` finds nothing in it.
  return items.filter(
    ({ rights }) =>
      !rights ||
      rights.some((right) => {
        // "reports:view_sales" asks for the resource "reports" and the action "view_sales". A
        // right without a colon is asked with an empty action.
        const [resource = '', action = ''] = right.split(':');
        return can(resource, action);
      }),
  );
}
