/*
 * Plays a manager's working day on a simulated phone that runs the built application against a
 * test server with demo data. The parts build on each other and share one phone, one server and
 * one printer, so their order matters: the receipt needs the sale before it, and the last sign-in
 * without a server needs the earlier ones with it. Most steps wait for a text on the screen or for
 * a condition, and a part that doesn't get there ends the day with an error.
 */
import { randomUUID } from 'node:crypto';
import { MANAGER, OWNER } from '../../server/demo/people';
import { signIn } from '../../server/test-client';
import { startTestServer } from '../../server/testing';
import { startLoopbackPrinter } from '../printers/loopback-printer';
import { type Hear, Phone } from './device';
import { installApplication } from './engine';
import { PRINTER_PORT } from './network';
import { Person } from './person';

const OUTLET = 'Adom Wholesale, Makola';
const WATER = 'Aburi spring water 19 l';

/** A manager's day with a phone, from the first start to a sale without the server. Tells of each part as it begins. */
export async function workOneDay(bundle: string, hear: Hear, tell: (part: string) => void): Promise<void> {
  const server = await startTestServer({ merchant: 'demo' });
  const { store } = server;
  let isClosed = false;
  const phone = new Phone(server.url, (kind, line) => {
    // Once true it stays true, so a later message can't wipe out that the application has closed.
    // The listener still gets each message.
    isClosed ||= kind === 'closed';
    hear(kind, line);
  });
  const manager = new Person(phone, installApplication(bundle));
  /** Android draws the keyboard over the window. */
  const leavesFree = (edge: string) =>
    manager.hands.tree().some((view) => view.includes(`"${edge}":${phone.screen.keyboard}`));
  const openFromMenu = async (...entries: string[]) => {
    await manager.tap('More');
    for (const entry of entries) await manager.tap(entry);
  };
  // Expects an open cart, and ends with the finished sale still on the screen.
  const takeCash = async () => {
    for (const button of ['Checkout', 'Exact cash']) await manager.tap(button);
    await manager.see('Sale complete');
  };

  tell('the first start');
  await manager.open();
  await manager.tap('Sign in');

  tell('signing in');
  await manager.signIn(MANAGER);
  await manager.see('More');

  tell('a network printer');
  const printer = await startLoopbackPrinter();
  // Leads the port for printers to the one on which the loopback printer really listens. It has to
  // be set before the printer is added.
  phone.ports.set(PRINTER_PORT, printer.port);
  await openFromMenu('Printers');
  await manager.tap('Add printer');
  await manager.tap('Wi‑Fi / Network');
  await manager.type('Printer address', printer.address);
  await manager.until('the dialog ends above the keyboard', () => leavesFree('paddingBottom'));
  await manager.tap('Add this printer');
  await manager.tap('Close');
  await manager.tap('Go back');

  tell('a sale for cash');
  // The demo data may hold sales already, so the check further down is for one more and not for a
  // fixed number.
  const sales = store.all('sales').length;
  await manager.tap('Till');
  await manager.tap(`Add ${WATER}`);
  await manager.tap('Open cart');
  await manager.tap(`Qty 1 ${WATER}`);
  // Typing too early would be undone by the opening keyboard's effect on the marked text, so the
  // test waits until the dialog has made room for it.
  await manager.until('the keyboard is there, as a tap would mark the 1 no longer', () => leavesFree('paddingBottom'));
  await manager.type('Quantity 1', '2');
  await manager.tap('Update');
  await takeCash();
  // The sale is complete at the till before the server has it, so this waits for the upload.
  await manager.until('the server has the sale', () => store.all('sales').length === sales + 1);

  tell('its receipt');
  await manager.tap('Print Receipt');
  await manager.until('the receipt is printed', () => printer.received().includes('Thank you'));
  // A separate check, so that a missing product shows the whole text that was printed.
  if (!printer.received().includes(WATER)) throw new Error(`The receipt says: ${printer.received()}`);

  tell('the next customer’s goods, scanned over the open receipt');
  // Takes the barcode from the server's data, so the scan fits whatever the demo merchant has
  // there.
  const [water] = store.having('products', 'name', WATER);
  manager.scan(String(water?.barcode));
  // A count of 1 shows that the scan began a new cart, without the 2 pieces of the finished sale.
  await manager.see(`1 ${WATER} in cart`);
  await manager.tap('Open cart');
  await takeCash();
  await manager.tap('Done · Next customer');

  tell('damaged goods');
  await openFromMenu('Inventory', 'Products');
  await manager.tap('/^Aburi spring water/');
  await manager.tap('Stock');
  await manager.tap('Adjust stock');
  await manager.tap('Damaged');
  await manager.type('Quantity in Piece', '2');
  await manager.until('the page ends above the keyboard', () => leavesFree('marginBottom'));
  // With the keyboard open: the tap must do more than close it.
  await manager.tap('Move to isolation');
  await manager.see('Stock removed from floor and moved to Isolation Depot');
  await manager.tap('OK');

  tell('Back');
  await manager.back();
  await manager.see('Store catalog');
  await manager.tap('Till');
  await manager.back();
  // From the product the button led back to the catalog; on the till there is nothing to go back
  // to, so it leaves the application.
  await manager.until('the application closes', () => isClosed);

  tell('a map');
  await openFromMenu('Field reports', 'Map of visits');
  await manager.see('Zoom in');

  tell('a customer who is deleted at another till');
  const [outlet] = store.having('stores', 'name', OUTLET);
  // Signs in with a device id of its own, so that the server takes these changes for those of
  // another till.
  const otherTill = await signIn(server, OWNER, { deviceId: 'another-till', storeId: outlet?.id });
  const customer = { id: randomUUID(), name: 'Zenabu Iddrisu', phone: '+233240000777' };
  // Each change gets a new id, but both name the same customer. A deletion needs no data beyond
  // that.
  const change = (operation: string) =>
    otherTill.push({
      id: randomUUID(),
      entity_type: 'customers',
      entity_id: customer.id,
      operation,
      payload: operation === 'create' ? customer : {},
    });
  await change('create');
  await manager.tap('Customers');
  await manager.type('Search name, phone or town', customer.name);
  await manager.see(`/^${customer.name}/`);
  // The search stays open meanwhile: the customer has to vanish from the list without a tap.
  await change('delete');
  await manager.seeNoMore(`/^${customer.name}/`);

  tell('the end of the process, and a sale without the server');
  // The process ends before the server stops, so the next start finds no server from the
  // beginning. Signing in and selling must then work with what the phone has kept.
  await manager.end();
  await server.stop();
  await manager.open();
  await manager.signIn(MANAGER);
  await manager.tap('Till');
  await manager.tap(`Add ${WATER}`);
  await manager.tap('Open cart');
  await takeCash();
  await manager.end();
}
