/*
 * Draws one labelled input for each field of a specification and reports edits by the field's key.
 * The values belong to the caller: an input turns a press or a text into a value, passes it up and
 * shows what comes back through the props. The field's kind picks the control, with a text input
 * for whatever has no control of its own. Just the text input keeps state, namely the text as it
 * was typed.
 */
import { useState } from 'react';
import { View } from 'react-native';
import { DatePickerField } from '@/components/dates/DatePickerField';
import { FilterChip, TextField } from '@/components/kit';
import { Toggle } from '@/components/kit/Toggle';
import { type SpecField, type SpecValues, specFieldKind, typedSpecValue } from '@/lib/catalog/taxonomy/spec-form';
import { useThemeColor } from '@/theme/theme-store';
import { Hint, layout, Strong } from '../parts';

interface DynamicSpecFormProps {
  fields: readonly SpecField[];
  /**
   * Values and errors are both looked up by a field's key, so keys have to be unique within the
   * form.
   */
  values: SpecValues;
  onChange(key: string, value: unknown): void;
  errors?: Record<string, string>;
}

/** The details that a category asks of its products. */
export function DynamicSpecForm({ fields, values, onChange, errors }: DynamicSpecFormProps) {
  const danger = { color: useThemeColor().danger };
  return (
    <View style={layout.stack}>
      {fields.map((field) => (
        <View key={field.id ?? field.key} style={layout.tight}>
          <Strong>
            {field.label}
            {field.is_required ? <Strong style={danger}> *</Strong> : null}
            {field.unit ? ` (${field.unit})` : null}
          </Strong>
          <SpecInput field={field} value={values[field.key]} onChange={(value) => onChange(field.key, value)} />
          {field.help_text ? <Hint>{field.help_text}</Hint> : null}
          {errors?.[field.key] ? <Hint style={danger}>{errors[field.key]}</Hint> : null}
        </View>
      ))}
    </View>
  );
}

interface SpecInputProps {
  field: SpecField;
  value: unknown;
  onChange(value: unknown): void;
}

function SpecInput({ field, value, onChange }: SpecInputProps) {
  const kind = specFieldKind(field);
  // A value not yet set shows as off, but nothing is reported until the toggle is used.
  if (kind === 'boolean') return <Toggle accessibilityLabel={field.label} value={Boolean(value)} onChange={onChange} />;
  if (kind === 'date') {
    // Anything but a string, such as a value not yet set, leaves the date empty.
    const day = typeof value === 'string' ? value : '';
    return <DatePickerField value={day} placeholder={field.placeholder || 'YYYY-MM-DD'} onChange={onChange} />;
  }
  // A list or multiselect without options would have nothing to press, so it is typed as text
  // instead.
  if (!field.enum_options || (kind !== 'list' && kind !== 'multiselect')) {
    return <SpecTextInput field={field} value={value} onChange={onChange} />;
  }
  const several: unknown[] = Array.isArray(value) ? value : [];
  // Builds a new array and leaves the caller's alone. With ['a', 'b'], pressing 'a' gives ['b'];
  // pressing it again gives ['b', 'a'], so the order is that of the presses.
  const toggled = (option: string) =>
    several.includes(option) ? several.filter((other) => other !== option) : [...several, option];
  return (
    <View style={layout.wrap}>
      {field.enum_options.map((option) => (
        <FilterChip
          key={option}
          label={option}
          selected={kind === 'list' ? value === option : several.includes(option)}
          onPress={() => onChange(kind === 'list' ? option : toggled(option))}
        />
      ))}
    </View>
  );
}

function SpecTextInput({ field, value, onChange }: SpecInputProps) {
  const kind = specFieldKind(field);
  // "2." reads as 2: what was typed stays in the field, or nobody could go on to "2.5".
  const [typed, setTyped] = useState('');
  // The typed text is shown only while it still parses to the current value. If the caller sets
  // another value, that one replaces it, and null or undefined shows as an empty field. Object.is
  // also matches NaN with itself, which === would not.
  return (
    <TextField
      accessibilityLabel={field.label}
      placeholder={field.placeholder || field.label}
      keyboardType={kind === 'integer' || kind === 'decimal' ? 'numeric' : 'default'}
      value={Object.is(typedSpecValue(kind, typed), value) ? typed : String(value ?? '')}
      onChangeText={(text) => {
        // Both calls take the same text, so the comparison above holds once the caller has stored
        // the value.
        setTyped(text);
        onChange(typedSpecValue(kind, text));
      }}
    />
  );
}
