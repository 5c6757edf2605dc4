import type { ReactNode } from 'react';
import { withInFront } from '@/components/navigation/InFront';
import { ScreenStack } from '@/components/navigation/ScreenStack';
import type { OutletAddress } from '@/components/organisation/use-partners-scope';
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

/** Each page is about the outlet that its address names, and without one about the open outlet. */
const atItsOutlet = ({ route, children }: { route: { params?: OutletAddress }; children: ReactNode }) =>
  withInFront({ children: <PartnersAccessGate address={route.params ?? {}}>{children}</PartnersAccessGate> });

/** Groups whose members buy at prices of their own. Each screen draws its own head; the titles are for the browser's tab. */
export const PartnersLayout = () => <ScreenStack screenLayout={atItsOutlet} titleOf={(name) => TITLES[name]} />;
