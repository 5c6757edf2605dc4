/** What an organisation owns or employs, as its library shows it. The icons are Ionicons. */
export const ASSET_TYPE_META = {
  product: { label: 'Product', icon: 'cube-outline', color: '#2563eb', onDark: '#60a5fa' },
  catalog: { label: 'Catalog', icon: 'book-outline', color: '#1d4ed8', onDark: '#a5b4fc' },
  warehouse: { label: 'Warehouse', icon: 'business-outline', color: '#059669', onDark: '#34d399' },
  supplier: { label: 'Supplier', icon: 'car-outline', color: '#d97706', onDark: '#fbbf24' },
  staff: { label: 'Staff', icon: 'people-outline', color: '#0284c7', onDark: '#38bdf8' },
} as const;

export type AssetType = keyof typeof ASSET_TYPE_META;
