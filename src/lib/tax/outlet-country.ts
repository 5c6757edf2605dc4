type Text = string | null | undefined;

const upper = (text: Text) => text?.trim().toUpperCase() ?? '';

export const isGhanaCountry = (country: Text): boolean => ['GH', 'GHA', 'GHANA'].includes(upper(country));

/** Two letters, from whatever the outlet's record says; empty when it says nothing. */
export function resolveOutletCountryCode(outlet: {
  countryCode?: Text;
  storeCode?: Text;
  currencyCode?: Text;
}): string {
  const ofCode = /-([A-Z]{2})$/.exec(upper(outlet.storeCode))?.[1];
  return upper(outlet.countryCode).slice(0, 2) || ofCode || (upper(outlet.currencyCode) === 'GHS' ? 'GH' : '');
}

export const isGhanaOutletForm = (form: { countryCode?: Text; code?: Text; currencyCode?: Text }): boolean =>
  isGhanaCountry(resolveOutletCountryCode({ ...form, storeCode: form.code }));
