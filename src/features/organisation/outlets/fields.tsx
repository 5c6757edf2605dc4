/*
 * Draws the parts from which the outlet forms are built: labelled inputs, choices, chips, buttons
 * and the notice for what couldn’t be read. None of them keeps a value. What is typed or chosen
 * comes in through props, and a press or a keystroke goes back through the callback it was given,
 * so the parent has to render again before a choice looks different. All share the one style sheet
 * at the end, with colours from demoHub.
 */
import { router } from 'expo-router';
import type { ReactNode } from 'react';
import { StyleSheet, type TextInputProps, type TextProps, View } from 'react-native';
import { Icon, type IconName } from '@/components/base/Icon';
import { Pressable } from '@/components/base/Pressable';
import { Text } from '@/components/base/Text';
import { DemoInput, DemoLabel, demoHub } from '@/components/organisation/form';
import { OPACITY, TOUCH_TARGET, touchSlop } from '@/theme/interaction';

/**
 * Used three times: as the chip’s minimum height, halved to 18 for its round ends, and in
 * touchSlop for the area that takes a press. A change here keeps the three in step.
 */
const CHIP_HEIGHT = 36;

/**
 * A style is refused because the remaining props are spread last onto the input, where it would
 * replace the taller box of a multiline field.
 */
interface FieldProps extends Omit<TextInputProps, 'style'> {
  /**
   * Stands above the input and is also its accessibility label, unless the caller passes another
   * one.
   */
  label: string;
  /**
   * Shown as text under the input. An empty one draws nothing, and leaves no gap either.
   */
  hint?: string;
  /** Of the amount that is typed. */
  currency?: string | null;
}

/**
 * multiline is taken out of the props because it does two things: it reaches the input, and it
 * picks the minimum height of 88. Everything else, currency included, goes through to DemoInput
 * untouched.
 */
export const Field = ({ label, hint, multiline, ...input }: FieldProps) => (
  <View style={styles.field}>
    <DemoLabel>{label}</DemoLabel>
    <DemoInput accessibilityLabel={label} multiline={multiline} style={multiline && styles.tall} {...input} />
    {hint ? <Hint style={styles.below}>{hint}</Hint> : null}
  </View>
);

/** The kit's follows the device's theme, and would be pale on these cards in the dark. */
export const Hint = ({ style, ...text }: TextProps) => <Text {...text} style={[styles.hint, style]} />;

/**
 * Borrows the title style of a Choice, so that both look alike when they share a card.
 */
export const Strong = ({ children }: { children: ReactNode }) => <Text style={styles.choiceTitle}>{children}</Text>;
export const Amber = ({ children }: { children: ReactNode }) => <Text style={styles.warning}>{children}</Text>;

/** Cards of a form: beside each other where there is room. */
export const CardGrid = ({ children }: { children: ReactNode }) => <View style={styles.grid}>{children}</View>;
/**
 * Each cell asks for 400 and the gap is 16, so two stand side by side from 816 on. At 1000 the 184
 * left over are shared and each gets 492. At 800 they wrap, and a cell alone in its row stops
 * growing at 720. On a narrow phone it shrinks below 400.
 */
export const GridCell = ({ children }: { children: ReactNode }) => <View style={styles.cell}>{children}</View>;

/**
 * The parent says which one is checked and has to keep it to one at a time. Neither Choice nor
 * ChoiceGroup looks at the neighbours.
 */
interface ChoiceProps {
  title: string;
  /**
   * Read out as the accessibility hint as well as shown. Null becomes undefined there.
   */
  description?: string | null;
  checked: boolean;
  /**
   * Also called when the choice is already checked, so the handler must bear being given the same
   * value again.
   */
  onPress: () => void;
  disabled?: boolean;
  icon?: IconName;
}

/** One of several, of which exactly one holds. */
export function Choice({ title, description, checked, onPress, disabled = false, icon }: ChoiceProps) {
  // In the style list the later entry wins: checked recolours the border that choice sets, and
  // disabled comes after pressed, so its opacity is the one that holds.
  return (
    <Pressable
      role="radio"
      accessibilityLabel={title}
      accessibilityHint={description ?? undefined}
      accessibilityState={{ checked, disabled }}
      disabled={disabled}
      onPress={onPress}
      style={({ pressed }) => [
        styles.choice,
        checked && styles.checked,
        pressed && styles.pressed,
        disabled && styles.disabled,
      ]}
    >
      {icon ? <Icon name={icon} size={18} color={checked ? demoHub.brand700 : demoHub.slate500} /> : null}
      <View style={styles.words}>
        <Text style={[styles.choiceTitle, checked && styles.checkedTitle]}>{title}</Text>
        {description ? <Hint>{description}</Hint> : null}
      </View>
      <Icon
        name={checked ? 'radio-button-on' : 'radio-button-off'}
        size={18}
        color={checked ? demoHub.brand600 : demoHub.slate400}
      />
    </Pressable>
  );
}

/**
 * Gives the choices a common name for screen readers and the space between them. It passes nothing
 * down, so each Choice needs its own checked and onPress.
 */
export const ChoiceGroup = ({ label, children }: { label: string; children: ReactNode }) => (
  <View role="radiogroup" aria-label={label} style={styles.choices}>
    {children}
  </View>
);

