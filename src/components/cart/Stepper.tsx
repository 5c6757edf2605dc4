/*
 * Shows a quantity between a minus and a plus, and keeps no count of its own. Presses go out
 * through the callbacks, and the figure changes when the parent passes a new quantity. A missing
 * callback switches its control off, which is how a parent marks a limit.
 */
import { type GestureResponderEvent, StyleSheet, View } from 'react-native';
import { Icon, type IconName } from '@/components/base/Icon';
import { Pressable } from '@/components/base/Pressable';
import { AppText } from '@/components/base/Text';
import { formatQuantity } from '@/lib/cart/unit-quantity';
import { OPACITY, touchSlop } from '@/theme/interaction';
import { KIT_RADIUS } from '@/theme/kit-tokens';
import { useThemeColor } from '@/theme/theme-store';

/**
 * Width and height of both buttons, and the least width of the figure. The figure is SIDE + 2 = 38
 * high with a margin of -1 above and below, so it takes 38 - 2 = 36 in the row and still reaches
 * over both borders of 1. Change the border and those numbers together.
 */
const SIDE = 36;

interface StepperProps {
  /** What is counted, as it is read out. */
  name: string;
  quantity: number;
  /**
   * Read out in place of the bare number, so it has to carry the quantity itself.
   */
  quantityLabel: string;
  /** A button without its action is switched off. */
  onDecrease?: () => void;
  onIncrease?: (event: GestureResponderEvent) => void;
  /** A tap on the figure lets it be typed. */
  onEdit?: (event: GestureResponderEvent) => void;
  /** The minus would take the line away. */
  isLastStep?: boolean;
}

export function Stepper({ name, quantity, quantityLabel, onDecrease, onIncrease, onEdit, isLastStep }: StepperProps) {
  const colors = useThemeColor();
  return (
    <View
      style={[styles.stepper, { borderColor: colors.surfaceBorderStrong, backgroundColor: colors.backgroundStrong }]}
    >
      <StepButton
        label={`Decrease ${name}`}
        icon={isLastStep ? 'trash-outline' : 'remove'}
        color={isLastStep ? colors.danger : colors.primary}
        onPress={onDecrease}
      />
      <Pressable
        role="button"
        accessibilityLabel={quantityLabel}
        disabled={!onEdit}
        onPress={onEdit}
        style={styles.figure}
      >
        <AppText weight="semiBold" numberOfLines={1} style={[styles.digits, { color: colors.neutralStrong }]}>
          {formatQuantity(quantity)}
        </AppText>
      </Pressable>
      <StepButton label={`Increase ${name}`} icon="add" color={colors.primary} onPress={onIncrease} />
    </View>
  );
}

interface StepButtonProps {
  label: string;
  icon: IconName;
  color: string;
  onPress?: (event: GestureResponderEvent) => void;
}

/**
 * The icon decides more than the picture: anything but 'add' is passed on as takesBack, so the
 * minus and the trash can count alike, and the trash can is drawn at 17 instead of 20. A new icon
 * for increasing would need its own case here.
 */
function StepButton({ label, icon, color, onPress }: StepButtonProps) {
  return (
    <Pressable
      role="button"
      accessibilityLabel={label}
      takesBack={icon !== 'add'}
      disabled={!onPress}
      hitSlop={touchSlop(SIDE)}
      onPress={onPress}
      style={({ pressed }) => [styles.button, pressed && styles.pressed, !onPress && styles.off]}
    >
      <Icon name={icon} size={icon === 'trash-outline' ? 17 : 20} color={color} />
    </Pressable>
  );
}

const styles = StyleSheet.create({
  stepper: { flexDirection: 'row', alignItems: 'center', borderWidth: 1, borderRadius: KIT_RADIUS.pill },
  button: { width: SIDE, height: SIDE, borderRadius: KIT_RADIUS.pill, alignItems: 'center', justifyContent: 'center' },
  figure: {
    minWidth: SIDE,
    minHeight: SIDE + 2,
    // Over the border, which would swallow a tap that was meant for the tile.
    marginVertical: -1,
    paddingHorizontal: 4,
    alignItems: 'center',
    justifyContent: 'center',
  },
  digits: { fontVariant: ['tabular-nums'] },
  pressed: { opacity: OPACITY.pressedIcon },
  off: { opacity: OPACITY.disabled },
});
