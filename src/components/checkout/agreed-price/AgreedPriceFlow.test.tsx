// @vitest-environment jsdom
import { fireEvent, screen, waitFor } from '@testing-library/react';
import { expect, it, vi } from 'vitest';
import { ActionSheetProvider } from '@/components/overlays/ActionSheet';
import { renderOnDevice } from '@/components/testing';
import { getLocalDb } from '@/db';
import { closeOpenModals } from '@/platform/screen/modal-dismiss';
import { productService } from '@/services/catalog/product-service';
import { listPriceApprovers } from '@/services/sales/checkout/agreed-prices';
import { withOpenTill } from '@/services/sales/testing';
import { useCartStore } from '@/stores/cart';
import { TINY } from '../../../../server/testing';
import { AgreedPriceApprovalPanel } from './AgreedPriceApprovalPanel';
import { AgreedPriceFlow } from './AgreedPriceFlow';

const { storeId, customerId, owner } = TINY;
/**
 * This is the function, not its result, so each `cart()` reads the state of that moment.
 */
const cart = useCartStore.getState;
withOpenTill();

it('stays open for the next scan while a price is typed and not applied, and not for what the scanner typed', async () => {
  // The default runs when the catalogue is empty and stops the test there, rather than at a later
  // line that is harder to understand.
  const [product = expect.unreachable()] = await productService.loadRegisterCatalog(storeId);
  cart().setCheckout({ customerId });
  cart().addToCart({ product });
  const [{ id } = expect.unreachable()] = cart().items;
  const agreed = { id, unitPriceCents: 4200, priorUnitPriceCents: 4500, unitCostCents: null };
  // Puts an approval on the cart beforehand, so the flow finds it and opens at the price fields
  // without asking for a passcode.
  cart().applyAgreedPrices([agreed], {
    approverUserId: 'ama',
    approverName: 'Ama',
    approvedAt: '2026-03-05T10:00:00Z',
  });
  const close = vi.fn();
  renderOnDevice(
    <ActionSheetProvider>
      <AgreedPriceFlow storeId={storeId} currency="GHS" onClose={close} />
    </ActionSheetProvider>,
  );
  const price = await screen.findByLabelText<HTMLInputElement>(`Price of ${product.name}`);
  const type = (field: HTMLElement, value: string) => fireEvent.change(field, { target: { value } });
  // Differs from the 42.00 already agreed, so there is now a price to lose.
  type(price, '40');
  fireEvent.keyDown(document.body, { key: 'Escape' });
  await screen.findByText('These prices aren’t applied yet.');
  // Called while the question is open: it takes the question away and reports false, and the flow
  // behind it stays.
  expect(await closeOpenModals()).toBe(false);
  await waitFor(() => expect(screen.queryByText('These prices aren’t applied yet.')).toBeNull());
  expect(close).not.toHaveBeenCalled();

  // Plays a scanner that types its code into a field and then has it taken back. The total field
  // matters too: a total replaces the line prices while it stands, and 40 must return once it is
  // gone.
  for (const field of [price, screen.getByLabelText('Or agree a total')]) {
    const { value } = field as HTMLInputElement;
    type(field, `${value}6001234567890`);
    type(field, value);
    expect(price.value).toBe('40');
  }
  // The agreed amount again, so nothing differs from the cart and closing needs no question.
  type(price, '42.00');
  await closeOpenModals();
  expect(close).toHaveBeenCalled();
});

it('calls no passcode wrong that the device could not check', async () => {
  // With the owner alone in the list, the panel has them selected without a tap.
  const managers = (await listPriceApprovers(storeId)).filter(({ userId }) => userId === owner.id);
  const props = { storeId, managers, loadError: null, asked: null, currency: 'GHS', onApproved() {}, onClose() {} };
  renderOnDevice(<AgreedPriceApprovalPanel {...props} />);
  // Makes the lookup itself fail. The digits typed next are the owner's own, so the message must
  // speak of the check and not of a wrong passcode.
  await (await getLocalDb()).execAsync('ALTER TABLE user_passcodes RENAME TO gone');
  for (const digit of owner.passcode) fireEvent.click(screen.getByRole('button', { name: digit }));
  await screen.findByText('The passcode could not be checked. Try again.');
});
