/*
 * Draws the two lists that stand beside the move: the covers still open, each with a button to end
 * it, and the past changes of owner. The covers come from a local read and can show offline,
 * though ending one needs a connection. The history is read from the server and gives way to a
 * notice when offline. Both hand their rows to TeamOpsList twice, as table columns and as a card,
 * so a change in what is shown usually has to be made in both.
 */
import { useState } from 'react';
import { StyleSheet } from 'react-native';
import { Text } from '@/components/base/Text';
import { CrmQueueRow } from '@/components/crm';
import { Loaded, useLocalData, useServerData } from '@/components/data';
import { Button, EmptyState } from '@/components/kit';
import { showErrorToast, showInfoToast } from '@/components/overlays/toast';
import { useNetworkStatus } from '@/components/status/use-network-status';
import { TeamOpsList, useTeamOpsListStyles } from '@/components/team-ops';
import {
  type AssignmentSource,
  assignmentHistoryLine,
  assignmentSourceKey,
  coverUntilLabel,
  formatAssignmentDate,
} from '@/lib/rep-books/assignment';
import { messageOr } from '@/lib/values/error-message';
import { CUSTOMER_BOOK_TABLES } from '@/services/customers/book';
import {
  type AssignmentCover,
  endAssignmentCover,
  listAssignmentCovers,
  listAssignmentCustomers,
  listAssignmentHistory,
  listAssignmentReps,
  NO_LIMIT,
} from '@/services/session/rep-books';
import { KIT_WIDE_BREAKPOINT } from '@/theme/kit-tokens';
import { useMinWidth } from '@/theme/responsive';
import {
  ASSIGNMENT_COVERS_HINT,
  ASSIGNMENT_EMPTY_COVERS,
  ASSIGNMENT_EMPTY_HISTORY,
  ASSIGNMENT_HISTORY_HINT,
  assignmentCoverSubtitle,
  assignmentMetaTitle,
} from './texts';

/** Who stands in for whom, until somebody ends it. */
export function OpenCovers({ storeId }: { storeId: string }) {
  const { isOnline } = useNetworkStatus();
  const styles = useTeamOpsListStyles();
  const isWide = useMinWidth(KIT_WIDE_BREAKPOINT);
  // Nothing in end() takes an ended cover out of the rows; that is left to this read, which is
  // given the tables it rests on. If listAssignmentCovers comes to use another table, its name
  // belongs here too.
  const covers = useLocalData(storeId, [...CUSTOMER_BOOK_TABLES, 'users'], () => listAssignmentCovers(storeId));
  // The id of the cover being ended, or null. One value is enough, because end() refuses a second
  // cover while the first is under way.
  const [endingId, setEndingId] = useState<string | null>(null);

  async function end({ coverId, customerId, customerName }: AssignmentCover) {
    // Holds back presses on the other rows too: the table disables only the button of the row in
    // hand, and the card shows '…' but still passes its press on.
    if (endingId) return;
    // Comes before the id is set, so a refusal leaves no row in its loading state.
    if (!isOnline) return showErrorToast('Connect to end a cover.');
    setEndingId(coverId);
    // Success and failure are both handled inside this one then, so a failed request doesn't throw
    // out of the await and the line after it still runs. Otherwise the row would stay loading, and
    // end() would turn down every later press.
    await endAssignmentCover({ storeId, customerId, coverId }).then(
      () => showInfoToast(`Cover ended for ${customerName}`),
      (error: unknown) => showErrorToast(messageOr(error, 'Failed to end cover')),
    );
    setEndingId(null);
  }
  return (
    <Loaded from={covers} what="the covers">
      {(rows) => (
        <TeamOpsList
          title={assignmentMetaTitle('covers', rows.length)}
          hint={isWide ? ASSIGNMENT_COVERS_HINT : undefined}
          rows={rows}
          keyOf={({ coverId }) => coverId}
          columns={[
            {
              label: 'Customer',
              flex: 3,
              render: ({ customerName, area }) => (
                <>
                  <Text numberOfLines={1} style={styles.tableCellStrong}>
                    {customerName}
                  </Text>
                  {area ? <Text style={[styles.tableCell, own.tight]}>{area}</Text> : null}
                </>
              ),
            },
            {
              label: 'Covering',
              flex: 3,
              // The reason shows in the table alone, on a line of its own when there is one; the
              // card below carries just the subtitle.
              render: (cover) => (
                <>
                  <Text numberOfLines={2} style={[styles.tableCell, own.tight]}>
                    {assignmentCoverSubtitle(cover)}
                  </Text>
                  {cover.reason ? <Text style={[styles.tableCell, own.tight]}>{cover.reason}</Text> : null}
                </>
              ),
            },
            { label: 'Until', flex: 1, render: () => <Text style={styles.tableCell}>{coverUntilLabel()}</Text> },
          ]}
          action={{
            label: 'Action',
            width: 140,
            render: (cover) => (
              <Button
                size="sm"
                variant="danger"
                title="End Cover"
                disabled={endingId === cover.coverId}
                loading={endingId === cover.coverId}
                onPress={() => end(cover)}
              />
            ),
          }}
          renderCard={(cover) => (
            <CrmQueueRow
              title={cover.customerName}
              subtitle={assignmentCoverSubtitle(cover)}
              subtitleWraps
              avatarSeed={cover.customerId}
              actionLabel={endingId === cover.coverId ? '…' : 'End Cover'}
              actionTone="danger"
              onAction={() => end(cover)}
            />
          )}
          empty={<EmptyState icon="umbrella-outline" title={ASSIGNMENT_EMPTY_COVERS} />}
        />
      )}
    </Loaded>
  );
}

