/*
 * Draws a navigation panel: the brand on top, scrolling sections of destinations, then a fixed
 * block of utilities and the account at the foot. Every press ends in the one onSelect callback
 * with a key, so the panel neither navigates nor acts by itself. Which entry is current is worked
 * out on each render from currentRoute. With compact set the same tree is drawn without its texts,
 * and the accessibility labels on the entries and utilities still name them.
 */
import { ActivityIndicator, ScrollView, StyleSheet, View } from 'react-native';
import { useSafeAreaInsets } from 'react-native-safe-area-context';
import { Icon } from '@/components/base/Icon';
import { Pressable } from '@/components/base/Pressable';
import { Text } from '@/components/base/Text';
import { Initials } from '@/components/kit/Initials';
import { VeskWordmark } from '@/components/kit/VeskWordmark';
import { OPACITY, TOUCH_TARGET } from '@/theme/interaction';
import { bottomSafePadding, useResolvedTopSafeInset } from '@/theme/safe-area';
import { useThemeColor } from '@/theme/theme-store';
import { FONT_SIZE } from '@/theme/type-scale';
import { type SideMenuFooterLabel, sideMenuFooterHint } from './chrome-rules';
import { type DrawerOption, type DrawerSection, isWorkspaceOptionActive, type UtilityOption } from './drawer-option';

/**
 * The panel fills its container and sets no width, so whoever places it has to apply one of these.
 * The compact value matches the account row: 18 padding + 40 avatar + 18 padding = 76. A change to
 * either of those has to go together with this one.
 */
export const SIDE_NAVIGATION_WIDTH = { full: 264, compact: 76 } as const;

interface SideNavigationProps {
  sections: readonly DrawerSection[];
  utilityOptions: readonly UtilityOption[];
  /**
   * Compared with each option through isWorkspaceOptionActive, so highlighting follows the route
   * and not the last press.
   */
  currentRoute: string;
  /**
   * An empty name is drawn as "Workspace", both as text and as the source of the initials.
   */
  account: SideMenuFooterLabel;
  /** Icons alone, beside the screens of a wide window. */
  compact?: boolean;
  /**
   * Gets keys from the sections and the utilities alike, plus the literal 'sign-out' from the
   * foot. Nothing tells the caller which list a key came from, so one key must mean the same thing
   * in both.
   */
  onSelect: (key: string) => void;
}

export function SideNavigation({
  sections,
  utilityOptions,
  currentRoute,
  account,
  compact = false,
  onSelect,
}: SideNavigationProps) {
  const colors = useThemeColor();
  const insets = useSafeAreaInsets();
  const paddingTop = useResolvedTopSafeInset();
  // Null when the account has neither a job title nor a username; the second line is then left out
  // and the name stands alone.
  const hint = sideMenuFooterHint(account);
  // Only the sections scroll; brand, utilities and account keep their place however long the menu
  // grows. A section's title is also its React key, and a missing one becomes '', so at most one
  // section may go without a title and titles must not repeat. Compact mode drops the headings,
  // the account's name and hint, and the sign-out button beside them.
  return (
    <View
      role="navigation"
      style={[
        styles.panel,
        { backgroundColor: colors.backgroundStrong, borderColor: colors.surfaceBorder, paddingTop },
      ]}
    >
      <View style={[styles.brand, compact && styles.centred]}>
        <VeskWordmark variant={compact ? 'icon' : 'wordmark'} imageStyle={compact ? undefined : styles.wordmark} />
      </View>
      <ScrollView contentContainerStyle={styles.sections}>
        {sections.map((section) => (
          <View key={section.title ?? ''} style={styles.section}>
            {section.title && !compact ? (
              <Text style={[styles.heading, { color: colors.neutral }]}>{section.title}</Text>
            ) : null}
            {section.options.map((option) => (
              <Entry
                key={option.key}
                option={option}
                isCurrent={isWorkspaceOptionActive(option, currentRoute)}
                compact={compact}
                onPress={() => onSelect(option.key)}
              />
            ))}
          </View>
        ))}
      </ScrollView>
      <View style={[styles.utilities, { borderColor: colors.surfaceBorder }]}>
        {utilityOptions.map((option) => (
          <Utility key={option.key} option={option} compact={compact} onPress={() => onSelect(option.key)} />
        ))}
      </View>
      <View style={[styles.account, { paddingBottom: bottomSafePadding(insets.bottom, 12) }]}>
        <View style={[styles.avatar, { backgroundColor: colors.primary }]}>
          <Initials name={account.name || 'Workspace'} color="#FFFFFF" within={40} />
        </View>
        {compact ? null : (
          <>
            <View style={styles.person}>
              <Text numberOfLines={1} style={[styles.name, { color: colors.neutralStrong }]}>
                {account.name || 'Workspace'}
              </Text>
              {hint ? (
                <Text numberOfLines={1} style={[styles.hint, { color: colors.neutral }]}>
                  {hint}
                </Text>
              ) : null}
            </View>
            <Pressable
              accessibilityRole="button"
              accessibilityLabel="Sign out"
              onPress={() => onSelect('sign-out')}
              style={({ pressed }) => [styles.iconButton, pressed && styles.pressed]}
            >
              <Icon name="log-out-outline" size={22} color={colors.danger} />
            </Pressable>
          </>
        )}
      </View>
    </View>
  );
}

