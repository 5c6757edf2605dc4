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

/** Groups whose members buy at prices of their own. Each screen draws its own head; the titles are for the browser's tab. */
export const PartnersLayout = () => (
  <PartnersAccessGate>
    <ScreenStack titleOf={(name) => TITLES[name]} />
  </PartnersAccessGate>
);
