import { Text, type TextStyle } from 'react-native';

const BETWEEN = ' · ';

/** React Native names only what devices can do. */
const whole = { display: 'inline-block' } as object as TextStyle;

/** Stands in a text that takes several lines: they end between two facts joined by " · ", not inside "No GPS". */
export const Facts = ({ children }: { children: string }) =>
  children.split(BETWEEN).map((fact, place, { length }) => [
    // biome-ignore lint/suspicious/noArrayIndexKey: facts have nothing but their place.
    <Text key={place} style={whole}>
      {place < length - 1 ? `${fact}\u00a0·` : fact}
    </Text>,
    ' ',
  ]);
