/*
 * Shows the buyer institutions of the open store as a master list with a workspace for the open
 * row, to people who may update settings. The list comes from the server and passes through a
 * local layer, so that creating and deleting show at once and are taken back if the call fails.
 * Two notions of choice run side by side: the open row, which decides what the detail pane shows,
 * and the marked institution, which lives in the shared store. Drafts and unsaved edits are held
 * at this level, above the parts that unmount.
 */
import { useRef, useState } from 'react';
import { FlatList, StyleSheet } from 'react-native';
import { CrmListDivider } from '@/components/crm';
import { Loaded, useServerData } from '@/components/data';
import { putBack, useChangedList } from '@/components/data/use-changed-list';
import { useEdits } from '@/components/data/use-edits';
import { EmptyState } from '@/components/kit';
import { useSafeBackHandler } from '@/components/navigation/safe-back';
import { useMerchantRights } from '@/components/organisation/navigation/use-places';
import { confirm, showAlert } from '@/components/overlays/alerts';
import { ReportScreenLayout } from '@/components/report';
import { MasterDetailShell, useMasterDetailSplit, useOpenRow } from '@/components/split';
import { secureStorage } from '@/lib/access/secure-storage';
import { ApiError } from '@/lib/api/api-error';
import {
  type BuyerInstitution,
  createBuyerInstitution,
  deleteBuyerInstitution,
  listBuyerInstitutions,
} from '@/services/customers/institution-desk';
import { useAuthStore } from '@/stores/auth-store';
import { openStoreIdOf } from '@/stores/session-state';
import { CreateInstitutionSheet, EMPTY_INSTITUTION, type NewInstitution } from './CreateInstitutionSheet';
import type { UnansweredSends } from './DepartmentSheet';
import type { DepartmentEdits } from './DepartmentsSection';
import { InstitutionItem } from './InstitutionItem';
import { type InstitutionEdit, InstitutionWorkspace } from './InstitutionWorkspace';
import { useInstitutionStore } from './selection';

const TITLE = 'Buyer institutions';
/**
 * A status that this screen gives to a row it has added itself before the server has answered. It
 * keeps such a row from being the first one opened and tells the list item to show itself as
 * pending.
 */
const PENDING = 'pending';

/** The companies, schools and hospitals that buy by department. */
export function InstitutionsScreen() {
  const onBack = useSafeBackHandler();
  const rights = useMerchantRights();
  // The list component mounts only after this check passes, so nobody without the right sets off
  // its request. Until then the layout below gets the loading state of the rights.
  if (rights.can('settings', 'update')) return <Institutions />;
  return (
    <ReportScreenLayout title={TITLE} onBack={onBack} loading={rights.loading}>
      <EmptyState icon="business-outline" title="Ask the owner or a manager to look after buyer institutions." />
    </ReportScreenLayout>
  );
}

