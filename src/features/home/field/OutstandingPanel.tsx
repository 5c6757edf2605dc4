/*
 * Lists the unpaid sales of the rep's customers, with totals above them. The outer panel loads the
 * data and leaves waiting and failure to Loaded; the inner list holds the search text and whether
 * all rows are shown. Tickets pass through the search filter first, then are summed, then cut to
 * the first few rows. A tap on a row opens that customer.
 */
import { router } from 'expo-router';
import { useState } from 'react';
import { StyleSheet, View } from 'react-native';
import { CrmStatStrip, rowMoney } from '@/components/crm';
import { crmMoneyStatItem } from '@/components/crm/stat-items';
import { Loaded, useLocalData } from '@/components/data';
import { Button, TextField } from '@/components/kit';
import { AvatarListRow } from '@/components/kit/AvatarListRow';
import { useOutletMoney } from '@/components/payments/use-outlet-money';
import { formatStoreDate } from '@/lib/dates/store-instant';
import {
  type FieldRepOutstanding,
  type FieldRepOutstandingTicket,
  filterFieldRepOutstandingTickets,
  summarizeFieldRepOutstandingTickets,
} from '@/lib/field/outstanding';
import { formatPaymentFollowUpMethodLabel, paymentFollowUpTicketSubtitle } from '@/lib/receivables/follow-up/tickets';
import { loadFieldRepOutstanding, OUTSTANDING_TABLES } from '@/services/field/outstanding';
import { HomeCard, Note } from '../HomeCard';

/**
 * Rows shown before the rep asks for more. It also decides whether the toggle appears: four
 * tickets give no button, five do.
 */
const FIRST_ROWS = 4;

interface OutstandingPanelProps {
  storeId: string;
  agentUserId: string;
  timezone: string;
}

/** Who of the rep's customers owes money, the largest amount first. */
export function OutstandingPanel({ storeId, agentUserId, timezone }: OutstandingPanelProps) {
  // The key names both store and rep, and is null while there is no rep id to load for.
  const owed = useLocalData<FieldRepOutstanding>(
    agentUserId ? `owed:${storeId}:${agentUserId}` : null,
    OUTSTANDING_TABLES,
    (_, later) => loadFieldRepOutstanding({ storeId, agentUserId }, later),
  );
  return (
    <HomeCard title="To collect" aside="As of now">
      <Loaded from={owed} what="what your customers owe">
        {({ tickets }) => <Tickets tickets={tickets} timezone={timezone} />}
      </Loaded>
    </HomeCard>
  );
}

function Tickets({ tickets, timezone }: { tickets: readonly FieldRepOutstandingTicket[]; timezone: string }) {
  const { currencyCode } = useOutletMoney();
  const [search, setSearch] = useState('');
  const [showsAll, setShowsAll] = useState(false);
  const found = filterFieldRepOutstandingTickets(tickets, search);
  // Summed over all matches, not over the visible rows: with nine tickets and four on screen, the
  // totals still cover nine. While searching they cover the matches.
  const { count, dueCents } = summarizeFieldRepOutstandingTickets(found);
  // Takes rows from the front, so the largest debts show first only because the tickets arrive in
  // that order.
  const shown = showsAll ? found : found.slice(0, FIRST_ROWS);
  // Tests the unfiltered list, so this note means nobody owes anything; a search without matches
  // gets its own note below.
  if (tickets.length === 0) return <Note>No balances due for your customers.</Note>;
  // A missing method or date is passed on as it is, without being formatted.
  const subtitleOf = ({ paymentMethod, orderDate }: FieldRepOutstandingTicket) =>
    paymentFollowUpTicketSubtitle(
      paymentMethod && formatPaymentFollowUpMethodLabel(paymentMethod),
      orderDate && `Since ${formatStoreDate(orderDate, timezone)}`,
    );
  return (
    <View style={styles.all}>
      <CrmStatStrip
        items={[
          { key: 'orders', label: 'Owing', value: String(count) },
          crmMoneyStatItem('value', 'Due', dueCents, currencyCode),
        ]}
      />
      {showsAll ? (
        <TextField label="Find a customer" value={search} onChangeText={setSearch} autoCorrect={false} />
      ) : null}
      {found.length === 0 ? <Note>No matching outstanding payments.</Note> : null}
      <View style={styles.rows}>
        {shown.map((ticket) => (
          <AvatarListRow
            key={ticket.saleId}
            variant="inset"
            title={ticket.customerName}
            subtitle={subtitleOf(ticket)}
            avatarSeed={ticket.saleId}
            {...rowMoney(ticket.dueCents, currencyCode)}
            trailingValueBadge={ticket.statusLabel}
            trailingValueBadgeTone={ticket.statusTone}
            showChevron
            onPress={() => router.push(`/customer/${encodeURIComponent(ticket.customerId)}`)}
          />
        ))}
      </View>
      {tickets.length > FIRST_ROWS ? (
        <Button
          title={showsAll ? 'Show fewer' : `Show all ${tickets.length}`}
          variant="ghost"
          onPress={() => {
            // The search field exists only while all rows are shown. Clearing the text here keeps
            // a search that can no longer be seen from filtering the short list.
            setSearch('');
            setShowsAll(!showsAll);
          }}
        />
      ) : null}
    </View>
  );
}

/**
 * The rows reach 14 past the block on each side, while the totals and the search field keep its
 * width.
 */
const styles = StyleSheet.create({ all: { gap: 8 }, rows: { marginHorizontal: -14 } });
