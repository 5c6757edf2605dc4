/*
 * Lays out the figures of a loaded day close as four cards: expected cash, net, tenders and
 * cashiers. DayCloseSheets only formats: the amounts arrive in cents, pass through the gate's
 * money and average functions, and get their explanations from dayCloseNotes. Sheet draws a card's
 * heading with its main figure, and Line draws each row beneath it. Nothing is loaded or stored
 * here.
 */
import type { ReactNode } from 'react';
import { StyleSheet, View } from 'react-native';
import { AppText } from '@/components/base/Text';
import { Card } from '@/components/kit';
import { Hint } from '@/components/kit/Words';
import { FittedFigure } from '@/components/money/FittedFigure';
import type { TillReportGate } from '@/components/report/use-till-report-gate';
import { dayCloseNotes } from '@/lib/reports/day-close/wording';
import { formatTenderMethod } from '@/lib/reports/sale-rules';
import type { DayClose } from '@/services/reports/day-close';
import { useMinWidth } from '@/theme/responsive';
import { useThemeColor } from '@/theme/theme-store';
import { FONT_SIZE } from '@/theme/type-scale';
import { useTextEnlargement } from '@/theme/use-type-scale';

/**
 * The width for two cards side by side at normal text size. Sheet multiplies it by the text
 * enlargement: at 1.5 the window must be 1080 wide, or the larger words would be squeezed into
 * half a row.
 */
const TWO_ABREAST_FROM = 720;

const tickets = (count: number) => (count === 1 ? '1 ticket' : `${count} tickets`);

type DayCloseSheetsProps = Pick<TillReportGate, 'money' | 'average'> & { day: DayClose };

export function DayCloseSheets({ day, money, average }: DayCloseSheetsProps) {
  // The amounts brought from elsewhere and held in escrow get a line only above zero. The other
  // amounts keep theirs at zero, so a missing line there can't be taken for a figure that failed
  // to load.
  const { totals, drawer, heldCents } = day;
  // The explanations depend on the totals and get the same formatter as the figures, so an amount
  // within a sentence is written as it is in the lines.
  const says = dayCloseNotes(totals, money);
  // Refunds arrive as a positive number of cents and are shown as money going out. Zero gets no
  // sign, so 3000 reads as minus 30 and 0 doesn't read as minus nothing.
  const minus = (cents: number) => (cents === 0 ? money(0) : `−${money(cents)}`);
  return (
    <View style={styles.sheets}>
      <Sheet title="Cash expected" says={says.cashExpected} figure={money(drawer.expectedCents)} isMain>
        <Line label="Cash from sales" figure={money(drawer.salesCents)} />
        <Line
          label="Cash paid on accounts"
          hint="Debts, orders paid at the door, and change kept as credit"
          figure={money(drawer.accountsCents)}
        />
        <Line label="Cash refunds" hint="For returns and cancelled orders" figure={minus(drawer.refundsCents)} />
        {drawer.broughtCents > 0 ? (
          <Line label="Paid back from elsewhere" hint={says.broughtBack} figure={money(drawer.broughtCents)} isApart />
        ) : null}
        <Line label="Received for these sales" hint={says.received} figure={money(totals.receivedCents)} isApart />
        {heldCents > 0 ? (
          <Line label="Held in escrow" hint="Received once it is released" figure={money(heldCents)} />
        ) : null}
        <Line label="Credit extended" hint={says.creditExtended} figure={money(totals.creditExtendedCents)} />
      </Sheet>
      <Sheet title="Net" says={says.net} figure={money(totals.netCents)}>
        <Line label="Gross" hint={says.gross} figure={money(totals.grossCents)} />
        <Line label="Discounts" hint={says.discounts} figure={money(totals.discountCents)} />
        <Line label="Returns" hint={says.returns} figure={money(totals.returnCents)} />
        <Line label="Tax" hint={says.tax} figure={money(totals.taxCents)} />
        <Line label="Tickets" figure={String(totals.txCount)} isApart />
        <Line label="Basket" figure={average(totals.netCents, totals.txCount)} />
      </Sheet>
      <Sheet title="Tender split" says="Each sale in full under the way it was sold, before returns">
        {totals.tender.length === 0 ? <Line label="No tender for this day" /> : null}
        {totals.tender.map(({ method, cents, count }) => (
          <Line key={method} label={formatTenderMethod(method)} hint={tickets(count)} figure={money(cents)} />
        ))}
      </Sheet>
      <Sheet title="Cashiers" says="What each one sold, before returns">
        {totals.cashiers.length === 0 ? <Line label="Nobody has sold yet" /> : null}
        {totals.cashiers.map(({ cashierId, cashierName, txCount, netCents }) => (
          <Line key={cashierId} label={cashierName} hint={tickets(txCount)} figure={money(netCents)} />
        ))}
      </Sheet>
    </View>
  );
}

