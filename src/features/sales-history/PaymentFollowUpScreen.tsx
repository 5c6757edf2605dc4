/*
 * Shows which customers owe, with the chosen customer's account, an export and a way to take a
 * payment. The debtors in scope and the report's loaded sales are read separately, then joined
 * into customer rows, which feed the figures, the list and the file. Sales count as owed only once
 * their ledgers have been read. Taking a payment goes in two steps that share the payer's id: a
 * sheet finds the customer, then the payment form is handed that id.
 */
import { useState } from 'react';
import { Loaded } from '@/components/data';
import { DebtorFigures, DebtorRow, DebtorsAndAccount } from '@/components/debtors/Debtors';
import { OutletDebtorsScreen } from '@/components/debtors/OutletDebtorsScreen';
import { OutstandingGroupHeader } from '@/components/debtors/OutstandingGroupHeader';
import { useDebtorsInScope } from '@/components/debtors/use-sales-rep-job';
import { FilterChip, Sheet } from '@/components/kit';
import { RecordCustomerPayment } from '@/components/payments/RecordCustomerPayment';
import { PATTERN_B, useMasterDetailSplit, useOpenRow } from '@/components/split';
import { buildPaymentCsv } from '@/lib/orders/report/csv';
import type { OrderReportRow } from '@/lib/orders/report/row';
import { customerNameOf } from '@/lib/orders/report/wording';
import { paymentFollowUpDueBySale } from '@/lib/receivables/follow-up/due-by-sale';
import {
  buildPaymentFollowUpCustomerRows,
  filterCustomerOutstandingRows,
  outstandingCustomerQueueItems,
  paymentFollowUpHeaderSummary,
  unclearedChequesTrailingMeta,
} from '@/lib/receivables/follow-up/outstanding';
import { filterPaymentFollowUpQueueOrders } from '@/lib/receivables/follow-up/tickets';
import { sumCents } from '@/lib/sales/cents';
import { salesTicketStillDueCents } from '@/lib/sales/cover';
import { listCustomerOutstandingRows } from '@/services/receivables/debtors';
import { OrderReportFrame } from './frame/OrderReportFrame';
import { useOrderReport } from './frame/use-order-report';
import { PAYMENT_FOLLOW_UP_VIEW } from './frame/views';
import { ReportList, Ruled } from './list/ReportList';

