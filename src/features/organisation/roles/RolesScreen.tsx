/*
 * Lists an organisation's role packs beside the details of the selected one, and lets those who
 * may manage roles add, change and delete them. One reading brings roles and packs together and
 * feeds the figures, the list and the editor's choices. Nothing is patched locally: a save or a
 * deletion asks for that reading again, and the selected pack is found anew in what comes back.
 */
import { useState } from 'react';
import { FlatList, StyleSheet, View } from 'react-native';
import { CrmListDivider } from '@/components/crm';
import { Loaded, useServerData } from '@/components/data';
import { Button, EmptyState } from '@/components/kit';
import { AvatarListRow } from '@/components/kit/AvatarListRow';
import { SectionHeading } from '@/components/kit/SectionHeading';
import { Hint, Label } from '@/components/kit/Words';
import { useSafeBackHandler } from '@/components/navigation/safe-back';
import { useMerchantRights } from '@/components/organisation/navigation/use-places';
import { useActiveMerchantId } from '@/components/organisation/use-active-merchant';
import { confirm, showAlert } from '@/components/overlays/alerts';
import { ReportScreenLayout } from '@/components/report';
import { DetailCard, MasterDetailShell, PATTERN_B, useMasterDetailSplit, useOpenRow } from '@/components/split';
import { jobChoices, packDetail, packItemTitles } from '@/lib/staff/job-form';
import { messageOr } from '@/lib/values/error-message';
import { type RolePackRecord, rolePackService } from '@/services/session/staff';
import { useThemeColor } from '@/theme/theme-store';
import { PackEditor } from './PackEditor';

/**
 * Both lists are asked for at the same time, and if either fails the whole reading fails, so the
 * screen doesn't show packs without the roles to build them from.
 */
async function readPacks(merchantId: string) {
  const [roles, packs] = await Promise.all([
    rolePackService.listRoles(merchantId),
    rolePackService.listPacks(merchantId),
  ]);
  // Jobs are worked out from the full list of roles, while the editor is offered just those of the
  // kind 'micro'.
  return { jobs: jobChoices(roles), micros: roles.filter(({ role_kind: kind }) => kind === 'micro'), packs };
}

