/*
 * Draws one device as a line that opens to show its details and actions. DeviceRow holds no state:
 * whether it is open, busy or disabled comes from the list, and presses go back through the
 * callbacks. Details gets the same props and is mounted only while the row is open. Both read
 * blocking from the device's status, so the badge and the buttons agree.
 */
import { StyleSheet, View } from 'react-native';
import { Icon, type IconName } from '@/components/base/Icon';
import { Pressable } from '@/components/base/Pressable';
import { Button, StatusBadge } from '@/components/kit';
import { RowText } from '@/components/kit/LongList';
import type { DeviceRecord } from '@/lib/devices/device-record';
import {
  deviceIsRecentlyActive,
  formatSeenInFull,
  isStationCode,
  merchantDeviceSubtitle,
  merchantDeviceTitle,
  platformListLabel,
  uploadsPausedText,
} from '@/lib/devices/device-texts';
import { rowHighlight } from '@/theme/interaction';
import { useThemeColor } from '@/theme/theme-store';

/**
 * Keyed by the words platformListLabel returns, not by the raw platform. A label without an entry
 * here gets the globe.
 */
const ICONS: Record<string, IconName> = {
  Android: 'phone-portrait-outline',
  iPhone: 'phone-portrait-outline',
  Computer: 'laptop-outline',
};
/**
 * The end of a longer id, enough to tell devices apart by eye.
 */
const SHOWN_ID_LENGTH = 8;

interface DeviceRowProps {
  device: DeviceRecord;
  isCurrent: boolean;
  /**
   * Only changes the wording of the subtitle. The buttons are closed off by isDisabled, which the
   * list sets for a kept list as well as when offline.
   */
  isCached: boolean;
  isExpanded: boolean;
  /**
   * An action on this device is under way. It shows as loading on the block button and disables
   * the others, so a second action can't be started meanwhile.
   */
  isBusy: boolean;
  isDisabled: boolean;
  onToggle(): void;
  onStatus(): void;
  onUploads(): void;
  onCode(): void;
}

export function DeviceRow(props: DeviceRowProps) {
  const { device, isCurrent, isCached, isExpanded, onToggle } = props;
  const colors = useThemeColor();
  const title = merchantDeviceTitle(device);
  const isBlocked = device.status === 'blocked';
  // The device in hand is plainly in use, so it gets the green dot even when its last recorded
  // visit is old.
  const isPresent = isCurrent || deviceIsRecentlyActive(device.lastSeenAt);
  // The details stand beside the pressable line, not in it: buttons inside a button would confuse
  // screen readers, and a press on one could also close the row. Blocked wins over Paused, so a
  // device that is both shows a single badge.
  return (
    <View>
      <Pressable
        role="button"
        accessibilityLabel={`${isExpanded ? 'Hide' : 'Show'} details for ${title}`}
        accessibilityState={{ expanded: isExpanded }}
        onPress={onToggle}
        style={({ pressed, hovered }) => [styles.line, (pressed || hovered) && rowHighlight(colors)]}
      >
        <View style={[styles.dot, { backgroundColor: isPresent ? colors.success : colors.neutralSubtle }]} />
        <Icon
          name={ICONS[platformListLabel(device.platform)] ?? 'globe-outline'}
          size={22}
          color={isBlocked ? colors.danger : colors.neutral}
        />
        <View style={styles.words}>
          <View style={styles.titleLine}>
            <RowText variant="md" weight="semiBold" tone={isBlocked ? 'neutral' : 'neutralStrong'} style={styles.title}>
              {title}
            </RowText>
            {isBlocked ? <StatusBadge label="Blocked" tone="danger" /> : null}
            {!isBlocked && device.pushQuarantinedAt ? <StatusBadge label="Paused" tone="warning" /> : null}
          </View>
          <RowText tone="neutral" numberOfLines={2}>
            {merchantDeviceSubtitle(device, { isCurrent, isCached })}
          </RowText>
          {isStationCode(device.label) ? <RowText tone="neutral">{device.label.trim()}</RowText> : null}
        </View>
        <Icon name={isExpanded ? 'chevron-down' : 'chevron-forward'} size={16} color={colors.neutral} />
      </Pressable>
      {isExpanded ? <Details {...props} /> : null}
    </View>
  );
}

function Details({ device, isCurrent, isBusy, isDisabled, onStatus, onUploads, onCode }: DeviceRowProps) {
  const title = merchantDeviceTitle(device);
  // Trimmed first, so that spaces don't count towards the length. An id of 12 characters shows its
  // last 8; one of 8 or fewer isn't shown at all.
  const id = device.deviceId.trim();
  // Either a text or nothing, and it steers two things: the warning line, and whether the button
  // offers to release or to pause.
  const paused = uploadsPausedText(device);
  const isBlocked = device.status === 'blocked';
  // Names the action a press would take, not the present state. The accessibility label adds the
  // device's title, since "Block" alone is the same in each open row.
  const statusWord = isBlocked ? 'Unblock' : 'Block';
  const uploadsWords = paused ? 'Release uploads' : 'Pause uploads';
  // A blocked device offers only unblocking and, unless it is this one, a device code; its uploads
  // can't be changed until it is unblocked. This device is never offered a code for itself.
  return (
    <View style={styles.details}>
      <RowText tone="neutral">{formatSeenInFull(device.lastSeenAt)}</RowText>
      {id.length > SHOWN_ID_LENGTH ? (
        <RowText tone="neutral" selectable>
          ID {id.slice(-SHOWN_ID_LENGTH)}
        </RowText>
      ) : null}
      {paused ? (
        <RowText tone="warningStrong" weight="medium" numberOfLines={2}>
          {paused}
        </RowText>
      ) : null}
      <View style={styles.actions}>
        <Button
          variant={isBlocked ? 'primary' : 'danger'}
          title={statusWord}
          accessibilityLabel={`${statusWord} ${title}`}
          loading={isBusy}
          disabled={isDisabled}
          onPress={onStatus}
        />
        {isBlocked ? null : (
          <Button
            variant="ghost"
            title={uploadsWords}
            accessibilityLabel={`${uploadsWords} ${title}`}
            disabled={isDisabled || isBusy}
            onPress={onUploads}
          />
        )}
        {isCurrent ? null : (
          <Button
            variant="ghost"
            title="Device code"
            accessibilityLabel={`Device code for ${title}`}
            disabled={isDisabled || isBusy}
            onPress={onCode}
          />
        )}
      </View>
    </View>
  );
}

/**
 * The 66 of the details is the sum of what precedes the words: 16 padding, 8 dot less its 4 of
 * negative margin, 12 gap, 22 icon and 12 gap. Change one of these and the details no longer line
 * up. The negative outline offset draws the focus ring inside the line, where the list's card,
 * which hides its overflow, can't cut it off. A long title shrinks to leave room for its badge.
 */
const styles = StyleSheet.create({
  line: {
    flexDirection: 'row',
    alignItems: 'center',
    gap: 12,
    paddingHorizontal: 16,
    paddingVertical: 12,
    outlineOffset: -3,
  },
  dot: { width: 8, height: 8, borderRadius: 4, marginRight: -4 },
  words: { flex: 1 },
  titleLine: { flexDirection: 'row', alignItems: 'center', gap: 8 },
  title: { flexShrink: 1 },
  // In line with the words above.
  details: { gap: 4, paddingLeft: 66, paddingRight: 16, paddingTop: 4, paddingBottom: 16 },
  actions: { flexDirection: 'row', flexWrap: 'wrap', gap: 8, marginTop: 8 },
});