/** Who owes: over all time their Due, for a period what is open on its sales. */
export function PaymentFollowUpScreen() {
  const report = useOrderReport(PAYMENT_FOLLOW_UP_VIEW);
  const { gate, timezone, search } = report;
  const debtors = useDebtorsInScope(listCustomerOutstandingRows);
  const [payerId, setPayerId] = useState<string | null>(null);
  const [isFindingPayer, setIsFindingPayer] = useState(false);

  const allTime = report.period === 'all';
  const accounts = report.snapshot.data?.money;
  // An empty list stands in until the debtors are read, so that the steps and hooks below can run
  // on every render. Each due is also passed on as customerDueCents, next to the original
  // dueCents.
  const customers = (debtors.data ?? []).map((debtor) => ({ ...debtor, customerDueCents: debtor.dueCents }));
  const { isSalesRep, resolved } = report.repJob;
  // The type allows null so that a sale without a customer can be looked up as it is.
  const inBook = new Set<string | null>(customers.map(({ customerId }) => customerId));
  // Until it is known whether this person is a sales rep, they are treated as one. The list may
  // then grow once that is settled, but doesn't first show customers from outside their book.
  const keepsToBook = isSalesRep || !resolved;
  // Within a book, the customer has to be among the debtors read above. Otherwise any named
  // customer counts, except the ids kept for walk-ins.
  const isInScope = ({ customerId }: { customerId: string | null }) =>
    keepsToBook ? inBook.has(customerId) : customerId !== null && !accounts?.walkInIds.has(customerId);
  // The accounts are tested first because the amount still due is worked out from their ledgers.
  // The search plays no part yet: it is handed to the row builder below, together with these
  // tickets.
  const tickets = report.loaded.filter(
    (row) => accounts && isInScope(row) && salesTicketStillDueCents(row, accounts.ledgers) > 0,
  );
  const rows = buildPaymentFollowUpCustomerRows({
    customers,
    tickets,
    ledgerBySale: accounts?.ledgers,
    allTime,
    search,
  });
  const entries = outstandingCustomerQueueItems(rows);
  // Group headers give an empty array, which flatMap drops: a header followed by customers A and B
  // leaves [A, B]. The order stays that of the screen, so the first entry is also the first row
  // that can be opened.
  const listed = entries.flatMap((entry) => (entry.type === 'header' ? [] : entry.customer.customerId));
  const openRow = useOpenRow({
    first: listed[0],
    isSplit: useMasterDetailSplit(PATTERN_B.splitMinWidth),
    search: { text: search, finds: (id) => listed.includes(id) },
  });
  // Summed from the rows after the search, so the count and the Due at the top go with the
  // customers listed below.
  const { count, dueCents } = paymentFollowUpHeaderSummary(rows);
  const list = (
    <ReportList
      bare
      report={report}
      entries={entries}
      keyOf={(entry) => entry.key}
      render={(entry) => {
        if (entry.type === 'header')
          return <OutstandingGroupHeader group={entry.group} currencyCode={gate.currencyCode} />;
        // Customers without this field get an empty list, which gives a sum of 0 and no cheque
        // note on the row.
        const { pendingCheques: cheques = [] } = entry.customer;
        const uncleared = sumCents(cheques, (cheque) => cheque.amountCents);
        return (
          <Ruled>
            <DebtorRow
              debtor={entry.customer}
              meta={
                cheques.length > 0
                  ? unclearedChequesTrailingMeta(cheques.length, uncleared, gate.currencyCode)
                  : undefined
              }
              selected={entry.customer.customerId === openRow.id}
              onPress={openRow.open}
            />
          </Ruled>
        );
      }}
    />
  );
  // Someone kept to a book gets only the queue sales they rang up themselves; others get all of
  // that queue. The set below compares row objects and not ids, so its members must be the very
  // objects held in report.loaded. A sale found both ways is in it once.
  const isTheirs = (row: OrderReportRow) => !keepsToBook || row.cashierId === gate.userId;
  // A sale of which a part came back may still be owed, and takes no payment of its own.
  const owed = new Set([...tickets, ...filterPaymentFollowUpQueueOrders(report.loaded).filter(isTheirs)]);
  // Found as the customers are, or the file would have others than the screen.
  const open = filterCustomerOutstandingRows(
    report.loaded
      .filter((row) => owed.has(row))
      .map((row) => ({ row, customerId: row.customerId, name: customerNameOf(row), phone: row.customerPhone })),
    search,
  ).map(({ row }) => row);
  const buildFile = () => {
    // Unread debtors look just like an empty list here, and the file would say that nobody owes.
    // Throwing stops the export before anything is written.
    if (!debtors.data || !accounts) throw new Error('What the customers owe has not been read');
    // Sales in the file that aren't among the tickets are left out of the counted ones, which go
    // to the due calculation as a list of their own.
    const counted = open.filter((row) => tickets.includes(row));
    return buildPaymentCsv(open, paymentFollowUpDueBySale(rows, counted, accounts, allTime), timezone);
  };
  // Both changes are made in one handler, so React draws them together: the sheet goes as the
  // payment form receives its customer. Closing the form sets the id back to null.
  const takePaymentFrom = (customerId: string) => {
    setIsFindingPayer(false);
    setPayerId(customerId);
  };
  // The row count adds sales and customers, so 12 open sales and 5 customers give 17. It is zero
  // only when both are empty, and customers who owe without a loaded sale still count.
  return (
    <>
      <OrderReportFrame
        report={report}
        isWhole={allTime}
        csv={{ rowCount: open.length + rows.length, build: buildFile }}
        chips={
          gate.can('payments', 'process') ? (
            <FilterChip label="Take a payment" iconName="cash-outline" onPress={() => setIsFindingPayer(true)} />
          ) : null
        }
      >
        <Loaded from={debtors} what="the debtors">
          {() => (
            <>
              <DebtorFigures count={count} dueCents={dueCents} />
              <DebtorsAndAccount list={list} openRow={openRow} />
            </>
          )}
        </Loaded>
      </OrderReportFrame>
      {isFindingPayer ? (
        <Sheet visible onClose={() => setIsFindingPayer(false)} style={{ height: '90%' }}>
          <OutletDebtorsScreen onSelectCustomer={takePaymentFrom} />
        </Sheet>
      ) : null}
      <RecordCustomerPayment customerId={payerId} onClose={() => setPayerId(null)} />
    </>
  );
}
