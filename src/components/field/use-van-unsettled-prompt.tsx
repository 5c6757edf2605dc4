import { type ReactNode, useState } from 'react';
import { usePermission } from '@/components/access/use-permission';
import { type SheetButton, showAlert, showInfo } from '@/components/overlays/alerts';
import type { VanSettleMode } from '@/lib/field/van-counts';
import { holderOfUnsettledVan, isFieldStockUnsettledError } from '@/services/stock/vans';
import { type VanHolder, VanSettleSheet } from './VanSettleSheet';

interface VanUnsettledPrompt {
  /** True when the error was about a van and the person has been asked what to do. */
  prompt(error: unknown, holder: VanHolder, title: string): boolean;
  settle(holder: VanHolder): void;
  /** For the screen to draw. */
  sheet: ReactNode;
}

/** Somebody who still holds stock or cash from the van can't change jobs or leave: offers to settle it first. */
export function useVanUnsettledPrompt(
  storeId: string | null | undefined,
  onSettled: () => void = () => {},
  /** What the van stood in the way of. */
  next = 'You can now change the job or remove this person.',
): VanUnsettledPrompt {
  const { can } = usePermission(storeId);
  const [open, setOpen] = useState<{ holder: VanHolder; mode: VanSettleMode } | null>(null);

  const settle = (holder: VanHolder) => setOpen({ holder, mode: 'settle' });
  const prompt = (error: unknown, person: VanHolder, title: string) => {
    if (!isFieldStockUnsettledError(error)) return false;
    const holder = holderOfUnsettledVan(error) ?? person;
    const [maySettle, mayRelease] = [can('agents', 'settle'), can('agents', 'force_release')];
    const message = [
      `${holder.displayName} still has stock or cash from the van, so this can't go ahead yet.`,
      maySettle && 'Settle van: count what they have left and hand it back to the shop.',
      mayRelease && "Force-release: use this if they can't come in. Anything missing is marked as lost.",
      !maySettle && !mayRelease && 'Ask an owner or manager to settle it.',
    ];
    const buttons: SheetButton[] = [];
    if (maySettle) buttons.push({ text: 'Settle van', onPress: () => settle(holder) });
    if (mayRelease) {
      const release = () => setOpen({ holder, mode: 'force_release' });
      buttons.push({ text: 'Force-release', style: 'destructive', onPress: release });
    }
    if (buttons.length > 0) buttons.push({ text: 'Cancel', style: 'cancel' });
    showAlert(title, message.filter(Boolean).join('\n\n'), buttons.length > 0 ? buttons : undefined);
    return true;
  };

  const finish = () => {
    setOpen(null);
    onSettled();
    showInfo('Van settled', next);
  };
  const sheet =
    open && storeId ? (
      <VanSettleSheet storeId={storeId} {...open} onClose={() => setOpen(null)} onDone={finish} />
    ) : null;
  return { prompt, settle, sheet };
}
