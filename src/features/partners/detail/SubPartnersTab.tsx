import { Fragment } from 'react';
import { Loaded, useServerData } from '@/components/data';
import { Card, EmptyState } from '@/components/kit';
import { Rule } from '@/components/kit/LongList';
import { type PartnerRecord, sortPartnersForList } from '@/lib/customers/partners/record';
import { listPartners } from '@/services/customers/partners';
import { useOpenScope } from '../frame/scope';
import { PartnerRow } from '../PartnerRow';
import type { BookNames } from '../texts';

export function SubPartnersTab({ partner, names }: { partner: PartnerRecord; names: BookNames }) {
  const { storeId } = useOpenScope();
  const reading = useServerData(`sub-partners:${storeId}:${partner.id}`, async () =>
    sortPartnersForList(await listPartners(storeId, { includeInactive: true, parentId: partner.id })),
  );
  return (
    <Loaded from={reading} what="the sub-partners">
      {(partners) =>
        partners.length === 0 ? (
          <EmptyState
            icon="git-branch-outline"
            title="No sub-partners"
            description="A faculty or a branch can have members and a price book of its own."
          />
        ) : (
          <Card padded={false}>
            {partners.map((row, at) => (
              <Fragment key={row.id}>
                {at > 0 ? <Rule /> : null}
                <PartnerRow partner={row} names={names} />
              </Fragment>
            ))}
          </Card>
        )
      }
    </Loaded>
  );
}
