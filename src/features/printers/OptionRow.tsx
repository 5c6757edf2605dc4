/*
 * Draws one selectable line as a radio or a checkbox. It holds no state: the caller passes
 * `selected`, and a press only calls `onPress`, so the mark changes once the caller renders it
 * again.
 */
import { View } from 'react-native';
import { Icon } from '@/components/base/Icon';
import { Pressable } from '@/components/base/Pressable';
import { Hint, Label, layout } from '@/components/printing/parts';
import { OPACITY, TOUCH_TARGET } from '@/theme/interaction';
import { useThemeColor } from '@/theme/theme-store';

interface OptionRowProps {
  kind?: 'radio' | 'checkbox';
  label: string;
  hint?: string;
  selected: boolean;
  onPress: () => void;
}

/**
 * Each pair is ordered off, then on, because the row picks index 0 or 1 from `selected`: a
 * selected checkbox reads `MARKS.checkbox[1]`, which is 'checkbox'.
 */
const MARKS = { radio: ['radio-button-off', 'radio-button-on'], checkbox: ['square-outline', 'checkbox'] } as const;

export function OptionRow({ kind = 'radio', label, hint, selected, onPress }: OptionRowProps) {
  const colors = useThemeColor();
  return (
    <Pressable
      role={kind}
      accessibilityState={{ checked: selected }}
      onPress={onPress}
      style={({ pressed }) => [layout.row, { minHeight: TOUCH_TARGET }, pressed && { opacity: OPACITY.pressed }]}
    >
      <Icon name={MARKS[kind][selected ? 1 : 0]} size={22} color={selected ? colors.primary : colors.neutral} />
      <View style={layout.fill}>
        <Label>{label}</Label>
        {hint ? <Hint>{hint}</Hint> : null}
      </View>
    </Pressable>
  );
}
