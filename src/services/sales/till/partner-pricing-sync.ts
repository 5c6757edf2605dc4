import { withLocalDb } from '@/db';
import { createSingleTimer } from '@/lib/async/single-timer';
import { decideTillPersona } from '@/lib/cart/persona';
import { PARTNER_PRICING_TABLES } from '@/lib/pricing/partner-tables';
import { listTillPartnerChoices, loadPartnerPriceBookForCustomer } from '@/services/customers/partner-pricing';
import { effectiveCartCustomerId, useCartStore } from '@/stores/cart';
import { localDataEvents } from '@/stores/local-data-events';

/** Thousands of changed prices come in many pages, and are read once. */
const QUIET_MS = 400;
const WATCHED: readonly string[] = [...PARTNER_PRICING_TABLES, 'merchants'];

/** Nothing is known of the customer's partnerships: the one that was chosen stays. */
const PUBLIC_PRICES = { partnerId: undefined, required: false, choices: [], book: null };

function findPartnership(storeId: string, customerId: string, chosenId: string | null) {
  return withLocalDb(async (db) => {
    const choices = await listTillPartnerChoices(db, { storeId, customerId });
    const persona = decideTillPersona(choices, chosenId);
    const partnerId = persona.status === 'partner' ? persona.partnerId : null;
    const book = partnerId ? await loadPartnerPriceBookForCustomer(db, { storeId, customerId, partnerId }) : null;
    return { partnerId, required: persona.status === 'needs_choice', choices, book };
  }).catch(() => PUBLIC_PRICES);
}

let reading: unknown = null;

/** Resolves once the customer's own prices are in the cart, for who charges as soon as the customer is chosen. */
export async function partnerPricesRead(): Promise<void> {
  let awaited: unknown;
  while (awaited !== reading) {
    awaited = reading;
    await awaited;
  }
}

/** Keeps the cart's price book in step with its outlet, customer and chosen partnership, until the returned function is called. */
export function startPartnerPricingSync(): () => void {
  const cart = useCartStore.getState;
  let lastKey: string | null = null;
  let lastCustomerId = effectiveCartCustomerId(cart());
  let generation = 0;
  const quiet = createSingleTimer();

  // Each change of the cart made in here runs it again at once; the key ends that.
  async function follow(): Promise<void> {
    const { storeId, salePartnerId } = cart();
    const customerId = effectiveCartCustomerId(cart());
    const isOtherCustomer = customerId !== lastCustomerId;
    lastCustomerId = customerId;
    if (isOtherCustomer && salePartnerId) return cart().setSalePartnerId(null);
    const key = [storeId, customerId, salePartnerId].join('|');
    if (key === lastKey) return;
    lastKey = key;
    generation += 1;
    const mine = generation;

    const read = storeId && customerId ? findPartnership(storeId, customerId, salePartnerId) : null;
    reading = read;
    const found = read ? await read : PUBLIC_PRICES;
    if (mine !== generation) return;
    if (found.partnerId !== undefined) cart().setSalePartnerId(found.partnerId);
    cart().setPartnerPersona(found);
    cart().setPartnerPricing(found.book);
  }

  const stopCart = useCartStore.subscribe(() => void follow());
  const stopData = localDataEvents.subscribe(({ tables }) => {
    if (!cart().storeId || !tables.some((table) => WATCHED.includes(table))) return;
    const isSwitch = tables.includes('outlet_price_books');
    quiet.arm(isSwitch ? 0 : QUIET_MS, () => {
      lastKey = null;
      void follow();
    });
  });
  void follow();
  return () => {
    stopCart();
    stopData();
    quiet.disarm();
    generation += 1;
  };
}
