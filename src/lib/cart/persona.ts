/*
 * Settles which partnership a till sale is priced under, and which partner name the checkout shows
 * for it. Choices without an id or a name are dropped first; what remains gives a public sale, a
 * decided partner or a question to the cashier. Nothing is stored here, so the chosen id has to be
 * passed in on each call.
 */
import type { PartnerPricing, TillPartnerChoice } from './records';

/** Which of a customer's partnerships prices the till. */
export type TillPersona =
  | { status: 'public' }
  | ({ status: 'partner' } & TillPartnerChoice)
  | { status: 'needs_choice'; choices: TillPartnerChoice[] };

type Choices = readonly TillPartnerChoice[] | null | undefined;

export const sanitizeTillPartnerChoices = (choices: Choices): TillPartnerChoice[] =>
  choices?.filter(({ partnerId, partnerName }) => partnerId && partnerName?.trim()) ?? [];

export function decideTillPersona(choices: Choices, chosenPartnerId?: string | null): TillPersona {
  const usable = choices?.filter(({ partnerId, partnerName }) => partnerId && partnerName) ?? [];
  // A single usable partnership wins whatever id was chosen. With two or more, an id that matches
  // none of them leads to needs_choice, not to public.
  const decided = usable.length === 1 ? usable[0] : usable.find(({ partnerId }) => partnerId === chosenPartnerId);
  if (decided) return { status: 'partner', partnerId: decided.partnerId, partnerName: decided.partnerName };
  return usable.length > 0 ? { status: 'needs_choice', choices: usable } : { status: 'public' };
}

export function checkoutPartnershipDisplayName(sale: {
  partnerPricing?: PartnerPricing | null;
  effectiveCustomerId?: string | null;
  salePartnerId?: string | null;
  partnerChoices?: Choices;
}): string | null {
  const { partnerPricing, effectiveCustomerId, salePartnerId } = sale;
  // The book names the partner only if it was loaded for this sale's customer.
  const ofBook =
    effectiveCustomerId && partnerPricing?.customerId === effectiveCustomerId && partnerPricing.partnerName.trim();
  const chosen = sale.partnerChoices?.find(
    ({ partnerId, partnerName }) => partnerId === salePartnerId?.trim() && partnerName,
  );
  return ofBook || chosen?.partnerName.trim() || null;
}
