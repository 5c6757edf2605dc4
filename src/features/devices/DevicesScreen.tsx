/*
 * Loads the outlets of the signed-in user, settles on one of them and lists its devices if the
 * user may manage them. The outlets come through serverOrDevice, which is given both a server read
 * and a device read. Chips set the chosen id, the shown outlet is worked out anew from that id on
 * each render, and OutletDevices then decides between the list and a refusal.
 */
import { useLocalSearchParams } from 'expo-router';
import { useState } from 'react';
import { StyleSheet } from 'react-native';
import { usePermission } from '@/components/access/use-permission';
import { Loaded, useServerData } from '@/components/data';
import { EmptyState, FilterChip, FORM_SCREEN_WIDE_MAX_WIDTH } from '@/components/kit';
import { useSafeBackHandler } from '@/components/navigation/safe-back';
import { HorizontalCarouselScrollView } from '@/components/report';
import { ReportScreenLayout } from '@/components/report/ReportScreenLayout';
import { serverOrDevice } from '@/lib/async/server-or-device';
import { CONTROL_CENTRE_HOME_HREF } from '@/lib/landing/routes';
import { listOutletsFromServer, listOutletsOnDevice, type OutletRow } from '@/services/session/outlet-entry';
import { useAuthStore } from '@/stores/auth-store';
import { openStoreIdOf } from '@/stores/session-state';
import { DeviceList } from './DeviceList';

/** Every device of an outlet, to be blocked, or held back from uploading. */
export function DevicesScreen() {
  const params = useLocalSearchParams<{ storeId?: string }>();
  const userId = useAuthStore((session) => session.user?.id ?? null);
  const openStoreId = useAuthStore(openStoreIdOf);
  // The address parameter only seeds this state: useState reads it on the first render, and from
  // then on the chips decide.
  const [chosenId, setChosenId] = useState(params.storeId);
  // Tied to the user's id, not to an outlet, since one answer serves all the chips.
  const outlets = useServerData<OutletRow[]>(userId, (_, later) =>
    serverOrDevice(listOutletsFromServer(), listOutletsOnDevice, later),
  );
  // A chosen id wins over the open outlet, and an id that is not in the list falls back to the
  // first row. With outlets A and B, no choice and B open, B is shown; if the parameter names C, A
  // is shown. Only an empty or unloaded list leaves this undefined.
  const shown = outlets.data?.find(({ id }) => id === (chosenId ?? openStoreId)) ?? outlets.data?.[0];
  return (
    <ReportScreenLayout
      title="Devices"
      subtitle="Every phone, till and computer that has opened the outlet"
      onBack={useSafeBackHandler(CONTROL_CENTRE_HOME_HREF)}
      columnWidth={FORM_SCREEN_WIDE_MAX_WIDTH}
      scrollable={false}
      bodyStyle={styles.content}
    >
      <Loaded from={outlets} what="your outlets">
        {(rows) => (
          <>
            {rows.length > 1 ? (
              <HorizontalCarouselScrollView style={styles.strip} contentContainerStyle={styles.chips}>
                {rows.map(({ id, name }) => (
                  <FilterChip key={id} label={name} selected={id === shown?.id} onPress={() => setChosenId(id)} />
                ))}
              </HorizontalCarouselScrollView>
            ) : null}
            {shown ? (
              <OutletDevices key={shown.id} outlet={shown} />
            ) : (
              <EmptyState icon="storefront-outline" title="You have no outlet yet" />
            )}
          </>
        )}
      </Loaded>
    </ReportScreenLayout>
  );
}

/**
 * The parent keys this by outlet id, so a change of outlet mounts it afresh and no state of the
 * former outlet's list carries over.
 */
function OutletDevices({ outlet }: { outlet: OutletRow }) {
  const { can, loading } = usePermission(outlet.id);
  // An owner passes on the role alone and need not wait for the permissions to load.
  if (outlet.role === 'owner' || can('devices', 'manage'))
    return <DeviceList storeId={outlet.id} outletName={outlet.name} />;
  // Nothing is drawn while permissions load, so that a manager does not see the refusal flash by
  // first.
  return loading ? null : (
    <EmptyState icon="lock-closed-outline" title="Ask the owner or a manager about this outlet's devices." />
  );
}

const styles = StyleSheet.create({
  content: { gap: 12, paddingBottom: 12 },
  strip: { flexGrow: 0, flexShrink: 0 },
  chips: { flexDirection: 'row', gap: 8 },
});
