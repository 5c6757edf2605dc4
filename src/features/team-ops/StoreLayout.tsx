import { ScreenStack } from '@/components/navigation/ScreenStack';

const TITLES: Readonly<Record<string, string>> = {
  branding: 'Store branding',
  team: 'Team',
  assets: 'Outlet assets',
  'field-plan': 'Team Ops',
  'open-visits': 'Open visits',
  'today-roster': 'Today roster',
  'team-devices': 'Devices',
  'field-ledger': 'Field ledger',
  'field-stock': 'Van Inventory',
  'rep-customers': 'Rep Customers',
  'cover-customers': 'Assignment',
  'transfer-customer': 'Assignment',
  'recommended-deletes': 'Recommended for delete',
};

/** The open outlet's team and its desk. Each screen draws its own head; the titles are for the browser's tab. */
export function StoreLayout() {
  return <ScreenStack titleOf={(name) => TITLES[name]} />;
}
