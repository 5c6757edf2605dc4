/*
 * Lets the writer of a message pick its recipients from a horizontal strip of staff members. It
 * holds no selection of its own: each press works out a complete new list and hands it to the
 * parent, which passes it back as the selected ids. The heading counts the selection and switches
 * everyone on or off.
 */
import { ActivityIndicator, StyleSheet, View } from 'react-native';
import { Icon } from '@/components/base/Icon';
import { Pressable } from '@/components/base/Pressable';
import { Button } from '@/components/kit';
import { Initials } from '@/components/kit/Initials';
import { RowText } from '@/components/kit/LongList';
import { HorizontalCarouselScrollView } from '@/components/report';
import { jobLabel } from '@/lib/access/job-roles';
import type { StaffMember } from '@/services/session/staff';
import { getThemeAvatarPalette } from '@/theme/avatar-palettes';
import { useThemeColor } from '@/theme/theme-store';

/**
 * Sets the width, the height and the radius of the circle and is also passed to Initials, so all
 * of them change together.
 */
const AVATAR = 44;

interface RecipientsProps {
  members: readonly StaffMember[];
  isLoading: boolean;
  /** Member ids, in the order in which they were chosen. */
  selected: readonly string[];
  /**
   * Receives the whole new selection, not just the id that changed.
   */
  onChange(selected: readonly string[]): void;
}

export function Recipients({ members, isLoading, selected, onChange }: RecipientsProps) {
  const colors = useThemeColor();
  // Comparing lengths is enough only if selected holds no duplicates and no ids from outside
  // members; ComposePanel filters its choice for that. Without the first check, 0 of 0 would count
  // as everybody and offer Deselect All.
  const isEverybody = members.length > 0 && selected.length === members.length;
  // Builds a new array both ways and leaves the prop alone. From ['a', 'b'], pressing a gives
  // ['b'] and pressing c gives ['a', 'b', 'c'].
  const toggle = (id: string) =>
    onChange(selected.includes(id) ? selected.filter((other) => other !== id) : [...selected, id]);
  return (
    <View>
      <View style={styles.heading}>
        <RowText weight="semiBold">Recipients</RowText>
        <RowText tone="neutral" style={styles.counter}>
          {selected.length}/{members.length}
        </RowText>
        <Button
          variant="ghost"
          size="sm"
          title={isEverybody ? 'Deselect All' : 'Select All'}
          onPress={() => onChange(isEverybody ? [] : members.map(({ memberId }) => memberId))}
        />
      </View>
      {isLoading ? <ActivityIndicator color={colors.primary} accessibilityLabel="Loading the staff" /> : null}
      {!isLoading && members.length === 0 ? <RowText tone="neutral">No staff members</RowText> : null}
      <HorizontalCarouselScrollView contentContainerStyle={styles.strip}>
        {members.map((member) => (
          <MemberChip
            key={member.memberId}
            member={member}
            isSelected={selected.includes(member.memberId)}
            onPress={() => toggle(member.memberId)}
          />
        ))}
      </HorizontalCarouselScrollView>
    </View>
  );
}

/**
 * Announced as a checkbox with name and job in one label, so the selection does not depend on
 * seeing the border or the tick.
 */
function MemberChip({ member, isSelected, onPress }: { member: StaffMember; isSelected: boolean; onPress(): void }) {
  const colors = useThemeColor();
  // Uses || and not ??, so an empty display name also falls through to the username, and then to
  // the question mark.
  const name = member.displayName || member.username || '?';
  const avatar = getThemeAvatarPalette(member.memberId || name, colors.mode === 'dark');
  return (
    <Pressable
      role="checkbox"
      accessibilityLabel={`${name}, ${jobLabel(member.role)}`}
      accessibilityState={{ checked: isSelected }}
      onPress={onPress}
      style={[styles.chip, { borderColor: isSelected ? colors.primary : colors.surfaceBorder }]}
    >
      <View style={[styles.avatar, { backgroundColor: avatar.background }]}>
        <Initials name={name} color={avatar.foreground} within={AVATAR} />
      </View>
      <RowText weight="medium">{name}</RowText>
      <RowText tone="neutral">{jobLabel(member.role)}</RowText>
      {isSelected ? (
        <View style={styles.check}>
          <Icon name="checkmark-circle" size={20} color={colors.primary} />
        </View>
      ) : null}
    </Pressable>
  );
}

/**
 * The tick is positioned absolutely, so a chip keeps its size when it is selected or deselected.
 */
const styles = StyleSheet.create({
  heading: { flexDirection: 'row', alignItems: 'center', gap: 8 },
  counter: { flex: 1 },
  strip: { flexDirection: 'row', gap: 8, paddingVertical: 4 },
  chip: { minWidth: 104, maxWidth: 160, alignItems: 'center', padding: 8, borderWidth: 1, borderRadius: 12 },
  avatar: {
    width: AVATAR,
    height: AVATAR,
    borderRadius: AVATAR / 2,
    alignItems: 'center',
    justifyContent: 'center',
    marginBottom: 4,
  },
  check: { position: 'absolute', top: 4, right: 4 },
});
