import { SHELVES } from './shelves';

export interface DemoProduct {
  shelf: string;
  name: string;
  /** In pesewas, for one. */
  price: number;
  pack?: { unit: string; size: number };
}

/** "1 kg 24 x20 bag", or "19 l 28" for what comes without a pack. */
const SIZE = /^(.+?) (\d+(?:\.\d+)?)(?: x(\d+) (\w+))?$/;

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
  return sizes.split('; ').map((entry) => {
    const [, size = '', price = '', count, unit = ''] = SIZE.exec(entry) ?? [];
    return {
      shelf,
      name: size === '1 piece' ? name : `${name} ${size}`,
      price: Math.round(Number(price) * 100),
      ...(count && { pack: { size: Number(count), unit: unit.charAt(0).toUpperCase() + unit.slice(1) } }),
    };
  });
}
