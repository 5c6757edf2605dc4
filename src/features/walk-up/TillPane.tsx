/*
 * Takes the payment for the chosen ticket and closes its sale. Cash goes straight to the counter,
 * while mobile money first opens a prompt that is kept for each ticket in counter.prompts. The
 * prompts of all tickets that still owe money are rendered here and only the chosen one's is
 * visible, so one customer can be served while another's payment is awaited. The rules for closing
 * come from canCloseSale, and links to the team's screens follow at the end.
 */
import { ScrollView, StyleSheet, View } from 'react-native';
import { Icon, type IconName } from '@/components/base/Icon';
import { InFrontContext, useIsInFront } from '@/components/data/in-front';
import { Banner, Button, Card, EmptyState, KIT_RADIUS } from '@/components/kit';
import { SectionHeading } from '@/components/kit/SectionHeading';
import { FittedFigure } from '@/components/money/FittedFigure';
import { useScreenExists } from '@/components/navigation/use-screen-exists';
import { useFulfilmentMode } from '@/components/orders/use-fulfilment-mode';
import { DirectReceivePrompt } from '@/components/payments';
import { useOutletMoney } from '@/components/payments/use-outlet-money';
import { isFulfilmentPathHidden } from '@/lib/navigation/fulfilment-menu';
import { useThemeColor } from '@/theme/theme-store';
import { FONT_SIZE } from '@/theme/type-scale';
import { COUNTER_TITLE, paymentLabel } from './labels';
import { Aside, ScreenLink, Strong } from './parts';
import { canCloseSale, isClosed, NO_PHONE, ticketTotalCents, type WalkUpTicket } from './ticket';
import type { Counter } from './use-counter';

/**
 * A link is shown only if its screen exists and the fulfilment mode doesn't hide its path. The
 * href also serves as the React key, so it must stay unique.
 */
const TEAM_SCREENS = [
  { title: 'Warehouse List', icon: 'business-outline', href: '/warehouse-list-report' },
  { title: 'Packing List', icon: 'cube-outline', href: '/packing-list-report' },
  { title: 'Delivery Schedule', icon: 'bicycle-outline', href: '/delivery-schedule-report' },
] as const;

/**
 * Decides three things: whether the payment banner is shown, whether cash and MoMo may be offered,
 * and which tickets can have a prompt. Once a ticket is paid or closed, its prompt is unmounted.
 */
const takesMoney = (ticket: WalkUpTicket) => ticket.paymentStatus === 'unpaid' && !isClosed(ticket);

/**
 * Unpaid is checked first, so even a marketplace order that is still unpaid asks for the money.
 * After that only the payment method matters.
 */
function hintOf({ paymentStatus, paymentMethod }: WalkUpTicket): string {
  if (paymentStatus === 'unpaid') return 'Collect before you close the sale.';
  return paymentMethod === 'marketplace'
    ? 'Already paid on the marketplace. Hand over and close.'
    : 'Payment captured at this counter.';
}

export function TillPane({ counter }: { counter: Counter }) {
  const colors = useThemeColor();
  const exists = useScreenExists();
  const { mode } = useFulfilmentMode();
  const { money, currencyCode } = useOutletMoney();
  const { selected: ticket } = counter;
  // Stands below the hooks, which must run in the same number with and without a ticket.
  if (!ticket)
    return <EmptyState title={COUNTER_TITLE} description="Pick a ticket from the counter queue to serve it." />;

  const total = money(ticketTotalCents(ticket, currencyCode));
  // Serves the button and the line below it: when the sale can't be closed, the button is disabled
  // and the reason takes the place of the usual words.
  const verdict = canCloseSale(ticket);
  const teamScreens = TEAM_SCREENS.filter(({ href }) => exists(href) && !isFulfilmentPathHidden(href, mode));
  // Cash and MoMo go while this ticket has a prompt open, and return if that prompt is cancelled.
  // The prompts are mapped over every ticket that takes money, not just the chosen one, and keyed
  // by ticket id. With a prompt open for A, choosing B hides A's card but keeps it mounted, while
  // B gets its own two buttons.
  return (
    <ScrollView keyboardShouldPersistTaps="handled" contentContainerStyle={styles.stack}>
      <SectionHeading>Till</SectionHeading>
      <View>
        <Aside text="Amount" />
        <FittedFigure text={total} smallest={0.5} style={[styles.total, { color: colors.neutralStrong }]} />
        <Aside text={hintOf(ticket)} />
      </View>
      {takesMoney(ticket) ? null : <PaymentBanner ticket={ticket} />}
      {takesMoney(ticket) && !counter.prompts[ticket.id] ? (
        <>
          <TenderButton
            icon="cash-outline"
            title="Cash"
            subline={`Take ${total}`}
            label={`Take ${total} cash`}
            onPress={() => counter.takeCash(ticket)}
          />
          <TenderButton
            icon="phone-portrait-outline"
            title="MoMo"
            subline="Prompt on their phone"
            label="Prompt customer for mobile money"
            onPress={() => counter.openPrompt(ticket)}
          />
        </>
      ) : null}
      {counter.tickets.filter(takesMoney).map((unpaid) => (
        <TicketPrompt key={unpaid.id} counter={counter} ticket={unpaid} />
      ))}
      {isClosed(ticket) ? (
        <Banner tone="success" title="Sale closed">
          Handed over at the counter. Fulfilment is delivered. Pickup never goes out for delivery.
        </Banner>
      ) : null}
      <View style={styles.close}>
        <Button size="lg" fullWidth title="Close sale" disabled={!verdict.ok} onPress={() => counter.close(ticket)} />
        <Aside text={verdict.ok ? 'Hand over · delivered' : verdict.reason} />
      </View>
      {teamScreens.length > 0 ? <SectionHeading>Multi-staff path still here</SectionHeading> : null}
      {teamScreens.map((screen) => (
        <ScreenLink key={screen.href} {...screen} />
      ))}
    </ScrollView>
  );
}

