/*
 * Lists the devices of an outlet and lets one row at a time open for its actions. The list comes
 * from the server or, failing that, from what this device kept, and it carries a mark saying
 * which. That mark and the network status together decide whether changes are allowed. Actions go
 * through useDeviceActions, which is given the list's retry so it can load the list again.
 */
import { useState } from 'react';
import { FlatList, StyleSheet } from 'react-native';
import { Loaded, useLocalData, useServerData } from '@/components/data';
import { Banner, Button, Card, EmptyState } from '@/components/kit';
import { Rule } from '@/components/kit/LongList';
import { useNetworkStatus } from '@/components/status/use-network-status';
import { getOrCreateDeviceId } from '@/lib/access/device-utils';
import { serverOrDevice } from '@/lib/async/server-or-device';
import type { DeviceRecord } from '@/lib/devices/device-record';
import { deviceService } from '@/services/access/devices';
import { DeviceRow } from './DeviceRow';
import { useDeviceActions } from './use-device-actions';

interface ListedDevices {
  devices: readonly DeviceRecord[];
  /** As they were last loaded here. */
  isKept: boolean;
}

/**
 * The request to the server starts at once, while the kept list is read only if serverOrDevice
 * calls for it. A list that comes after the first answer is passed on through later.
 */
const readDevices = (storeId: string, later: (listed: ListedDevices) => void): Promise<ListedDevices> =>
  serverOrDevice(
    deviceService.listDevices(storeId).then((devices) => ({ devices, isKept: false })),
    async () => {
      const devices = await deviceService.listCachedDevices(storeId);
      // An empty store gives null, meaning there is nothing to fall back on. An empty list would
      // be shown as "No device has opened this outlet yet", which nobody knows here.
      return devices.length > 0 ? { devices, isKept: true } : null;
    },
    later,
  );

export function DeviceList({ storeId, outletName }: { storeId: string; outletName: string }) {
  const { isOnline } = useNetworkStatus();
  // One id for the whole list, so opening a row closes the one before. It is the record's id; the
  // own and busy marks below compare deviceId instead.
  const [expandedId, setExpandedId] = useState<string | null>(null);
  // Undefined until it is read, so for a moment no row is marked as this device.
  const ownId = useLocalData('own-device', [], getOrCreateDeviceId).data;
  const listed = useServerData<ListedDevices>(storeId, (_, later) => readDevices(storeId, later));
  const { busyId, toggleBlocked, toggleUploads, giveCode } = useDeviceActions(storeId, outletName, listed.retry);

  // An error counts as kept too: a list loaded earlier may still be there after a failed refresh,
  // and it must not be acted on as if it were current.
  const isKept = listed.error !== null || listed.data?.isKept === true;
  // A function, so that the kept list and the freshly loaded one are drawn by the same code.
  const list = ({ devices }: ListedDevices) => (
    <Card padded={false} style={styles.card}>
      <FlatList
        data={devices}
        keyboardShouldPersistTaps="handled"
        keyExtractor={({ id }) => id}
        ItemSeparatorComponent={Rule}
        ListEmptyComponent={<EmptyState icon="phone-portrait-outline" title="No device has opened this outlet yet" />}
        renderItem={({ item }) => (
          <DeviceRow
            device={item}
            isCurrent={item.deviceId === ownId}
            isCached={isKept}
            isExpanded={item.id === expandedId}
            isBusy={item.deviceId === busyId}
            // The kept list doesn't know whose uploads are paused.
            isDisabled={!isOnline || isKept}
            onToggle={() => setExpandedId(item.id === expandedId ? null : item.id)}
            onStatus={() => toggleBlocked(item)}
            onUploads={() => toggleUploads(item)}
            onCode={() => giveCode(item)}
          />
        )}
      />
    </Card>
  );

  // An error without any list doesn't stop here. It goes on to Loaded below, which receives the
  // whole reading with its error.
  if (isKept && listed.data) {
    return (
      <>
        <Banner tone="warning">This is the list as it was last loaded. Changing a device needs the server.</Banner>
        {list(listed.data)}
        <Button variant="outline" title="Try again" loading={listed.isRefreshing} onPress={listed.retry} />
      </>
    );
  }
  // A list from the server stays on screen when the connection drops. The banner says why its
  // buttons have gone dead, as isDisabled also looks at the network.
  return (
    <>
      {isOnline || !listed.data ? null : <Banner tone="warning">You are offline. Connect to change a device.</Banner>}
      <Loaded from={listed} what="the devices">
        {list}
      </Loaded>
    </>
  );
}

/**
 * Shrinking holds the card within the screen, so the list scrolls inside it. The hidden overflow
 * cuts the rows off at the card's corners.
 */
const styles = StyleSheet.create({ card: { flexShrink: 1, overflow: 'hidden' } });
