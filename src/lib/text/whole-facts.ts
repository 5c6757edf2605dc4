/** Longer ones may have to break themselves. */
const SHORT_FACT = 16;

/** For facts joined by " · " that take more than one line: a line ends between two of them, not inside "No GPS". */
export const withWholeFacts = (text: string): string =>
  text
    .split(' · ')
    .map((fact) => (fact.length > SHORT_FACT ? fact : fact.replaceAll(' ', '\u00a0')))
    .join('\u00a0· ');
