import type { Deeds, Parcel, Sale } from './told';

// What a sale comes to when several people have worked on it without hearing of each other. Where two packed an order, or
// an answer was lost, more than one outcome is right; its goods and its account must agree on one.

/** What an order was asked to be, or to get. The server does that, and whoever got no answer can't say whether it did. */
export interface Request {
  saleId: string;
  /** Of each line. */
  quantity?: number;
  /** One of the first line is missing. */
  isShort?: boolean;
  isSure: boolean;
}

export interface Outcome {
  /** What is with the customer, or packed for them. */
  parcel: Parcel | null;
  worthCents: number;
}

type Quantities = ReadonlyMap<string, number>;

export function outcomesOf(sale: Sale, deeds: Deeds, requests: readonly Request[]): Outcome[] {
  const givers = deeds.delivered.get(sale.id);
  const isCalledOff = deeds.cancelled.has(sale.id) || deeds.voided.has(sale.id);
  if (isCalledOff && !(sale.isOrder && givers)) return [{ parcel: null, worthCents: 0 }];
  const packed = deeds.parcels.get(sale.id) ?? [];
  const own = packed.filter(({ till }) => givers?.has(till));
  // Where one hands over what another has only packed, the customer has the first. Whoever packed nothing gave any parcel.
  const handedOver = own.length === givers?.size ? own : packed;
  // Whoever had heard of a part of the other's parcel packed only the rest.
  const together = (parcel: Parcel): Parcel => {
    return { ...parcel, lines: new Map([...packed, parcel].flatMap(({ lines }) => [...lines])) };
  };
  const parcels = handedOver.flatMap((parcel) => [parcel, together(parcel)]);
  return (parcels.length > 0 ? parcels : [null]).flatMap((parcel) =>
    orderedIn(sale, requests).flatMap((ordered) =>
      suppliedIn(sale, ordered, parcel, requests).flatMap((supplied) => {
        const missing = sum(sale.lines.map(({ id, priceCents }) => priceCents * (at(ordered, id) - at(supplied, id))));
        const worth = sum(sale.lines.map(({ id, priceCents }) => priceCents * at(ordered, id)));
        // An order that gets nothing at all waits, and owes what it did.
        if (missing === worth) return { parcel, worthCents: worth };
        // What was packed by the lines that an order had before is what it is.
        const isEdited = requests.some(({ quantity }) => quantity);
        const isOff = missing < 0 || sale.method === 'cod' ? missing : Math.min(missing, refundedCents(sale, deeds));
        // Or a colleague had said what of the edited order there would be: what they left out is off, the rest can be refunded.
        const decisions = suppliedIn(sale, ordered, null, requests).filter((told) => told !== ordered);
        const leftOut = decisions.map((told) =>
          sum(
            sale.lines.map(
              ({ id, priceCents }) => priceCents * (at(ordered, id) - Math.max(at(told, id), at(supplied, id))),
            ),
          ),
        );
        return (parcel && isEdited ? [isOff, missing, ...leftOut] : [isOff]).map((cents) => ({
          parcel,
          worthCents: worth - cents - returnedCents(sale, deeds),
        }));
      }),
    ),
  );
}

/** The last edit that is sure, and those after it that may have been made. */
function orderedIn(sale: Sale, requests: readonly Request[]): Quantities[] {
  const edits = requests.filter(({ quantity }) => quantity);
  const last = edits.findLastIndex(({ isSure }) => isSure);
  const asked = edits.slice(Math.max(0, last)).map(({ quantity }) => quantity);
  return (last < 0 ? [undefined, ...asked] : asked).map(
    (quantity) => new Map(sale.lines.map((line) => [line.id, quantity ?? line.quantity])),
  );
}

function suppliedIn(
  { lines }: Sale,
  ordered: Quantities,
  parcel: Parcel | null,
  requests: readonly Request[],
): Quantities[] {
  if (parcel) return [new Map([...parcel.lines.values()].map(({ id, quantity }) => [id, quantity]))];
  const shorts = requests.filter(({ isShort }) => isShort);
  if (shorts.length === 0) return [ordered];
  // Whoever said so told what every line gets, and may not have heard of an edit.
  const known = new Set([undefined, ...requests.map(({ quantity }) => quantity)]);
  const short = [...known].map((asked) => {
    const supplied = lines.map(({ id, quantity }, index): [string, number] => {
      const said = (asked ?? quantity) - (index === 0 ? 1 : 0);
      return [id, Math.min(said, at(ordered, id))];
    });
    return new Map(supplied);
  });
  return shorts.some(({ isSure }) => isSure) ? short : [ordered, ...short];
}

/** Two tills that take back the same goods took them back once. */
function returnedCents(sale: Sale, { returns }: Deeds): number {
  const ofLine = new Map<string, number>();
  for (const { saleId, isMissing, lineIds, cents } of returns.values()) {
    const key = lineIds.join();
    if (saleId === sale.id && !isMissing) ofLine.set(key, Math.max(ofLine.get(key) ?? 0, cents));
  }
  return sum([...ofLine.values()]);
}

const refundedCents = (sale: Sale, { returns }: Deeds): number =>
  sum([...returns.values()].map(({ saleId, isMissing, cents }) => (saleId === sale.id && isMissing ? cents : 0)));

const at = (quantities: Quantities, lineId: string): number => quantities.get(lineId) ?? 0;

export const sum = (values: readonly number[]): number => values.reduce((total, value) => total + value, 0);
