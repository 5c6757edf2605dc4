/*
 * Lays out text fields, passwords, selects and date fields in their various states. Some samples
 * are live: their value sits in local state and changes as they are used. The others get a fixed
 * value, with an empty handler or none, which holds them in the one state they are there to show,
 * such as an error or a locked field.
 */
import { useState } from 'react';
import { Platform } from 'react-native';
import { AnchoredDateField, DatePickerField, IntervalSelect } from '@/components/dates';
import { AnimatedInfield, NewPasswordFields, PasswordField, TextField } from '@/components/kit';
import { FilterSelect } from '@/components/kit/FilterSelect';
import { SearchField } from '@/components/report';
import { INTERVAL_SELECT_STANDARD_IDS, intervalSelectOptions } from '@/lib/dates/interval-select';
import { Row, Section } from './Section';

/**
 * Shared by three selects with different fixed or live values. The value 'all' stands for no
 * filter, and the live select counts as active for anything else.
 */
const STOCK = [
  { value: 'all', label: 'All' },
  { value: 'low', label: 'Low stock' },
  { value: 'out', label: 'Out of stock' },
];

/**
 * The two anchored date fields are drawn on the web only; on other platforms the null leaves
 * nothing in their place.
 */
export function InputSections() {
  const [text, setText] = useState('Ama Mensah');
  const [password, setPassword] = useState('');
  // The two start out different, so the pair opens in its mismatch state. Each handler copies the
  // other half from the current render, since the setter replaces the whole object.
  const [passwords, setPasswords] = useState({ first: 'kenkey-and-fish', second: 'kenkey' });
  // Starts on 'low' so that the select opens as active; choosing 'all' makes stock !== 'all' false
  // and turns that off.
  const [stock, setStock] = useState('low');
  // The setter hides the global timer function of the same name inside this component.
  const [interval, setInterval] = useState('thisWeek');
  // One date feeds the start date field and, on the web, both anchored fields, so a change in one
  // shows in all of them. It is year, month, day text.
  const [date, setDate] = useState('2025-03-05');
  return (
    <>
      <Section title="Text fields">
        <TextField label="Customer name" value={text} onChangeText={setText} clearable />
        <TextField label="Phone number" value="024 123" error="This number is too short." keyboardType="phone-pad" />
        <TextField label="Outlet code" value="OSU-01" editable={false} />
        <TextField label="Note" placeholder="What the customer asked for" />
        <SearchField value="" onChangeText={() => {}} placeholder="Search products" />
        <SearchField value="Rice" onChangeText={() => {}} appearance="soft" />
      </Section>

      <Section title="Fields with the label inside">
        <AnimatedInfield label="Quantity" value="24" />
        <AnimatedInfield label="Reason" />
        <AnimatedInfield label="Price" value="-5" error="A price can't be below zero." controlSize="md" />
        <AnimatedInfield label="Barcode" value="6030012345678" editable={false} controlSize="sm" />
      </Section>

      <Section title="Passwords">
        <PasswordField value={password} onChangeText={setPassword} />
        <PasswordField label="A weak password" value="password1" onChangeText={() => {}} />
        <NewPasswordFields
          password={passwords.first}
          confirm={passwords.second}
          onPasswordChange={(first) => setPasswords({ ...passwords, first })}
          onConfirmChange={(second) => setPasswords({ ...passwords, second })}
        />
      </Section>

      <Section title="Selects and dates">
        <Row>
          <FilterSelect label="Stock" value={stock} options={STOCK} onChange={setStock} active={stock !== 'all'} />
          <FilterSelect label="Status" value="all" options={STOCK} onChange={() => {}} />
          <IntervalSelect
            selectedId={interval}
            options={intervalSelectOptions(INTERVAL_SELECT_STANDARD_IDS)}
            onSelect={setInterval}
          />
          <IntervalSelect
            appearance="outstanding"
            selectedId="custom"
            displayLabel="1 to 9 Mar"
            options={intervalSelectOptions(INTERVAL_SELECT_STANDARD_IDS)}
            onSelect={() => {}}
          />
        </Row>
        <FilterSelect label="Style" value="out" options={STOCK} onChange={() => {}} fill />
        <Row>
          <DatePickerField label="Start date" value={date} onChange={setDate} />
          <DatePickerField label="End date" value="" onChange={() => {}} />
        </Row>
        {Platform.OS === 'web' ? (
          <>
            <AnchoredDateField ariaLabel="Plain date" appearance="plain" value={date} onChange={setDate} />
            <AnchoredDateField ariaLabel="Compact date" compact value={date} onChange={setDate} />
          </>
        ) : null}
      </Section>
    </>
  );
}
