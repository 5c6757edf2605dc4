export interface DialCountry {
  /** ISO 3166-1, two letters. */
  countryCode: string;
  /** With its plus sign. Several countries may share one. */
  dialCode: string;
  name: string;
}

/** "code dial name", one country a line; of those that share a dial code, the one with the most numbers comes first. */
const TABLE = `
GH 233 Ghana
NG 234 Nigeria
CI 225 Côte d’Ivoire
TG 228 Togo
BF 226 Burkina Faso
SN 221 Senegal
ML 223 Mali
BJ 229 Benin
NE 227 Niger
SL 232 Sierra Leone
LR 231 Liberia
GN 224 Guinea
GM 220 Gambia
GW 245 Guinea-Bissau
MR 222 Mauritania
CV 238 Cape Verde
AO 244 Angola
BI 257 Burundi
BW 267 Botswana
CD 243 Congo (DRC)
CF 236 Central African Republic
CG 242 Congo
CM 237 Cameroon
DJ 253 Djibouti
DZ 213 Algeria
EG 20 Egypt
ER 291 Eritrea
ET 251 Ethiopia
GA 241 Gabon
GQ 240 Equatorial Guinea
KE 254 Kenya
KM 269 Comoros
LS 266 Lesotho
LY 218 Libya
MA 212 Morocco
MG 261 Madagascar
MU 230 Mauritius
MW 265 Malawi
MZ 258 Mozambique
NA 264 Namibia
RE 262 Réunion
RW 250 Rwanda
SC 248 Seychelles
SD 249 Sudan
SO 252 Somalia
SS 211 South Sudan
ST 239 São Tomé and Príncipe
SZ 268 Eswatini
TD 235 Chad
TN 216 Tunisia
TZ 255 Tanzania
UG 256 Uganda
ZA 27 South Africa
ZM 260 Zambia
ZW 263 Zimbabwe
US 1 United States
CA 1 Canada
GB 44 United Kingdom
AE 971 United Arab Emirates
AF 93 Afghanistan
AL 355 Albania
AM 374 Armenia
AR 54 Argentina
AT 43 Austria
AU 61 Australia
AZ 994 Azerbaijan
BA 387 Bosnia and Herzegovina
BB 1246 Barbados
BD 880 Bangladesh
BE 32 Belgium
BG 359 Bulgaria
BH 973 Bahrain
BN 673 Brunei
BO 591 Bolivia
BR 55 Brazil
BS 1242 Bahamas
BT 975 Bhutan
BY 375 Belarus
BZ 501 Belize
CH 41 Switzerland
CL 56 Chile
CN 86 China
CO 57 Colombia
CR 506 Costa Rica
CU 53 Cuba
CY 357 Cyprus
CZ 420 Czechia
DE 49 Germany
DK 45 Denmark
DO 1809 Dominican Republic
EC 593 Ecuador
EE 372 Estonia
ES 34 Spain
FI 358 Finland
FJ 679 Fiji
FR 33 France
GE 995 Georgia
GR 30 Greece
GT 502 Guatemala
GY 592 Guyana
HK 852 Hong Kong
HN 504 Honduras
HR 385 Croatia
HT 509 Haiti
HU 36 Hungary
ID 62 Indonesia
IE 353 Ireland
IL 972 Israel
IN 91 India
IQ 964 Iraq
IR 98 Iran
IS 354 Iceland
IT 39 Italy
JM 1876 Jamaica
JO 962 Jordan
JP 81 Japan
KG 996 Kyrgyzstan
KH 855 Cambodia
KR 82 South Korea
KW 965 Kuwait
LA 856 Laos
LB 961 Lebanon
LK 94 Sri Lanka
LT 370 Lithuania
LU 352 Luxembourg
LV 371 Latvia
MC 377 Monaco
MD 373 Moldova
ME 382 Montenegro
MK 389 North Macedonia
MM 95 Myanmar
MN 976 Mongolia
MO 853 Macao
MT 356 Malta
MV 960 Maldives
MX 52 Mexico
MY 60 Malaysia
NI 505 Nicaragua
NL 31 Netherlands
NO 47 Norway
NP 977 Nepal
NZ 64 New Zealand
OM 968 Oman
PA 507 Panama
PE 51 Peru
PG 675 Papua New Guinea
PH 63 Philippines
PK 92 Pakistan
PL 48 Poland
PS 970 Palestine
PT 351 Portugal
PY 595 Paraguay
QA 974 Qatar
RO 40 Romania
RS 381 Serbia
RU 7 Russia
KZ 7 Kazakhstan
SA 966 Saudi Arabia
SE 46 Sweden
SG 65 Singapore
SI 386 Slovenia
SK 421 Slovakia
SM 378 San Marino
SR 597 Suriname
SV 503 El Salvador
SY 963 Syria
TH 66 Thailand
TJ 992 Tajikistan
TL 670 Timor-Leste
TM 993 Turkmenistan
TR 90 Türkiye
TT 1868 Trinidad and Tobago
TW 886 Taiwan
UA 380 Ukraine
UY 598 Uruguay
UZ 998 Uzbekistan
VE 58 Venezuela
VN 84 Vietnam
YE 967 Yemen
`;

