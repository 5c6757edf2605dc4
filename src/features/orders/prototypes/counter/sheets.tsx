/*
 * Draws three sheets for a counter ticket: choosing a tender, picking a side action and ticking
 * short lines. They read the ticket but do not change it; each hands the choice to its callback,
 * and the parent applies it. `visible` is fixed on, so the parent opens a sheet by rendering it
 * and closes it by no longer doing so. Only the short-lines sheet keeps state, a draft that leaves
 * it on Save.
 */
import { useState } from 'react';
import { StyleSheet, View } from 'react-native';
import { Icon, type IconName } from '@/components/base/Icon';
import { Pressable } from '@/components/base/Pressable';
import { Button, Sheet } from '@/components/kit';
import { TickRow } from '@/components/orders/OrderLines';
import { OrderText } from '@/components/orders/OrderText';
import { workStyles } from '@/components/orders/WorkPage';
import { toggled } from '@/lib/orders/report/filters';
import { useThemeColor } from '@/theme/theme-store';
import { resolveExceptions } from './rules';
import { type CounterTender, type CounterTicket, TENDER_LABELS } from './ticket';

interface SheetProps {
  ticket: CounterTicket;
  /**
   * Turns an amount in cents into display text, so the sheets need no currency rules of their own.
   */
  money(cents: number): string;
  onClose(): void;
}

/**
 * Sets the order and icons of the buttons. The type does not check that each tender appears, so a
 * new one in `TENDER_LABELS` also needs a row here.
 */
const TENDERS: [CounterTender, IconName][] = [
  ['cash', 'cash-outline'],
  ['momo', 'phone-portrait-outline'],
  ['card', 'card-outline'],
  ['account', 'person-outline'],
];

/**
 * Tapping a tile reports the tender at once, with no separate confirm button. The title shows the
 * full ticket total, not the amount still due.
 */
export function TenderSheet({
  ticket,
  money,
  onClose,
  onTender,
}: SheetProps & { onTender(tender: CounterTender): void }) {
  const colors = useThemeColor();
  return (
    <Sheet visible scroll title={`Take ${money(ticket.totalCents)}`} onClose={onClose}>
      <View style={workStyles.section}>
        <OrderText as="note">{`${ticket.customerName} · how is the customer paying?`}</OrderText>
        <View style={workStyles.row}>
          {TENDERS.map(([id, icon]) => (
            <Button
              key={id}
              title={TENDER_LABELS[id]}
              accessibilityLabel={`Take payment by ${TENDER_LABELS[id]}`}
              variant="secondary"
              icon={<Icon name={icon} size={20} color={colors.neutralStrong} />}
              onPress={() => onTender(id)}
              style={styles.tile}
            />
          ))}
        </View>
        <OrderText as="note">
          Cash, mobile money, and card settle the sale to Paid out. On account leaves it Unpaid and adds the amount to
          the customer's Due.
        </OrderText>
      </View>
    </Sheet>
  );
}

/**
 * The rows come from `resolveExceptions`, so they follow the ticket on each render. Only the id is
 * passed on, and it must be one that `applyCounterException` or the parent handles. `destructive`
 * changes the colours and nothing else.
 */
export function MoreSheet({ ticket, onClose, onPick }: SheetProps & { onPick(exceptionId: string): void }) {
  const colors = useThemeColor();
  return (
    <Sheet visible scroll title="Something else" onClose={onClose}>
      <OrderText as="note">{`${ticket.customerName} · ${ticket.ref}`}</OrderText>
      {resolveExceptions(ticket).map(({ id, label, detail, icon, destructive }) => (
        <Pressable key={id} role="button" onPress={() => onPick(id)} style={styles.exception}>
          <Icon name={icon} size={22} color={destructive ? colors.danger : colors.neutral} />
          <View style={workStyles.fill}>
            <OrderText as="strong" style={destructive && { color: colors.danger }}>
              {label}
            </OrderText>
            <OrderText as="note">{detail}</OrderText>
          </View>
          <Icon name="chevron-forward" size={18} color={colors.neutral} />
        </Pressable>
      ))}
    </Sheet>
  );
}

/**
 * `onConfirm` receives the whole set of short ids, which fits `markShort`, where unlisted lines
 * are cleared.
 */
export function ShortItemsSheet({
  ticket,
  money,
  onClose,
  onConfirm,
}: SheetProps & { onConfirm(ids: string[]): void }) {
  // Starts from the lines already flagged and is read once, on mount. Later changes to the ticket
  // do not reach this draft, and closing without Save drops it.
  const [ids, setIds] = useState(() => ticket.items.filter(({ short }) => short).map(({ id }) => id));
  // Save stays enabled with nothing ticked, because saving an empty set is how earlier flags are
  // removed.
  const footer = (
    <View style={workStyles.section}>
      <OrderText as="note">
        {ids.length === 0 ? 'Nothing short — all lines available' : `${ids.length} line(s) short`}
      </OrderText>
      <Button title="Save" accessibilityLabel="Save short lines" onPress={() => onConfirm(ids)} />
    </View>
  );
  return (
    <Sheet visible scroll title="What is short?" onClose={onClose} footer={footer}>
      <OrderText as="note">Tap the lines you cannot supply today</OrderText>
      {ticket.items.map(({ id, name, qty, uom, unitPriceCents }) => (
        <TickRow
          key={id}
          name={name}
          accessibilityLabel={`${name} short`}
          isTicked={ids.includes(id)}
          onToggle={() => setIds(toggled(ids, id))}
        >
          <OrderText as="note">{`${qty} ${uom} · ${money(qty * unitPriceCents)}`}</OrderText>
        </TickRow>
      ))}
    </Sheet>
  );
}

/**
 * With a basis of 45%, two tiles take 90% of a line and a third would pass 100%; growing lets the
 * pair fill the rest.
 */
const styles = StyleSheet.create({
  tile: { flexGrow: 1, flexBasis: '45%', minHeight: 64 },
  exception: { flexDirection: 'row', alignItems: 'center', gap: 12, paddingVertical: 12 },
});
