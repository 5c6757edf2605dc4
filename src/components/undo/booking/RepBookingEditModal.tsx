/*
 * Lets somebody change the quantities and products of an existing order and saves the result once
 * the customer's agreement is ticked. The loaded context is the baseline: the lines on screen
 * start as a copy of its items, and the new total is worked out as a difference from its total.
 * Saving first settles any extra debt, then sends the lines with the context's snapshot token.
 * When the order has changed meanwhile, the newer state is loaded beside the person's own lines,
 * and they choose which to go on from before they can save again.
 */
import { useEffect, useState } from 'react';
import { ActivityIndicator, View } from 'react-native';
import { useWhenBackOnline } from '@/components/data/use-when-back-online';
import { Banner, Button, Card } from '@/components/kit';
import { CheckRow } from '@/components/kit/CheckRow';
import { showSuccessToast, showWarningToast } from '@/components/overlays/toast';
import { FigureRow } from '@/components/payments/FigureRow';
import {
  formatSellQuantityValue,
  getMaxSellQuantity,
  getMinSellQuantity,
  parseSellQuantityInput,
  sanitizeQuantityInput,
  stepSellQuantity,
  WHOLE_UNIT_QUANTITY_MESSAGE,
} from '@/lib/cart/sell-quantity';
import { newId } from '@/lib/ids';
import { formatCurrency } from '@/lib/money';
import {
  type BookingEditContext,
  type BookingOption,
  bookingEditErrorMessage,
  bookingEditMoneyPreview,
  bookingPriceCents,
  computeRepBookingEditTotals,
  discountOnGoods,
  OFFLINE_BOOKING_EDIT_NOTE,
} from '@/lib/orders/booking-edit';
import { formatShortOrderReference } from '@/lib/orders/order-texts';
import { isSame } from '@/lib/values/changes';
import { messageOr } from '@/lib/values/error-message';
import {
  type BookingEditAnswer,
  findProductsToAdd,
  isBookingChanged,
  loadRepBookingEditContext,
  saveRepBookingEdit,
} from '@/services/orders/booking-edit';
import { Hint, InlineMessage, Label, layout } from '../parts';
import { QuantityField } from '../QuantityField';
import { WizardFrame } from '../WizardFrame';
import { AddProducts } from './AddProducts';
import { allowsMoreDebt } from './credit-limit';

interface RepBookingEditModalProps {
  visible: boolean;
  order: { id: string; customerName?: string | null } | null;
  storeId: string | null | undefined;
  currencyCode?: string | null;
  onClose(): void;
  onSaved?(): void;
}

/**
 * The editor is mounted only while the modal is visible, so closing it drops the typed lines and
 * the next opening loads the order afresh. The key does the same when another order is passed in
 * while it is open.
 */
export function RepBookingEditModal({ visible, order, storeId, ...rest }: RepBookingEditModalProps) {
  return visible && order && storeId ? (
    <BookingEditor key={order.id} order={order} storeId={storeId} {...rest} />
  ) : null;
}

/**
 * A loaded line keeps the id of its order item, an added one gets a fresh id. text is what the
 * field shows and may be half typed, which is why the number is held beside it.
 */
type EditLine = BookingOption & {
  id: string;
  text: string;
  /** What the till put there, or last could read. */
  quantity: number;
  /**
   * True for a line that the order doesn't hold yet. itemOf then sends its product and unit as
   * well; an existing line goes by id and quantity alone.
   */
  isNew: boolean;
};

type Currency = RepBookingEditModalProps['currencyCode'];

/** Prices hold their tax, so the total doesn't depend on it. */
const WITHOUT_TAX = { taxEnabled: false, taxRate: 0, components: [] };

/**
 * Prices each line at its own quantity, as the unit price is asked for together with the quantity,
 * and adds the lines up. No discount is taken off here; totalAfter does that.
 */
function grossOf(lines: readonly (BookingOption & { quantity: number })[], currencyCode: Currency): number {
  const priced = lines.map((line) => ({
    quantity: line.quantity,
    unitPriceCents: bookingPriceCents(line, line.quantity),
  }));
  return computeRepBookingEditTotals({ lines: priced, taxConfig: WITHOUT_TAX, currencyCode }).totalCents;
}

