/*
 * Keeps the search text for the open visits: the layout's search field writes it, and the panel
 * below gets it to work with.
 */
import { useState } from 'react';
import { StoreOpenVisitsPanel } from '@/components/field/OpenVisitsPanel';
import { TeamOpsScreenLayout } from '@/components/team-ops';

export function OpenVisitsScreen() {
  const [search, setSearch] = useState('');
  return (
    <TeamOpsScreenLayout
      title="Open visits"
      searchQuery={search}
      onSearchChange={setSearch}
      searchPlaceholder="Search customer or sales rep"
    >
      <StoreOpenVisitsPanel search={search} />
    </TeamOpsScreenLayout>
  );
}
