/*
 * Shows the levels of a plan as a group of radio chips with a label above. The caller owns the
 * choice: a press reports a key through `onSelect`, and the chip lights up once that key comes
 * back as `selected`. A chosen key that the plan lacks turns into an alert below the chips.
 */
import { StyleSheet, View } from 'react-native';
import { Pressable } from '@/components/base/Pressable';
import { Text } from '@/components/base/Text';
import { OPACITY, touchSlop } from '@/theme/interaction';
import { useThemeColor } from '@/theme/theme-store';
import { FONT_SIZE } from '@/theme/type-scale';
import { useWorkbenchStyles } from './styles';
import { useIsWide } from './wide';

interface UnitChoiceProps {
  label: string;
  plan: readonly { key: string; name: string }[];
  /**
   * A key of `plan`, or nothing while no level is chosen.
   */
  selected?: string;
  onSelect: (key: string) => void;
  disabled?: boolean;
}

/** Which level of a pack an amount is for. */
export function UnitChoice({ label, plan, selected, onSelect, disabled = false }: UnitChoiceProps) {
  const colors = useThemeColor();
  const styles = useWorkbenchStyles();
  // Chips are lower in a wide window. The same number goes to `touchSlop`, so the pressable margin
  // follows the height that is drawn.
  const minHeight = useIsWide() ? 32 : 44;
  // With 'box' selected and a plan of 'piece' and 'case' no chip is on, so the alert asks for a
  // new choice. Nothing selected doesn't count as lost.
  const isLost = Boolean(selected) && !plan.some(({ key }) => key === selected);
  return (
    <View style={own.stack}>
      <Text style={styles.muted}>{label}</Text>
      <View role="radiogroup" aria-label={label} style={styles.wrap}>
        {plan.map(({ key, name }) => {
          const isOn = selected === key;
          return (
            <Pressable
              key={key}
              role="radio"
              accessibilityLabel={`${label} ${name}`}
              accessibilityState={{ checked: isOn, disabled }}
              disabled={disabled}
              hitSlop={touchSlop(minHeight)}
              onPress={() => onSelect(key)}
              style={({ pressed }) => [
                own.chip,
                { minHeight, borderColor: colors.surfaceBorder, backgroundColor: colors.surface },
                isOn && { borderColor: colors.primary, backgroundColor: colors.primarySoft },
                pressed && own.pressed,
              ]}
            >
              <Text style={[own.name, { color: isOn ? colors.primary : colors.neutralStrong }]}>{name}</Text>
            </Pressable>
          );
        })}
      </View>
      {isLost ? (
        <Text role="alert" style={[styles.muted, { color: colors.danger }]}>
          Choose a unit from these levels.
        </Text>
      ) : null}
    </View>
  );
}

const own = StyleSheet.create({
  stack: { gap: 4 },
  chip: { justifyContent: 'center', paddingHorizontal: 12, borderWidth: 1, borderRadius: 8 },
  name: { fontSize: FONT_SIZE.sm, fontWeight: '600' },
  pressed: { opacity: OPACITY.pressed },
});
