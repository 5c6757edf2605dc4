/*
 * Lists the visits that are open at the outlet and lets one be ended through EndVisit. The visits
 * come from local data and pass two filters in turn: what this person may see, then the search.
 * The button of a row puts its visit into ending, which opens the dialog; closing it or finishing
 * puts null back. One shared now feeds the durations of all rows, so they move on together.
 */
import { useState } from 'react';
import { StyleSheet, View } from 'react-native';
import { usePermission } from '@/components/access/use-permission';
import { CrmListDivider, CrmListSurface } from '@/components/crm';
import { Loaded, useLocalData } from '@/components/data';
import { useNow } from '@/components/dates/use-now';
import { Button, EmptyState } from '@/components/kit';
import { AvatarListRow } from '@/components/kit/AvatarListRow';
import { showSuccessToast } from '@/components/overlays/toast';
import { filterOpenVisitsBySearch } from '@/lib/field/open-visits';
import { rosterClock } from '@/lib/field/today-roster';
import type { AgentVisit } from '@/lib/field/visit';
import { canForceEndVisits, formatVisitDuration, isOwnVisit } from '@/lib/field/visit-end';
import { listActiveStoreVisits } from '@/services/field';
import { useAuthStore } from '@/stores/auth-store';
import { useUiDensity } from '@/theme/use-type-scale';
import { EndVisit } from './EndVisit';

export const OPEN_VISITS_ROUTE = '/store/open-visits';

/**
 * The key holds the outlet, so that a switch of outlet doesn't go on showing the visits of the one
 * before.
 */
export function useOpenVisits(storeId: string | null) {
  return useLocalData(storeId && `open-visits:${storeId}`, ['agent_visits'], () =>
    listActiveStoreVisits(storeId ?? ''),
  );
}

/** The visits that are running at the outlet, and those that somebody left open. */
export function StoreOpenVisitsPanel({ search = '' }: { search?: string }) {
  const storeId = useAuthStore((auth) => auth.selectedStore?.id ?? null);
  const userId = useAuthStore((auth) => auth.user?.id);
  const { can } = usePermission(storeId);
  // Without this right, people see only their own visits here, and so can end no others.
  const mayForceEnd = canForceEndVisits(can);
  const now = useNow(20_000);
  const visits = useOpenVisits(storeId);
  // Holds the visit itself and not its place in the list, so the dialog keeps its visit when the
  // list is filtered or read again.
  const [ending, setEnding] = useState<AgentVisit | null>(null);
  // Large text beside the button would break the names.
  const isStacked = useUiDensity().stackTitleAndPrice;
  // A name that is missing or only spaces becomes 'Sales rep'.
  const nameOf = (visit: AgentVisit) => visit.agent_name?.trim() || 'Sales rep';
  // Loaded gets this as its child and calls it with the visits. The dialog stands outside it, so
  // it doesn't depend on what is drawn here.
  const draw = (all: readonly AgentVisit[]) => {
    // Kept apart from shown so that the empty state can tell two cases apart. With three open
    // visits, one of them your own, and no right to end others, seen holds one: a search that
    // misses it says 'No visit matches'. With seen empty it says 'No visit is open', whatever was
    // searched.
    const seen = all.filter((visit) => mayForceEnd || isOwnVisit(visit, userId));
    const shown = filterOpenVisitsBySearch(seen, search, userId);
    if (shown.length === 0) {
      return (
        <EmptyState
          icon="walk-outline"
          title={seen.length > 0 ? 'No visit matches' : 'No visit is open'}
          description={seen.length > 0 ? undefined : 'A sales rep who is with a customer stands here.'}
        />
      );
    }
    // The list is in the order that the filter returns; a divider goes above each row but the
    // first.
    return (
      <CrmListSurface>
        {shown.map((visit, at) => (
          <View key={visit.id}>
            {at > 0 ? <CrmListDivider /> : null}
            <View style={isStacked ? styles.column : styles.row}>
              <AvatarListRow
                variant="inset"
                title={visit.customer_name?.trim() || 'Customer'}
                subtitle={[
                  isOwnVisit(visit, userId) ? 'Your visit' : nameOf(visit),
                  `since ${rosterClock(visit.started_at)}`,
                  formatVisitDuration(visit.started_at, null, now),
                ].join(' · ')}
                subtitleWraps
                avatarSeed={visit.customer_id}
                style={!isStacked && styles.texts}
              />
              <Button
                variant="caution"
                title="End visit"
                accessibilityLabel={`End the visit of ${nameOf(visit)} at ${visit.customer_name ?? 'a customer'}`}
                onPress={() => setEnding(visit)}
                style={isStacked && styles.below}
              />
            </View>
          </View>
        ))}
      </CrmListSurface>
    );
  };
  return (
    <>
      <Loaded from={visits} what="the open visits">
        {draw}
      </Loaded>
      <EndVisit
        visit={ending}
        onClose={() => setEnding(null)}
        onEnded={() => {
          // EndVisit calls this only after the visit has ended. A failure shows an alert there and
          // leaves the dialog open.
          setEnding(null);
          showSuccessToast('Visit ended.');
        }}
      />
    </>
  );
}

/**
 * The texts take the free width, and minWidth 0 lets them shrink below their content, so that a
 * long name doesn't push the button out of the row.
 */
const styles = StyleSheet.create({
  row: { flexDirection: 'row', alignItems: 'center', paddingRight: 14 },
  column: { alignItems: 'flex-start', paddingBottom: 12 },
  texts: { flex: 1, minWidth: 0 },
  below: { marginLeft: 66 },
});
