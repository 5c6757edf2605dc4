/*
 * Draws one option of the drawer and, while its group is open, the options below it by rendering
 * itself again. An entry keeps no open state of its own: the shared list says which keys are open
 * and what the current route is, and a press goes back through onChoose. The route decides
 * isActive, a pinned option also counts as isCurrent, and isFilled narrows that to the entries
 * that get a background. A store code beside the label is a button of its own that copies it.
 */
import { type GestureResponderEvent, StyleSheet, View } from 'react-native';
import { CountBadge } from '@/components/badges/CountBadge';
import { Icon } from '@/components/base/Icon';
import { Pressable } from '@/components/base/Pressable';
import { Text } from '@/components/base/Text';
import { useInViewWhile } from '@/components/navigation/MenuScroll';
import { showErrorToast, showSuccessToast } from '@/components/overlays/toast';
import { rowHighlight, TOUCH_TARGET } from '@/theme/interaction';
import { KIT_RADIUS } from '@/theme/kit-tokens';
import { useIsShortWindow } from '@/theme/responsive';
import { useThemeColor } from '@/theme/theme-store';
import { FONT_SIZE } from '@/theme/type-scale';
import { useUiDensity } from '@/theme/use-type-scale';
import { type DrawerOption, isDrawerOptionActive, isInventoryAlertNavKey } from './drawer-option';
import { NavIcon } from './NavIcon';

/** What all entries of one drawer share. */
export interface EntryList {
  currentRoute: string;
  compact: boolean;
  showDescriptions: boolean;
  canAccessMerchantHome: boolean;
  openKeys: readonly string[];
  /**
   * The event goes along because the compact rail places its flyout by the height of the press.
   */
  onChoose(option: DrawerOption, event: GestureResponderEvent): void;
}

/**
 * A staticLabel option can be pressed only by someone with access to the Control Centre. For
 * others it is plain text in the full drawer, and the compact rail shows no row for it.
 */
export function DrawerEntry({ option, list, isChild }: { option: DrawerOption; list: EntryList; isChild?: boolean }) {
  const colors = useThemeColor();
  const { key, label, children = [], staticLabel, subLabel } = option;
  const { compact } = list;
  // An empty list of children makes a plain link, the same test that onChoose applies in
  // SideNavigation.
  const isGroup = children.length > 0;
  const isOpen = list.openKeys.includes(key);
  const isActive = isDrawerOptionActive(option, list.currentRoute);
  // Pinning affects the looks alone. The aria-current mark and the scrolling into view follow
  // isActive, so a pinned entry is not announced as the current page.
  const isCurrent = isActive || option.pinnedActive === true;
  // An open group leaves the highlight to its entry.
  const isFilled = isCurrent && !isOpen && !option.flushHighlight;
  // A static label keeps the neutral text colour even when current; its icon still takes the
  // primary one.
  const color = isCurrent && !staticLabel ? colors.primary : colors.neutralStrong;
  // Beside it, large text would break the label in the middle of a word.
  const codeBelow = useUiDensity().stackTitleAndPrice && Boolean(subLabel) && !compact;
  const isShort = useIsShortWindow();
  // Later styles win, so low and centred must come after entry to replace its minimum height and
  // side paddings. With whole, the row claims the full line and the store code wraps below it.
  const row = [
    styles.entry,
    compact && isShort && styles.low,
    compact && styles.centred,
    codeBelow && styles.whole,
    isFilled && { backgroundColor: colors.primarySoft },
  ];

  const content = (
    <>
      <NavIcon
        option={option}
        isCurrent={isCurrent}
        size={isChild ? 18 : 22}
        color={isCurrent ? colors.primary : colors.neutral}
      />
      {compact ? null : (
        <View style={styles.texts}>
          <Text style={[styles.label, isChild && styles.childLabel, staticLabel && styles.name, { color }]}>
            {label}
          </Text>
          {list.showDescriptions && option.description ? (
            <Text style={[styles.small, { color: colors.neutral }]}>{option.description}</Text>
          ) : null}
        </View>
      )}
      <CountBadge count={option.badgeCount} isWarning={isInventoryAlertNavKey(key)} style={compact && styles.corner} />
      {isGroup && !compact ? (
        <Icon name={isOpen ? 'chevron-up' : 'chevron-down'} size={16} color={colors.neutral} />
      ) : null}
    </>
  );

  // Open around the current page, a group leaves the place to that entry. Among icons alone it stands for it.
  const opens = isGroup && !compact;
  // In the full drawer, a group opened while the route is elsewhere asks to be in view itself, and
  // a closed group does not ask even around the current page. With isOpen and isActive both true,
  // the group passes false and its active child passes true.
  const place = useInViewWhile(opens ? isOpen && !isActive : isActive);
  return (
    <View ref={place} collapsable={false}>
      <View style={[styles.line, codeBelow && styles.wraps]}>
        {staticLabel && !list.canAccessMerchantHome ? (
          compact ? null : (
            <View style={row}>{content}</View>
          )
        ) : (
          <Pressable
            role={isGroup ? 'button' : 'link'}
            accessibilityLabel={staticLabel ? `${label}, Control Centre` : label}
            accessibilityState={isGroup ? { expanded: isOpen } : undefined}
            aria-current={isActive && !opens ? 'page' : undefined}
            onPress={(event) => list.onChoose(option, event)}
            style={({ pressed, hovered }) => [(pressed || hovered) && rowHighlight(colors), row]}
          >
            {content}
          </Pressable>
        )}
        {subLabel && !compact ? (
          <View style={codeBelow && styles.below}>
            <StoreCode code={subLabel} />
          </View>
        ) : null}
      </View>
      {isOpen ? (
        <View style={[styles.children, { borderColor: colors.surfaceBorder }]}>
          {children.map((child) => (
            <DrawerEntry key={child.key} option={child} list={list} isChild />
          ))}
        </View>
      ) : null}
    </View>
  );
}

