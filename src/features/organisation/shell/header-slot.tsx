import { type ReactNode, type SetStateAction, useState } from 'react';
import { useStore } from 'zustand';
import { createStore, type StoreApi } from 'zustand/vanilla';
import { TopClearedContext } from '@/components/base/AppSafeAreaView';
import type { MerchantPageHeaderValue } from '@/components/organisation/shell/context';
import { PageHeaderBar } from './PageHeaderBar';

type Slot = StoreApi<{ header: MerchantPageHeaderValue | null }>;

/**
 * The header that the page in front has declared. Only the slot itself follows it: a header that drew the whole shell
 * anew would draw the page anew, which then declares its header again, without end.
 */
export function useHeaderSlot() {
  const [slot] = useState<Slot>(() => createStore(() => ({ header: null })));
  const [setPageHeader] = useState(() => (next: SetStateAction<MerchantPageHeaderValue | null>) => {
    slot.setState(({ header }) => ({ header: typeof next === 'function' ? next(header) : next }));
  });
  return { slot, setPageHeader };
}

export function HeaderSlot({ slot, title }: { slot: Slot; title: string }) {
  const header = useStore(slot, (state) => state.header);
  return header ? <PageHeaderBar header={header} title={title} /> : null;
}

/** The bar keeps clear of the window's top for the page below it. */
export function BelowHeader({ slot, children }: { slot: Slot; children: ReactNode }) {
  return <TopClearedContext value={useStore(slot, ({ header }) => header !== null)}>{children}</TopClearedContext>;
}