/** The bundles of rights that an organisation gives on top of people's jobs, in all of its outlets. */
export function RolesScreen() {
  const colors = useThemeColor();
  const onBack = useSafeBackHandler();
  const { merchantId } = useActiveMerchantId();
  const { can, loading } = useMerchantRights();
  const mayManage = can('roles', 'manage');
  // The key stays null until there is an organisation and the right to manage its roles. It names
  // the organisation, so changing to another starts a separate reading.
  const reading = useServerData(merchantId && mayManage ? `role-packs:${merchantId}` : null, () =>
    readPacks(String(merchantId)),
  );
  // Null keeps the editor closed, 'new' opens it empty, and a record opens it on that pack.
  const [editing, setEditing] = useState<RolePackRecord | 'new' | null>(null);
  // Before the first reading arrives these are empty lists, so the code below needs no checks of
  // its own. The figures still look at reading.data, so as not to show zeros for something that
  // isn't known.
  const { jobs = [], micros = [], packs = [] } = reading.data ?? {};
  // The hook is told which pack comes first, whether there is room for two panes, and how to test
  // that an id still exists. A deleted pack fails that test after the next reading.
  const openRow = useOpenRow({
    first: packs[0]?.id,
    isSplit: useMasterDetailSplit(PATTERN_B.splitMinWidth),
    isThere: (id) => packs.some((pack) => pack.id === id),
    search: null,
  });
  // Undefined when the open id isn't among the packs, and then the detail side shows its empty
  // text instead.
  const selected = packs.find(({ id }) => id === openRow.id);

  // Comes after all the hooks, since React needs them called in the same order on each render. The
  // loading flag is handed on because the answer about rights may not be final.
  if (!mayManage) {
    return (
      <ReportScreenLayout title="Role packs" onBack={onBack} loading={loading}>
        <EmptyState icon="lock-closed-outline" title="Ask the owner or a manager to change role packs." />
      </ReportScreenLayout>
    );
  }
  // The value becomes text here, so callers can pass plain counts.
  const figure = (key: string, label: string, value: number) => ({
    key,
    label,
    value: String(value),
    iconColor: colors.primary,
  });
  // Counts places in packs and not distinct roles: packs with 3 and 2 items give 5, even if they
  // share a role.
  const stacked = packs.reduce((sum, pack) => sum + pack.items.length, 0);
  return (
    <ReportScreenLayout
      title="Role packs"
      subtitle="Rights that you give together, on top of a job"
      onBack={onBack}
      actions={[{ key: 'new', label: 'New pack', icon: 'add', primary: true, onPress: () => setEditing('new') }]}
      statCards={
        reading.data && [
          figure('jobs', 'Jobs', jobs.length),
          figure('packs', 'Packs', packs.length),
          figure('roles', 'Stacked roles', stacked),
          figure('micros', 'Available', micros.length),
        ]
      }
      scrollable={false}
    >
      <Loaded from={reading} what="the role packs">
        {() => (
          <MasterDetailShell
            {...PATTERN_B}
            framed
            master={
              <FlatList
                data={packs}
                keyboardShouldPersistTaps="handled"
                extraData={openRow.id}
                keyExtractor={(pack) => pack.id}
                ItemSeparatorComponent={CrmListDivider}
                ListEmptyComponent={
                  <EmptyState
                    icon="key-outline"
                    title="No packs yet"
                    description="A pack lets a cashier give discounts, say, without becoming a supervisor."
                    actionLabel="New pack"
                    onAction={() => setEditing('new')}
                  />
                }
                renderItem={({ item }) => (
                  <AvatarListRow
                    variant="inset"
                    title={item.name}
                    subtitle={packDetail(item)}
                    avatarIcon="key-outline"
                    selected={item.id === openRow.id}
                    onPress={() => openRow.open(item.id)}
                  />
                )}
              />
            }
            hasSelection={Boolean(selected)}
            detail={
              selected && (
                <RolePackDetailPane
                  key={selected.id}
                  pack={selected}
                  onEdit={() => setEditing(selected)}
                  onDelete={() => deletePack(String(merchantId), selected, reading.retry)}
                />
              )
            }
            emptyDetail={<EmptyState icon="key-outline" title="Select a pack to see what it allows." />}
            page={{ title: 'Role pack', onClose: openRow.close }}
          />
        )}
      </Loaded>
      {editing ? (
        <PackEditor
          merchantId={merchantId}
          pack={editing === 'new' ? null : editing}
          micros={micros}
          onClose={() => setEditing(null)}
          onSaved={() => {
            // The editor is taken away first, then the list is read again. Opening it later mounts
            // a new one, which matters because it copies its pack just once, at mounting.
            setEditing(null);
            reading.retry();
          }}
        />
      ) : null}
    </ReportScreenLayout>
  );
}

/**
 * Asks first, deletes, and reports back through onDeleted, which the screen uses to read the list
 * again. It stands outside the component, so all it needs is passed in.
 */
async function deletePack(merchantId: string, { id, name }: RolePackRecord, onDeleted: () => void): Promise<void> {
  const isSure = await confirm(`Delete ${name}?`, 'Everybody who has this pack loses what it allows.', {
    confirmText: 'Delete',
    destructive: true,
  });
  // Backing out of the question ends here without a request or a message.
  if (!isSure) return;
  try {
    // Awaited before onDeleted, so the list isn't read while the pack may still be on the server;
    // a failure skips the new reading and shows the reason.
    await rolePackService.deletePack(merchantId, id);
    onDeleted();
  } catch (error) {
    showAlert('Could not delete', messageOr(error, 'Something went wrong.'));
  }
}

interface PaneProps {
  pack: RolePackRecord;
  onEdit(): void;
  onDelete(): void;
}

/**
 * Holds no state: both buttons hand back to the screen, which knows the pack. The titles serve as
 * keys as well as text, so packItemTitles has to give each one once.
 */
function RolePackDetailPane({ pack, onEdit, onDelete }: PaneProps) {
  return (
    <DetailCard>
      <View style={styles.pane}>
        <SectionHeading inCard>{pack.name}</SectionHeading>
        {pack.description ? <Hint>{pack.description}</Hint> : null}
        <View style={styles.items}>
          {packItemTitles(pack).map((title) => (
            <Label key={title}>{title}</Label>
          ))}
        </View>
        <View style={styles.actions}>
          <Button title="Edit" variant="outline" onPress={onEdit} />
          <Button title="Delete" variant="caution" onPress={onDelete} />
        </View>
      </View>
    </DetailCard>
  );
}

const styles = StyleSheet.create({
  pane: { gap: 12 },
  items: { gap: 8 },
  actions: { flexDirection: 'row', flexWrap: 'wrap', gap: 12 },
});
