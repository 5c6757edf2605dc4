import { useRouter } from 'expo-router';
import { useEffect, useEffectEvent, useState } from 'react';
import { Sheet } from '@/components/kit';
import { LinkItem } from '@/components/kit/Links';
import { openAtOutlet } from '@/components/organisation/enter-outlet';
import { SearchField } from '@/components/report/SearchField';
import type { MerchantReportCatalog } from '@/lib/reports/merchant/availability';
import { afterModalHistory } from '@/platform/screen/modal-dismiss';
import { useAuthStore } from '@/stores/auth-store';
import { openStoreIdOf } from '@/stores/session-state';
import { filterOutletOptions, type ReportOutletOption } from '../filters/filter-rules';

const SEARCH_FROM = 8;

interface OutletListProps {
  catalog: MerchantReportCatalog;
  onChoose(outlet: ReportOutletOption): void;
}

/** For a screen that shows one outlet's own data: that outlet is entered first. */
export function OutletList({ catalog, onChoose }: OutletListProps) {
  const openId = useAuthStore(openStoreIdOf);
  const [search, setSearch] = useState('');
  const outlets = catalog.outlets.flatMap(({ store_id: id, store_name: name = '' }) => (id ? { id, name } : []));
  return (
    <>
      {outlets.length >= SEARCH_FROM ? (
        <SearchField value={search} onChangeText={setSearch} placeholder="Search outlets" />
      ) : null}
      {filterOutletOptions(outlets, search, openId).map((outlet) => (
        <LinkItem
          key={outlet.id}
          icon="storefront-outline"
          title={outlet.name}
          subtitle={outlet.id === openId ? 'Open now' : 'Opens this outlet on the device'}
          onPress={() => onChoose(outlet)}
        />
      ))}
    </>
  );
}

interface OutletChooserProps {
  /** What is opened there. */
  title: string;
  href: string;
  catalog: MerchantReportCatalog;
  onClose(): void;
}

export function OutletChooser({ title, href, catalog, onClose }: OutletChooserProps) {
  const router = useRouter();
  const [chosen, setChosen] = useState<ReportOutletOption | null>(null);
  const enter = useEffectEvent(async (outlet: ReportOutletOption) => {
    await openAtOutlet(outlet, href, router);
    onClose();
  });
  // By now the sheet has given up its place in the browser's history.
  useEffect(() => {
    if (chosen) afterModalHistory(() => void enter(chosen));
  }, [chosen]);
  return (
    <Sheet visible={!chosen} scroll title={`${title}: which outlet?`} onClose={onClose}>
      <OutletList catalog={catalog} onChoose={setChosen} />
    </Sheet>
  );
}
