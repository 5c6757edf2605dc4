/*
 * Lists the suppliers of the active organisation beside the details of the chosen one, with
 * search, three figures and the actions for adding, importing and assigning. The outer screen
 * settles which organisation is meant; the inner one reads its suppliers once and derives the
 * figures, the filtered rows and the selection from that single list. Import and assignment come
 * from useManySuppliers, which gets the same list and the function that reads it again. What a
 * user may change depends on their right to update the warehouse.
 */
import { router } from 'expo-router';
import { useState } from 'react';
import { FlatList, StyleSheet, View } from 'react-native';
import { CrmListDivider } from '@/components/crm';
import { Loaded, useServerData } from '@/components/data';
import { Button, EmptyState } from '@/components/kit';
import { AvatarListRow } from '@/components/kit/AvatarListRow';
import { LinkRow } from '@/components/kit/LinkRow';
import { SectionHeading } from '@/components/kit/SectionHeading';
import { Hint } from '@/components/kit/Words';
import { useSafeBackHandler } from '@/components/navigation/safe-back';
import { AssignedStoresDisclosure } from '@/components/organisation/AssignedStoresDisclosure';
import { isMerchantDark } from '@/components/organisation/chrome/tokens';
import { useMerchantRights } from '@/components/organisation/navigation/use-places';
import { useActiveMerchantId } from '@/components/organisation/use-active-merchant';
import { ReportScreenLayout } from '@/components/report';
import { DetailCard, MasterDetailShell, PATTERN_B, useMasterDetailSplit, useOpenRow } from '@/components/split';
import { phoneSearch } from '@/lib/customers/phone';
import { storeNamesFromRefs } from '@/lib/organisation/assigned-stores';
import { supplierContactLine } from '@/lib/stock/supplier-import/plan';
import { SUPPLIERS_NEW_HREF } from '@/lib/stock/suppliers';
import { formatCount } from '@/lib/text/count';
import { textSearch } from '@/lib/values/fold';
import { listMerchantSuppliers, type MerchantSupplier } from '@/services/catalog/business-api-service';
import { getThemeAvatarPalette } from '@/theme/avatar-palettes';
import { useThemeColor } from '@/theme/theme-store';
import { useManySuppliers } from './use-many-suppliers';

const TITLE = 'Suppliers';

/**
 * Waits for an organisation before anything is read. The id is the key of the inner screen, so
 * switching organisation drops the search text, the open row and an open sheet.
 */
export function MerchantSuppliersScreen() {
  const onBack = useSafeBackHandler();
  const { merchantId, loading } = useActiveMerchantId();
  if (merchantId) return <Suppliers key={merchantId} merchantId={merchantId} />;
  return (
    <ReportScreenLayout title={TITLE} onBack={onBack} loading={loading}>
      <EmptyState icon="briefcase-outline" title="No organisation yet." />
    </ReportScreenLayout>
  );
}

/**
 * Only an explicit false makes a supplier inactive; a missing or null flag counts as active, the
 * same reading the edit form uses.
 */
const isActive = ({ is_active }: MerchantSupplier) => is_active !== false;

/**
 * Each figure brings its own test, which the screen runs over the full list. The figures therefore
 * stay the same while someone searches.
 */
const FIGURES = [
  { key: 'total', label: 'Suppliers', icon: 'cube-outline', palette: 'suppliers', counts: () => true },
  {
    key: 'contacts',
    label: 'With contact',
    icon: 'call-outline',
    palette: 'contacts',
    // A phone number or an email address is enough, a contact person's name alone is not. Of three
    // suppliers, one with a phone, one with both and one with just a name, this counts 2.
    counts: (supplier: MerchantSupplier) => Boolean(supplier.contact_phone || supplier.contact_email),
  },
  { key: 'active', label: 'Active', icon: 'checkmark-circle-outline', palette: 'active-suppliers', counts: isActive },
] as const;

/**
 * Expects a settled organisation id. Everything below derives from one reading, so a reload renews
 * the rows, figures and detail together.
 */