/**
 * Blank text ends here without a toast. The clipboard module is loaded only on a press, and the
 * one catch covers a failed load as well as a failed write; both become false and lead to the
 * error toast.
 */
async function copyStoreCode(text: string): Promise<void> {
  const code = text.trim();
  if (!code) return;
  const isCopied = await import('expo-clipboard').then(({ setStringAsync }) => setStringAsync(code)).catch(() => false);
  if (isCopied) showSuccessToast('Store code copied');
  else showErrorToast('Could not copy store code');
}

/**
 * It stands next to the entry's Pressable, not inside it, so copying the code does not also choose
 * the option.
 */
function StoreCode({ code }: { code: string }) {
  const colors = useThemeColor();
  return (
    <Pressable
      role="button"
      accessibilityLabel={`Copy store code ${code}`}
      onPress={() => void copyStoreCode(code)}
      style={({ pressed, hovered }) => [styles.code, (pressed || hovered) && rowHighlight(colors)]}
    >
      <Text style={[styles.small, { color: colors.neutral }]}>{code}</Text>
      <Icon name="copy-outline" size={14} color={colors.neutral} />
    </Pressable>
  );
}

/**
 * Shared by entries and the store code, so both keep the height of a touch target. The const
 * assertion keeps 'row' and 'center' as literals, which the style types require.
 */
const ROW = {
  flexDirection: 'row',
  alignItems: 'center',
  minHeight: TOUCH_TARGET,
  borderRadius: KIT_RADIUS.control,
} as const;

/**
 * Some offsets follow from the entry's own: its padding of 12, the icon's 22 and the gap of 12 put
 * the label at 46. A code below starts at 42 and adds its own padding of 4, so it lines up with
 * the label. The children's border at 22 runs under the middle of the icon, at 12 + 11 = 23.
 * Change these together.
 */
const styles = StyleSheet.create({
  line: { flexDirection: 'row' },
  wraps: { flexWrap: 'wrap' },
  whole: { flexBasis: '100%' },
  below: { marginLeft: 42 },
  entry: { ...ROW, flex: 1, gap: 12, paddingLeft: 12, paddingRight: 8, paddingVertical: 4 },
  low: { minHeight: 38 },
  centred: { justifyContent: 'center', paddingLeft: 0, paddingRight: 0 },
  texts: { flex: 1 },
  label: { fontSize: FONT_SIZE.md, fontWeight: '600' },
  childLabel: { fontSize: FONT_SIZE.sm, fontWeight: '500' },
  name: { fontWeight: '700' },
  small: { fontSize: 12, fontWeight: '400' },
  corner: { position: 'absolute', top: 0, right: 0 },
  children: { marginLeft: 22, paddingLeft: 8, borderLeftWidth: 1 },
  code: { ...ROW, gap: 4, paddingHorizontal: 4 },
});
