import { router } from 'expo-router';
import { usePermission } from '@/components/access/use-permission';
import type { IconName } from '@/components/base/Icon';
import { LinkRow } from '@/components/kit/LinkRow';
import { isBareTeamMemberRole } from '@/lib/access/job-roles';
import { HomeCard, Note } from './HomeCard';

/** Where the day begins for somebody who doesn't sell. */
export function WorkCard({ storeId }: { storeId: string }) {
  const { can, role } = usePermission(storeId);
  const offers: [isOffered: boolean, label: string, hint: string, icon: IconName, href: string][] = [
    [can('warehouse', 'update'), 'Receive', 'Goods that have arrived', 'download-outline', '/stockloom/receive'],
    [can('inventory', 'count'), 'Count', 'What lies on the shelves', 'clipboard-outline', '/stockloom/count'],
    [
      can('inventory', 'transfer') || can('warehouse', 'transfer_out'),
      'Transfer',
      'Goods to another place',
      'swap-horizontal-outline',
      '/stockloom/transfer',
    ],
  ];
  const offered = offers.filter(([isOffered]) => isOffered);
  if (offered.length > 0)
    return (
      <HomeCard title="Your work">
        {offered.map(([, label, hint, icon, href]) => (
          <LinkRow key={label} {...{ label, hint, icon }} onPress={() => router.navigate(`/(tabs)${href}`)} />
        ))}
      </HomeCard>
    );
  return isBareTeamMemberRole(role) ? (
    <HomeCard title="You are on the team">
      <Note>A manager still has to give you a job. It arrives here by itself.</Note>
    </HomeCard>
  ) : null;
}
