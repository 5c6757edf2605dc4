/*
 * Takes customer lists from their text through validation and import into the local database, and
 * in the first test on to the server. The cases are an untidy file with an interrupted import,
 * French headings, names in Chinese script and a row whose outbox entry is refused. Two tests
 * validate the same text again after the import: rows that are no longer ready are known, so
 * nobody is added twice.
 */
import { expect, it, vi } from 'vitest';
import { onTurn } from '@/db/on-turn';
import { decodeBulkImportBytes } from '@/lib/documents/decode-text';
import { importCustomersBatch, toImportItems, validateCustomersCsv } from '@/services/customers/import';
import { withOpenTill } from '@/services/sales/testing';
import { TINY } from '../../../server/testing';
import { runSyncCycle } from './background-sync/engine';
import { readRows } from './background-sync/pull/testing';

const server = withOpenTill();
const { storeId } = TINY;

/**
 * The first line is a title and the second holds the headings, so the customers begin at row 3.
 * The quoted name in row 4 runs over two lines, which is why the next row is 6 and not 5.
 */
const UNTIDY = [
  'Our customers',
  'Customer Name*;Mobile;E-mail;Town;Status',
  'Café Esi;="024 555 0101";esi@shop.example;Tema;dormant',
  '"Yaw\nBoateng";2.33E+11;not an address;Ho;',
  ';0245550103;;Ho;',
  'Esi again;+233245550101;;;',
  'Kofi Badu;245550104 / 0205550105;;;',
  'Cash customer;;;;',
].join('\r\n');

/**
 * Validates afresh at each call, against the customers stored by then. An empty result means that
 * nothing is left to import.
 */
const readyOf = async (text: string) =>
  toImportItems(
    storeId,
    (await validateCustomersCsv(storeId, text)).outcomes.filter(({ status }) => status === 'ready'),
  );

it('imports an untidy file that is stopped and taken up again: nobody twice, every bad row told by its line', async () => {
  // In Latin-1 the é is a single byte that is not valid UTF-8 here, so the decoder has to notice
  // the encoding for "Café Esi" to come out right.
  const text = decodeBulkImportBytes(Buffer.from(UNTIDY, 'latin1'));
  const { outcomes } = await validateCustomersCsv(storeId, text);
  expect(
    outcomes.map(({ row, status, reason, warnings }) => [
      row,
      status,
      reason ?? warnings.map(({ code }) => code).join(),
    ]),
  ).toEqual([
    [3, 'ready', ''],
    [4, 'ready', 'phone_unusable,email_invalid'],
    [6, 'skipped', 'Name is blank.'],
    [7, 'skipped', 'Phone already used by row 3 "Café Esi" (+233245550101) in this file.'],
    [8, 'ready', ''],
    [9, 'review', 'This name could be anybody, and the row has no phone or email.'],
  ]);

  // With one row in each chunk, the import stops after two of the three ready rows and leaves one
  // not started. The next import validates again and finds just that one.
  let done = 0;
  const stopping = { chunkSize: 1, onProgress: () => done++, shouldStop: () => done === 2 };
  expect(await importCustomersBatch(await readyOf(text), {}, stopping)).toMatchObject({ success: 2, notStarted: 1 });
  expect(await importCustomersBatch(await readyOf(text))).toMatchObject({ success: 1, failed: 0 });
  expect(await readyOf(text)).toEqual([]);

  // Runs a cycle again and again until the server has all three customers or the wait times out.
  await vi.waitFor(async () => {
    await runSyncCycle('manual');
    const arrived = server()
      .store.ofOutlet('customers', storeId)
      .filter(({ name }) => /Esi$|Yaw Boateng|Badu/.test(String(name)));
    // The null is Yaw Boateng, whose number could not be used. It comes last because sort compares
    // it as the text "null", and "+" comes before "n".
    expect(arrived.map(({ phone }) => phone ?? null).sort()).toEqual(['+233245550101', '+233245550104', null]);
  });
});

it('reads a list with French headings', async () => {
  // The first name goes before the surname, and the leading zero of the phone number gives way to
  // +233.
  const [customer] = await readyOf('Nom;Prénom;Téléphone;Ville\nKoffi;Ama;024 555 0199;Lomé');
  expect(customer?.record).toMatchObject({ name: 'Ama Koffi', phone: '+233245550199', town: 'Lomé' });
});

it('knows a name in another script again', async () => {
  const text = 'Name\n王小明\n李华';
  // The two names must count as different people now, and both must be recognised at the second
  // look.
  expect(await importCustomersBatch(await readyOf(text))).toMatchObject({ success: 2 });
  expect(await readyOf(text)).toEqual([]);
});

it('leaves nothing of a row whose outbox entry fails, and keeps its neighbours', async () => {
  vi.spyOn(console, 'error').mockImplementation(() => {});
  // Refuses the outbox entry of the second row alone. A customer without an outbox entry would
  // never be sent, so the two have to be stored together or not at all.
  await onTurn('test', (db) =>
    db.execAsync(
      `CREATE TRIGGER refuse BEFORE INSERT ON sync_queue WHEN NEW.payload LIKE '%Row two%' BEGIN SELECT RAISE(ABORT, 'no'); END`,
    ),
  );
  const { results } = await importCustomersBatch(await readyOf('Name\nRow one\nRow two\nRow three'));
  expect(results.map(({ status }) => status)).toEqual(['imported', 'failed', 'imported']);
  expect(await readRows("SELECT name FROM customers WHERE name LIKE 'Row %' ORDER BY name")).toEqual([
    { name: 'Row one' },
    { name: 'Row three' },
  ]);
});
