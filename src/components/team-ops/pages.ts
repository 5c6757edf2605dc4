import type { IconName } from '@/components/base/Icon';

interface TeamOpsPage {
  icon: IconName;
  /** Says on wide windows what the page is for, in place of its own line. */
  subtitle?: string;
}

/** The pages of the sales team's desk, by title. */
// biome-ignore format: a table
const PAGES: Readonly<Record<string, TeamOpsPage>> = {
  Settlement: { icon: 'wallet-outline' },
  'End shift': { icon: 'wallet-outline' },
  'Open visits': { icon: 'walk-outline', subtitle: 'Active visits and visits left open.' },
  'Today roster': { icon: 'people-outline', subtitle: 'Attendance and day status across your team.' },
  'Rep map': { icon: 'map-outline' },
  Targets: { icon: 'flag-outline' },
  'Rep Customers': { icon: 'people-circle-outline', subtitle: 'Customers, ownership, and account balances.' },
  Assignment: { icon: 'swap-horizontal-outline', subtitle: 'Move customer ownership or arrange temporary cover.' },
  'Recommended for delete': { icon: 'trash-outline', subtitle: 'Review customer removal requests from your reps.' },
  'Van Inventory': { icon: 'cube-outline', subtitle: 'Track rep stock and manage van assignments.' },
  Devices: { icon: 'phone-portrait-outline', subtitle: 'Phones that checked in during the last 7 days.' },
};

const OTHER: TeamOpsPage = { icon: 'grid-outline' };

export const teamOpsPage = (title: string): TeamOpsPage => (Object.hasOwn(PAGES, title) && PAGES[title]) || OTHER;
