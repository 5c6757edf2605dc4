import type { ReactNode } from 'react';
import { Banner } from '@/components/kit';
import { ScreenStack } from '@/components/navigation/ScreenStack';
import { usePartnersScope } from '@/components/organisation/use-partners-scope';
import { PartnersPage } from './PartnersPage';
import { PartnersScopeContext } from './scope';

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

function PartnersAccessGate({ children }: { children: ReactNode }) {
  const scope = usePartnersScope();
  const { loading, storeId, canRead } = scope;
  if (loading) return <PartnersPage title="Partners" loading />;
  if (!storeId) {
    return (
      <PartnersPage title="Partners">
        <Banner tone="warning" title="Choose an outlet">
          Partners are managed per outlet. Pick the outlet you are working in, then open Partners again.
        </Banner>
      </PartnersPage>
    );
  }
  if (!canRead) {
    return (
      <PartnersPage title="Partners">
        <Banner tone="warning" title="No access to Partners">
          You need the Partners permission to view partners. Ask a manager or owner.
        </Banner>
      </PartnersPage>
    );
  }
  return <PartnersScopeContext value={{ ...scope, storeId }}>{children}</PartnersScopeContext>;
}
