import { SHELVES } from './shelves';

export interface DemoProduct {
  shelf: string;
  name: string;
  /** The name without the size: all sizes share a picture. */
  family: string;
  isWeighed: boolean;
  isTaxExempt: boolean;
  /** No fewer are sold at a time. */
  least?: number;
  /** In pesewas, for one. */
  price: number;
  pack?: { unit: string; size: number };
}

/** "1 kg 24 x20 bag", or "19 l 28" for what comes without a pack. */
const SIZE = /^(.+?) (\d+(?:\.\d+)?)(?: x(\d+) (\w+))?$/;

const BY_WEIGHT = 'Sold by weight';
const TAX_EXEMPT = /^(Exercise book|Lady Day|First Spoon baby milk|Eggs|Gari)/;
const LEAST = new Map([
  ['Sachet water', 4],
  ['Blue ballpoint pen', 3],
]);

export const pictureFileOf = (family: string) => `${family.toLowerCase().replace(/[^a-z0-9]+/g, '-')}.webp`;

export function demoProducts(): DemoProduct[] {
  return Object.entries(SHELVES).flatMap(([shelf, text]) =>
    text
      .trim()
      .split('\n')
      .flatMap((line) => family(shelf, line)),
  );
}

function family(shelf: string, line: string): DemoProduct[] {
  const [name = '', sizes = ''] = line.split(': ');
  const isWeighed = shelf === BY_WEIGHT;
  return sizes.split('; ').map((entry) => {
    const [, size = '', price = '', count, unit = ''] = SIZE.exec(entry) ?? [];
    return {
      shelf,
      name: size === '1 piece' || isWeighed ? name : `${name} ${size}`,
      family: name,
      isWeighed,
      isTaxExempt: isWeighed || TAX_EXEMPT.test(name),
      least: isWeighed ? 0.25 : LEAST.get(name),
      price: Math.round(Number(price) * 100),
      ...(count && { pack: { size: Number(count), unit: unit.charAt(0).toUpperCase() + unit.slice(1) } }),
    };
  });
}
