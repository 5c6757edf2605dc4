/*
 * Draws the register's top bar: drawer button, product search, printer state, paused sales and an
 * offline mark. The search text belongs to the caller, and the field passes each change up. While
 * the register is in front, unlocked and takesKeys is set, a letter or digit typed anywhere moves
 * the focus into the field. The header itself can hold the focus, which it takes when a paused
 * sale is resumed.
 */
import { StatusBar } from 'expo-status-bar';
import { useLayoutEffect, useRef, useState } from 'react';
import { Platform, StyleSheet, View } from 'react-native';
import { Icon } from '@/components/base/Icon';
import { Text } from '@/components/base/Text';
import { TextInput } from '@/components/base/TextInput';
import { useIsInFront } from '@/components/data';
import { IconButton } from '@/components/kit/IconButton';
import { useShortcut } from '@/components/shortcuts';
import { useNetworkStatus } from '@/components/status/use-network-status';
import { useDrawer } from '@/components/workspace/drawer';
import { WorkspaceStatusGlyph } from '@/components/workspace/WorkspaceStatusGlyph';
import { enterPage } from '@/platform/screen/focus';
import { watchKeyPresses } from '@/platform/screen/key-presses';
import { useSessionLockStore } from '@/stores/session-lock-store';
import { FONT_WEIGHT } from '@/theme/font-presets';
import { TOUCH_TARGET } from '@/theme/interaction';
import { KIT_RADIUS } from '@/theme/kit-tokens';
import { useResponsive } from '@/theme/responsive';
import { useTopBarPadding } from '@/theme/safe-area';
import { useThemeColor } from '@/theme/theme-store';
import { useTypeScale } from '@/theme/use-type-scale';
import { useHeaderLook } from './header-look';
import { ParkedTillPopover } from './ParkedTillPopover';
import { PrinterStatusIndicator } from './PrinterStatusIndicator';

interface SearchProps {
  search: string;
  onSearch: (text: string) => void;
  /** Enter, with which a counter's scanner ends its code. */
  onSubmit: (text: string, leaveField: () => void) => void;
  /**
   * Opens from the barcode button, which gives way to the clear button as soon as the field has
   * text.
   */
  onScan: () => void;
  /** What is typed anywhere on the register goes into the field. */
  takesKeys: boolean;
}

/**
 * The search props pass through to ProductSearch unchanged, except takesKeys, which is narrowed
 * here: the caller's wish holds only while this screen is in front and the session is not locked.
 */
export function RegisterHeader({ currencyCode, ...search }: SearchProps & { currencyCode: string }) {
  const look = useHeaderLook();
  const { openDrawer } = useDrawer();
  const paddingTop = useTopBarPadding(12);
  const isInFront = useIsInFront();
  // A passcode must never end up in the search.
  const isLocked = useSessionLockStore((lock) => lock.isLocked);
  // The target for the focus after a resume. A tabIndex of -1 lets code focus the header but keeps
  // it out of the Tab order.
  const header = useRef<View>(null);
  return (
    <View ref={header} tabIndex={-1} style={[styles.header, { paddingTop, backgroundColor: look.background }]}>
      {isInFront ? <StatusBar style="light" /> : null}
      <IconButton label="Open app drawer" icon="menu" onPress={openDrawer} {...look.button}>
        <WorkspaceStatusGlyph variant="badge" />
      </IconButton>
      <ProductSearch {...search} takesKeys={search.takesKeys && isInFront && !isLocked} />
      <PrinterStatusIndicator />
      <ParkedTillPopover currencyCode={currencyCode} onResume={() => enterPage(header.current)} />
      <OfflinePill />
    </View>
  );
}

/**
 * The value is controlled from outside. The only state here is isFocused, which colours the
 * border. The border is there in both states, just transparent without focus, so the field doesn't
 * change its size.
 */
