/*
 * Works out what a viewer may do with a customer and returns it as a menu plus optional callbacks.
 * Permission, job role, page mode and the customer's own state are first combined into flags, and
 * the flags then decide which entries and callbacks exist. Updates, claims and ending a cover go
 * through run, which reports the outcome as a toast and keeps the action's key in busy meanwhile.
 * Editing, payments and deletion merely ask the host to open a sheet.
 */
import { router } from 'expo-router';
import { useState } from 'react';
import { usePermission } from '@/components/access/use-permission';
import { unlessVisitingAnother, visitCustomer } from '@/components/field';
import type { AnchoredMenuItem } from '@/components/kit';
import { useScreenExists } from '@/components/navigation/use-screen-exists';
import { showAlert } from '@/components/overlays/alerts';
import { showErrorToast, showInfoToast, showSuccessToast, showWarningToast } from '@/components/overlays/toast';
import { isSalesRepJob } from '@/lib/access/job-roles';
import { canManageBusinessCredit } from '@/lib/customers/credit-limit';
import {
  CUSTOMER_OWED_DELETE_MESSAGE,
  type CustomerChanges,
  customerOwedBalanceBlocksDelete,
} from '@/lib/customers/customer';
import { canHardDeleteCustomer } from '@/lib/customers/owner-book';
import { shouldRequireNamedFieldCustomer } from '@/lib/field/field-selling';
import { changesSince } from '@/lib/values/changes';
import { messageOr } from '@/lib/values/error-message';
import { customerService, isCustomerClaimError } from '@/services/customers';
import { endCover } from '@/services/customers/book';
import type { CustomerPage } from '@/services/customers/page';
import { openSaleFor, useCartStore } from '@/stores/cart';
import { useWorkspaceModeStore } from '@/stores/workspace-mode-store';

const COVER_SCREEN = '/store/cover-customers';

export type PageSheet = 'edit' | 'payment' | 'delete' | 'recommend';

interface PageHost {
  storeId: string;
  hideNewOrder?: boolean;
  /** Offered between the customer's own entries and Delete. */
  exportItems: readonly AnchoredMenuItem[];
  open(sheet: PageSheet): void;
  /**
   * Called after an action fails because the customer is already claimed.
   */
  onLeave(): void;
}

