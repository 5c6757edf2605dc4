/** The banks whose cheques are taken in Ghana, in the order in which the till offers them. */
const GHANA_BANKS = [
  { code: 'gcb', name: 'GCB Bank' },
  { code: 'ecobank', name: 'Ecobank Ghana' },
  { code: 'absa', name: 'Absa Bank Ghana' },
  { code: 'stanbic', name: 'Stanbic Bank Ghana' },
  { code: 'fidelity', name: 'Fidelity Bank Ghana' },
  { code: 'calbank', name: 'CalBank' },
  { code: 'gtbank', name: 'Guaranty Trust Bank Ghana' },
  { code: 'uba', name: 'United Bank for Africa Ghana' },
  { code: 'zenith', name: 'Zenith Bank Ghana' },
  { code: 'adb', name: 'Agricultural Development Bank' },
  { code: 'republic', name: 'Republic Bank Ghana' },
  { code: 'scb', name: 'Standard Chartered Bank Ghana' },
  { code: 'access', name: 'Access Bank Ghana' },
  { code: 'cbg', name: 'Consolidated Bank Ghana' },
  { code: 'sg', name: 'Societe Generale Ghana' },
  { code: 'prudential', name: 'Prudential Bank' },
  { code: 'fnb', name: 'First National Bank Ghana' },
  { code: 'boa', name: 'Bank of Africa Ghana' },
  { code: 'firstatlantic', name: 'First Atlantic Bank' },
  { code: 'firstbank', name: 'FirstBank Ghana' },
  { code: 'nib', name: 'National Investment Bank' },
  { code: 'omnibsic', name: 'OmniBSIC Bank Ghana' },
  { code: 'umb', name: 'Universal Merchant Bank' },
];

const country = (code: string, name: string, currency: string, taxPercent: number, banks: object[] = []) => ({
  code,
  name,
  tax_rate: taxPercent,
  currency_code: currency,
  banks,
});

/** Where an outlet can be. */
export const COUNTRIES = [
  country('GH', 'Ghana', 'GHS', 20, GHANA_BANKS),
  country('NG', 'Nigeria', 'NGN', 7.5),
  country('CI', "Côte d'Ivoire", 'XOF', 18),
  country('SN', 'Senegal', 'XOF', 18),
  country('BJ', 'Benin', 'XOF', 18),
  country('TG', 'Togo', 'XOF', 18),
  country('CM', 'Cameroon', 'XAF', 19.25),
];