function Institutions() {
  const onBack = useSafeBackHandler();
  const storeId = useAuthStore(openStoreIdOf);
  // The store id is part of the key, so the institutions of one store are not filed under another
  // after a switch.
  const reading = useServerData(`buyer-institutions:${storeId}`, () => listBuyerInstitutions(storeId));
  // What the screen draws is this changeable copy, not reading.data. Every local addition, removal
  // and replacement below goes through change.
  const [institutions, change] = useChangedList(reading.data);
  const selected = useInstitutionStore((state) => state.selectedInstitution);
  // Taken straight from the store without subscribing, since the setter is made once with the
  // store. The marked institution above does subscribe, because the list has to redraw with it.
  const { setSelectedInstitution } = useInstitutionStore.getState();
  // Kept here and not in the sheet, which unmounts as soon as it closes. After a failed creation
  // the sheet opens again with the typed words still in it.
  const [draft, setDraft] = useState<NewInstitution>(EMPTY_INSTITUTION);
  const [isCreateOpen, setIsCreateOpen] = useState(false);
  const [isCreating, setIsCreating] = useState(false);
  // The workspace is keyed by institution id and starts anew when another row opens. Holding these
  // edits outside it lets them outlast that change.
  const edits = {
    settings: useEdits<InstitutionEdit>(),
    departments: useEdits<DepartmentEdits>(),
    unanswered: useRef<UnansweredSends>(new Map()),
  };

  const isSplit = useMasterDetailSplit();
  // A pending row is passed over as the first choice, because its temporary id means nothing to
  // the server. With a pending row on top and two saved ones below, the second row of the list is
  // the first choice.
  const openRow = useOpenRow({
    first: institutions.find(({ status }) => status !== PENDING)?.id,
    isSplit,
    isThere: (id) => institutions.some((institution) => institution.id === id),
    search: null,
  });
  // Undefined when no row has the open id, for instance just after that row was deleted. The shell
  // then has no selection and falls back to its empty detail.
  const open = institutions.find(({ id }) => id === openRow.id);

  // Adds the row before the server agrees, then either reads the list again or takes that row out.
  // The checks come first, so a missing name, slug or store leaves the list and the sheet
  // untouched.
  async function handleCreateInstitution() {
    const name = draft.name.trim();
    const typedSlug = draft.slug.trim();
    if (!name || !typedSlug)
      return showAlert('Validation Error', 'Please enter both an institution name and a unique slug.');
    const outletId = await secureStorage.getCurrentStoreId();
    if (!outletId)
      return showAlert('Store Required', 'No active store selected. Please switch to a store and try again.');
    // Each run of white space becomes one hyphen: "North  Campus" turns into "north-campus". Other
    // signs pass through unchanged.
    const slug = typedSlug.toLowerCase().replace(/\s+/g, '-');
    const now = new Date();
    // The clock in milliseconds makes an id for this row alone to be found by again. The server is
    // sent only name, slug and store id, never this id.
    const pending = { id: `temp-${now.getTime()}`, name, slug, status: PENDING, created_at: now.toISOString() };
    change((rows) => [pending, ...rows]);
    setIsCreateOpen(false);
    setIsCreating(true);
    try {
      await createBuyerInstitution({ name, slug, store_id: outletId });
      // The draft is emptied only after success. The new reading is what brings in the row under
      // the server's own id.
      setDraft(EMPTY_INSTITUTION);
      reading.retry();
    } catch (error) {
      // Filters by id instead of restoring an earlier list, so other changes made during the call
      // stay.
      change((rows) => rows.filter(({ id }) => id !== pending.id));
      setIsCreateOpen(true);
      // Ends up as the server's own words, an empty string or false. The last two both fall
      // through to the general message below.
      const told = error instanceof ApiError && typeof error.payload?.error === 'string' && error.payload.error;
      showAlert('Error', told || 'Failed to create institution.');
    }
    setIsCreating(false);
  }

  // Deletes after a confirmation, with the row leaving the list before the call. Refusing the
  // question changes nothing.
  async function remove(institution: BuyerInstitution) {
    const question = `Are you sure you want to delete ${institution.name}?`;
    if (!(await confirm('Delete Institution', question, { confirmText: 'Delete', destructive: true }))) return;
    // The position has to be read before the row is filtered out, since putBack needs it to return
    // the row to its old place. A third row has position 2.
    const at = institutions.indexOf(institution);
    const wasSelected = selected?.id === institution.id;
    change((rows) => rows.filter(({ id }) => id !== institution.id));
    // A deleted institution must not stay marked, as the mark is stored beyond this screen. If the
    // call fails, the mark that was held when the deletion began is set again.
    if (wasSelected) setSelectedInstitution(null);
    try {
      await deleteBuyerInstitution(institution.id);
    } catch {
      change(putBack(institution, at));
      if (wasSelected) setSelectedInstitution(selected);
      showAlert('Error', 'Failed to delete institution. Changes reverted.');
    }
  }

  const openCreate = () => setIsCreateOpen(true);
  return (
    <ReportScreenLayout
      title={TITLE}
      subtitle="Who buys from you by department or branch"
      onBack={onBack}
      actions={[{ key: 'create', label: 'Create Institution', icon: 'add', primary: true, onPress: openCreate }]}
      scrollable={false}
    >
      <Loaded from={reading} what="the institutions">
        {() =>
          institutions.length === 0 ? (
            <EmptyState
              icon="business-outline"
              title="No Institutions"
              description="You are not part of any institution yet. Create one to manage B2B relationships."
              actionLabel="Create Institution"
              onAction={openCreate}
              style={styles.empty}
            />
          ) : (
            <MasterDetailShell
              framed
              master={
                <FlatList
                  data={institutions}
                  keyboardShouldPersistTaps="handled"
                  extraData={[selected, openRow.id]}
                  keyExtractor={({ id }) => id}
                  refreshing={reading.isRefreshing}
                  onRefresh={reading.retry}
                  ItemSeparatorComponent={CrmListDivider}
                  renderItem={({ item }) => (
                    <InstitutionItem
                      item={item}
                      isOpen={isSplit && item.id === open?.id}
                      isPending={item.status === PENDING}
                      isSelected={item.id === selected?.id}
                      onPress={() => openRow.open(item.id)}
                      onSelect={() => setSelectedInstitution(item.id === selected?.id ? null : item)}
                      onDelete={() => void remove(item)}
                    />
                  )}
                />
              }
              hasSelection={Boolean(open)}
              detail={
                open && (
                  <InstitutionWorkspace
                    key={open.id}
                    institution={open}
                    onChanged={(next) => change((rows) => rows.map((row) => (row.id === next.id ? next : row)))}
                    edits={edits}
                  />
                )
              }
              emptyDetail={<EmptyState icon="business-outline" title="Select an institution to set it up." />}
              page={{ title: open?.name ?? '', onClose: openRow.close }}
            />
          )
        }
      </Loaded>
      {isCreateOpen ? (
        <CreateInstitutionSheet
          draft={draft}
          onChange={setDraft}
          isCreating={isCreating}
          onCreate={() => void handleCreateInstitution()}
          onClose={() => setIsCreateOpen(false)}
        />
      ) : null}
    </ReportScreenLayout>
  );
}

const styles = StyleSheet.create({ empty: { flex: 1 } });
