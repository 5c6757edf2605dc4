export interface MoneyTone {
  border: string;
  fill: string;
  ink: string;
}

const tone = (border: string, fill: string, ink: string, darkRgb: string, darkInk: string) => ({
  light: { border, fill, ink },
  dark: { border: `rgba(${darkRgb},0.55)`, fill: `rgba(${darkRgb},0.16)`, ink: darkInk },
});

const GREEN = tone('#86EFAC', '#DCFCE7', '#15803D', '52,211,153', '#34D399');
const BLUE = tone('#93C5FD', '#DBEAFE', '#1D4ED8', '96,165,250', '#93C5FD');

const TONES = {
  todays_sales: GREEN,
  old_debts: tone('#FDBA74', '#FFEDD5', '#EA580C', '251,146,60', '#FB923C'),
  van_field: tone('#C4B5FD', '#EDE9FE', '#6D28D9', '167,139,250', '#C4B5FD'),
  credit_topup: BLUE,
  cash: GREEN,
  momo: tone('#FCD34D', '#FEF3C7', '#B45309', '251,191,36', '#FCD34D'),
  card: BLUE,
  cheque: tone('#5EEAD4', '#CCFBF1', '#0F766E', '45,212,191', '#5EEAD4'),
};

/** The colours of a way to pay, or of where money came from. */
export const moneyTileTone = (key: keyof typeof TONES, mode: string): MoneyTone =>
  TONES[key][mode === 'dark' ? 'dark' : 'light'];

/** From left to right. The words stand on the left, which is dark enough for white in the sun. */
export const MONEY_BANNER = {
  light: { from: '#047857', to: '#16A34A' },
  dark: { from: '#065F46', to: '#047857' },
  ink: '#FFFFFF',
  pill: 'rgba(0, 0, 0, 0.22)',
} as const;
