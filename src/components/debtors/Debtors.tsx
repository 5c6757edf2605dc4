import type { ReactNode } from 'react';
import { type CrmStatItem, CrmStatStrip, crmCountStatItem, crmMoneyStatItem, rowMoney } from '@/components/crm';
import { EmptyState } from '@/components/kit';
import { AvatarListRow } from '@/components/kit/AvatarListRow';
import { useOutletMoney } from '@/components/payments/use-outlet-money';
import { MasterDetailShell, PATTERN_B, useMasterDetailSplit, type useOpenRow } from '@/components/split';
import { DebtorPane } from './DebtorPane';

// Debts and Debtors list the same customers: they are drawn with the same pieces.

/** How many owe how much. A dash stands in until that is known. */
export function DebtorFigures({ count, dueCents }: { count: number | null; dueCents: number }) {
  const { currencyCode } = useOutletMoney();
  const figures: CrmStatItem[] = [
    crmCountStatItem('customers', 'Customers', count ?? 0),
    { ...crmMoneyStatItem('due', 'Due', dueCents, currencyCode), emphasize: true, flex: 2.25 },
  ];
  return (
    <CrmStatStrip
      items={count === null ? figures.map(({ key, label, flex }) => ({ key, label, flex, value: '—' })) : figures}
    />
  );
}

interface DebtorRowProps {
  debtor: { customerId: string; name: string; phone?: string | null; dueCents: number };
  /** Since when they owe, in words. */
  since?: string | null;
  /** What of the due isn't asked for today. */
  notes?: readonly string[];
  /** Under the amount. */
  meta?: string;
  selected?: boolean;
  onPress(customerId: string): void;
}

export function DebtorRow({ debtor, since, notes = [], meta, selected, onPress }: DebtorRowProps) {
  const { currencyCode } = useOutletMoney();
  const isBesideAccount = useMasterDetailSplit(PATTERN_B.splitMinWidth);
  return (
    <AvatarListRow
      showChevron
      variant="inset"
      title={debtor.name}
      subtitle={[debtor.phone || 'Customer account', since, ...notes].filter(Boolean).join('\n')}
      subtitleWraps
      // Beside the amount the list there has no room for the day, and a phone none for notes.
      stacked={(isBesideAccount && Boolean(since)) || notes.length > 0}
      avatarSeed={debtor.customerId}
      {...rowMoney(debtor.dueCents, currencyCode)}
      trailingValueBadge="Due"
      trailingValueBadgeTone="warning"
      trailingMeta={meta}
      selected={selected}
      onPress={() => onPress(debtor.customerId)}
    />
  );
}

/** The list beside the account of the customer who is open in it. */
export function DebtorsAndAccount({ list, openRow }: { list: ReactNode; openRow: ReturnType<typeof useOpenRow> }) {
  return (
    <MasterDetailShell
      {...PATTERN_B}
      framed
      master={list}
      hasSelection={openRow.id !== null}
      detail={openRow.id && <DebtorPane key={openRow.id} customerId={openRow.id} />}
      emptyDetail={
        <EmptyState icon="reader-outline" title="Select a customer to see what they owe and take a payment." />
      }
      page={{ title: 'Debt', onClose: openRow.close }}
    />
  );
}
