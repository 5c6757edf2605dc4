/*
 * Lists the countries where an outlet can be, each with its currency, tax rate and banks.
 */
import { GHANA_CHEQUE_BANKS } from '../../../src/lib/receivables/cheque-banks';

/**
 * The tax rate is in percent: 7.5 means 7.5%, not a fraction. Without banks the list is empty.
 */
const country = (code: string, name: string, currency: string, taxPercent: number, banks: readonly object[] = []) => ({
  code,
  name,
  tax_rate: taxPercent,
  currency_code: currency,
  banks,
});

/** Where an outlet can be. */
export const COUNTRIES = [
  country('GH', 'Ghana', 'GHS', 20, GHANA_CHEQUE_BANKS),
  country('NG', 'Nigeria', 'NGN', 7.5),
  country('CI', "Côte d'Ivoire", 'XOF', 18),
  country('SN', 'Senegal', 'XOF', 18),
  country('BJ', 'Benin', 'XOF', 18),
  country('TG', 'Togo', 'XOF', 18),
  country('CM', 'Cameroon', 'XAF', 19.25),
];
