/*
 * Shows a store's invitation links as a list beside the chosen link's QR code, and lets people
 * with the right create links or switch them off. Invites and partners are read together, and the
 * invites then pass through `useChangedList`, so that a new or disabled link shows by a change to
 * the rows held here. The open link is kept as an id and looked up in those rows on each render.
 * The sheet and the detail hand the server's invite back through callbacks, and the screen alone
 * changes the list.
 */
import { useState } from 'react';
import { FlatList, StyleSheet, View } from 'react-native';
import { CrmListDivider, CrmQueueRow } from '@/components/crm';
import { Loaded, useServerData } from '@/components/data';
import { useChangedList } from '@/components/data/use-changed-list';
import { useOneAtATime } from '@/components/data/use-one-at-a-time';
import { DocumentPrintButton } from '@/components/documents/DocumentPrintButton';
import { Button, EmptyState, StatusBadge } from '@/components/kit';
import { SectionHeading } from '@/components/kit/SectionHeading';
import { Hint } from '@/components/kit/Words';
import { confirm } from '@/components/overlays/alerts';
import { showToast } from '@/components/overlays/toast';
import { DetailCard, MasterDetailShell, PATTERN_B, useMasterDetailSplit, useOpenRow } from '@/components/split';
import { buildInvitePosterHtml, invitePosterTitle } from '@/lib/customers/partners/invite-poster';
import { INVITE_STATUS_LABELS, inviteSummary } from '@/lib/customers/partners/invites';
import { partnerErrorMessage, sortPartnersForList } from '@/lib/customers/partners/record';
import { copyText } from '@/platform/clipboard';
import { shareText } from '@/platform/files/share-text';
import {
  disablePartnerInvite,
  listPartnerInvites,
  listPartners,
  type PartnerInvite,
} from '@/services/customers/partners';
import { PartnersPage } from '../frame/PartnersPage';
import { useOpenScope } from '../frame/scope';
import { LinkQrCode } from './LinkQrCode';
import { NewInviteSheet } from './NewInviteSheet';

/**
 * A link without a name (null) takes its partner's name as title. The list then leaves the
 * partner's name out of the subtitle, so it isn't shown twice.
 */
const titleOf = ({ label, partner_name }: PartnerInvite) => label ?? partner_name;
/**
 * Turns the status into its label with a capital first letter, so a label "active" would read
 * "Active". The row and the detail's badge both use it and so agree.
 */
const stateOf = ({ status }: PartnerInvite) => {
  const label = INVITE_STATUS_LABELS[status];
  return label.charAt(0).toUpperCase() + label.slice(1);
};

/** Links by which people sign up for a partner. */
export function InvitationsScreen() {
  const { storeId, storeName, canCreate, canUpdate } = useOpenScope();
  // Either right is enough, both for creating a link and, passed on as `mayChange`, for switching
  // one off.
  const mayInvite = canCreate || canUpdate;
  // The store is part of the key, so that one outlet's links aren't taken for another's.
  const reading = useServerData(`partner-invites:${storeId}`, async () => {
    // Both requests start at once. If either fails, the whole reading fails, because the empty
    // state and the new-link sheet need the partners as well as the links.
    const [invites, partners] = await Promise.all([listPartnerInvites(storeId), listPartners(storeId)]);
    return { invites, partners: sortPartnersForList(partners) };
  });
  // The rows to work with from here on, not `reading.data.invites`: only these hold a link that
  // was just created or switched off. `change` takes a function from the old rows to the new ones.
  const [invites, change] = useChangedList(reading.data?.invites);
  const [isCreating, setIsCreating] = useState(false);
  const isSplit = useMasterDetailSplit(PATTERN_B.splitMinWidth);
  // Keeps the id of the open row. `first` is undefined for an empty list, and `isThere` tells
  // whether an id still belongs to one of the rows.
  const openRow = useOpenRow({
    first: invites[0]?.id,
    isSplit,
    isThere: (id) => invites.some((invite) => invite.id === id),
    search: null,
  });
  // Found anew by id instead of being stored, so a row that `onChanged` replaces shows its new
  // status in the detail too. It is undefined when no row matches, and the shell then has no
  // selection.
  const open = invites.find(({ id }) => id === openRow.id);
  const create = () => setIsCreating(true);
  return (
    <PartnersPage
      title="Invitations"
      subtitle={`Links and QR codes by which people join a partner of ${storeName ?? 'this outlet'}`}
      actions={mayInvite ? [{ key: 'new', label: 'New link', icon: 'add', primary: true, onPress: create }] : []}
      scrollable={false}
    >
      <Loaded from={reading} what="the invitations">
        {({ partners }) =>
          invites.length === 0 ? (
            <EmptyState
              icon="qr-code-outline"
              title={partners.length > 0 ? 'No invitation links yet.' : 'Create a partner first, then invite people.'}
              {...(mayInvite && partners.length > 0 && { actionLabel: 'New link', onAction: create })}
            />
          ) : (
            <MasterDetailShell
              {...PATTERN_B}
              framed
              master={
                <FlatList
                  data={invites}
                  keyboardShouldPersistTaps="handled"
                  extraData={openRow.id}
                  keyExtractor={({ id }) => id}
                  ItemSeparatorComponent={CrmListDivider}
                  renderItem={({ item }) => (
                    <CrmQueueRow
                      title={titleOf(item)}
                      subtitle={item.label ? `${item.partner_name} · ${inviteSummary(item)}` : inviteSummary(item)}
                      subtitleWraps
                      avatarSeed={item.partner_id}
                      selected={isSplit && item.id === open?.id}
                      statusLabel={stateOf(item)}
                      statusTone={item.status === 'active' ? 'success' : 'neutral'}
                      stacked
                      onPress={() => openRow.open(item.id)}
                    />
                  )}
                />
              }
              hasSelection={Boolean(open)}
              detail={
                open && (
                  <InviteDetail
                    key={open.id}
                    invite={open}
                    mayChange={mayInvite}
                    onChanged={(next) => change((rows) => rows.map((row) => (row.id === next.id ? next : row)))}
                  />
                )
              }
              emptyDetail={<EmptyState icon="qr-code-outline" title="Select a link to see its QR code." />}
              page={{ title: 'Invitation', onClose: openRow.close }}
            />
          )
        }
      </Loaded>
      {isCreating ? (
        <NewInviteSheet
          partners={reading.data?.partners ?? []}
          onClose={() => setIsCreating(false)}
          onCreated={(invite) => {
            // The new link goes on top, and before it is opened, because `isThere` and `open` look
            // for its id in these rows.
            change((rows) => [invite, ...rows]);
            openRow.open(invite.id);
            // This unmounts the sheet, so the next one starts with fresh fields.
            setIsCreating(false);
          }}
        />
      ) : null}
    </PartnersPage>
  );
}

