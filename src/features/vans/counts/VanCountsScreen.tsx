/*
 * Lists the van counts of the selected store and opens one of them beside or over the list. Access
 * is checked first, and the component that loads the counts is mounted only inside that check. The
 * rows from the server are the single source: the number waiting, the selected row and its badge
 * are all derived from them. When the detail reports a change the counts are read again, and
 * everything here follows.
 */
import { CrmListDivider } from '@/components/crm';
import { Loaded, useServerData } from '@/components/data';
import { useStoreTimezone } from '@/components/dates/use-store-timezone';
import { type BadgeTone, EmptyState } from '@/components/kit';
import { AvatarListRow } from '@/components/kit/AvatarListRow';
import { DetailCard, MasterDetailShell, PATTERN_B, useMasterDetailSplit, useOpenRow } from '@/components/split';
import { MasterList } from '@/components/split/MasterList';
import { NeedsStockRight } from '@/components/stock/NeedsStockRight';
import { TeamOpsScreenLayout } from '@/components/team-ops';
import { formatStoreDateTime } from '@/lib/dates/store-instant';
import { listVanCounts, type VanCountReview } from '@/services/stock/vans';
import { useAuthStore } from '@/stores/auth-store';
import { VanCountDetail } from './VanCountDetail';

const TITLE = 'Settlement';

/**
 * Only this status counts towards the number in the subtitle; the list shows the rows of every
 * status.
 */
const waits = ({ status }: VanCountReview) => status === 'pending_review';

/** The weekly counts of the sales reps' vans: what waits for a review, and what became of the others. */
export function VanCountsScreen() {
  return (
    <NeedsStockRight
      title={TITLE}
      anyOf={['agents:settle']}
      refusal="You do not have permission to review the vans' counts."
    >
      <Counts />
    </NeedsStockRight>
  );
}

/**
 * Kept apart from the screen so that its hooks, and with them the request, belong to the content
 * inside the permission check.
 */
function Counts() {
  const storeId = useAuthStore((auth) => auth.selectedStore?.id ?? null);
  // Without a store the key is null; with one, the store id is in the key, so the counts of two
  // stores don't share an entry. The fallback in the loader is there to satisfy the type.
  const counts = useServerData(storeId && `van-counts:${storeId}`, () => listVanCounts(storeId ?? ''));
  const timezone = useStoreTimezone(storeId);
  const rows = counts.data ?? [];
  const waiting = rows.filter(waits).length;
  // The first row is offered as the one to open, and isThere tells whether an id is still among
  // the rows, which can change after a reload.
  const openRow = useOpenRow({
    first: rows[0]?.id,
    isSplit: useMasterDetailSplit(PATTERN_B.splitMinWidth),
    isThere: (id) => rows.some((row) => row.id === id),
    search: null,
  });
  // Looked up afresh from the rows on each render, so after a reload the detail gets the new data,
  // or closes if the row is gone. The detail card's key joins id and cutoff: a count with a new
  // cutoff mounts a fresh detail, without the old error or half-made choice.
  const selected = rows.find((row) => row.id === openRow.id);
  const list = (
    <MasterList
      data={rows}
      extraData={selected}
      keyExtractor={(row) => row.id}
      ItemSeparatorComponent={CrmListDivider}
      renderItem={({ item }) => (
        <AvatarListRow
          variant="inset"
          title={item.rep_name ?? 'Sales rep'}
          subtitle={[item.van_name, formatStoreDateTime(item.count_cutoff, timezone)].filter(Boolean).join(' · ')}
          subtitleWraps
          avatarSeed={item.rep_user_id}
          trailingBadge={stateOf(item).label}
          badgeTone={stateOf(item).tone}
          selected={item === selected}
          onPress={() => openRow.open(item.id)}
        />
      )}
    />
  );
  return (
    <TeamOpsScreenLayout
      title={TITLE}
      subtitle={counts.data ? `${waiting || 'No'} ${waiting === 1 ? 'count waits' : 'counts wait'} for a review` : ' '}
      scrollable={false}
    >
      <Loaded from={counts} what="the counts">
        {() =>
          rows.length === 0 ? (
            <EmptyState
              icon="checkmark-done-outline"
              title="No van has been counted yet"
              description="On render day each sales rep counts the van and the cash. The counts come here for your review."
            />
          ) : (
            <MasterDetailShell
              {...PATTERN_B}
              framed
              master={list}
              hasSelection={Boolean(selected)}
              detail={
                selected &&
                storeId && (
                  <DetailCard key={`${selected.id}:${selected.count_cutoff}`}>
                    <VanCountDetail
                      storeId={storeId}
                      count={selected}
                      state={stateOf(selected)}
                      onChanged={counts.retry}
                    />
                  </DetailCard>
                )
              }
              emptyDetail={<EmptyState icon="reader-outline" title="Select a count to see what is missing." />}
              page={{ title: 'Van count', onClose: openRow.close }}
            />
          )
        }
      </Loaded>
    </TeamOpsScreenLayout>
  );
}

/**
 * The detail takes this as a type only, so the two modules import each other in the source but not
 * at run time.
 */
export interface CountState {
  label: string;
  tone: BadgeTone;
}

/**
 * Turns a status into the badge used in the list and in the detail, where the label also opens the
 * line "Approved by …". A confirmed count reads "Settled" if its mode is return and "Approved"
 * otherwise. The default branch is the one pending_review takes.
 */
function stateOf({ status, mode }: VanCountReview): CountState {
  switch (status) {
    case 'confirmed':
      return { label: mode === 'return' ? 'Settled' : 'Approved', tone: 'success' };
    case 'returned':
      return { label: 'Sent back', tone: 'neutral' };
    case 'superseded':
      return { label: 'Replaced', tone: 'neutral' };
    default:
      return { label: 'To review', tone: 'warning' };
  }
}