/** Out of sight it goes on waiting for its own ticket while another customer is served, whose Back isn't meant for it. */
function TicketPrompt({ counter, ticket }: { counter: Counter; ticket: WalkUpTicket }) {
  const { currencyCode } = useOutletMoney();
  // Read from the surrounding context, before this component narrows it for its own children.
  const isInFront = useIsInFront();
  // The amount comes from the counter's record of the open prompt and isn't reckoned from the
  // ticket here. No entry means that no prompt is open, and an amount of 0 shows none either.
  const owedCents = counter.prompts[ticket.id];
  if (!owedCents || !counter.storeId) return null;
  // Compared by identity, like the selection in QueuePane.
  const isShown = ticket === counter.selected;
  // What is inside counts as in front only if the screen is and its ticket is the chosen one; for
  // a hidden prompt the value is false even on the front screen. The gone style hides the card
  // without unmounting it, so the prompt keeps its state, and its onPaid can still credit its own
  // ticket.
  return (
    <InFrontContext value={isInFront && isShown}>
      <Card padded={false} style={[styles.prompt, !isShown && styles.gone]}>
        <DirectReceivePrompt
          compact
          amountCents={owedCents}
          currency={currencyCode}
          storeId={counter.storeId}
          saleId={ticket.id}
          customerPhone={ticket.phone}
          isNamedCustomer={ticket.phone !== NO_PHONE}
          onPaid={() => counter.takeMomo(ticket)}
          onCancel={() => counter.closePrompt(ticket)}
        />
      </Card>
    </InFrontContext>
  );
}

function PaymentBanner({ ticket }: { ticket: WalkUpTicket }) {
  const colors = useThemeColor();
  // The banner also appears for a sale that was closed without being paid, and then has the
  // warning colours.
  const isPaid = ticket.paymentStatus === 'paid';
  return (
    <View
      style={[styles.row, styles.banner, { backgroundColor: isPaid ? colors.successSurface : colors.warningSurface }]}
    >
      <Icon name="shield-checkmark-outline" size={22} color={isPaid ? colors.success : colors.warningStrong} />
      <Strong text={paymentLabel(ticket)} />
    </View>
  );
}

interface TenderButtonProps {
  icon: IconName;
  title: string;
  subline: string;
  /**
   * Spoken in place of title and subline, so it has to make sense alone: "Take", the amount and
   * "cash", where the card shows "Cash" above the amount.
   */
  label: string;
  onPress(): void;
}

function TenderButton({ icon, title, subline, label, onPress }: TenderButtonProps) {
  const colors = useThemeColor();
  return (
    <Card accessibilityLabel={label} onPress={onPress} style={styles.row}>
      <Icon name={icon} size={24} color={colors.primary} />
      <View style={styles.shrinks}>
        <Strong text={title} />
        <Aside text={subline} />
      </View>
    </Card>
  );
}

/**
 * The prompt has a fixed height and clips what goes beyond it. gone must come after prompt in the
 * style array and sets only display, so the card has the same size when it returns. Tabular
 * figures give all digits one width, which keeps the total steady when the amount changes.
 */
const styles = StyleSheet.create({
  stack: { gap: 12 },
  total: { fontSize: FONT_SIZE.xl * 1.5, fontWeight: '700', fontVariant: ['tabular-nums'] },
  row: { flexDirection: 'row', alignItems: 'center', gap: 12, padding: 12 },
  shrinks: { flexShrink: 1 },
  banner: { borderRadius: KIT_RADIUS.card },
  prompt: { height: 480, overflow: 'hidden' },
  gone: { display: 'none' },
  close: { alignItems: 'center', gap: 4 },
});
