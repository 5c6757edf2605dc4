/*
 * Shows the button that moves the ticket on, or a way to the next ticket when this one has no step
 * left. While short supply is being entered, both give way to Back and Save. A settle step needs
 * the chosen tender, so presses go through press, which adds it before calling serving.run. An
 * error from serving stands above the buttons in either mode.
 */
import { View } from 'react-native';
import { Icon, type IconName } from '@/components/base/Icon';
import { Banner, Button, resolveButtonColors } from '@/components/kit';
import { FootRow, useHasFootRow } from '@/components/kit/FootRow';
import { askToSupply } from '@/components/orders/ask-to-supply';
import { OrderText } from '@/components/orders/OrderText';
import { workStyles as styles } from '@/components/orders/WorkPage';
import { showInfoToast } from '@/components/overlays/toast';
import { isPartialSupply, suppliesAnything } from '@/lib/orders/short-pick';
import { serveHeadlineCents } from '@/lib/orders/tickets/money';
import type { FulfilmentTicket, TicketAction } from '@/lib/orders/tickets/types';
import { useThemeColor } from '@/theme/theme-store';
import type { Serving } from './use-serving';

interface FooterProps {
  serving: Serving;
  /** The ticket to go on to when this one has no step left. */
  other?: FulfilmentTicket;
  onSelect(ticketId: string): void;
}

/** The one next step. */
export function TicketFooter({ serving, other, onSelect }: FooterProps) {
  const { next } = serving.ticket;
  const hasRoom = useHasFootRow();
  const { text } = resolveButtonColors('primary', useThemeColor());
  const icon = (name: IconName) => <Icon name={name} size={18} color={text} />;
  const error = serving.error ? <Banner tone="danger">{serving.error}</Banner> : null;
  if (serving.isSupplying)
    return (
      <>
        {error}
        <SupplyButtons serving={serving} />
      </>
    );
  const { customerName } = serving.ticket;
  // The reason for a block comes first, as it explains the disabled button. Customer and amount
  // are shown only where the foot has room for them.
  const words = next?.blocked ? (
    <OrderText as="note">{next.blocked.message}</OrderText>
  ) : hasRoom ? (
    <OrderText as="label">{`${customerName} · ${serving.money(serveHeadlineCents(serving.ticket))}`}</OrderText>
  ) : null;
  return (
    <>
      {error}
      <FootRow words={words}>
        {next ? (
          <Button
            title={next.command.type === 'settle' ? `${next.label} · ${serving.toTakeText}` : next.label}
            icon={icon(next.icon)}
            disabled={next.blocked !== null}
            loading={serving.running !== null}
            onPress={() => press(next, serving)}
          />
        ) : null}
        {!next && other ? (
          <Button
            title={`Next ticket, ${other.customerName.split(' ')[0]}`}
            icon={icon('arrow-forward')}
            onPress={() => onSelect(other.id)}
          />
        ) : null}
      </FootRow>
    </>
  );
}

/**
 * Commands other than settle run as they are. A settle takes the tender picked on the page as its
 * method, except mobile money on a local ticket: that shows a hint and runs nothing, because the
 * customer has to be prompted from the payment section first.
 */
function press({ command }: TicketAction, { ticket, tender, run }: Serving): unknown {
  if (command.type !== 'settle') return run(command);
  if (tender === 'mobile_money' && ticket.authority.kind === 'local')
    return showInfoToast('Enter the MoMo number in Take payment, then prompt the customer.');
  return run({ ...command, method: tender });
}

function SupplyButtons({ serving }: { serving: Serving }) {
  const { ticket, supply } = serving;
  // A line without a draft counts as supplied in full. With 5 ordered, a draft of 3 sends 3 and no
  // draft sends 5; a draft of 0 stays 0, since ?? falls back only on null or undefined. A reason
  // made of blanks is sent as undefined.
  const lines = ticket.lines.map(({ id, selectedQuantity }) => ({
    itemId: id,
    fulfilledSelectedQuantity: supply[id]?.quantity ?? selectedQuantity,
    shortReason: supply[id]?.reason?.trim() || undefined,
  }));
  // Ordered quantities by line id, for isPartialSupply to compare with the drafts; Save stays
  // disabled until it finds a partial supply.
  const ordered = new Map(ticket.lines.map((line) => [line.id, line.selectedQuantity]));
  async function save() {
    const isMarketplace = ticket.authority.kind === 'marketplace';
    const asked = ticket.lines.map(({ id, name, selectedQuantity: quantity }) => ({ id, name, quantity }));
    // A till order that gets nothing is sent on to be cancelled, and nothing is saved.
    const isSaved = isMarketplace || suppliesAnything(lines);
    // The question is skipped when nothing would be saved, and the command then runs at once.
    // Otherwise a refusal ends here with the drafts still in place, so the user can go on editing.
    if (!isSaved || (await askToSupply([{ id: ticket.id, isMarketplace, lines, ordered: asked }])))
      await serving.run({ type: 'short_pick', lines });
  }
  return (
    <FootRow>
      <View style={styles.row}>
        <Button
          title="Back"
          variant="secondary"
          disabled={serving.running !== null}
          onPress={() => serving.enter({ isSupplying: false })}
        />
        <Button
          title="Save short supply"
          disabled={!isPartialSupply(lines, ordered)}
          loading={serving.running !== null}
          onPress={save}
          style={{ flexGrow: 1 }}
        />
      </View>
    </FootRow>
  );
}