/** What this viewer may do with this customer. An action that they may not take is undefined. */
export function useCustomerActions({ customer, jobRole, mode, covers }: CustomerPage, host: PageHost) {
  const { storeId, open, onLeave } = host;
  const { can, gateRole } = usePermission();
  const exists = useScreenExists();
  const [busy, setBusy] = useState<string | null>(null);
  const customerId = customer.id;
  // The default customer is left out here and in mayEdit, so it gets no order, payment, cover or
  // delete action and cannot be edited.
  const isNamed = mode === 'normal' && !customer.is_default;
  const isRep = isSalesRepJob(jobRole);
  const mayEdit = can('customers', 'update') && !customer.is_default && !customer.deleted_at;
  const mayManageCredit = canManageBusinessCredit(gateRole, mayEdit);

  // Does nothing while busy is set, whichever action set it. A rejection from work is handled
  // inside then, so busy is cleared after success and failure alike and callers need no catch of
  // their own.
  async function run(key: string, done: string, failed: string, work: () => Promise<unknown>) {
    if (busy) return;
    setBusy(key);
    await work().then(
      () => showSuccessToast(done),
      (error: unknown) => {
        // Someone else's claim is told as a warning in the error's own words, and the page is
        // left. Other errors get a toast and the page stays. The return ends just this handler, so
        // busy is still cleared afterwards.
        if (!isCustomerClaimError(error) || error.kind !== 'already_claimed')
          return showErrorToast(messageOr(error, failed));
        showWarningToast(error.message);
        onLeave();
      },
    );
    setBusy(null);
  }

  // Where a named field customer is required, the order starts as a visit and the cart is not
  // touched from here. Otherwise the sale is opened in the cart, and a sale that was paused for it
  // is named to the user.
  function startOrder() {
    const isFieldWorkspace = useWorkspaceModeStore.getState().mode === 'field';
    if (shouldRequireNamedFieldCustomer({ isFieldWorkspace, memberRole: jobRole }))
      return void visitCustomer({ customerId, customerName: customer.name, action: 'take_order' });
    const paused = openSaleFor(storeId, customer);
    if (paused) showInfoToast(`Paused: ${paused.label}`);
    // The cart is read after openSaleFor, not before. The till opens if checkout now holds this
    // customer; if it holds another, the user stays here and is told to finish or pause that sale.
    if (useCartStore.getState().checkout.customerId === customerId) router.navigate('/(tabs)/store');
    else showWarningToast('Finish or pause the sale at the till first.');
  }

  // Builds a press handler; nothing is sent until it is called. The fields are compared with the
  // customer as this render has it.
  const change = (key: string, fields: CustomerChanges) => () =>
    run(key, 'Customer updated', 'Failed to update customer', () =>
      customerService.updateCustomer(customerId, changesSince(customer, fields)),
    );
  // The kind travels as the mode parameter: 'temp' from Cover, 'perm' from Transfer.
  const assign = (kind: string) => () =>
    router.push(`${COVER_SCREEN}?mode=${kind}&customerId=${encodeURIComponent(customerId)}`);
  const managesCovers = isNamed && can('agents', 'manage');
  // Just the first cover is looked at. With an empty list cover is undefined and "End cover" drops
  // out of the menu.
  const [cover] = covers;
  // Entries stand in the order they are shown. A condition that fails leaves false or undefined in
  // its place, which flatMap removes below by turning it into an empty list. A missing party_type
  // counts as 'person', so "Make business" is offered then too.
  const menu: (AnchoredMenuItem | false | undefined)[] = [
    mayEdit && { key: 'edit', label: 'Edit details', icon: 'create-outline', onPress: () => open('edit') },
    managesCovers &&
      exists(COVER_SCREEN) && { key: 'cover', label: 'Cover', icon: 'umbrella-outline', onPress: assign('temp') },
    managesCovers &&
      exists(COVER_SCREEN) && {
        key: 'transfer',
        label: 'Transfer',
        icon: 'swap-horizontal-outline',
        onPress: assign('perm'),
      },
    managesCovers &&
      cover && {
        key: 'end-cover',
        label: busy === 'end-cover' ? 'Ending…' : 'End cover',
        icon: 'umbrella',
        disabled: busy === 'end-cover',
        onPress: () =>
          run('end-cover', 'Cover ended', 'Failed to end cover.', () =>
            endCover({ storeId, customerId, coverId: cover.id }),
          ),
      },
    mayManageCredit &&
      (customer.party_type ?? 'person') === 'person' && {
        key: 'make-business',
        label: 'Make business',
        icon: 'business-outline',
        // The press just asks; the update runs from the alert's second button.
        onPress: () =>
          showAlert(
            'Make this customer a business?',
            'A business can be given payment terms. Its balance and history stay.',
            [
              { text: 'Cancel', style: 'cancel' },
              { text: 'Make business', onPress: change('make-business', { party_type: 'business' }) },
            ],
          ),
      },
    ...host.exportItems,
    mayEdit &&
      !isRep && {
        key: 'switch',
        label: customer.is_active ? 'Switch off' : 'Switch on',
        icon: 'power-outline',
        onPress: change('switch', { is_active: !customer.is_active }),
      },
    isNamed &&
      !customer.deleted_at &&
      (isRep || (canHardDeleteCustomer(gateRole) && can('customers', 'delete'))) && {
        key: 'delete',
        label: isRep ? 'Recommend delete' : 'Delete',
        icon: isRep ? 'person-remove-outline' : 'trash-outline',
        // The balance is checked before a sheet opens, for a recommendation as well as for a real
        // delete.
        onPress() {
          if (customerOwedBalanceBlocksDelete(customer.credit_balance_cents))
            showWarningToast(CUSTOMER_OWED_DELETE_MESSAGE);
          else open(isRep ? 'recommend' : 'delete');
        },
      },
  ];

  const mayOrder = isNamed && Boolean(customer.is_active) && !host.hideNewOrder && can('sales', 'create');
  const claim = () => customerService.claimCustomer(storeId, customerId);
  // The edit, business and switch entries do not test the mode themselves, so the menu is emptied
  // here outside 'normal'. Claiming is the reverse case and exists in 'unclaimed_cleanup' alone.
  return {
    menu: mode === 'normal' ? menu.flatMap((item) => item || []) : [],
    mayManageCredit,
    isClaiming: busy === 'claim',
    edit: mayEdit ? () => open('edit') : undefined,
    order: mayOrder ? startOrder : undefined,
    recordPayment:
      isNamed && can('payments', 'process')
        ? () => void unlessVisitingAnother(customerId, jobRole, () => open('payment'))
        : undefined,
    assignToMe:
      mode === 'unclaimed_cleanup'
        ? () => run('claim', 'Assigned to you — now in Mine', 'Could not assign this customer', claim)
        : undefined,
  };
}
