/*
 * Supplies the rows that unit settings are built from: a line that folds out, a labelled switch,
 * and a bordered card around such a switch. Only the folding line has state, namely whether it is
 * open. The switches show the value they are given and report the wanted one, so nothing moves
 * until the parent passes the new value back. Folded contents are unmounted, so whatever state
 * they hold themselves is lost on folding.
 */
import { type ReactNode, useState } from 'react';
import { StyleSheet, View } from 'react-native';
import { Icon, type IconName } from '@/components/base/Icon';
import { Pressable } from '@/components/base/Pressable';
import { Toggle } from '@/components/kit/Toggle';
import { TOUCH_TARGET } from '@/theme/interaction';
import { KIT_RADIUS } from '@/theme/kit-tokens';
import { useThemeColor } from '@/theme/theme-store';
import { Body, Hint, layout } from '../../parts';

interface DisclosureRowProps {
  /**
   * Read out together with the title, so the setting is known without opening the line.
   */
  title: string;
  value: string;
  /** The value is the default one. */
  muted: boolean;
  /**
   * Counts only when the line mounts; afterwards the person's presses decide.
   */
  startsOpen?: boolean;
  children: ReactNode;
}

/** A group of settings, folded into one line that says what they are. */
export function DisclosureRow({ title, value, muted, startsOpen = false, children }: DisclosureRowProps) {
  const colors = useThemeColor();
  const [isOpen, setIsOpen] = useState(startsOpen);
  return (
    <View style={[styles.disclosure, { borderColor: colors.surfaceBorder }]}>
      <Pressable
        role="button"
        accessibilityLabel={`${title}, ${value}`}
        accessibilityState={{ expanded: isOpen }}
        onPress={() => setIsOpen(!isOpen)}
        style={[layout.row, styles.line]}
      >
        <Body weight="medium">{title}</Body>
        <Hint
          numberOfLines={1}
          weight={muted ? 'regular' : 'semiBold'}
          style={[layout.fill, styles.value, !muted && { color: colors.primary }]}
        >
          {value}
        </Hint>
        <Icon name={isOpen ? 'chevron-up' : 'chevron-down'} size={18} color={colors.neutral} />
      </Pressable>
      {isOpen ? <View style={[layout.stack, styles.contents]}>{children}</View> : null}
    </View>
  );
}

interface SwitchRowProps {
  title: string;
  hint?: string;
  /**
   * Falls back to the title. A ChannelOption passes title and hint together, for example "POS. At
   * the till".
   */
  accessibilityLabel?: string;
  value: boolean;
  disabled?: boolean;
  /**
   * Gets the value that is wanted, not the present one.
   */
  onValueChange(value: boolean): void;
}

/**
 * The hint is drawn only when there is one, and the minimum height keeps a row without it large
 * enough to touch.
 */
export function SwitchRow({ title, hint, accessibilityLabel = title, value, disabled, onValueChange }: SwitchRowProps) {
  return (
    <View style={[layout.row, layout.fill, styles.switchRow]}>
      <View style={layout.fill}>
        <Body>{title}</Body>
        {hint ? <Hint>{hint}</Hint> : null}
      </View>
      <Toggle accessibilityLabel={accessibilityLabel} value={value} disabled={disabled} onChange={onValueChange} />
    </View>
  );
}

/** Two of them stand side by side where there is room. */
export function ChannelOption({ icon, ...row }: SwitchRowProps & { icon: IconName }) {
  // A press on the card and one on its switch end in the same onValueChange; the card works out
  // the opposite of the present value itself. Both obey disabled, so neither way gets round a
  // lock.
  const colors = useThemeColor();
  return (
    // Whoever sees it presses anywhere on the card; the keyboard and a screen reader have the switch in it.
    <Pressable
      accessible={false}
      tabIndex={-1}
      disabled={row.disabled}
      onPress={() => row.onValueChange(!row.value)}
      style={[layout.row, styles.channel, { borderColor: colors.surfaceBorder }]}
    >
      <Icon name={icon} size={20} color={row.value ? colors.success : colors.neutral} />
      <SwitchRow {...row} accessibilityLabel={`${row.title}. ${row.hint}`} />
    </Pressable>
  );
}

/**
 * The switch row stands after layout.fill in its style list, so its flexBasis has the last word. A
 * channel card asks for a width of 220 and grows into spare room.
 */
const styles = StyleSheet.create({
  disclosure: { borderTopWidth: 1 },
  line: { minHeight: TOUCH_TARGET },
  switchRow: { minHeight: TOUCH_TARGET, flexBasis: 'auto' },
  value: { textAlign: 'right' },
  contents: { paddingBottom: 12 },
  channel: {
    flexGrow: 1,
    flexBasis: 220,
    paddingHorizontal: 12,
    paddingVertical: 8,
    borderWidth: 1,
    borderRadius: KIT_RADIUS.control,
  },
});