interface SheetProps {
  title: string;
  /** What it counts. */
  says: string;
  /**
   * Already formatted. The tender and cashier cards leave it out, as their lines are the content
   * and there is no single sum to head them.
   */
  figure?: string;
  /**
   * Puts the main figure in the primary colour. Only the expected cash asks for it.
   */
  isMain?: boolean;
  children: ReactNode;
}

/**
 * A basis of 40% with growth gives two cards a row: two take 80% and stretch over the rest, while
 * a third would make 120% and wraps. At 100% each card has its own row. In the group's label, join
 * turns a missing figure into nothing, and trim drops the space that would be left after the
 * title.
 */
function Sheet({ title, says, figure, isMain = false, children }: SheetProps) {
  const colors = useThemeColor();
  return (
    <Card style={[styles.sheet, { flexBasis: useMinWidth(TWO_ABREAST_FROM * useTextEnlargement()) ? '40%' : '100%' }]}>
      <View
        role="group"
        aria-label={[title, figure].join(' ').trim()}
        style={[styles.head, { borderColor: colors.surfaceBorder }]}
      >
        <AppText role="heading" aria-level={2} weight="semiBold" style={{ color: colors.neutralStrong }}>
          {title}
        </AppText>
        {figure ? (
          <FittedFigure
            text={figure}
            smallest={0.5}
            style={[styles.total, { color: isMain ? colors.primary : colors.neutralStrong }]}
          />
        ) : null}
        <Hint>{says}</Hint>
      </View>
      {children}
    </Card>
  );
}

/**
 * Without a figure the label turns to the quieter colour, which is how "Nobody has sold yet" is
 * told from a real row. The test is on text, so a formatted zero still counts as a figure. The
 * border colour is set on each line, but a border shows only where isApart gives it a width.
 */
function Line({ label, hint, figure, isApart }: { label: string; hint?: string; figure?: string; isApart?: boolean }) {
  const colors = useThemeColor();
  return (
    <View style={[isApart && styles.apart, { borderColor: colors.surfaceBorder }]}>
      <View style={styles.line}>
        <AppText style={[styles.words, { color: figure ? colors.neutralStrong : colors.neutral }]}>{label}</AppText>
        <AppText weight="semiBold" style={[styles.digits, { color: colors.neutralStrong }]}>
          {figure}
        </AppText>
      </View>
      {hint ? <Hint>{hint}</Hint> : null}
    </View>
  );
}

/**
 * The label takes the free width and so pushes the digits to the right edge. Tabular numerals have
 * equal widths, which keeps the digits of neighbouring lines in columns.
 */
const styles = StyleSheet.create({
  sheets: { flexDirection: 'row', flexWrap: 'wrap', gap: 12 },
  sheet: { flexGrow: 1, gap: 12 },
  head: { gap: 2, paddingBottom: 12, borderBottomWidth: 1 },
  total: { fontSize: FONT_SIZE.xl + 12, fontWeight: '700', letterSpacing: -1, fontVariant: ['tabular-nums'] },
  line: { flexDirection: 'row', gap: 12 },
  apart: { paddingTop: 12, borderTopWidth: 1 },
  words: { flex: 1 },
  digits: { fontVariant: ['tabular-nums'] },
});