/**
 * Reads the customers and the reps at the same time, as neither needs the other, and if either
 * read fails no history is asked for. The history is then requested for exactly these customers,
 * which is why the limit is lifted: anyone cut from the list would be left out of the request as
 * well.
 */
async function readHistory(storeId: string, source: AssignmentSource) {
  const [customers, reps] = await Promise.all([
    listAssignmentCustomers({ storeId, source, limit: NO_LIMIT }),
    listAssignmentReps(storeId),
  ]);
  return listAssignmentHistory({ storeId, customers, reps });
}

/** Who had which customer before, of one book or of all. Only the server knows. */
export function OwnershipHistory({ storeId, source }: { storeId: string; source: AssignmentSource }) {
  const { isOnline } = useNetworkStatus();
  const styles = useTeamOpsListStyles();
  const isWide = useMinWidth(KIT_WIDE_BREAKPOINT);
  // The key is made of the store and the source, the two things the read depends on, so choosing
  // another book gives another key. Leaving one of them out would let two different histories
  // share a key.
  const history = useServerData(isOnline ? `${storeId} ${assignmentSourceKey(source)}` : null, () =>
    readHistory(storeId, source),
  );
  // Has to stand below all the hooks. Returning earlier would make the number of hooks differ
  // between an online and an offline render, which React doesn't allow.
  if (!isOnline) return <EmptyState icon="cloud-offline-outline" title="Connect to load transfer history." />;
  return (
    <Loaded from={history} what="the history">
      {(rows) => (
        <TeamOpsList
          title={assignmentMetaTitle('history', rows.length)}
          hint={isWide ? ASSIGNMENT_HISTORY_HINT : undefined}
          rows={rows}
          keyOf={({ id }) => id}
          columns={[
            {
              label: 'Customer',
              flex: 2,
              render: ({ customerName }) => (
                <Text numberOfLines={1} style={styles.tableCellStrong}>
                  {customerName}
                </Text>
              ),
            },
            {
              label: 'Move',
              flex: 4,
              render: (entry) => (
                <Text numberOfLines={2} style={styles.tableCell}>
                  {assignmentHistoryLine(entry)}
                </Text>
              ),
            },
            {
              label: 'Date',
              flex: 1,
              // The date has a column here, while the card puts the same text at its trailing
              // edge.
              render: ({ createdAt }) => <Text style={styles.tableCell}>{formatAssignmentDate(createdAt)}</Text>,
            },
          ]}
          renderCard={(entry) => (
            <CrmQueueRow
              title={entry.customerName}
              subtitle={assignmentHistoryLine(entry)}
              subtitleWraps
              avatarSeed={entry.id}
              trailingDisplay={formatAssignmentDate(entry.createdAt)}
            />
          )}
          refreshing={history.isRefreshing}
          onRefresh={history.retry}
          empty={<EmptyState icon="time-outline" title={ASSIGNMENT_EMPTY_HISTORY} />}
        />
      )}
    </Loaded>
  );
}

/**
 * For texts stacked within one cell. It stands last in the style array, so its zero wins over any
 * vertical padding in tableCell.
 */
const own = StyleSheet.create({ tight: { paddingVertical: 0 } });
