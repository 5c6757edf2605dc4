import type { ReactNode } from 'react';
import { Banner } from '@/components/kit';
import { usePartnersScope } from '@/components/organisation/use-partners-scope';
import { PlaceOf, useOutletPlace } from '@/components/place';
import { PartnersPage } from './PartnersPage';
import { PartnersScopeContext } from './scope';

/** Around all pages of the partners, and once more around one whose address names another outlet. */
export function PartnersAccessGate({ children }: { children: ReactNode }) {
  const scope = usePartnersScope();
  const { loading, storeId, canRead } = scope;
  const place = useOutletPlace(storeId);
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
  return (
    <PlaceOf place={place}>
      <PartnersScopeContext value={{ ...scope, storeId }}>{children}</PartnersScopeContext>
    </PlaceOf>
  );
}
