// @vitest-environment jsdom
import { screen } from '@testing-library/react';
import { expect, it } from 'vitest';
import { renderOnDevice } from '@/components/testing';
import type { QueueOrder } from '@/lib/orders/queue/order';
import { useAppSettingsStore } from '@/theme/app-settings-store';
import { OrdersQueueRow } from './OrdersQueueRow';
import { queueLength } from './QueueList';

// The row is drawn narrow, where the short form of the amount could be chosen, so it is the large
// text that has to bring the full one: 129,800 cents must end in ₵1,298.00.
it('in large text an order’s amount has a line of its own, and stands there in full', () => {
  useAppSettingsStore.setState({ textSizePreset: 'extraLarge' });
  const order = { id: 'one', totalCents: 129_800, customerName: 'Ama', createdAt: '2027-01-01' } as QueueOrder;
  const idle = { isOpen: false, isSelected: false, isWide: false, onOpen() {}, onToggle() {} };
  renderOnDevice(<OrdersQueueRow order={order} timezone="Africa/Accra" currencyCode="GHS" {...idle} />);
  expect(screen.getByText(/₵1,298\.00$/)).toBeTruthy();
});

it('counts as to be delivered what isn’t yet, though what was delivered is listed until it is paid', () => {
  // Placed and shipped count, delivered and cancelled do not, so four listed orders give 2.
  const visible = ['placed', 'shipped', 'delivered', 'cancelled'].map((status) => ({ fulfillmentStatus: status }));
  // `queueLength` reads `visible` and `reading.data` alone, hence the cast. `data` has to be
  // truthy, or the text would be a blank.
  const queue = { visible, reading: { data: true } } as object as Parameters<typeof queueLength>[0];
  expect(queueLength(queue)).toBe('2 to pack or deliver');
});
