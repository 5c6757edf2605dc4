/*
 * Draws one partner as a pressable list row and builds the address of a partner's page. The row
 * reads the open outlet from the scope and puts it in that address, so the page opens for the same
 * outlet.
 */
import { router } from 'expo-router';
import { CrmQueueRow } from '@/components/crm';
import type { PartnerRecord } from '@/lib/customers/partners/record';
import { useOpenScope } from './frame/scope';
import { type BookNames, partnerListSubtitle, partnerStatus } from './texts';

/**
 * Encoding keeps an id that holds a slash within one path segment. A missing or empty tab spreads
 * nothing, so params then holds storeId alone.
 */
export const partnerHref = (storeId: string, partnerId: string, tab?: string) => ({
  pathname: `/partners/${encodeURIComponent(partnerId)}`,
  params: { storeId, ...(tab && { tab }) },
});

export function PartnerRow({ partner, names }: { partner: PartnerRecord; names: BookNames }) {
  const { storeId } = useOpenScope();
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
      onPress={() => router.push(partnerHref(storeId, partner.id))}
    />
  );
}