function ProductSearch({ search, onSearch, onSubmit, onScan, takesKeys }: SearchProps) {
  const colors = useThemeColor();
  const fontSize = useTypeScale().md;
  // Shared by the shortcuts and the key watcher, which all move the focus without a new render.
  const field = useRef<TextInput>(null);
  const [isFocused, setIsFocused] = useState(false);

  useShortcut('focusSearch', () => field.current?.focus());
  // Out of the field, so that the other shortcuts act again.
  useShortcut('clearSearchOrBack', () => {
    // The text has to be emptied through the caller, as the field only shows what it is given.
    onSearch('');
    field.current?.blur();
  });

  // After a tap the focus is on a tile, and a scanner's Enter would press that again. Before it is painted: a word that is
  // typed as soon as the register shows would lack its first letter.
  useLayoutEffect(() => {
    // With takesKeys off nothing is watched. When it changes, the effect runs again and the
    // earlier watch ends through its cleanup.
    if (!takesKeys) return;
    const onDown = (key: string) => {
      // Matches a key name of exactly one letter or digit in any script: "a", "é" and "7" move the
      // focus, while "Enter", "F1" and a space don't. Were Enter to match, it would no longer
      // reach the control that has the focus.
      if (/^[\p{L}\d]$/u.test(key)) field.current?.focus();
      // Only the focus moves here. It happens while the key goes down, so the browser then puts
      // the character into the field by itself.
      return false;
    };
    // The watch's own stop function is returned as the effect's cleanup, so no listener outlives
    // the header.
    return watchKeyPresses({ place: field.current, onDown, onUp: () => {} });
  }, [takesKeys]);

  return (
    <View
      style={[
        styles.search,
        { backgroundColor: colors.surface, borderColor: isFocused ? colors.brandSky : 'transparent' },
      ]}
    >
      <Icon name="search" size={18} color={colors.neutral} />
      <TextInput
        ref={field}
        role="searchbox"
        accessibilityLabel="Search products"
        placeholder="search"
        placeholderTextColor={colors.neutral}
        inputMode="search"
        autoCapitalize="none"
        autoCorrect={false}
        selectTextOnFocus
        blurOnSubmit={false}
        value={search}
        onChangeText={onSearch}
        onSubmitEditing={({ nativeEvent, target }) =>
          onSubmit(nativeEvent.text, () => {
            // The next Enter then goes on to the checkout. A phone's own build has no such keys.
            if (Platform.OS === 'web' && target instanceof HTMLInputElement && !target.value) target.blur();
          })
        }
        onFocus={() => setIsFocused(true)}
        onBlur={() => setIsFocused(false)}
        style={[styles.input, { color: colors.neutralStrong, fontSize }]}
      />
      {search ? (
        <IconButton
          key="clear"
          label="Clear search"
          icon="close-circle"
          side={40}
          color={colors.neutral}
          onPress={() => onSearch('')}
        />
      ) : (
        <IconButton
          key="scan"
          label="Scan barcode"
          icon="barcode-outline"
          side={40}
          color={colors.primary}
          onPress={onScan}
        />
      )}
    </View>
  );
}

/** On a phone it hangs from the header's edge, and takes nothing from the field. */
function OfflinePill() {
  const colors = useThemeColor();
  const { isMobile } = useResponsive();
  const { isOnline } = useNetworkStatus();
  if (isOnline) return null;
  // On a wide screen by day the pill lies on the brand's colour and takes a see-through white. On
  // a phone it hangs over the edge, partly above other content, and by night the header is dark,
  // so both need the warning colours with a surface of their own.
  const isOnBrand = colors.mode === 'light' && !isMobile;
  const look = isOnBrand
    ? { backgroundColor: 'rgba(255,255,255,0.2)', borderColor: 'transparent' }
    : { backgroundColor: colors.warningSurface, borderColor: colors.warning };
  return (
    <View role="status" style={[styles.pill, look, isMobile && styles.hanging]}>
      <Text style={[styles.offline, { color: isOnBrand ? colors.primaryOnSurface : colors.warningStrong }]}>
        OFFLINE
      </Text>
    </View>
  );
}

const styles = StyleSheet.create({
  header: {
    flexDirection: 'row',
    alignItems: 'center',
    gap: 8,
    paddingHorizontal: 16,
    paddingBottom: 12,
    zIndex: 1,
    outlineOffset: -3,
  },
  search: {
    flex: 1,
    minWidth: 0,
    flexDirection: 'row',
    alignItems: 'center',
    minHeight: TOUCH_TARGET,
    paddingLeft: 10,
    borderWidth: 2,
    borderRadius: KIT_RADIUS.control,
  },
  input: {
    flex: 1,
    minWidth: 0,
    alignSelf: 'stretch',
    paddingLeft: 8,
    paddingVertical: 0,
    fontFamily: FONT_WEIGHT.regular,
    outlineWidth: 0,
  },
  pill: { paddingHorizontal: 8, paddingVertical: 2, borderWidth: 1, borderRadius: KIT_RADIUS.pill },
  // In the gap between the search and what comes below it.
  hanging: { position: 'absolute', right: 16, bottom: -7 },
  offline: { fontSize: 11, fontWeight: '700', letterSpacing: 0.4 },
});
