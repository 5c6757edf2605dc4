/*
 * Builds a payment draft from two layers: a start fixed at the first render, and the fields typed
 * since. Each render lays the typed fields over the start, settles which tender is on offer, and
 * derives the cents, the validation message and the unsaved-work text from the result. Callers
 * edit through `change`, which merges into the typed layer and leaves the other fields alone.
 */
import { useState } from 'react';
import { useLocalData } from '@/components/data';
import { type ChequeEntry, parseCollectAmountCents, validateCollectInput } from '@/lib/payments/collect-input';
import { resolveStoreLedgerEnabled } from '@/services/settings/pos-payment-policy';
import { newChequeEntry } from '../ChequeFields';
import { useChequeBanks } from '../use-cheque-banks';
import { useOutletMoney } from '../use-outlet-money';

export type CollectTender = 'cash' | 'cheque' | 'mobile_money';

export interface CollectValues extends ChequeEntry {
  tender: CollectTender;
  notes: string;
  print: boolean;
}

const FILLED_IN = ['amountText', 'notes', 'chequeNumber', 'bankCode', 'photoUrl', 'chequeDate', 'dueDate'] as const;

export type CollectEntry = ReturnType<typeof useCollectEntry>;

/** The money that somebody hands over, as it is being typed. */
export function useCollectEntry(offer: {
  /** Stands there until something else is typed. */
  proposal?(tender: CollectTender): string;
  tender?: CollectTender;
  takesCheques?: boolean;
}) {
  const { proposal = () => '', tender: preferred = 'cash', takesCheques = true } = offer;
  const { storeId } = useOutletMoney();
  const banks = useChequeBanks();
  const { data: enabled = [] } = useLocalData(storeId, [], () => resolveStoreLedgerEnabled(storeId));
  // The initialiser runs once, so a later change of `tender` reaches the draft through `preferred`
  // below and not through here.
  const [start] = useState(() => ({ ...newChequeEntry(''), tender: preferred, notes: '', print: false }));
  const [typed, setTyped] = useState<Partial<CollectValues>>({});

  const tenders: CollectTender[] = ['cash'];
  if (takesCheques && enabled.includes('cheque')) tenders.push('cheque');
  if (enabled.includes('mobile_money')) tenders.push('mobile_money');
  const { tender: asked = preferred } = typed;
  // A tender that isn't on offer gives way to cash, as a preferred cheque does while the enabled
  // list still loads. The wish itself is kept, so it takes effect once the list has it.
  const tender = tenders.includes(asked) ? asked : 'cash';
  const opened = { ...start, amountText: proposal(tender) };
  // The default fills in for undefined alone: an amount cleared to '' stays empty, while an
  // untouched one follows the proposal when the tender changes.
  const { amountText = opened.amountText } = typed;
  const entered: CollectValues = { ...opened, ...typed, amountText };
  const values = { ...entered, tender };
  const amountCents = parseCollectAmountCents(values.amountText) ?? 0;
  // The wallet's network and number are asked for by its prompt.
  const check = validateCollectInput({ ...values, amountCents, chequeEnabled: true, banksCount: banks.length });
  // Blank text and values equal to the opening ones don't count, so a proposed amount by itself
  // holds nobody back.
  const isFilledIn = FILLED_IN.some((field) => entered[field]?.trim() && entered[field] !== opened[field]);
  return {
    holds: isFilledIn && 'This payment isn’t recorded yet.',
    values,
    amountCents,
    tenders,
    banks,
    problem: check.ok ? null : check.message,
    change: (changes: Partial<CollectValues>) => setTyped((held) => ({ ...held, ...changes })),
  };
}
