/*
 * Shows a day as a button, and mounts the platform's picker while one is being chosen. Pressing
 * the button sets `isPicking`; a picked day or a dismissal clears it, and only a picked day
 * reaches `onChange`. The value stays with the owner as text, and is turned into a `Date` for the
 * picker and back again.
 */
import DateTimePicker from '@react-native-community/datetimepicker';
import { useState } from 'react';
import { StyleSheet } from 'react-native';
import { Icon } from '@/components/base/Icon';
import { Pressable } from '@/components/base/Pressable';
import { Text } from '@/components/base/Text';
import { calendarYmd, dateFromYmdOrToday } from '@/lib/dates/calendar-date';
import { OPACITY } from '@/theme/interaction';
import { useThemeColor } from '@/theme/theme-store';
import { FONT_SIZE } from '@/theme/type-scale';
import { type DatePickerFieldProps, LabelledDate } from './date-field-label';

export type { DatePickerFieldProps } from './date-field-label';

/**
 * An absent or empty limit stays undefined, which leaves that side of the calendar open.
 */
const limit = (ymd?: string) => (ymd ? dateFromYmdOrToday(ymd) : undefined);

/** A labelled date that opens the platform's picker. */
export function DatePickerField({ value, onChange, label, placeholder, min, max }: DatePickerFieldProps) {
  const colors = useThemeColor();
  const [isPicking, setIsPicking] = useState(false);
  return (
    <LabelledDate label={label}>
      <Pressable
        role="button"
        accessibilityLabel={label}
        onPress={() => setIsPicking(true)}
        style={({ pressed }) => [
          styles.button,
          { borderColor: colors.surfaceBorder, backgroundColor: colors.surface },
          pressed && styles.pressed,
        ]}
      >
        <Text numberOfLines={1} style={[styles.text, { color: value ? colors.neutralStrong : colors.neutral }]}>
          {value || placeholder || 'Select Date'}
        </Text>
        <Icon name="calendar-outline" size={18} color={colors.neutral} />
      </Pressable>
      {isPicking ? (
        <DateTimePicker
          mode="date"
          display="default"
          value={dateFromYmdOrToday(value)}
          minimumDate={limit(min)}
          maximumDate={limit(max)}
          onValueChange={(_event, date) => {
            // The mounted element is the open picker, so it has to go with the first day picked
            // and not stay through the redraw that `onChange` brings.
            setIsPicking(false);
            // The day is that of the local clock: 9 January 2025, 08:05 gives "2025-01-09".
            // `toISOString` would take the UTC day, which can be a neighbouring one.
            onChange(calendarYmd(date));
          }}
          onDismiss={() => setIsPicking(false)}
        />
      ) : null}
    </LabelledDate>
  );
}

const styles = StyleSheet.create({
  button: {
    flexDirection: 'row',
    alignItems: 'center',
    justifyContent: 'space-between',
    gap: 8,
    minHeight: 44,
    paddingHorizontal: 12,
    borderWidth: 1,
    borderRadius: 8,
  },
  text: { flexShrink: 1, fontSize: FONT_SIZE.md, fontWeight: '400' },
  pressed: { opacity: OPACITY.pressed },
});
