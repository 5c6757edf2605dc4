import { useRouter } from 'expo-router';
import { useEffect, useEffectEvent, useState } from 'react';
import { Sheet } from '@/components/kit';
import { LinkItem } from '@/components/kit/Links';
import { openAtOutlet } from '@/components/organisation/enter-outlet';
import { SearchField } from '@/components/report/SearchField';
import { afterModalHistory } from '@/platform/modal-dismiss';
import { useAuthStore } from '@/stores/auth-store';
import { openStoreIdOf } from '@/stores/session-state';
import { filterOutletOptions, type ReportOutletOption } from '../filters/filter-rules';

const SEARCH_FROM = 8;

interface OutletChooserProps {
  /** What is opened there. */
  title: string;
  href: string;
  outlets: readonly ReportOutletOption[];
  /** Nothing was opened, or the outlet's screen now stands over this one. */
  onClose(isOpened: boolean): void;
}

/** For a screen that shows one outlet's own data: that outlet is entered first. */
export function OutletChooser({ title, href, outlets, onClose }: OutletChooserProps) {
  const router = useRouter();
  const openId = useAuthStore(openStoreIdOf);
  const [search, setSearch] = useState('');
  const [chosen, setChosen] = useState<ReportOutletOption | null>(null);
  const enter = useEffectEvent(async (outlet: ReportOutletOption) => {
    onClose(await openAtOutlet(outlet, href, router));
  });
  // By now the sheet has given up its place in the browser's history.
  useEffect(() => {
    if (chosen) afterModalHistory(() => void enter(chosen));
  }, [chosen]);
  return (
    <Sheet visible={!chosen} scroll title={`${title}: which outlet?`} onClose={() => onClose(false)}>
      {outlets.length >= SEARCH_FROM ? (
        <SearchField value={search} onChangeText={setSearch} placeholder="Search outlets" />
      ) : null}
      {filterOutletOptions(outlets, search, openId).map((outlet) => (
        <LinkItem
          key={outlet.id}
          icon="storefront-outline"
          title={outlet.name}
          subtitle={outlet.id === openId ? 'Open now' : 'Opens this outlet on the device'}
          onPress={() => setChosen(outlet)}
        />
      ))}
    </Sheet>
  );
}
