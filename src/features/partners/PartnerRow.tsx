import { router } from 'expo-router';
import { CrmQueueRow } from '@/components/crm';
import type { PartnerRecord } from '@/lib/customers/partners/record';
import { type BookNames, partnerListSubtitle, partnerStatus } from './texts';

export const partnerHref = (partnerId: string, tab?: string) =>
  `/partners/${encodeURIComponent(partnerId)}${tab ? `?tab=${tab}` : ''}`;

export function PartnerRow({ partner, names }: { partner: PartnerRecord; names: BookNames }) {
  const { label, tone } = partnerStatus(partner);
  return (
    <CrmQueueRow
      title={partner.name}
      subtitle={partnerListSubtitle(partner, names)}
      subtitleWraps
      avatarSeed={partner.id}
      statusLabel={label}
      statusTone={tone}
      showChevron
      onPress={() => router.push(partnerHref(partner.id))}
    />
  );
}
