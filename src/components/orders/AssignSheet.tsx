/*
 * Offers the staff who may take some orders and hands the chosen one to the caller. The list is
 * loaded for the viewer's store, from the server or else from the service's own listing, and
 * narrowed to active members fit for orders. A viewer who can't assign others is then offered only
 * themselves. The choice is kept as an id and looked up in the offered list on each render, so
 * confirming stays disabled while nobody is there to choose.
 */
import { useState } from 'react';
import { StyleSheet, View } from 'react-native';
import { Loaded, useLocalData } from '@/components/data';
import { FilterChip } from '@/components/kit';
import { showWarningToast } from '@/components/overlays/toast';
import { withinServerWait } from '@/lib/async/server-or-device';
import { staffService } from '@/services/session/staff';
import { ConfirmSheet, type ConfirmSheetProps } from './ConfirmSheet';

export interface Assignee {
  userId: string;
  name: string;
}

/** These open no orders by themselves, but with a role pack or the right to sell. The server has the last word. */
const JOBS_WITHOUT_ORDERS = ['storekeeper', 'team_member'];

async function loadAssignees(storeId: string): Promise<Assignee[]> {
  try {
    // Any rejection here leads to `listMembers`; the outer catch runs only when that fails too.
    const members = await withinServerWait(staffService.fetchMembersFromServer(storeId, { refreshLocal: true })).catch(
      () => staffService.listMembers(storeId),
    );
    // An active storekeeper without packs or `canSell` is left out, but one pack is enough to
    // stay. An `orgRole` of admin passes whatever the role. An empty display name gives way to the
    // username.
    return members
      .filter(
        ({ status, role, orgRole, canSell, packs }) =>
          status === 'active' &&
          (orgRole === 'admin' || !JOBS_WITHOUT_ORDERS.includes(role) || canSell || packs.length > 0),
      )
      .map(({ userId, displayName, username }) => ({ userId, name: displayName || username || 'staff member' }));
  } catch (error) {
    console.error('[OrdersScreen] Failed to load staff for assign', error);
    showWarningToast('Could not load staff list');
    // Thrown on, so that a failed load isn't taken for a store without staff.
    throw error;
  }
}

interface AssignSheetProps extends Omit<ConfirmSheetProps, 'onConfirm' | 'children'> {
  viewer: { storeId: string; userId: string; canAssignOthers: boolean };
  onConfirm(assignee: Assignee): void;
}

/** Asks who is to pick some orders. */
export function AssignSheet({ viewer, onConfirm, ...sheet }: AssignSheetProps) {
  const staff = useLocalData(viewer.storeId, [], () => loadAssignees(viewer.storeId));
  const [chosenId, setChosenId] = useState(viewer.userId);
  const offered = (staff.data ?? []).filter(({ userId }) => viewer.canAssignOthers || userId === viewer.userId);
  // Starts on the viewer. If they aren't among those offered, the first person stands in, and with
  // an empty list it is undefined.
  const chosen = offered.find(({ userId }) => userId === chosenId) ?? offered[0];
  return (
    <ConfirmSheet {...sheet} disabled={!chosen} onConfirm={() => chosen && onConfirm(chosen)}>
      <Loaded from={staff} what="the staff">
        {() => (
          <View style={styles.people}>
            {offered.map((person) => (
              <FilterChip
                key={person.userId}
                label={person.userId === viewer.userId ? `${person.name} (you)` : person.name}
                iconName="person-outline"
                selected={person === chosen}
                onPress={() => setChosenId(person.userId)}
              />
            ))}
          </View>
        )}
      </Loaded>
    </ConfirmSheet>
  );
}

const styles = StyleSheet.create({
  people: { flexDirection: 'row', flexWrap: 'wrap', gap: 8, minHeight: 96, alignContent: 'flex-start' },
});
