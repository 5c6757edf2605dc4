/*
 * Edits a phone number as two parts, a country with its dial code and a national number, both held
 * by the caller in one `PhoneValue`. Typed text goes through `type`, which may change the country
 * as well as the number; a pick from the sheet goes through `choose`, which changes the country
 * alone. Local state holds the raw text of an entry that begins with an international prefix, and
 * it is shown ahead of the caller's number until blur, a pick or other text clears it.
 */
import { useState } from 'react';
import { FlatList, StyleSheet, View } from 'react-native';
import { Icon } from '@/components/base/Icon';
import { Pressable } from '@/components/base/Pressable';
import { AppText } from '@/components/base/Text';
import { COUNTRY_DIAL_CODES, type DialCountry } from '@/lib/countries/country-dial-codes';
import {
  formatPhoneForDisplay,
  normalizePhoneDigits,
  type PhoneValue,
  parseE164,
  phoneExample,
  phoneValueFromTypedText,
  toE164,
} from '@/lib/countries/phone';
import { textSearch } from '@/lib/values/fold';
import { KIT_RADIUS } from '@/theme/kit-tokens';
import { useThemeColor } from '@/theme/theme-store';
import { LinkRow } from './LinkRow';
import { Sheet } from './Sheet';
import { TextField, type TextFieldProps } from './TextField';
import { Hint } from './Words';

interface PhoneNumberFieldProps
  extends Pick<
    TextFieldProps,
    'label' | 'accessibilityLabel' | 'placeholder' | 'error' | 'editable' | 'autoFocus' | 'onSubmitEditing'
  > {
  value: PhoneValue;
  onChange: (value: PhoneValue) => void;
  /** Shows below the field how the whole number will be dialled. */
  showPreview?: boolean;
}

/** A country's dial code and the rest of the number. A number that is pasted with its code brings its country. */
export function PhoneNumberField({
  value,
  onChange,
  label,
  error,
  showPreview = false,
  ...field
}: PhoneNumberFieldProps) {
  const colors = useThemeColor();
  const [isChoosing, setIsChoosing] = useState(false);
  // "+2" is no dial code yet: what begins like one stays in the field as it was typed.
  const [international, setInternational] = useState<string | null>(null);

  const type = (text: string) => {
    // Parsed against the present value, so the result can carry another country than the one
    // chosen so far.
    const next = phoneValueFromTypedText(value, text);
    // Looks for a plus sign or two zeros after optional spaces: "+49" and "0049" count as
    // international, "049" doesn't.
    const isInternational = /^\s*(\+|00)/.test(text);
    setInternational(isInternational ? text : null);
    // A code without its plus sign is taken off as well, else it would be dialled twice.
    const hadCode = next.nationalNumber !== normalizePhoneDigits(text);
    // Plain national text is stored as it was typed, with its spaces and dashes. If "171 234"
    // comes to 171234 both from the parser and from the digits alone, no code was taken off and
    // "171 234" is kept. If the two differ, the parsed value is used.
    onChange(isInternational || hadCode ? next : { ...value, nationalNumber: text });
  };
  // The national number stays and only the country changes. The raw international text has to go,
  // else the field would still show the old code in front of the number.
  const choose = ({ countryCode, dialCode }: DialCountry) => {
    setIsChoosing(false);
    setInternational(null);
    onChange({ ...value, countryCode, dialCode });
  };
  // Needs a digit from 1 to 9, so an empty number or one of zeros alone gives no preview. The hint
  // then holds a single space, which keeps its line in place so the layout doesn't jump at the
  // first digit.
  const preview =
    showPreview && /[1-9]/.test(value.nationalNumber) ? formatPhoneForDisplay(parseE164(toE164(value))) : '';

  // `field` is spread after the defaults, so a caller's placeholder or spoken label wins over
  // them. `value` and the handlers come after it and can't be replaced. The label is drawn here,
  // as it stands over both the code button and the input.
  return (
    <View style={styles.column}>
      {label ? (
        <AppText weight="semiBold" style={{ color: colors.neutralStrong }}>
          {label}
        </AppText>
      ) : null}
      <View style={styles.row}>
        <Pressable
          role="button"
          accessibilityLabel={`Country code ${value.dialCode}`}
          disabled={field.editable === false}
          onPress={() => setIsChoosing(true)}
          style={[styles.code, { backgroundColor: colors.surfaceMuted, borderColor: colors.surfaceBorder }]}
        >
          <AppText weight="semiBold" style={{ color: colors.neutralStrong }}>
            {value.dialCode}
          </AppText>
          <Icon name="chevron-down" size={16} color={colors.neutral} />
        </Pressable>
        <TextField
          accessibilityLabel={label}
          placeholder={phoneExample(value.countryCode)}
          inputMode="tel"
          autoComplete="tel-national"
          {...field}
          value={international ?? value.nationalNumber}
          onChangeText={type}
          onBlur={() => setInternational(null)}
          error={error}
          containerStyle={styles.number}
        />
      </View>
      {showPreview && !error ? <Hint>{preview || ' '}</Hint> : null}
      <Sheet visible={isChoosing} onClose={() => setIsChoosing(false)} title="Country code">
        <DialCodeList onChoose={choose} />
      </Sheet>
    </View>
  );
}

function DialCodeList({ onChoose }: { onChoose: (country: DialCountry) => void }) {
  const [query, setQuery] = useState('');
  const isFound = textSearch(query);
  // Name and dial code are joined into one text, so a query can match either of them.
  const countries = COUNTRY_DIAL_CODES.filter(({ name, dialCode }) => isFound(`${name} ${dialCode}`));
  // The key is the country code because some countries share a dial code, as the United States and
  // Canada share +1.
  return (
    <View style={styles.column}>
      <TextField
        accessibilityLabel="Search countries"
        placeholder="Search countries"
        value={query}
        onChangeText={setQuery}
        clearable
      />
      <FlatList
        data={countries}
        keyExtractor={({ countryCode }) => countryCode}
        keyboardShouldPersistTaps="handled"
        style={styles.list}
        contentContainerStyle={styles.rows}
        renderItem={({ item }) => <LinkRow label={item.name} figure={item.dialCode} onPress={() => onChoose(item)} />}
      />
    </View>
  );
}

/**
 * The fixed height of 320 keeps the list from shrinking as a search leaves fewer rows. The padding
 * of 8 in `rows` makes up for the margin of -8 that a `LinkRow` has, which would otherwise reach
 * past the list's edges.
 */
const styles = StyleSheet.create({
  column: { gap: 8 },
  row: { flexDirection: 'row', alignItems: 'flex-start', gap: 8 },
  code: {
    flexDirection: 'row',
    alignItems: 'center',
    gap: 4,
    minHeight: 48,
    paddingHorizontal: 10,
    paddingVertical: 12,
    borderWidth: 1,
    borderRadius: KIT_RADIUS.control,
  },
  number: { flex: 1 },
  list: { height: 320, flexGrow: 0 },
  rows: { paddingHorizontal: 8 },
});
