export * from './components';
export * from './outlet-country';
export * from './store-config';

/** As the switch is called on an outlet's page, to which other screens point. */
export const taxSwitchName = (isGhana: boolean): string => (isGhana ? 'Collect taxes' : 'Prices include tax');

export const taxesAreOff = (countryCode: string | null | undefined): string =>
  `Taxes are off until you switch on “${taxSwitchName((countryCode || 'GH') === 'GH')}” under Outlets → Tax.`;