/**
 * Announced as a button with a selected state, not as a radio: a row of chips needs no group
 * around it, and the chip itself doesn’t prevent two from being selected.
 */
interface HubChipProps {
  label: string;
  selected?: boolean;
  disabled?: boolean;
  onPress: () => void;
}

/** The kit's chip follows the device's theme, and would stand dark on these cards, as if it were chosen. */
export const HubChip = ({ label, selected = false, disabled = false, onPress }: HubChipProps) => (
  <Pressable
    role="button"
    accessibilityState={{ selected, disabled }}
    disabled={disabled}
    hitSlop={touchSlop(CHIP_HEIGHT)}
    onPress={onPress}
    style={({ pressed }) => [
      styles.chip,
      selected && styles.chosenChip,
      pressed && styles.pressed,
      disabled && styles.disabled,
    ]}
  >
    <Text style={[styles.chipLabel, selected && styles.chosenLabel]}>{label}</Text>
  </Pressable>
);

/**
 * Has no busy state of its own. A caller with work under way passes disabled and changes the
 * label, as the connection test does.
 */
interface QuietButtonProps {
  label: string;
  onPress: () => void;
  disabled?: boolean;
  /**
   * Turns only the words red. Border and background stay those of any other quiet button.
   */
  danger?: boolean;
}

/** For what is done inside a card. The one filled button is "Save". */
export const QuietButton = ({ label, onPress, disabled = false, danger = false }: QuietButtonProps) => (
  <Pressable
    role="button"
    accessibilityState={{ disabled }}
    disabled={disabled}
    onPress={onPress}
    style={({ pressed }) => [styles.quiet, pressed && styles.pressed, disabled && styles.disabled]}
  >
    <Text style={[styles.quietLabel, danger && styles.danger]}>{label}</Text>
  </Pressable>
);

/** To where the organisation's own things are made and edited. What is typed here waits behind that page. */
export const SetupLink = ({ tab }: { tab: 'catalog' | 'warehouse' | 'supplier' }) => (
  <QuietButton
    label="Open Setup"
    onPress={() => router.push({ pathname: '/merchant/merchant-hub/assets', params: { tab } })}
  />
);

/** What a part of the form shows that couldn't be read: no default may pass for what holds. */
export const NotRead = ({ onRetry }: { onRetry: () => void }) => (
  <View style={styles.notRead}>
    <Text style={styles.warning}>This couldn’t be read from the server, so it can’t be changed now.</Text>
    <QuietButton label="Try again" onPress={onRetry} />
  </View>
);

/**
 * Entries such as checked, chosenChip and danger hold just what differs from their base style, so
 * they must come after it in a style list. Choices and quiet buttons take their minimum height
 * from TOUCH_TARGET, while chips are lower and make up for it with hitSlop.
 */
const styles = StyleSheet.create({
  hint: { fontSize: 12, fontWeight: '400', lineHeight: 17, color: demoHub.slate500 },
  below: { marginTop: 4 },
  field: { marginBottom: 12 },
  tall: { minHeight: 88, textAlignVertical: 'top' },
  grid: { flexDirection: 'row', flexWrap: 'wrap', alignItems: 'flex-start', gap: 16 },
  cell: { flexGrow: 1, flexShrink: 1, flexBasis: 400, minWidth: 0, maxWidth: 720 },
  choices: { gap: 8 },
  choice: {
    flexDirection: 'row',
    alignItems: 'center',
    gap: 10,
    minHeight: TOUCH_TARGET,
    paddingHorizontal: 12,
    paddingVertical: 8,
    borderWidth: 1,
    borderColor: demoHub.slate200,
    borderRadius: demoHub.radiusLg,
  },
  checked: { borderColor: demoHub.brand600, backgroundColor: demoHub.brand50 },
  words: { flex: 1, minWidth: 0 },
  choiceTitle: { fontSize: 14, fontWeight: '600', color: demoHub.slate800 },
  checkedTitle: { color: demoHub.brand700 },
  pressed: { opacity: OPACITY.pressed },
  disabled: { opacity: OPACITY.disabled },
  chip: {
    justifyContent: 'center',
    minHeight: CHIP_HEIGHT,
    paddingHorizontal: 14,
    borderWidth: 1,
    borderColor: demoHub.slate300,
    borderRadius: CHIP_HEIGHT / 2,
    backgroundColor: demoHub.white,
  },
  chosenChip: { borderColor: demoHub.brand600, backgroundColor: demoHub.brand600 },
  chipLabel: { fontSize: 13, fontWeight: '600', color: demoHub.slate700 },
  chosenLabel: { color: demoHub.white },
  quiet: {
    alignSelf: 'flex-start',
    justifyContent: 'center',
    minHeight: TOUCH_TARGET,
    paddingHorizontal: 14,
    borderWidth: 1,
    borderColor: demoHub.slate300,
    borderRadius: demoHub.radiusLg,
    backgroundColor: demoHub.white,
  },
  quietLabel: { fontSize: 13, fontWeight: '700', color: demoHub.brand700 },
  danger: { color: '#B91C1C' },
  notRead: { alignItems: 'flex-start', gap: 12 },
  warning: { fontSize: 13, fontWeight: '500', lineHeight: 20, color: demoHub.amber800 },
});
