import { useState } from 'react';
import { LinkItem } from '@/components/kit/Links';
import { SearchField } from '@/components/report/SearchField';
import { filterOutletOptions, type OutletOption } from '@/lib/organisation/outlet-options';
import { useAuthStore } from '@/stores/auth-store';
import { openStoreIdOf } from '@/stores/session-state';

const SEARCH_FROM = 8;

interface OutletListProps<Outlet> {
  outlets: readonly Outlet[];
  onChoose(outlet: Outlet): void;
}

/** For a screen that works on one outlet's own data: that outlet is entered first. */
export function OutletList<Outlet extends OutletOption & { about?: string }>({
  outlets,
  onChoose,
}: OutletListProps<Outlet>) {
  const openId = useAuthStore(openStoreIdOf);
  const [search, setSearch] = useState('');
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
          subtitle={outlet.about ?? (outlet.id === openId ? 'Open now' : 'Opens this outlet on the device')}
          onPress={() => onChoose(outlet)}
        />
      ))}
    </>
  );
}
