import { type CSSProperties, type KeyboardEvent, type SyntheticEvent, useRef, useState } from 'react';
import { StyleSheet, useWindowDimensions, View } from 'react-native';
import { Icon } from '@/components/base/Icon';
import { Text } from '@/components/base/Text';
import { formatAnchorDate } from '@/lib/dates/calendar-date';
import { FIELD_HEIGHT, fieldColors, focusHalo } from '@/theme/interaction';
import { KIT_RADIUS } from '@/theme/kit-tokens';
import { useThemeColor } from '@/theme/theme-store';
import { FONT_SIZE } from '@/theme/type-scale';

/** The browser hangs its calendar under the input, so on wide windows that is this wide, at the field's right end. */
export const WEB_DATE_POPUP_ANCHOR_WIDTH = 304;

const INPUT_CLASS = 'anchored-web-date-input';
const STYLE_ID = 'anchored-web-date-input-style';
const NARROW_BELOW = 600;
const OPENING_KEYS = ['Enter', ' ', 'ArrowDown'];

/** What the browser draws inside a date input can only be hidden by a rule of the page. Dates can still be typed. */
export function ensureAnchoredDateStyles(): void {
  try {
    if (!document.head || document.getElementById(STYLE_ID)) return;
    const part = (name: string) => `.${INPUT_CLASS}::-webkit-${name}`;
    const controls = ['calendar-picker-indicator', 'inner-spin-button', 'clear-button'].map(part).join(', ');
    const style = document.createElement('style');
    style.id = STYLE_ID;
    style.textContent = `${controls} { opacity: 0; display: none; } ${part('datetime-edit')} { opacity: 0; }`;
    document.head.append(style);
  } catch {
    // The field works without it.
  }
}

export interface AnchoredDateFieldProps {
  /** "YYYY-MM-DD", or nothing. */
  value?: string | null;
  /** Called with empty text when the date was cleared. */
  onChange: (ymd: string) => void;
  ariaLabel?: string;
  placeholder?: string;
  min?: string;
  max?: string;
  appearance?: 'field' | 'plain';
  compact?: boolean;
}

/** A date in a browser: its own date input, behind text that reads like the rest of the page. */
export function AnchoredDateField({
  value,
  onChange,
  ariaLabel,
  placeholder = 'Select date',
  min,
  max,
  appearance = 'field',
  compact = false,
}: AnchoredDateFieldProps) {
  ensureAnchoredDateStyles();
  const colors = useThemeColor();
  const isNarrow = useWindowDimensions().width < NARROW_BELOW;
  const input = useRef<HTMLInputElement>(null);
  const [focused, setFocused] = useState(false);
  // Half a date is none yet. Filled in meanwhile, it would go on as another day.
  const [isHalfTyped, setHalfTyped] = useState(false);
  const ymd = isHalfTyped ? '' : value;
  const isPlain = appearance === 'plain';
  const height = compact ? 32 : isPlain ? 36 : FIELD_HEIGHT;
  const shown = formatAnchorDate(ymd);

  const openPicker = () => {
    const field = input.current;
    if (!field) return;
    if (!field.showPicker) {
      field.focus();
      field.click();
      return;
    }
    try {
      field.showPicker();
    } catch {
      // It is open already, or the browser wants another press.
    }
  };
  const onKeyDown = (event: KeyboardEvent) => {
    if (!OPENING_KEYS.includes(event.key)) return;
    event.preventDefault();
    openPicker();
  };
  const onCoverClick = (event: SyntheticEvent) => {
    event.preventDefault();
    openPicker();
  };

  const inputStyle: CSSProperties = {
    ...HIDDEN_INPUT,
    height,
    width: compact || isNarrow ? '100%' : WEB_DATE_POPUP_ANCHOR_WIDTH,
    opacity: isNarrow ? 0 : 1,
  };
  return (
    <View
      style={[
        styles.box,
        { height },
        !isPlain && [styles.field, fieldColors(colors)],
        focused && [{ borderColor: colors.primary }, focusHalo(colors)],
      ]}
    >
      <View aria-hidden style={[styles.over, compact ? styles.compactText : styles.text]}>
        <Text
          numberOfLines={1}
          style={{
            color: shown ? colors.neutralStrong : colors.neutral,
            fontSize: compact ? FONT_SIZE.sm : FONT_SIZE.md,
            fontWeight: isPlain ? '600' : '400',
          }}
        >
          {shown || placeholder}
        </Text>
      </View>
      <View style={[styles.over, { right: compact ? 2 : 12 }]}>
        <Icon name="calendar-outline" size={compact ? 14 : 18} color={colors.neutral} />
      </View>
      <input
        ref={input}
        type="date"
        className={INPUT_CLASS}
        aria-label={ariaLabel}
        value={ymd ?? ''}
        min={min}
        max={max}
        onChange={(event) => {
          setHalfTyped(!event.target.value);
          onChange(event.target.value);
        }}
        onKeyDown={onKeyDown}
        onFocus={() => setFocused(true)}
        onBlur={() => {
          setFocused(false);
          setHalfTyped(false);
          // Of "12/28/26" the browser makes the year 26.
          if (ymd && /^00[1-9]/.test(ymd)) onChange(`20${ymd.slice(2)}`);
        }}
        style={inputStyle}
      />
      <button type="button" tabIndex={-1} aria-hidden onPointerDown={openPicker} onClick={onCoverClick} style={COVER} />
    </View>
  );
}

const HIDDEN_INPUT: CSSProperties = {
  position: 'absolute',
  top: 0,
  right: 0,
  maxWidth: '100%',
  margin: 0,
  padding: 0,
  border: 0,
  outline: 'none',
  appearance: 'none',
  background: 'transparent',
  color: 'transparent',
  fontSize: 0,
  pointerEvents: 'none',
};

const COVER: CSSProperties = {
  position: 'absolute',
  inset: 0,
  width: '100%',
  height: '100%',
  margin: 0,
  padding: 0,
  border: 0,
  background: 'transparent',
  cursor: 'pointer',
};

const styles = StyleSheet.create({
  box: { position: 'relative', flexDirection: 'row', width: '100%' },
  field: { borderWidth: 1, borderRadius: KIT_RADIUS.control },
  over: { position: 'absolute', top: 0, bottom: 0, justifyContent: 'center', pointerEvents: 'none' },
  text: { left: 12, right: 36 },
  compactText: { left: 4, right: 22 },
});
