/** A longer one may have to break itself. */
const SHORT = 16;

export const Facts = ({ children }: { children: string }) =>
  children
    .split(' · ')
    .map((fact) => (fact.length > SHORT ? fact : fact.replaceAll(' ', '\u00a0')))
    .join('\u00a0· ');
