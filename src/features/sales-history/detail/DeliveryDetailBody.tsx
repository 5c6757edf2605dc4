/*
 * Shows the delivery side of one sale and lets its date, fee and settlement be changed and its
 * receipt be printed. Date and fee each keep a draft, where null means that nothing is being
 * edited, and a draft is given up only after its write went through or on Cancel. All writes pass
 * through one hook, which holds the busy state, reports the outcome to the person and answers true
 * or false. What is displayed comes from the row passed in and not from the draft, so a saved
 * change shows once the row itself brings it.
 */
import { useState } from 'react';
import { View } from 'react-native';
import { useLocalData } from '@/components/data';
import { DatePickerField } from '@/components/dates/DatePickerField';
import { Button, FilterChip, TextField } from '@/components/kit';
import { showSuccessToast, showWarningToast } from '@/components/overlays/toast';
import { useOutletMoney } from '@/components/payments/use-outlet-money';
import { formatStoreDate, parseStoreInstant } from '@/lib/dates/store-instant';
import { businessDateInTimezone } from '@/lib/dates/store-timezone';
import { fieldAmount } from '@/lib/money';
import { parseOptionalCostCents } from '@/lib/money/typed-amount';
import { parseInputDate } from '@/lib/orders/delivery-metadata';
import {
  DELIVERY_SETTLEMENT_OPTIONS,
  deliveryPaymentStatusLabel,
  deliverySettlementLabel,
} from '@/lib/orders/delivery-settlement';
import type { OrderReportRow } from '@/lib/orders/report/row';
import { customerLabelOf, deliveryDateOf, isFeeToCollect, joinFacts, referenceOf } from '@/lib/orders/report/wording';
import { getSuggestedDeliveryChargeCents } from '@/lib/organisation/delivery-policy';
import { DeliverySaleStockShortError } from '@/lib/sales/stock-shortfall';
import { confirmDeliveryDate, saveDeliveryFee, saveDeliverySettlement } from '@/services/orders/delivery';
import { loadDeliveryPricing } from '@/services/settings/delivery-pricing';
import type { OrderReport } from '../frame/use-order-report';
import { Words } from '../list/Words';
import { PurchasedItems, detailStyles as styles } from './PurchasedItems';
import { printDeliveryReceipt } from './reprint';

interface DeliveryProps {
  report: OrderReport;
  row: OrderReportRow;
}

/** One write at a time. Answers whether it went through, and tells the person either way. */
function useDeliveryWrite(what: string) {
  const [isBusy, setIsBusy] = useState(false);
  const run = async (write: () => Promise<void>, done: string): Promise<boolean> => {
    setIsBusy(true);
    // Both handlers are given to then, so a rejected write becomes false and not an error for the
    // caller. That is why the callers below await run without a try of their own.
    const isSaved = await write().then(
      () => true,
      (error) => {
        console.error(`[OrderReportScreen] Failed to ${what}`, error);
        // Which goods are missing is for the person.
        const isShort = error instanceof DeliverySaleStockShortError;
        // The words passed as what end up in this sentence, as in "Failed to update delivery fee.
        // Please try again.", so they must start with a verb and have no full stop.
        showWarningToast(isShort ? error.message : `Failed to ${what}. Please try again.`);
        return false;
      },
    );
    if (isSaved) showSuccessToast(done);
    // Reached after a failure too, since that was turned into false above. The button is then free
    // for another try.
    setIsBusy(false);
    return isSaved;
  };
  return { isBusy, run };
}

export function DeliveryDetailBody({ report, row }: DeliveryProps) {
  const { gate, timezone } = report;
  const [isPrinting, setIsPrinting] = useState(false);
  // Hands itself over as the retry, so another attempt goes through the same steps and shows the
  // button as loading again.
  const print = async () => {
    setIsPrinting(true);
    await printDeliveryReceipt(row, { timezone, retry: () => void print() });
    setIsPrinting(false);
  };
  return (
    <View style={styles.body}>
      <View style={styles.block}>
        <Words as="title">{customerLabelOf(row)}</Words>
        <Words as="hero">{gate.money(row.totalCents)}</Words>
        <Words as="note">
          {joinFacts(referenceOf(row.id), row.displayStatusLabel, row.institutionName ?? 'No institution')}
        </Words>
      </View>
      <DeliveryDate report={report} row={row} />
      <DeliveryFee report={report} row={row} />
      <PurchasedItems row={row} currencyCode={gate.currencyCode} />
      <Button variant="secondary" title="Print delivery receipt" loading={isPrinting} onPress={print} />
    </View>
  );
}

function DeliveryDate({ report: { gate, timezone, today }, row }: DeliveryProps) {
  // Null while nothing is being changed; any string opens the date field.
  const [draft, setDraft] = useState<string | null>(null);
  const { isBusy, run } = useDeliveryWrite('confirm delivery date');
  const date = deliveryDateOf(row);
  const agreed = parseStoreInstant(date);
  // The day that Confirm would write: the draft first, then the date on the sale, then today. The
  // instant is turned into a day in the store's timezone, as 23:30 UTC on the 1st is already the
  // 2nd in a store two hours ahead.
  const working = draft ?? (agreed ? businessDateInTimezone(agreed, timezone) : today);
  const confirm = async () => {
    // A text that gives no day ends here with a warning. Nothing is written and the draft stays
    // open to be put right.
    const day = parseInputDate(working);
    if (!day) return showWarningToast('Pick a valid delivery date to confirm.');
    // The draft is dropped only after a successful write, so a failure leaves the picked day in
    // the field.
    if (await run(() => confirmDeliveryDate(row.id, day), 'Delivery date confirmed')) setDraft(null);
  };
  // Confirm is offered for a day being picked, and also without a draft when the sale has a
  // proposed date that isn't locked yet: one press then confirms it as it stands. Change opens the
  // field on the working day, and Cancel drops the draft.
  return (
    <View style={styles.block}>
      <Words as="label">Delivery date</Words>
      <Words>
        {date
          ? joinFacts(row.deliveryDateLocked ? 'Confirmed' : 'Proposed', formatStoreDate(date, timezone))
          : 'No date yet'}
      </Words>
      {draft === null ? null : <DatePickerField label="Deliver on" value={draft} onChange={setDraft} />}
      {gate.can('orders', 'update') ? (
        <View key={row.id} style={styles.buttons}>
          {draft !== null || (date && !row.deliveryDateLocked) ? (
            <Button title="Confirm date" loading={isBusy} onPress={confirm} />
          ) : null}
          <Button
            variant="secondary"
            title={draft === null ? `${date ? 'Change' : 'Choose'} date` : 'Cancel'}
            onPress={() => setDraft(draft === null ? working : null)}
          />
        </View>
      ) : null}
    </View>
  );
}

