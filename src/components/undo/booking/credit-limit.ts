/*
 * Settles whether a change to an order may raise what the customer owes, by asking the customer
 * service for a verdict and weighing it by the workspace in use.
 */
import { confirm } from '@/components/overlays/alerts';
import { REP_CREDIT_BLOCK_MESSAGE, salesRepCreditAction } from '@/lib/customers/credit-limit';
import { customerService } from '@/services/customers';
import { useWorkspaceModeStore } from '@/stores/workspace-mode-store';

interface Rise {
  customerId: string | null | undefined;
  storeId: string;
  /**
   * The increase, not the new total.
   */
  cents: number;
  money(cents: number): string;
}

/** As at the checkout. Throws where the customer may not owe that much more; false when the person thought better of it. */
export async function allowsMoreDebt({ customerId, storeId, cents, money }: Rise): Promise<boolean> {
  // Without a customer nobody owes anything, and a total that stays or falls adds no debt, so the
  // service isn't asked.
  if (!customerId || cents <= 0) return true;
  const verdict = await customerService.businessCreditVerdict(customerId, storeId, cents);
  const isInField = useWorkspaceModeStore.getState().isFieldWorkspace();
  if (verdict.action === 'allow') return true;
  if (salesRepCreditAction(verdict.action, isInField) === 'block')
    throw new Error(
      isInField ? REP_CREDIT_BLOCK_MESSAGE : 'This change would put this customer over the credit limit.',
    );
  // What is left is neither allowed nor blocked, so the person decides.
  const limit = money(verdict.limitCents);
  return confirm(
    'Over the credit limit',
    `This change would put this customer over the credit limit (${limit}). Continue anyway?`,
    { confirmText: 'Continue' },
  );
}
