import { useGlobalSearchParams, usePathname } from 'expo-router';
import { useState } from 'react';
import { ScreenStack } from '@/components/navigation/ScreenStack';
import { PartnersAccessGate } from './PartnersAccessGate';

const TITLES: Readonly<Record<string, string>> = {
  index: 'Partners',
  create: 'New partner',
  members: 'Membership',
  invitations: 'Invitations',
  'benefit-cards': 'Partner benefits',
  benefits: 'Partner benefits',
  approvals: 'Approvals',
  sales: 'Partner sales',
  orders: 'Partner orders',
  'till-preview': 'Till preview',
  '[id]/index': 'Partner',
  '[id]/edit': 'Edit partner',
  '[id]/benefit-card': 'Price book',
  '[id]/sub-partner/create': 'Sub-partner',
};

/** The outlet that the address names. Pages that are opened from there are about the same one, until the list begins anew. */
function useChosenOutlet(): string | undefined {
  const pathname = usePathname();
  const { storeId } = useGlobalSearchParams<{ storeId?: string }>();
  const [chosen, setChosen] = useState<string>();
  const isHere = /^\/partners(\/|$)/.test(pathname);
  const isList = /^\/partners\/?$/.test(pathname);
  const next = isHere ? (storeId ?? (isList ? undefined : chosen)) : chosen;
  if (next !== chosen) setChosen(next);
  return next;
}

/** Groups whose members buy at prices of their own. Each screen draws its own head; the titles are for the browser's tab. */
export const PartnersLayout = () => (
  <PartnersAccessGate outletId={useChosenOutlet()}>
    <ScreenStack titleOf={(name) => TITLES[name]} />
  </PartnersAccessGate>
);