function DeliveryFee({ report: { gate }, row }: DeliveryProps) {
  const [draft, setDraft] = useState<string | null>(null);
  const pricing = useLocalData(gate.storeId ? `delivery-pricing:${gate.storeId}` : null, ['store_settings'], () =>
    loadDeliveryPricing(gate.storeId ?? ''),
  );
  // Stays 0 until the pricing is read, and 0 is treated below as no suggestion. The suggestion is
  // worked out from the sale's total.
  const suggestedCents = pricing.data ? getSuggestedDeliveryChargeCents(pricing.data, row.totalCents) : 0;
  // Fee and settlement each have their own busy state, so saving a fee doesn't block the
  // settlement choices, nor the other way round.
  const fee = useDeliveryWrite('update delivery fee');
  const settlement = useDeliveryWrite('update delivery settlement');
  const { currencyCode } = useOutletMoney();
  // Parsed on every render, so the error under the field appears and goes while the person types.
  // With no draft an empty text is parsed, and the result isn't shown.
  const typed = parseOptionalCostCents(draft ?? '');
  const save = async () => {
    // Save can also come from the keyboard's submit, so an invalid text has to be stopped here and
    // not just marked in the field.
    if (typed.invalid) return;
    // A text that is valid but holds no amount is saved as 0. The sale then reads as having no fee
    // set, as only amounts above zero are shown as a fee.
    if (await fee.run(() => saveDeliveryFee(row.id, typed.cents ?? 0), 'Delivery fee updated')) setDraft(null);
  };
  // Writes the settlement as 'store_collect' together with the mark, whichever option the sale had
  // before.
  const markCollected = () =>
    settlement.run(
      () => saveDeliverySettlement(row.id, 'store_collect', { markCollected: true }),
      'Delivery fee marked collected',
    );
  // Undefined when the sale has none of the offered settlements. The label, the payment status and
  // the hint are then left out, and no chip is selected.
  const chosen = DELIVERY_SETTLEMENT_OPTIONS.find(({ id }) => id === row.deliverySettlement);
  // Also for whoever takes payments: the fee may come another day than the money for the goods.
  // Not while another one is typed: the mark would go to the old fee.
  const collect =
    isFeeToCollect(row) && draft === null ? (
      <Button variant="outline" title="Mark fee collected" disabled={settlement.isBusy} onPress={markCollected} />
    ) : null;
  // Change opens the field on the fee already set, or on the suggestion when that is 0: a fee of 0
  // with 950 suggested starts at 950 cents, while a fee of 700 starts at 700. Settlement chips
  // have no draft and write as soon as they are pressed. Someone who may take payments but not
  // update orders gets only the collect button, and only while a fee is waiting to be collected.
  return (
    <View style={styles.block}>
      <Words as="label">Delivery fee</Words>
      <Words>
        {joinFacts(
          row.shippingCents > 0
            ? gate.money(row.shippingCents)
            : suggestedCents > 0
              ? `None set · suggested ${gate.money(suggestedCents)}`
              : 'None set',
          chosen && deliverySettlementLabel(chosen.id),
          chosen && deliveryPaymentStatusLabel(row.deliveryPaymentStatus),
        )}
      </Words>
      {draft === null ? null : (
        <TextField
          autoFocus
          selectTextOnFocus
          label="Fee"
          inputMode="decimal"
          currency={currencyCode}
          value={draft}
          error={typed.invalid ? 'Type an amount, such as 9.50.' : undefined}
          onChangeText={setDraft}
          onSubmitEditing={save}
        />
      )}
      {gate.can('orders', 'update') ? (
        <>
          <View style={styles.buttons}>
            {draft === null ? null : <Button variant="outline" title="Save fee" loading={fee.isBusy} onPress={save} />}
            <Button
              variant="secondary"
              title={draft === null ? 'Change fee' : 'Cancel'}
              onPress={() =>
                setDraft(draft === null ? fieldAmount(row.shippingCents || suggestedCents, currencyCode) : null)
              }
            />
            {collect}
          </View>
          <View style={styles.buttons}>
            {DELIVERY_SETTLEMENT_OPTIONS.map(({ id, label }) => (
              <FilterChip
                key={id}
                label={label}
                selected={id === chosen?.id}
                disabled={settlement.isBusy}
                onPress={() => settlement.run(() => saveDeliverySettlement(row.id, id), 'Delivery settlement updated')}
              />
            ))}
          </View>
        </>
      ) : collect && gate.can('payments', 'process') ? (
        <View style={styles.buttons}>{collect}</View>
      ) : null}
      <Words as="note">{`${chosen ? `${chosen.hint} ` : ''}Goods total stays separate from delivery. Fee never adds to Due.`}</Words>
    </View>
  );
}