/** The discount follows the goods, and what else the total holds stays. */
function totalAfter(
  { totals, items, discount }: BookingEditContext,
  goodsCents: number,
  currencyCode: Currency,
): number {
  // Only the difference between old and new goods is applied to the stored total. With a total of
  // 10500, old goods of 10000, new goods of 12000 and no discount, the result is 10500 + 12000 −
  // 10000 = 12500, so the 500 that isn't goods stays. With a discount, both amounts are first
  // reduced by what it comes to on each.
  const paidFor = (goods: number) => goods - (discount ? discountOnGoods(discount, goods, currencyCode) : 0);
  // The old goods are priced by the same grossOf as the new ones, so equal goods cancel out and
  // the stored total comes back exactly. A fall larger than that total stops at 0.
  return Math.max(0, totals.total_cents + paidFor(goodsCents) - paidFor(grossOf(items, currencyCode)));
}

/**
 * Price, step buttons and saving all read the text through here, so the total on screen and the
 * quantity that is sent can't come from different readings.
 */
const entryOf = (line: EditLine) => parseSellQuantityInput(line.text, line, formatSellQuantityValue(line.quantity));

/**
 * Text that can't be read counts as 0, which lowers the total while somebody is typing. The line
 * itself stays, and itemOf refuses it on saving.
 */
function quantityOf(line: EditLine): number {
  const entry = entryOf(line);
  return entry.ok ? entry.quantity : 0;
}

/**
 * Throws for a quantity that can't be read, so that no order goes out with a guessed number. It
 * runs inside send, where the throw becomes a rejection that save shows as its failure.
 */
function itemOf(line: EditLine) {
  const entry = entryOf(line);
  if (!entry.ok)
    throw new Error(
      entry.error === 'whole_only' ? WHOLE_UNIT_QUANTITY_MESSAGE : `Enter a valid quantity for ${line.product_name}.`,
    );
  // For an existing line this is false, and spreading false adds no fields.
  const added = line.isNew && { product_id: line.product_id, selected_uom_id: line.selected_uom_id ?? undefined };
  return { id: line.id, ...added, quantity: entry.quantity };
}

/**
 * Amounts that the answer leaves out count as 0. Debt is looked at first, so an answer with both
 * amounts would mention only the debt.
 */
function savedText(
  { to_debt_cents: debt = 0, to_store_credit_cents: credit = 0 }: BookingEditAnswer,
  money: (cents: number) => string,
) {
  if (debt > 0) return `Order updated. ${money(debt)} added to the customer's outstanding balance.`;
  return credit > 0 ? `Order updated. ${money(credit)} went to the customer's store credit.` : 'Order updated';
}

/**
 * Also the yardstick for unsaved changes: the frame compares the lines with a fresh copy from
 * here. The text must be formatted as a step formats it, or going up by one and down again would
 * still count as a change.
 */
const linesOf = ({ items }: BookingEditContext): EditLine[] =>
  items.map((item) => ({ ...item, text: formatSellQuantityValue(item.quantity), isNew: false }));

const wordsOf = ({ items }: BookingEditContext) =>
  items.map((item) => `${formatSellQuantityValue(item.quantity)} × ${item.product_name}`).join(', ');

/**
 * order and storeId can't be null here, because RepBookingEditModal mounts the editor only when
 * both are there.
 */
type BookingEditorProps = Pick<RepBookingEditModalProps, 'currencyCode' | 'onClose' | 'onSaved'> & {
  order: NonNullable<RepBookingEditModalProps['order']>;
  storeId: string;
};

/**
 * The hooks stand above the early return for a missing context, since React needs the same hooks
 * on every render. Everything after that return can rely on context being there.
 */