function Suppliers({ merchantId }: { merchantId: string }) {
  const onBack = useSafeBackHandler();
  const isDark = isMerchantDark(useThemeColor());
  const { can } = useMerchantRights();
  // Governs the button for a new supplier, the one in the empty list and the edit button in the
  // detail.
  const mayEdit = can('warehouse', 'update');
  // The organisation is part of the key, which keeps the lists of two organisations apart.
  const reading = useServerData(`suppliers:${merchantId}`, () => listMerchantSuppliers(merchantId));
  const [search, setSearch] = useState('');
  // Data is undefined until the first answer, which the hook takes as an empty list. Its sheets
  // call retry after a change, so the page shows the new state.
  const many = useManySuppliers(merchantId, reading.data, reading.retry);
  const wanted = search.trim();
  // An empty array stands in until the data is there; the figures test reading.data itself, so
  // they don't show zeros in the meantime.
  const all = reading.data ?? [];
  // The same words are tried as text and as a phone number, since a number typed with spaces or a
  // local prefix need not occur literally in the stored one.
  const [hasText, hasNumber] = [textSearch(wanted), phoneSearch(wanted)];
  // One match is enough. The line break keeps the end of the name and the start of the contact
  // from running together into a word that neither contains.
  const rows = all.filter((one) => hasText(`${one.name}\n${supplierContactLine(one)}`) || hasNumber(one.contact_phone));
  // The first row follows the search, while isThere asks the full list: a supplier hidden by the
  // search still exists, and only one gone from the data counts as missing. Handing over rows in
  // both places would mix up the two cases.
  const openRow = useOpenRow({
    first: rows[0]?.id,
    isSplit: useMasterDetailSplit(PATTERN_B.splitMinWidth),
    isThere: (id) => all.some((one) => one.id === id),
    search: { text: wanted, finds: (id) => rows.some((one) => one.id === id) },
  });
  // Looked up in the full list, so the search doesn't empty the detail by itself. The result is
  // the same object as in the rows, which is why the list can mark the selected row by identity,
  // and passing it as extraData makes the list redraw when it changes.
  const selected = all.find(({ id }) => id === openRow.id);
  const create = () => router.push(SUPPLIERS_NEW_HREF);

  return (
    <ReportScreenLayout
      title={TITLE}
      subtitle="Whom you buy from"
      onBack={onBack}
      searchQuery={search}
      onSearchChange={setSearch}
      searchPlaceholder="Search by name or contact"
      actions={[
        ...many.actions,
        ...(mayEdit
          ? [{ key: 'new', label: 'New supplier', icon: 'add', primary: true, onPress: create } as const]
          : []),
      ]}
      statCards={
        reading.data &&
        FIGURES.map(({ key, label, icon, palette, counts }) => ({
          key,
          label,
          icon,
          value: formatCount(all.filter(counts).length),
          iconColor: getThemeAvatarPalette(palette, isDark).foreground,
        }))
      }
      compactStats
      scrollable={false}
    >
      <Loaded from={reading} what="the suppliers">
        {() => (
          <MasterDetailShell
            {...PATTERN_B}
            framed
            master={
              <FlatList
                data={rows}
                extraData={selected}
                keyExtractor={({ id }) => id}
                keyboardShouldPersistTaps="handled"
                refreshing={reading.isRefreshing}
                onRefresh={reading.retry}
                ItemSeparatorComponent={CrmListDivider}
                ListEmptyComponent={
                  <EmptyState
                    icon="briefcase-outline"
                    title={wanted ? 'No supplier matches' : 'No suppliers yet'}
                    {...(!wanted && mayEdit && { actionLabel: 'New supplier', onAction: create })}
                  />
                }
                renderItem={({ item }) => (
                  <AvatarListRow
                    variant="inset"
                    title={item.name}
                    subtitle={supplierContactLine(item) || 'No contact'}
                    subtitleWraps
                    trailingBadge={isActive(item) ? undefined : 'Inactive'}
                    selected={item === selected}
                    onPress={() => openRow.open(item.id)}
                  />
                )}
              />
            }
            hasSelection={Boolean(selected)}
            detail={selected && <SupplierDetail key={selected.id} supplier={selected} mayEdit={mayEdit} />}
            emptyDetail={<EmptyState icon="briefcase-outline" title="Select a supplier to see how to reach them." />}
            page={{ title: selected?.name ?? '', onClose: openRow.close }}
          />
        )}
      </Loaded>
      {many.sheet}
    </ReportScreenLayout>
  );
}

/**
 * Shows one supplier without reading anything more. The edit button encodes the id, because it
 * becomes a segment of the path and a slash in it would otherwise split the route.
 */
function SupplierDetail({ supplier, mayEdit }: { supplier: MerchantSupplier; mayEdit: boolean }) {
  // The order here is the order on screen, and each label doubles as the key of its row, so labels
  // must stay unique.
  const facts = [
    { icon: 'person-outline', label: 'Contact', value: supplier.contact_name },
    { icon: 'call-outline', label: 'Phone', value: supplier.contact_phone },
    { icon: 'mail-outline', label: 'Email', value: supplier.contact_email },
    { icon: 'location-outline', label: 'Address', value: supplier.address },
    { icon: 'document-text-outline', label: 'Notes', value: supplier.description },
  ] as const;
  // Drops null, undefined and empty text alike. The hint about a missing contact appears only if
  // nothing is left, so a supplier with nothing but notes shows the notes and no hint.
  const known = facts.filter(({ value }) => value);
  return (
    <DetailCard>
      <View style={styles.column}>
        <View>
          <SectionHeading inCard>{supplier.name}</SectionHeading>
          <Hint>{isActive(supplier) ? 'Active' : 'Inactive'}</Hint>
        </View>
        <View>
          {known.map(({ icon, label, value }) => (
            <LinkRow key={label} icon={icon} label={value ?? ''} hint={label} />
          ))}
          {known.length === 0 ? <Hint>No contact yet.</Hint> : null}
        </View>
        <View style={styles.outlets}>
          <SectionHeading level={3}>Outlets</SectionHeading>
          <AssignedStoresDisclosure names={storeNamesFromRefs(supplier.assigned_stores)} />
        </View>
        {mayEdit ? (
          <Button
            title="Edit supplier"
            variant="outline"
            onPress={() => router.push(`/merchant/suppliers/${encodeURIComponent(supplier.id)}`)}
          />
        ) : null}
      </View>
    </DetailCard>
  );
}

const styles = StyleSheet.create({ column: { gap: 16 }, outlets: { gap: 4 } });
