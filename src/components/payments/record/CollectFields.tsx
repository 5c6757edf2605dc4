/*
 * Draws the fields in which somebody enters a payment: the tender, the amount or the cheque's
 * details, notes and the choice of a receipt. It keeps no values of its own. What it shows comes
 * from the entry that the form holds, and each edit goes back through `change` as just the fields
 * that differ, so the form always computes with what is on screen. Whether the input is good
 * enough to go on is for the form to decide.
 */
import type { ReactNode } from 'react';
import { StyleSheet, View } from 'react-native';
import { FilterChip, TextField } from '@/components/kit';
import { CheckRow } from '@/components/kit/CheckRow';
import { formatMoneyInput, getCurrencySymbol } from '@/lib/money';
import { TENDERS } from '@/lib/sales/tenders';
import { bringsUpKeyboard } from '@/platform/screen/keyboard-on-screen';
import { useIsLowWithoutKeyboard } from '@/theme/responsive';
import { FONT_SIZE } from '@/theme/type-scale';
import { ChequeFields } from '../ChequeFields';
import { useOutletMoney } from '../use-outlet-money';
import type { CollectEntry } from './use-collect-entry';

interface CollectFieldsProps {
  /**
   * Owned by the form and not by these fields, so the input outlives them when the form shows
   * another step.
   */
  entry: CollectEntry;
  disabled?: boolean;
  /**
   * Called by Enter in the amount or the notes. It is not told whether the input is valid, so the
   * caller must check that.
   */
  onSubmit(): void;
  /** Stands under the amount. */
  children?: ReactNode;
}

export function CollectFields({ entry, disabled = false, onSubmit, children }: CollectFieldsProps) {
  // With a single tender no chips are drawn, and nothing here can then change `values.tender`.
  const { values, tenders, banks, change } = entry;
  const { currencyCode } = useOutletMoney();
  // Beside a small tablet's keyboard nobody would see how the money is booked.
  const takesFocus = !(useIsLowWithoutKeyboard() && bringsUpKeyboard());
  // A cheque brings its own fields in place of the amount. Mobile money has no receipt box. The
  // amount is formatted with the earlier text at hand, and the result is what gets stored.
  return (
    <>
      {tenders.length > 1 ? (
        <View style={styles.tenders}>
          {tenders.map((tender) => (
            <FilterChip
              key={tender}
              label={TENDERS[tender].names.order}
              iconName={TENDERS[tender].icon}
              selected={tender === values.tender}
              disabled={disabled}
              onPress={() => change({ tender })}
              style={styles.tender}
            />
          ))}
        </View>
      ) : null}
      {values.tender === 'cheque' ? (
        <ChequeFields values={values} banks={banks} disabled={disabled} onChange={change} />
      ) : (
        <TextField
          label={`Amount (${getCurrencySymbol(currencyCode)})`}
          accessibilityLabel="Payment amount"
          autoFocus={takesFocus}
          selectTextOnFocus
          inputMode="decimal"
          placeholder="0.00"
          currency={currencyCode}
          value={values.amountText}
          editable={!disabled}
          onChangeText={(text) => change({ amountText: formatMoneyInput(text, false, values.amountText) })}
          onSubmitEditing={onSubmit}
          inputStyle={styles.amount}
        />
      )}
      {children}
      <TextField
        label="Notes (optional)"
        accessibilityLabel="Payment notes"
        placeholder="Payment reference or notes"
        value={values.notes}
        editable={!disabled}
        onChangeText={(notes) => change({ notes })}
        onSubmitEditing={onSubmit}
      />
      {values.tender === 'mobile_money' ? null : (
        <CheckRow
          label="Print a receipt"
          checked={values.print}
          disabled={disabled}
          onChange={(print) => change({ print })}
        />
      )}
    </>
  );
}

const styles = StyleSheet.create({
  tenders: { flexDirection: 'row', flexWrap: 'wrap', gap: 8 },
  tender: { flexGrow: 1, justifyContent: 'center' },
  amount: { fontSize: FONT_SIZE.xl, fontWeight: '700' },
});