function BookingEditor({ order, storeId, currencyCode, onClose, onSaved }: BookingEditorProps) {
  const { id: orderId, customerName } = order;
  // The order that the lines are measured against, null until a load succeeds. It gives the old
  // total, the discount and the snapshot token, and edits never touch it.
  const [context, setContext] = useState<BookingEditContext | null>(null);
  const [lines, setLines] = useState<EditLine[]>([]);
  const [customerConfirmed, setCustomerConfirmed] = useState(false);
  const [isSaving, setIsSaving] = useState(false);
  // Shared by loading and saving. Without a context it takes the place of the spinner; with one it
  // stands in the footer.
  const [failure, setFailure] = useState<string | null>(null);
  /** The order as somebody else has left it, until it is decided whose holds. */
  const [theirs, setTheirs] = useState<BookingEditContext | null>(null);
  const [tries, setTries] = useState(1);
  // biome-ignore lint/correctness/useExhaustiveDependencies(tries): "Try again" reads it anew.
  useEffect(() => {
    // Brings the spinner back while another try is under way.
    setFailure(null);
    loadRepBookingEditContext(storeId, orderId).then(
      (loaded) => {
        // Context and lines are set together, so a freshly loaded order equals its baseline and
        // doesn't count as changed.
        setContext(loaded);
        setLines(linesOf(loaded));
      },
      (error) => setFailure(messageOr(error, 'Could not load this order.')),
    );
  }, [storeId, orderId, tries]);
  // Nothing can have been typed into an order that is only looked at.
  useWhenBackOnline(context ? context.readOnly === true : failure === OFFLINE_BOOKING_EDIT_NOTE, () =>
    setTries(tries + 1),
  );

  const money = (cents: number) => formatCurrency(cents, currencyCode);
  // Shared by the loading view and the editor. holds carries its text only when the lines differ
  // from the loaded order and no save is running.
  const frame = {
    title: 'Edit order',
    subject: [`Order #${formatShortOrderReference(orderId)}`, customerName].filter(Boolean).join(' · '),
    holds: !isSaving && context && !isSame(lines, linesOf(context)) && 'The order isn’t changed yet.',
    // Closing from the frame does nothing during a save, so its answer or failure still finds the
    // editor open.
    onClose: () => !isSaving && onClose(),
  };
  if (!context)
    return (
      <WizardFrame {...frame}>
        {failure ? <Banner tone="danger">{failure}</Banner> : <ActivityIndicator />}
        {failure && <Button title="Try again" variant="outline" onPress={() => setTries(tries + 1)} />}
      </WizardFrame>
    );

  const change = (next: EditLine[]) => {
    setLines(next);
    // The customer agreed to the order as it stood.
    setCustomerConfirmed(false);
  };
  // Starts at 1, raised to the minimum and then held at the maximum, which wins: a minimum of 3
  // with a maximum of 2 gives 2. Without a maximum, infinity leaves the number alone, so a minimum
  // of 0.5 gives 1.
  const add = (option: BookingOption) => {
    const quantity = Math.min(
      Math.max(1, getMinSellQuantity(option)),
      getMaxSellQuantity(option) ?? Number.POSITIVE_INFINITY,
    );
    change([...lines, { ...option, id: newId(), quantity, text: formatSellQuantityValue(quantity), isNew: true }]);
  };
  // Resolves to null when the person declines the extra debt. Being async, it also turns what
  // allowsMoreDebt or itemOf throws into a rejection, so save has one place for failures.
  const send = async () => {
    // Both totals are declared further down, which works because send runs on a press, after the
    // render has reached them. Going from 10000 to 12500 gives a rise of 2500; a smaller order
    // gives a negative one, which passes without a question.
    const rise = { customerId: context.customer_id, storeId, cents: nextTotalCents - previousTotalCents, money };
    if (!(await allowsMoreDebt(rise))) return null;
    // Belongs to the state that these lines started from. After decide it is the token of the
    // newer order, which the person has by then seen.
    const expectedToken = context.snapshot_token;
    return saveRepBookingEdit({ storeId, orderId, items: lines.map(itemOf), customerConfirmed, expectedToken });
  };
  // Ends the conflict. Either way the newer order becomes the baseline for totals, token and
  // unsaved changes; the choice settles only the lines. Passing them through change means that the
  // customer has to agree again.
  const decide = (now: BookingEditContext, isMine: boolean) => {
    // If mine has a and b while theirs has a and c, keeping mine gives a under its own id and b
    // under a new one. Their c isn't taken over.
    const isThere = ({ id }: EditLine) => now.items.some((item) => item.id === id);
    // A line that they took out can only come back as a new one.
    const mine = lines.map((line) => (line.isNew || isThere(line) ? line : { ...line, id: newId(), isNew: true }));
    setContext(now);
    setTheirs(null);
    setFailure(null);
    change(isMine ? mine : linesOf(now));
  };
  // On success the caller hears onSaved before onClose. On failure the editor stays open with its
  // lines, so nothing typed is lost.
  const save = () => {
    setIsSaving(true);
    setFailure(null);
    void send()
      .then(
        (answer) => {
          // The extra debt was declined: nothing was sent, and the editor stays as it was.
          if (!answer) return;
          showSuccessToast(savedText(answer, money), { position: 'top', duration: 'short' });
          onSaved?.();
          onClose();
        },
        async (error) => {
          setFailure(bookingEditErrorMessage(error));
          showWarningToast(bookingEditErrorMessage(error));
          // The newer order is set aside instead of replacing the lines, and awaiting it keeps the
          // save button busy until it is there. If it can't be loaded, the failure text already
          // says what happened and theirs stays null, so saving can be tried again.
          if (isBookingChanged(error)) await loadRepBookingEditContext(storeId, orderId).then(setTheirs, () => {});
        },
      )
      .finally(() => setIsSaving(false));
  };

  const previousTotalCents = context.totals.total_cents;
  // Prices what the fields say now, not the last quantity that could be read.
  const grossCents = grossOf(
    lines.map((line) => ({ ...line, quantity: quantityOf(line) })),
    currencyCode,
  );
  const nextTotalCents = totalAfter(context, grossCents, currencyCode);
  // Only for the row in the footer; totalAfter has already taken the discount off the new total.
  const discountCents = context.discount ? discountOnGoods(context.discount, grossCents, currencyCode) : 0;
  const preview = bookingEditMoneyPreview({
    ...context,
    previousTotalCents,
    nextTotalCents,
    customerName,
    formatMoney: money,
  });
  // A read-only order has no footer and so no way to save. Otherwise saving waits for the
  // customer's agreement, at least one line and a settled conflict.
  const footer = context.readOnly ? null : (
    <>
      {discountCents > 0 ? <FigureRow label="Discount" figure={`−${money(discountCents)}`} /> : null}
      <FigureRow label={`New total (was ${money(previousTotalCents)})`} figure={money(nextTotalCents)} />
      <InlineMessage text={lines.length === 0 ? 'An order needs an item. To call it off, use Undo sale.' : preview} />
      <InlineMessage tone="danger" text={failure} />
      <CheckRow label="The customer agreed to this" checked={customerConfirmed} onChange={setCustomerConfirmed} />
      <Button
        size="lg"
        title="Save changes"
        loading={isSaving}
        disabled={!customerConfirmed || lines.length === 0 || theirs !== null}
        onPress={save}
      />
    </>
  );
  return (
    <WizardFrame {...frame} footer={footer}>
      {context.readOnly && <Banner tone="warning">{OFFLINE_BOOKING_EDIT_NOTE}</Banner>}
      {theirs && (
        <Banner tone="warning" title="Somebody else has changed this order">
          {`It has ${wordsOf(theirs)} now (${money(theirs.totals.total_cents)}). Yours is below.`}
        </Banner>
      )}
      {theirs && (
        <View style={layout.wrap}>
          <Button title="Go on from theirs" onPress={() => decide(theirs, false)} />
          <Button title="Keep mine" variant="outline" onPress={() => decide(theirs, true)} />
        </View>
      )}
      {lines.map((line) => {
        // Finds the line by identity and sets number and text together. A step gives only the
        // number and gets its formatted text; typing hands over its own text, so that a half-typed
        // entry isn't rewritten.
        const set = (quantity: number, text = formatSellQuantityValue(quantity)) =>
          change(lines.map((other) => (other === line ? { ...line, quantity, text } : other)));
        // The next quantities below and above the one that can be read now. A down of 0 means that
        // one more step takes the line out of the order, and the field is told so through removes.
        const [down, up] = [-1, 1].map((way) =>
          stepSellQuantity(quantityOf(line), way, line, getMaxSellQuantity(line)),
        );
        // No handler for a missing step, nor for 0, since the way down to 0 removes the line
        // instead.
        const stepTo = (next?: number | null) => (next ? () => set(next) : undefined);
        // False for a read-only order, so the field gets no handlers at all.
        const editing = !context.readOnly && {
          onChangeText: (typed: string) => {
            const text = sanitizeQuantityInput(typed, line.is_fractional === true, currencyCode);
            const entry = parseSellQuantityInput(text, line);
            // If typing over 5 leaves text that can't be read, the text stays as typed and
            // quantity remains 5.
            set(entry.ok ? entry.quantity : line.quantity, text);
          },
          onDecrease: down === 0 ? () => change(lines.filter((other) => other !== line)) : stepTo(down),
          onIncrease: stepTo(up),
        };
        return (
          <Card key={line.id} style={[layout.wrap, { padding: 12 }]}>
            <View style={{ flexGrow: 1, flexBasis: 120 }}>
              <Label strong>{line.product_name}</Label>
              <Hint>
                {[line.selected_uom_name, `${money(bookingPriceCents(line, quantityOf(line)))} ea`]
                  .filter(Boolean)
                  .join(' · ')}
              </Hint>
            </View>
            <QuantityField
              name={line.product_name}
              text={line.text}
              takesFractions={line.is_fractional === true}
              removes={down === 0}
              {...editing}
            />
          </Card>
        );
      })}
      {context.products.length > 0 && (
        <AddProducts
          products={context.products}
          find={(search) => findProductsToAdd(storeId, orderId, search)}
          lines={lines}
          money={money}
          onAdd={add}
        />
      )}
    </WizardFrame>
  );
}
