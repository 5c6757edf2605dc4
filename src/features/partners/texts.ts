/*
 * Turns a partner record into the short texts shown for it: dotted lines of facts, and a status
 * label with its badge tone. The lines are joined from pieces that may be absent, and an absent
 * piece leaves no stray separator.
 */
import { formatPartnerMoney } from '@/lib/customers/partners/amounts';
import { partnerBookSummary } from '@/lib/customers/partners/books';
import { PARTNER_KIND_LABELS, type PartnerRecord } from '@/lib/customers/partners/record';
import type { BadgeTone } from '@/theme/kit-tokens';

export type BookNames = ReadonlyMap<string, string>;

const parts = (...texts: readonly (string | false | null)[]) => texts.filter(Boolean).join(' · ');

export const membersText = (count: number) => `${count} member${count === 1 ? '' : 's'}`;
/**
 * Zero gives false, which `parts` drops, so 0 adds nothing, 1 reads "1 sub-partner" and 3 reads "3
 * sub-partners".
 */
const subPartnersText = (count: number) => count !== 0 && `${count} sub-partner${count > 1 ? 's' : ''}`;

export const partnerListSubtitle = (partner: PartnerRecord, names: BookNames): string =>
  parts(
    PARTNER_KIND_LABELS[partner.kind],
    membersText(partner.member_count),
    subPartnersText(partner.sub_partner_count),
    partnerBookSummary(partner, names),
  );

export const partnerFacts = (partner: PartnerRecord): string =>
  parts(
    PARTNER_KIND_LABELS[partner.kind],
    partner.parent_name ? `Part of ${partner.parent_name}` : null,
    membersText(partner.member_count),
    Boolean(partner.minimum_order_cents) &&
      `Minimum order ${formatPartnerMoney(partner.minimum_order_cents, partner.currency_code)}`,
  );

export function partnerStatus(partner: PartnerRecord): { label: string; tone: BadgeTone } {
  // Being archived wins over the outlet flag: an inactive partner reads Archived even when
  // `active_at_outlet` is true.
  const label = partner.is_active ? (partner.active_at_outlet ? 'Active' : 'Off here') : 'Archived';
  return { label, tone: label === 'Active' ? 'neutral' : 'warning' };
}
