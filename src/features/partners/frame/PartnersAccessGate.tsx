import { type ReactNode, useState } from 'react';
import { Banner } from '@/components/kit';
import { type OutletAddress, usePartnersScope } from '@/components/organisation/use-partners-scope';
import { PlaceOf, useOutletPlace } from '@/components/place';
import { PartnersPage } from './PartnersPage';
import { PartnersScopeContext } from './scope';

/** Around each page of the partners. */
export function PartnersAccessGate({ address, children }: { address: OutletAddress; children: ReactNode }) {
  const scope = usePartnersScope(address);
  const { loading, storeId, canRead } = scope;
  const place = useOutletPlace(storeId);
  const [isOpen, setIsOpen] = useState(false);
  if (!isOpen && !loading && canRead) setIsOpen(true);
  // While another outlet's rights are read the list stays, with the choice of outlets.
  if (loading && !(isOpen && storeId)) return <PartnersPage title="Partners" loading />;
  if (!storeId) {
    return (
      <PartnersPage title="Partners">
        <Banner tone="warning" title="Choose an outlet">
          Partners are managed per outlet. Pick the outlet you are working in, then open Partners again.
        </Banner>
      </PartnersPage>
    );
  }
  if (!canRead && !loading) {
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
