/*
 * Works out how a customer on this phone differs from the saved one and puts it into sentences.
 * customerSides first settles the two versions; then the name, the contact fields, the shop
 * location and the active state are compared. A differing field gives a label for the headline and
 * a line for the details. Other fields, such as a balance, are passed over. Where no difference is
 * found, the operation and the active state supply a plainer headline.
 */
import { CUSTOMER_CONTACT_FIELDS } from '@/lib/customers/customer';
import type { ServerRow } from '@/lib/values/server-row';
import type { ReviewItem } from '@/services/sync/outbox';
import { asNumber, clean, firstClean, named, recordOr, type Side } from './values';

/**
 * Either side can be absent. The comparisons then find nothing, since one version alone can't
 * differ.
 */
interface Sides {
  local: Side;
  saved: Side;
}

type Difference = readonly [label: string, line: string];

export function customerSides({ localPayload, serverSnapshot }: ReviewItem): Sides {
  // The hint can carry a copy of both versions. Its client copy lies under the payload, so it only
  // fills gaps: a hint of Ama in Ho with a payload that names Amaa gives Amaa in Ho. A key the
  // payload sets to null still wins. The hint's server copy counts only when there is no snapshot.
  const hint = recordOr(localPayload?.conflict_hint);
  return {
    local: localPayload && { ...recordOr(hint?.client), ...localPayload },
    saved: serverSnapshot ?? recordOr(hint?.server),
  };
}

export function describeCustomerChange(item: ReviewItem) {
  const sides = customerSides(item);
  const { local, saved } = sides;
  const operation = item.operation.toLowerCase();
  const fields = fieldDifferences(sides);
  const status = statusDifference(sides);
  const lines = [...fields.map(([, line]) => line), ...(status ? [status.line] : [])];
  const plain = plainHeadline(operation, sides);
  // A removal on one side outranks changed fields in the headline, though its line comes last in
  // the details. specific is false only when no difference was found and the change is no create,
  // delete or removal; the caller then knows that the headline says little.
  return {
    headline: status?.headline ?? joinChangeLabels(fields.map(([label]) => label)) ?? plain,
    specific: lines.length > 0 || operation === 'create' || operation === 'delete' || isInactive(local),
    details: lines.join('\n') || null,
    subtitle: firstClean(local?.phone, saved?.phone, item.facts?.customerPhone, local?.town, saved?.town),
  };
}

/**
 * The name is left out because it is read through named rather than straight from its key.
 */
const TEXT_FIELDS = CUSTOMER_CONTACT_FIELDS.filter((key) => key !== 'name').map(
  (key) => [key, key === 'phone' ? 'phone number' : key] as const,
);

function fieldDifferences({ local, saved }: Sides): Difference[] {
  if (!local || !saved) return [];
  // Null and blank text pass through without quotes, so a missing value stays falsy for the tests
  // below.
  const quoted = (text: string | null) => text && `“${text}”`;
  const found: (readonly [string, string | null])[] = [
    ['name', twoValues('name', quoted(named(local)), quoted(named(saved)))],
    ...TEXT_FIELDS.map(([key, label]) => {
      const [here, there] = [quoted(clean(local[key])), quoted(clean(saved[key]))];
      if (here && !there) return [label, `On this phone the ${label} is ${here}. The saved version has none.`] as const;
      // A field counts as cleared only if the payload holds its key. A phone of '' against “024”
      // was cleared; a payload without phone says nothing about it and gives no line.
      const isCleared = there && !here && Object.hasOwn(local, key);
      const cleared = `The saved version’s ${label} is ${there}. This phone cleared it.`;
      return [label, isCleared ? cleared : twoValues(label, here, there)] as const;
    }),
    ['shop location', pinDifference(shopPin(local), shopPin(saved))],
  ];
  return found.flatMap(([label, line]) => (line ? [[label, line] as const] : []));
}

const twoValues = (label: string, here: string | null, there: string | null) =>
  here && there && here !== there ? `On this phone the ${label} is ${here}. The saved version is ${there}.` : null;

type Pin = readonly [latitude: number, longitude: number];

function shopPin(side: ServerRow): Pin | null {
  const [latitude, longitude] = [asNumber(side.latitude), asNumber(side.longitude)];
  // A pin needs both coordinates, and 0, 0 counts as not set. A single zero is fine: 5.6, 0 is a
  // pin.
  return latitude === null || longitude === null || (latitude === 0 && longitude === 0) ? null : [latitude, longitude];
}

/** About twenty metres, and the dust of a binary subtraction. */
const SAME_PLACE_DEGREES = 0.0002 + 1e-12;

function pinDifference(here: Pin | null, there: Pin | null): string | null {
  if (!there) return here && 'This phone saved a shop location. The saved version has none.';
  if (!here) return 'The saved version has a shop location. This phone cleared it.';
  // The larger of the two gaps decides. 5.6002 against 5.6 sits on the limit and passes as the
  // same place even if the subtraction lands a hair above 0.0002; 5.60021 is told as different.
  const apart = Math.max(Math.abs(here[0] - there[0]), Math.abs(here[1] - there[1]));
  return apart > SAME_PLACE_DEGREES ? 'On this phone the shop location is different from the saved one.' : null;
}

const REMOVED_HERE = 'This phone removed this customer.';

/**
 * The flag can arrive as a number, a boolean or text, so each form of false is matched by itself.
 * A missing flag, or a missing side, counts as active.
 */
const isInactive = (side: Side): boolean =>
  clean(side?.deleted_at) !== null || side?.is_active === 0 || side?.is_active === false || side?.is_active === '0';

function statusDifference({ local, saved }: Sides): { headline: string; line: string } | null {
  // Removed on both sides, or on neither, is no difference.
  if (!local || !saved || isInactive(local) === isInactive(saved)) return null;
  if (isInactive(local)) return { headline: REMOVED_HERE, line: `${REMOVED_HERE} The saved version is still active.` };
  return {
    headline: 'The saved version removed this customer.',
    line: 'This phone still has this customer. The saved version removed them.',
  };
}

function joinChangeLabels(labels: readonly string[]): string | null {
  if (labels.length === 0) return null;
  const parts = labels.map((label) => `the ${label}`);
  // One label gives “the name”, two give “the name and the town”, three give “the name, the phone
  // number, and the town”.
  const list = parts.length <= 2 ? parts.join(' and ') : `${parts.slice(0, -1).join(', ')}, and ${parts.at(-1)}`;
  return `This phone changed ${list}.`;
}

/**
 * An update can remove a customer too, through deleted_at or is_active, so the payload is checked
 * besides the operation. With neither version at hand the result is null and the caller keeps its
 * own sentence.
 */
function plainHeadline(operation: string, { local, saved }: Sides): string | null {
  if (operation === 'create') return 'This phone added this customer.';
  if (operation === 'delete' || isInactive(local)) return REMOVED_HERE;
  return local || saved ? 'This phone changed this customer.' : null;
}