export const COUNTRY_DIAL_CODES: readonly DialCountry[] = TABLE.trim()
  .split('\n')
  .map((line) => {
    const [countryCode = '', dialCode = '', ...name] = line.split(' ');
    return { countryCode, dialCode: `+${dialCode}`, name: name.join(' ') };
  });

/** Here a leading zero belongs to the number and is dialled from abroad too. */
const KEEPS_LEADING_ZERO = new Set(['BJ', 'CG', 'CI', 'IT', 'SM']);

export function findCountryByCode(code: string | null | undefined): DialCountry | undefined {
  const wanted = code?.trim().toUpperCase();
  return COUNTRY_DIAL_CODES.find(({ countryCode }) => countryCode === wanted);
}

/** The digits of a number written for dialling from abroad ("+…" or "00…"), or null for any other. */
export function internationalDigits(text: string): string | null {
  const digits = text.replace(/\D/g, '');
  if (text.trim().startsWith('+')) return digits;
  return digits.startsWith('00') ? digits.slice(2) : null;
}

/** Of countries that share a dial code, the first in the table. */
const BY_DIAL_DIGITS = new Map(
  [...COUNTRY_DIAL_CODES].reverse().map((country) => [country.dialCode.slice(1), country]),
);
const LONGEST_DIAL_CODE = Math.max(...[...BY_DIAL_DIGITS.keys()].map(({ length }) => length));

export const isDialCode = (digits: string): boolean => BY_DIAL_DIGITS.has(digits);

/** The country with the longest dial code that begins the international text. */
export function findCountryByDialCode(text: string): DialCountry | undefined {
  const digits = internationalDigits(text) ?? '';
  for (let length = LONGEST_DIAL_CODE; length > 0; length--) {
    const country = BY_DIAL_DIGITS.get(digits.slice(0, length));
    if (country) return country;
  }
  return undefined;
}

/** At least so many digits follow a country code that was typed or stored without its plus sign. */
const MIN_NATIONAL_DIGITS = 9;
/** Where numbers are shorter. */
const SHORTER_NUMBERS = new Map(
  Object.entries({ 220: 7, 222: 8, 223: 8, 226: 8, 227: 8, 228: 8, 232: 8, 238: 7, 241: 8, 257: 8 }),
);

/** The national digits of a number of that dial code; a number without the code is national already. */
export function stripCountryCode(text: string, dialCode: string): string {
  const dialDigits = dialCode.replace(/\D/g, '');
  const international = internationalDigits(text);
  const digits = international ?? text.replace(/\D/g, '');
  if (!dialDigits || !digits.startsWith(dialDigits)) return digits;
  const rest = digits.slice(dialDigits.length);
  return international !== null || rest.length >= (SHORTER_NUMBERS.get(dialDigits) ?? MIN_NATIONAL_DIGITS)
    ? rest
    : digits;
}

function countryOfDialCode(code: string): DialCountry | undefined {
  return (
    COUNTRY_DIAL_CODES.find(({ dialCode }) => dialCode === code) ??
    COUNTRY_DIAL_CODES.find(({ dialCode }) => code.startsWith(dialCode))
  );
}

/** The number as it is dialled from anywhere. Nothing checks its length. */
export function normalizeToE164(dialCode: string, nationalNumber: string, countryCode?: string | null): string {
  const dial = dialCode.replace(/[^\d+]/g, '');
  const code = dial.startsWith('+') ? dial : `+${dial}`;
  const digits = nationalNumber.replace(/\D/g, '');
  const country = countryCode ? findCountryByCode(countryCode) : countryOfDialCode(code);
  if (country && KEEPS_LEADING_ZERO.has(country.countryCode)) return code + digits;
  return code + (digits.replace(/^0+/, '') || digits);
}
