/*
 * Edits the details of one cheque for a payment. The entry itself belongs to the caller: each
 * field shows its part of `values` and hands back a partial change, which the caller has to merge,
 * or the field won't show it. `newChequeEntry` makes the entry to start from. Just the text of the
 * bank search is kept here, as it is no part of the cheque.
 */
import { useState } from 'react';
import { StyleSheet, View } from 'react-native';
import { AppText } from '@/components/base/Text';
import { ChequePhotoField } from '@/components/cheques/ChequePhotoField';
import { DatePickerField } from '@/components/dates/DatePickerField';
import { TextField } from '@/components/kit';
import { FilterSelect } from '@/components/kit/FilterSelect';
import { calendarYmd, dateFromYmdOrToday } from '@/lib/dates/calendar-date';
import { formatDateOnly } from '@/lib/dates/date-only';
import { formatMoneyInput } from '@/lib/money';
import type { ChequeEntry } from '@/lib/payments/collect-input';
import { filterBanksByQuery } from '@/lib/receivables/cheque-banks';
import { useThemeColor } from '@/theme/theme-store';
import { useOutletMoney } from './use-outlet-money';

interface ChequeFieldsProps {
  values: ChequeEntry;
  banks: readonly { code: string; name: string }[];
  disabled?: boolean;
  showPhoto?: boolean;
  /** Gets only what changed. */
  onChange(changes: Partial<ChequeEntry>): void;
}

/**
 * Both dates start as the same day, so the due date doesn't begin before the cheque date. The
 * empty `bankCode` matches the "Select a bank" option.
 */
export function newChequeEntry(amountText: string): ChequeEntry {
  const today = calendarYmd(new Date());
  return { amountText, chequeNumber: '', bankCode: '', photoUrl: null, chequeDate: today, dueDate: today };
}

/** What is written on a cheque. */
export function ChequeFields({ values, banks, disabled = false, showPhoto = true, onChange }: ChequeFieldsProps) {
  const colors = useThemeColor();
  const { currencyCode } = useOutletMoney();
  // Compared as text below, which follows the calendar only while the year comes first and months
  // and days are padded. With the cheque date on the 10th and the due date on the 12th, moving the
  // first to the 20th takes the second along in the same change; moving it to the 11th leaves the
  // second alone.
  const { chequeDate, dueDate } = values;
  return (
    <View style={styles.fields}>
      <View style={styles.row}>
        <TextField
          label="Cheque number"
          autoFocus
          autoComplete="off"
          value={values.chequeNumber}
          editable={!disabled}
          onChangeText={(chequeNumber) => onChange({ chequeNumber })}
          containerStyle={styles.half}
        />
        <TextField
          label="Amount"
          inputMode="decimal"
          selectTextOnFocus
          currency={currencyCode}
          value={values.amountText}
          editable={!disabled}
          onChangeText={(text) => onChange({ amountText: formatMoneyInput(text, false, values.amountText) })}
          containerStyle={styles.half}
        />
      </View>
      <BankField
        banks={banks}
        bankCode={values.bankCode}
        disabled={disabled}
        onChange={(bankCode) => onChange({ bankCode })}
      />
      <View style={styles.row}>
        <DatePickerField
          label="Cheque date"
          value={chequeDate}
          onChange={(date) => onChange({ chequeDate: date, ...(dueDate < date && { dueDate: date }) })}
        />
        <DatePickerField label="Due date" value={dueDate} onChange={(date) => onChange({ dueDate: date })} />
      </View>
      {chequeDate > calendarYmd(new Date()) ? (
        <AppText variant="sm" style={{ color: colors.warningStrong }}>
          Post-dated. It cannot be banked before {formatDateOnly(dateFromYmdOrToday(chequeDate))}.
        </AppText>
      ) : null}
      {showPhoto ? <ChequePhotoField url={values.photoUrl} disabled={disabled} onChange={onChange} /> : null}
    </View>
  );
}

interface BankFieldProps extends Pick<ChequeFieldsProps, 'banks' | 'disabled'> {
  bankCode: string;
  onChange(bankCode: string): void;
}

/** Typing narrows the list, and chooses the bank once only one is left. */
function BankField({ banks, bankCode, disabled, onChange }: BankFieldProps) {
  const [query, setQuery] = useState('');
  const found = filterBanksByQuery(banks, query);
  // The chosen bank stays listed even when the search doesn't match it, or the select would hold a
  // value without an option. `includes` compares objects, so the search must return the very
  // entries of `banks`. Filtering `banks` keeps their order.
  const listed = banks.filter((bank) => bank.code === bankCode || found.includes(bank));

  function search(text: string) {
    setQuery(text);
    // Searches by `text`, because `query` still holds the previous text until the next render.
    const [first, second] = filterBanksByQuery(banks, text);
    // Blank text chooses nothing, even where there is just one bank. With no match, or with two
    // and more, the earlier choice stands: if "na" finds two banks and "nat" one, the third letter
    // makes the choice.
    if (text.trim() && first && !second) onChange(first.code);
  }

  return (
    <>
      <TextField
        accessibilityLabel="Search banks"
        placeholder="Search banks"
        autoComplete="off"
        value={query}
        editable={!disabled}
        onChangeText={search}
      />
      <FilterSelect
        fill
        label="Bank"
        value={bankCode}
        options={[
          { value: '', label: 'Select a bank' },
          ...listed.map(({ code, name }) => ({ value: code, label: name })),
        ]}
        onChange={onChange}
      />
    </>
  );
}

/**
 * Two halves fit side by side from a width of 2 × 140 + 12 = 292. In a narrower row the second
 * wraps below the first.
 */
const styles = StyleSheet.create({
  fields: { gap: 12 },
  row: { flexDirection: 'row', flexWrap: 'wrap', gap: 12 },
  half: { flex: 1, minWidth: 140 },
});
