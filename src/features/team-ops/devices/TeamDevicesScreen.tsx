import { useState } from 'react';
import { StyleSheet, View } from 'react-native';
import { Icon } from '@/components/base/Icon';
import { Pressable } from '@/components/base/Pressable';
import { AppText } from '@/components/base/Text';
import { Loaded, useServerData } from '@/components/data';
import { EmptyState } from '@/components/kit';
import { Hint } from '@/components/kit/Words';
import { NeedsDeskRight, TeamOpsScreenLayout, type TeamOpsTab, TeamOpsTabs } from '@/components/team-ops';
import {
  type DeviceIssueSeverity,
  deviceCardHeading,
  deviceInFilter,
  deviceMatchesQuery,
  deviceStatusLabel,
  deviceStatusSeverity,
  type TeamDeviceEntry,
  teamDeviceFacts,
  teamDeviceSubtitle,
} from '@/lib/devices/team-device';
import { listTeamDevices } from '@/services/access/devices/team-overview';
import { OPACITY } from '@/theme/interaction';
import { type BadgeTone, KIT_RADIUS, resolveBadgeColors } from '@/theme/kit-tokens';
import { useThemeColor } from '@/theme/theme-store';

const TITLE = 'Devices';
const TONES: Readonly<Record<DeviceIssueSeverity, BadgeTone>> = {
  bad: 'danger',
  warn: 'warning',
  silent: 'neutral',
  clear: 'success',
};

/** Which of the outlet's phones hold work that hasn't reached the server. */
export function TeamDevicesScreen() {
  return (
    <NeedsDeskRight title={TITLE} refusal="The team's devices need the Sales Reps manage permission.">
      {(storeId) => <TeamDevices storeId={storeId} />}
    </NeedsDeskRight>
  );
}

function TeamDevices({ storeId }: { storeId: string }) {
  const overview = useServerData(storeId, async () => ({
    devices: await listTeamDevices(storeId),
    nowMs: Date.now(),
  }));
  const [query, setQuery] = useState('');
  const [filter, setFilter] = useState('all');
  const [openId, setOpenId] = useState<string | null>(null);
  const devices = overview.data?.devices ?? [];
  const countOf = (key: string) => devices.filter((device) => deviceInFilter(device, key)).length;
  const tab = (key: string, label: string): TeamOpsTab => ({
    key,
    label,
    count: overview.data ? countOf(key) : undefined,
  });
  const shown = devices.filter((device) => deviceInFilter(device, filter) && deviceMatchesQuery(device, query));
  return (
    <TeamOpsScreenLayout
      title={TITLE}
      searchQuery={query}
      onSearchChange={setQuery}
      searchPlaceholder="Search phone or person"
      headerExtension={
        <TeamOpsTabs
          label="Which devices"
          value={filter}
          options={[tab('all', 'All'), tab('issues', 'Issues'), tab('clear', 'Clear')]}
          onChange={setFilter}
        />
      }
      refreshing={overview.isRefreshing}
      onRefresh={overview.retry}
    >
      <Loaded from={overview} what="the devices">
        {({ nowMs }) =>
          shown.length > 0 ? (
            <View style={styles.cards}>
              {shown.map((device) => (
                <DeviceCard
                  key={device.deviceId}
                  device={device}
                  nowMs={nowMs}
                  isOpen={device.deviceId === openId}
                  onPress={() => setOpenId(device.deviceId === openId ? null : device.deviceId)}
                />
              ))}
            </View>
          ) : (
            <EmptyState
              icon="phone-portrait-outline"
              title={devices.length > 0 ? 'No device matches.' : 'No phone has checked in during the last 7 days.'}
            />
          )
        }
      </Loaded>
    </TeamOpsScreenLayout>
  );
}

interface DeviceCardProps {
  device: TeamDeviceEntry;
  nowMs: number;
  isOpen: boolean;
  onPress(): void;
}

function DeviceCard({ device, nowMs, isOpen, onPress }: DeviceCardProps) {
  const colors = useThemeColor();
  const { tone, line } = device.issue;
  const severity = deviceStatusSeverity(tone);
  const { background: wash, foreground: ink } = resolveBadgeColors(TONES[severity], colors);
  const { title, aside } = deviceCardHeading(device);
  const label = deviceStatusLabel(tone);
  return (
    <Pressable
      role="button"
      accessibilityLabel={`${title}. ${label ?? ''}`}
      accessibilityState={{ expanded: isOpen }}
      onPress={onPress}
      style={({ pressed }) => [
        styles.card,
        {
          backgroundColor: colors.surface,
          borderColor: severity === 'bad' || severity === 'warn' ? ink : colors.surfaceBorder,
        },
        pressed && { opacity: OPACITY.pressedCard },
      ]}
    >
      <View style={styles.top}>
        <View style={[styles.tile, { backgroundColor: wash }]}>
          <Icon name="phone-portrait-outline" size={20} color={ink} />
        </View>
        <View style={styles.texts}>
          <View style={styles.heading}>
            <AppText weight="semiBold" numberOfLines={1} style={[styles.shrinks, { color: colors.neutralStrong }]}>
              {title}
            </AppText>
            {aside ? (
              <AppText variant="sm" numberOfLines={1} style={[styles.shrinks, { color: colors.neutral }]}>
                {aside}
              </AppText>
            ) : null}
            {label ? (
              <View style={[styles.pill, { backgroundColor: wash }]}>
                <AppText variant="sm" weight="semiBold" style={{ color: ink }}>
                  {label}
                </AppText>
              </View>
            ) : null}
          </View>
          <AppText variant="sm" style={{ color: colors.neutralStrong }}>
            {line}
          </AppText>
          <Hint numberOfLines={1}>{teamDeviceSubtitle(device, nowMs)}</Hint>
        </View>
        <Icon name={isOpen ? 'chevron-up' : 'chevron-forward'} size={18} color={colors.neutral} />
      </View>
      {isOpen ? (
        <View style={[styles.facts, { borderTopColor: colors.surfaceBorder }]}>
          {teamDeviceFacts(device, nowMs).map(({ text, isWarning }) => (
            <AppText key={text} variant="sm" style={{ color: isWarning ? colors.danger : colors.neutral }}>
              {text}
            </AppText>
          ))}
        </View>
      ) : null}
    </Pressable>
  );
}

const styles = StyleSheet.create({
  cards: { gap: 12 },
  card: { gap: 12, padding: 14, borderWidth: 1, borderRadius: KIT_RADIUS.card },
  top: { flexDirection: 'row', alignItems: 'center', gap: 12 },
  tile: { width: 44, height: 44, borderRadius: KIT_RADIUS.control, alignItems: 'center', justifyContent: 'center' },
  texts: { flex: 1, minWidth: 0, gap: 2 },
  heading: { flexDirection: 'row', flexWrap: 'wrap', alignItems: 'center', columnGap: 8, rowGap: 2 },
  shrinks: { flexShrink: 1 },
  pill: { borderRadius: KIT_RADIUS.pill, paddingHorizontal: 10, paddingVertical: 2 },
  facts: { gap: 4, paddingTop: 12, borderTopWidth: 1 },
});