/**
 * `invite` is a row of the screen's list. `onChanged` takes the changed invite, which replaces the
 * row with the same id.
 */
interface InviteDetailProps {
  invite: PartnerInvite;
  mayChange: boolean;
  onChanged(invite: PartnerInvite): void;
}

/**
 * The screen keys this by the invite's id, so a busy state doesn't pass from one link to the next.
 */
function InviteDetail({ invite, mayChange, onChanged }: InviteDetailProps) {
  const { storeId, storeName } = useOpenScope();
  const [isBusy, run] = useOneAtATime();
  // Any status but "active" counts as off. This one flag decides the badge's tone, the QR code
  // with its buttons, and the button to switch off, so all of them change together once the list
  // holds the disabled invite.
  const isActive = invite.status === 'active';

  const copy = async () =>
    (await copyText(invite.url)) ? showToast('✓ Link copied') : showToast('⚠ The link could not be copied.');
  // A rejected share ends in a toast here, so the button can drop the promise with `void`.
  const share = () =>
    shareText({ title: `Join ${invite.partner_name}`, text: invite.url }).catch(() =>
      showToast('⚠ The link could not be shared.'),
    );
  // Asks first, and returns before anything is sent if the answer is no. The button starts it
  // through `run`, which supplies the `isBusy` that the button shows.
  async function switchOff() {
    const question = 'Nobody can join by it any more. Requests that wait stay with you.';
    if (!(await confirm('Switch off this link?', question, { confirmText: 'Switch off', destructive: true }))) return;
    try {
      // The row changes only after the server has answered with the disabled invite. If the
      // request fails, the list stays as it was and the link still counts as active.
      onChanged(await disablePartnerInvite(storeId, invite.id));
      showToast('✓ Link switched off');
    } catch (error) {
      showToast(`✗ ${partnerErrorMessage(error, 'Could not switch off the link.')}`, { duration: 'long' });
    }
  }
  return (
    <DetailCard>
      <View style={styles.detail}>
        <View style={styles.title}>
          <SectionHeading inCard>{`Join ${invite.partner_name}`}</SectionHeading>
          <StatusBadge label={stateOf(invite)} tone={isActive ? 'success' : 'neutral'} />
        </View>
        <Hint>{[invite.label, inviteSummary(invite)].filter(Boolean).join(' · ')}</Hint>
        {isActive ? (
          <>
            <LinkQrCode value={invite.url} size={220} />
            <Hint selectable style={styles.link}>
              {invite.url}
            </Hint>
            <View style={styles.actions}>
              <Button variant="outline" title="Copy link" onPress={() => void copy()} />
              <Button variant="outline" title="Share" onPress={() => void share()} />
              <DocumentPrintButton
                kind="report"
                label="Print"
                job={{
                  title: invitePosterTitle(invite),
                  noun: 'Invitation',
                  // Given as a function, so the poster isn't built each time the detail renders.
                  buildA4: () => buildInvitePosterHtml(invite, storeName),
                }}
              />
            </View>
          </>
        ) : (
          <Hint>Nobody can join by this link any more.</Hint>
        )}
        {mayChange && isActive ? (
          <Button
            variant="ghost"
            title="Switch off this link"
            loading={isBusy}
            onPress={() => void run(switchOff)}
            style={styles.off}
          />
        ) : null}
      </View>
    </DetailCard>
  );
}

const styles = StyleSheet.create({
  detail: { gap: 12 },
  title: { flexDirection: 'row', flexWrap: 'wrap', alignItems: 'center', justifyContent: 'space-between', gap: 8 },
  link: { textAlign: 'center' },
  actions: { flexDirection: 'row', flexWrap: 'wrap', justifyContent: 'center', gap: 12 },
  off: { alignSelf: 'center' },
});