interface EntryProps {
  option: DrawerOption;
  /**
   * Decided by the parent, so an entry needs no knowledge of the route.
   */
  isCurrent: boolean;
  compact: boolean;
  onPress: () => void;
}

/**
 * A destination in the sections: it has the role of a link and, when current, is announced as the
 * current page. Icon and label share one colour, so both change together.
 */
function Entry({ option, isCurrent, compact, onPress }: EntryProps) {
  const colors = useThemeColor();
  const color = isCurrent ? colors.primary : colors.neutralStrong;
  // Later styles win. The current entry's background comes after the hover one, so it keeps its
  // mark under the pointer, and pressing only lowers the opacity, which works on top of either.
  // The centred style has to follow the entry style to cancel its side padding of 12.
  return (
    <Pressable
      role="link"
      accessibilityLabel={option.label}
      aria-current={isCurrent ? 'page' : undefined}
      onPress={onPress}
      style={({ pressed, hovered }) => [
        styles.entry,
        compact && styles.centred,
        hovered && { backgroundColor: colors.surfaceHighlight },
        isCurrent && { backgroundColor: colors.primarySoft },
        pressed && styles.pressed,
      ]}
    >
      <Icon name={option.icon} size={22} color={color} />
      {compact ? null : <Text style={[styles.label, { color }]}>{option.label}</Text>}
    </Pressable>
  );
}

/**
 * An action at the foot of the panel, thus a button and never marked as current. Its description
 * is also the accessibility hint, so it is still available in compact mode, where the text is
 * gone. While isLoading is set a spinner replaces the icon, but the press stays active.
 */
function Utility({ option, compact, onPress }: { option: UtilityOption; compact: boolean; onPress: () => void }) {
  const colors = useThemeColor();
  return (
    <Pressable
      accessibilityRole="button"
      accessibilityLabel={option.label}
      accessibilityHint={option.description}
      onPress={onPress}
      style={({ pressed, hovered }) => [
        styles.utility,
        compact && styles.centred,
        hovered && { backgroundColor: colors.surfaceHighlight },
        pressed && styles.pressed,
      ]}
    >
      {option.isLoading ? (
        <ActivityIndicator accessibilityLabel="Loading" size="small" color={colors.primary} />
      ) : (
        <Icon name={option.icon} size={20} color={colors.neutral} />
      )}
      {compact ? null : (
        <>
          <Text style={[styles.utilityLabel, { color: colors.neutralStrong }]}>{option.label}</Text>
          <Text numberOfLines={1} style={[styles.description, { color: colors.neutral }]}>
            {option.description}
          </Text>
        </>
      )}
    </Pressable>
  );
}

/**
 * The centred style sets both axes because it serves the brand, which is a column, and the entries
 * and utilities, which are rows. A utility's description takes the width its label leaves and is
 * aligned right; tabular figures keep its digits from shifting when a number in it changes.
 */
const styles = StyleSheet.create({
  panel: { flex: 1, borderRightWidth: 1 },
  centred: { justifyContent: 'center', alignItems: 'center', paddingHorizontal: 0 },
  brand: { height: 56, justifyContent: 'center', paddingHorizontal: 12 },
  wordmark: { width: 102.8, height: 40 },
  sections: { paddingHorizontal: 12, paddingBottom: 12, gap: 16 },
  section: { gap: 4 },
  heading: {
    fontSize: 12,
    fontWeight: '600',
    textTransform: 'uppercase',
    letterSpacing: 0.6,
    paddingHorizontal: 12,
    paddingVertical: 4,
  },
  entry: {
    flexDirection: 'row',
    alignItems: 'center',
    gap: 12,
    minHeight: 48,
    borderRadius: 12,
    paddingHorizontal: 12,
  },
  label: { flex: 1, fontSize: FONT_SIZE.md, fontWeight: '600' },
  utilities: { borderTopWidth: 1, paddingHorizontal: 12, paddingVertical: 8 },
  utility: {
    flexDirection: 'row',
    alignItems: 'center',
    gap: 12,
    minHeight: TOUCH_TARGET,
    borderRadius: 12,
    paddingHorizontal: 12,
  },
  utilityLabel: { fontSize: FONT_SIZE.sm, fontWeight: '500' },
  description: { flex: 1, fontSize: 12, fontWeight: '400', textAlign: 'right', fontVariant: ['tabular-nums'] },
  account: { flexDirection: 'row', alignItems: 'center', gap: 12, paddingHorizontal: 18, paddingTop: 8 },
  avatar: { width: 40, height: 40, borderRadius: 20, alignItems: 'center', justifyContent: 'center' },
  person: { flex: 1 },
  name: { fontSize: FONT_SIZE.md, fontWeight: '600' },
  hint: { fontSize: 12, fontWeight: '400' },
  iconButton: { width: TOUCH_TARGET, height: TOUCH_TARGET, alignItems: 'center', justifyContent: 'center' },
  pressed: { opacity: OPACITY.pressedIcon },
});
