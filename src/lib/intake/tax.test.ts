import { expect, test } from 'vitest';
import { mergeIntoDraft, parseIntakeUpload } from './landing';
import { serializeBulkProductsCsv, sniffBulkProductsCsv } from './product-list';

const read = (text: string) =>
  parseIntakeUpload({ text, fields: sniffBulkProductsCsv(text).columns.map(({ field }) => field), options: {} }).rows;

const untaxed = (text: string) => read(text).flatMap(({ name, taxExempt }) => (taxExempt ? name : []));

test.each([
  ['rates', 'Drug,Price,VAT %\nORS,3,0\nComb,6,15', ['ORS']],
  ['two rates', 'Produit;Prix;TVA\nORS;3;0\nRiz;6;10\nSel;2;18\nThé;5;18\nLait;4;10\nSavon;7;18\nEau;1;18', ['ORS']],
  ['words', 'Drug,Price,Taxable\nORS,3,No\nComb,6,Yes', ['ORS']],
  ['marks', 'Drug,Price,VAT\nORS,3,Exempt\nComb,6,', ['ORS']],
  ['a heading that says the opposite', 'Drug,Price,VAT exempt\nORS,3,Yes\nComb,6,No', ['ORS']],
  ['one word on every line', 'Drug,Price,VAT\nORS,3,Exempt\nComb,6,VAT exempt', ['ORS', 'Comb']],
  ['the same in French', 'Produit;Prix;TVA\nSRO;300;Exonéré\nQuinine;600;Exonérée', ['SRO', 'Quinine']],
  ['a word among what says nothing', 'Drug,Price,VAT\nORS,3,Exempt\nComb,6,No', ['ORS']],
  ['a program’s “No” beside everything', 'Drug,Price,VAT\nORS,3,No\nComb,6,No', []],
  ['a program’s 0 beside everything', 'Drug,Price,VAT\nORS,3,0\nComb,6,0', []],
  ['an invoice’s amounts', 'Item,Qty,Unit Price,VAT,Total\nORS,5,3,0,15\nComb,4,6,3.6,27.6\nSoap,9,2,2.7,20.7', []],
  ['one amount beside the price', 'Item,Price,VAT\nBread,12,0\nMilk,18,0\nSoap,20,3', []],
  ['one amount within a sum', 'Item,Unit cost,VAT,Total,Price\nORS,3,0,3,4\nComb,100,7.5,107.5,150', []],
  ['one rate', 'Drug,Price,VAT\nORS,3,0\nComb,40,15', ['ORS']],
  [
    'other words',
    'Drug,Price,Tax\nORS,3,No tax\nZinc,4,VAT 0%\nGauze,4,Non-vatable\nComb,6,VAT 15%',
    ['ORS', 'Zinc', 'Gauze'],
  ],
  ['a spreadsheet’s tick boxes', 'Drug,Price,Taxable\nORS,3,FALSE\nComb,6,TRUE', ['ORS']],
])('what a tax column says of goods without tax: %s', (_, list, names) => {
  expect(untaxed(list)).toEqual(names);
});

test('goods without tax stay so where they are written out alone, and where a newer list is silent', () => {
  const [ors] = read('Drug,Price,VAT\nORS,3,0\nComb,6,15');
  if (!ors) throw new Error('Nothing was read.');
  expect(untaxed(serializeBulkProductsCsv([ors]))).toEqual(['ORS']);
  const { next } = mergeIntoDraft([ors], read('Drug,Price\nORS,4'), { merge: true, newPublicationId: () => 'request' });
  expect(next).toMatchObject([{ price: '4', taxExempt: true }]);
});
