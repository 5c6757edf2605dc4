/*
 * Asks at which outlet a page is to be opened and then opens it there. A choice is first kept in
 * state, which hides the sheet, and the effect that follows hands the entering to
 * afterModalHistory. The caller's onClose comes last, once openAtOutlet has resolved, or directly
 * when the sheet is closed without a choice.
 */
import { useRouter } from 'expo-router';
import { useEffect, useEffectEvent, useState } from 'react';
import { Sheet } from '@/components/kit';
import { openAtOutlet } from '@/components/organisation/enter-outlet';
import { OutletList } from '@/components/organisation/OutletList';
import type { OutletOption } from '@/lib/organisation/outlet-options';
import { afterModalHistory } from '@/platform/screen/modal-dismiss';

interface OutletChooserProps {
  /** What is opened there. */
  title: string;
  href: string;
  outlets: readonly OutletOption[];
  onClose(): void;
}

export function OutletChooser({ title, href, outlets, onClose }: OutletChooserProps) {
  const router = useRouter();
  const [chosen, setChosen] = useState<OutletOption | null>(null);
  // As an effect event it reads the latest href, router and onClose, so the effect can depend on
  // the choice alone and a new render of the parent doesn't enter the outlet twice.
  const enter = useEffectEvent(async (outlet: OutletOption) => {
    await openAtOutlet(outlet, href, router);
    onClose();
  });
  // By now the sheet has given up its place in the browser's history.
  useEffect(() => {
    if (chosen) afterModalHistory(() => void enter(chosen));
  }, [chosen]);
  return (
    <Sheet visible={!chosen} scroll title={`${title}: which outlet?`} onClose={onClose}>
      <OutletList outlets={outlets} onChoose={setChosen} />
    </Sheet>
  );
}
