/*
 * Shows which outlets a report covers and, where that can be changed, lets the person pick them in
 * a sheet. The selection belongs to the owner of the scope: a press works out the next one and
 * hands it to onChange, and the new scope comes back as a prop. Only the sheet's own state, its
 * search and its length, is kept here.
 */
import { useState } from 'react';
import { AppText } from '@/components/base/Text';
import { Button, FilterChip, Sheet } from '@/components/kit';
import { CheckRow } from '@/components/kit/CheckRow';
import { textSearch } from '@/lib/values/fold';
import { useThemeColor } from '@/theme/theme-store';
import { SearchField } from '../SearchField';
import { isOutletSelected, type OutletScope, outletScopeChipLabel, toggleOutletSelection } from './outlet-scope';

/**
 * Both the first length of the list and the step by which it grows: 45 matches show as 20, then
 * 40, then 45 without the button.
 */
const OUTLETS_AT_A_TIME = 20;

export function ReportOutletDropdown({ scope }: { scope: OutletScope }) {
  const colors = useThemeColor();
  const [isOpen, setIsOpen] = useState(false);
  const [search, setSearch] = useState('');
  const [limit, setLimit] = useState(OUTLETS_AT_A_TIME);
  const { outlets, selectedIds, detail, onChange } = scope;
  // The page's head names a single outlet.
  const name = detail && outlets.length === 1 ? null : outletScopeChipLabel(scope);
  // Empty parts drop out together with their separator. Two of three outlets with the detail
  // "Today" read "2 of 3 outlets · Today".
  const label = [name, detail].filter(Boolean).join(' · ');
  // With no handler or fewer than two outlets there is nothing to choose, so plain text stands in
  // place of the chip. The hooks must stay above this return.
  if (!onChange || outlets.length < 2) {
    return (
      <AppText variant="sm" weight="semiBold" numberOfLines={1} style={{ color: colors.neutralStrong }}>
        {label}
      </AppText>
    );
  }
  // The search narrows only what is listed. A toggle still works on all outlets, so those out of
  // sight keep their state.
  const found = outlets.filter(({ name }) => textSearch(search)(name));
  return (
    <>
      <FilterChip
        label={label}
        iconName="storefront-outline"
        selected={selectedIds !== null}
        onPress={() => setIsOpen(true)}
      />
      <Sheet visible={isOpen} scroll title="Outlets" onClose={() => setIsOpen(false)}>
        <SearchField value={search} onChangeText={setSearch} placeholder="Search outlets" />
        {found.slice(0, limit).map(({ id, name }) => (
          <CheckRow
            key={id}
            label={name}
            checked={isOutletSelected(selectedIds, id)}
            onChange={() => onChange(toggleOutletSelection(outlets, selectedIds, id))}
          />
        ))}
        {found.length > limit ? (
          <Button variant="ghost" title="Show more outlets" onPress={() => setLimit(limit + OUTLETS_AT_A_TIME)} />
        ) : null}
      </Sheet>
    </>
  );
}
