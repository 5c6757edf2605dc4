// @vitest-environment jsdom
import { act, fireEvent, screen, waitFor } from '@testing-library/react';
import { expect, it, vi } from 'vitest';
import { renderOnDevice, untilRead } from '@/components/testing';
import { getLocalDb } from '@/db';
import { cocoaFor, sell, withOpenTill } from '@/services/sales/testing';
import { storeService } from '@/services/sync/store';
import { useAuthStore } from '@/stores/auth-store';
import { localDataEvents } from '@/stores/local-data-events';
import { TINY } from '../../../server/testing';
import { undo } from '../../../test/undo';
import { PaymentFollowUpScreen } from './PaymentFollowUpScreen';

/**
 * Calls to `vi.mock` are lifted above the imports, so the array that the mock pushes into has to
 * be hoisted too.
 */
const files = vi.hoisted((): { content: string }[] => []);
// Exported files land in memory, where a test can read their content.
vi.mock('@/platform/files/export-file', () => ({
  exportTextFile: async (file: (typeof files)[number]) => void files.push(file),
}));
// Leaves the module as it is apart from the row limit, which drops to 3 so that the seven sales of
// the second test exceed it.
vi.mock('@/lib/orders/report/window', async (original) => ({
  ...(await original<object>()),
  ORDER_REPORT_DEFAULT_MAX_ROWS: 3,
}));
const server = withOpenTill();

/**
 * Exports through the menu and returns the text of the file. The wait needs exactly one file in
 * the array, and `pop` empties it again, which lets a test call this more than once.
 */
async function exportFile() {
  await untilRead();
  fireEvent.click(screen.getByRole('button', { name: 'More actions' }));
  await untilRead();
  fireEvent.click(await screen.findByText('Export CSV'));
  await waitFor(() => expect(files).toHaveLength(1));
  return files.pop()?.content;
}

it('exports what is still owed of a sale of which a part came back, and what is owed without a sale', async () => {
  useAuthStore.setState({ selectedStore: await storeService.getLocalStore(TINY.storeId) });
  const saleId = await sell(cocoaFor(2000, 'on_account'));
  await undo('return_some', saleId, null, 1);
  const db = await getLocalDb();
  // Adds a debt of 5.50 with no sale behind it. The sale of 20.00 still owes 10.00 after the
  // return, so the screen is expected to show 10.00 + 5.50 = 15.50.
  await db.runAsync('UPDATE customers SET credit_balance_cents = credit_balance_cents + 550');
  renderOnDevice(<PaymentFollowUpScreen />);
  await screen.findAllByText(/15\.50/);
  // Skips the first line of the file. The sale comes next, then the debt without a sale, whose
  // first field is empty.
  const [, sale, other] = (await exportFile())?.split('\n') ?? [];
  expect(sale).toMatch(new RegExp(`^"${saleId}".*,"20.00","10.00"$`));
  expect(other).toMatch(/^"","\w.*,"","5.50"$/);
});

it('exports what a sales rep sold and what their customers owe, however much colleagues sold since', async () => {
  const { storeId, customerId, cashier } = TINY;
  const ids: string[] = [];
  for (let n = 0; n < 7; n += 1) ids.push(await sell(cocoaFor(2000, 'on_account')));
  // The updates below leave `own` with the cashier but another customer, and `toTheirs` with the
  // customer but a colleague as cashier. The other five lose both.
  const [own = '', toTheirs = '', ...others] = ids;
  const db = await getLocalDb();
  await db.runAsync("UPDATE sales SET cashier_id = 'a-colleague' WHERE id <> ?", [own]);
  for (const table of ['sales', 'transactions'])
    await db.runAsync(`UPDATE ${table} SET customer_id = 'another' WHERE id <> ?`, [toTheirs]);
  await db.runAsync('UPDATE customers SET primary_owner_id = ? WHERE id = ?', [cashier.id, customerId]);
  await db.runAsync("UPDATE store_members SET role = 'agent' WHERE user_id = ?", [cashier.id]);
  // The role is changed in the test server's store as well, so that it agrees with the local
  // table.
  server().store.change({}, (write) => write.put('store_members', { id: cashier.memberId, role: 'agent' }));
  useAuthStore.setState({ selectedStore: await storeService.getLocalStore(storeId) });

  renderOnDevice(<PaymentFollowUpScreen />);
  // Seven sales of 20.00 make 140.00. Moving sales to another customer leaves the balance stored
  // on the first one untouched.
  await screen.findAllByText(/140\.00/);
  const file = await exportFile();
  for (const id of [own, toTheirs]) expect(file).toContain(id.slice(0, 8));
  for (const id of others) expect(file).not.toContain(id.slice(0, 8));

  const covered = [storeId, 'another', 'Tema Foods', 10_000];
  await db.runAsync('INSERT INTO customers (store_id, id, name, credit_balance_cents) VALUES (?, ?, ?, ?)', covered);
  // Ties the rep to the customer who now holds the other sales, which should bring those into the
  // export.
  const cover = [storeId, 'another', cashier.id];
  await db.runAsync(
    "INSERT INTO customer_service_covers (id, store_id, customer_id, rep_user_id) VALUES ('1', ?, ?, ?)",
    cover,
  );
  const tables = ['customer_service_covers'];
  // The row was inserted straight into the database, so the open screen is told by an event like
  // the one a background pull sends.
  act(() => localDataEvents.emit({ source: 'background-sync', reason: 'pull', tables }));
  // The whole export is repeated until the sale turns up, since the first file may be made before
  // the screen has read the new cover.
  await waitFor(async () => expect(await exportFile()).toContain(others.at(-1)?.slice(0, 8)));
});
