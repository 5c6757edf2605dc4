/*
 * Builds the whole demo in one `store.fill`: it founds the merchant and two outlets, lets them
 * trade day by day up to today, and then lays special cases over that history. The steps work on
 * one store through `trade`, which also carries the writer, the random source and the clock. Later
 * steps read what earlier ones wrote, so their order matters: the rep's van, for one, has to exist
 * before the weeks on the road.
 */
import { booksMoved } from '../books/catalog/price-books';
import { assignVan } from '../books/field/vans';
import { openOutlet } from '../books/outlets';
import { balanceAt, floorOf, moveStock } from '../books/stock/stock';
import type { MerchantRow, StoreRow, UserRow } from '../data/rows';
import type { Store } from '../data/store';
import { carryOverBalances, grantStoreCredit, takeCheques } from './accounts';
import { runCampaigns } from './campaigns';
import { countDrawers } from './cash-ups';
import { addCatalog, listProducts } from './catalog';
import { leaveUnderWay, takeDeliveries } from './deliveries';
import { equipTeam } from './devices';
import { holdWalletMoney, noteOnlineOrders } from './escrow';
import { workTheRoad } from './field-weeks';
import { tryEvat } from './fiscal';
import { addInstitutions } from './institutions';
import { inviteCashier } from './invitation';
import { lendToNeighbours, sellOnline, takeOrders } from './orders';
import { growPartners, sellToMembers, tagOrdersOfMembers } from './partners';
import {
  ADMINISTRATOR,
  addCustomers,
  addUser,
  CASHIER,
  hireTeam,
  INVITED,
  MANAGER,
  NEWLY_HIRED,
  OWNER,
  SALES_REP,
  STOREKEEPER,
} from './people';
import { addPictureLibrary } from './picture-library';
import { addPriceBooks, correctOldPrices } from './price-books';
import { Random } from './random';
import { addSalesToReview } from './sale-controls';
import { addCateringCatalog } from './second-catalog';
import { tendShelves } from './shelf-care';
import { addPartner, emptyShelves, sellOnTerms, setOutletPrices, startOffers } from './specials';
import { growTeam } from './team';
import { DAY, type Shop, TAX_CONFIGURATION, type Trade, tradeDay } from './trade';
import { undoSomeSales } from './undoings';
import { addOtherWarehouses, fillWarehouse } from './warehouses';

/** The people whose phones and passcodes the server prints when it starts. */
export const DEMO_SIGN_INS = [
  { who: 'Owner', ...OWNER },
  { who: 'Manager', ...MANAGER },
  { who: 'Cashier', ...CASHIER },
  { who: 'Sales rep', ...SALES_REP },
  { who: 'Storekeeper', ...STOREKEEPER },
  { who: 'Invited', ...INVITED },
  { who: 'Administrator', ...ADMINISTRATOR },
  { who: 'New, no outlet', ...NEWLY_HIRED },
];

const DAYS = 90;
const CLOSING_TIME = 19.25 * 60 * 60_000;

/** A wholesale shop, a corner shop and a warehouse in Accra, with three months of trade behind them. */
export function seedDemo(store: Store, address = 'http://localhost:3001'): void {
  // Read before the clock is moved back, as all dates below are counted from this moment.
  const now = store.now();
  const today = new Date(Math.floor(now.getTime() / DAY) * DAY);
  // Steps that get plain `trade` share this one sequence, so an extra draw in one of them shifts
  // the draws of the next. A step with its own seeded `Random` leaves the others alone.
  const random = new Random(1957);
  store.fill((write, setClock) => {
    const trade: Trade = { store, write, random, setClock };
    // One day before the first day of trade, so that people, outlets and goods are older than the
    // first sale.
    setClock(new Date(today.getTime() - (DAYS + 1) * DAY));
    const { owner, merchant, catalogId } = foundMerchant(trade);
    const open = (columns: { name: string; store_code: string; target: string[] }) =>
      openOutlet(write, { columns, merchantId: merchant.id, catalogId, owner }, random.id).store;
    const wholesale = open({ name: 'Adom Wholesale, Makola', store_code: '314-159-GH', target: ['b2b', 'b2c'] });
    const corner = open({ name: 'Adom Corner Shop, Osu', store_code: '271-828-GH', target: ['b2c'] });
    const products = addCatalog(write, store, random, wholesale);

    // The corner shop leaves out the products at index 2, 5, 8 and so on, unless the name begins
    // with one of three words. `busy` is also used for seeds further down, so changing it changes
    // the draws for drawers and online orders too.
    const shops: [Shop, Shop] = [
      { ...staffed(trade, wholesale, 'wholesale'), products, busy: 15 },
      {
        ...staffed(trade, corner, 'corner'),
        products: products.filter(({ name }, index) => index % 3 !== 2 || /^(Aburi|Kola|Butter)/.test(name)),
        busy: 9,
      },
    ];
    addCateringCatalog({ ...trade, random: new Random(6007) }, wholesale);
    for (const shop of shops) listProducts(write, shop.outlet, shop.products);
    const [main, small] = shops;
    fillWarehouse(trade, wholesale, products);
    addOtherWarehouses({ ...trade, random: new Random(7103) }, corner, products);
    carryOverBalances(trade, main);
    // Counts down to 0, which is today, so 91 days are run.
    for (let day = DAYS; day >= 0; day--) {
      for (const shop of shops) tradeDay(trade, shop, new Date(today.getTime() - day * DAY), now);
      takeCheques(trade, main, day, new Date(today.getTime() - day * DAY + CLOSING_TIME));
      // Yesterday after closing: the day ends at 19:15, these sales follow at 19:25 and the
      // undoing at 19:35.
      if (day === 1) sellOnTerms(trade, main, new Date(today.getTime() - DAY + CLOSING_TIME + 10 * 60_000));
      if (day === 1) undoSomeSales(trade, main, new Date(today.getTime() - DAY + CLOSING_TIME + 20 * 60_000));
      if (day === 3) grantStoreCredit(trade, main);
    }
    takeDeliveries(trade, main, today);
    setClock(now);
    // Gives the rep the van that `workTheRoad` looks for much later. A rep without one gets no
    // round there.
    loadVan(trade, main);
    startOffers(trade, main);
    addPartner(trade, main);
    addPriceBooks({ ...trade, random: new Random(8609) }, main);
    correctOldPrices({ ...trade, random: new Random(8627) }, small);
    sellToMembers({ ...trade, random: new Random(9041) }, main, today);
    // The clock is shared and a step may leave it in the past, so it is set to now again before
    // the work goes on.
    setClock(now);
    growPartners({ ...trade, random: new Random(9277) }, shops, now);
    setOutletPrices(trade, small);
    tendShelves(trade, main);
    addSalesToReview(trade, main);
    for (const shop of shops) emptyShelves(trade, shop);
    leaveUnderWay(trade, shops, now);
    setClock(now);
    tryEvat(trade, corner, now);
    addInstitutions(trade, wholesale);
    addPictureLibrary({ ...trade, random: new Random(6421) }, wholesale);
    // `busy` makes the seeds differ: 15 and 9 give 15195 and 9117, so the two shops do not repeat
    // each other's draws.
    for (const shop of shops) countDrawers({ ...trade, random: new Random(shop.busy * 1013) }, shop, today, DAYS);
    holdWalletMoney({ ...trade, random: new Random(9203) }, shops, now);
    setClock(now);
    takeOrders(trade, main, now);
    tagOrdersOfMembers(trade, wholesale);
    runCampaigns({ ...trade, random: new Random(3307) }, main, now);
    inviteCashier(write, corner, now);
    equipTeam({ ...trade, random: new Random(4099) }, main, now);
    growTeam({ ...trade, random: new Random(5179) }, shops, now);
    // Goes back four weeks into days the shops have already traded. The drawers were counted
    // before it, so the sales made on the road play no part in that step.
    workTheRoad({ ...trade, random: new Random(8111) }, main, now, address);
    for (const shop of shops) sellOnline({ ...trade, random: new Random(shop.busy * 701) }, shop, today);
    for (const { outlet } of shops) noteOnlineOrders(trade, outlet.id);
    lendToNeighbours({ ...trade, random: new Random(6173) }, small, today);
    setClock(now);
  });
}

/**
 * The owner comes first because the merchant row needs their id, and the catalogue last because it
 * needs the merchant's.
 */
function foundMerchant({ store, write, random }: Trade): { owner: UserRow; merchant: MerchantRow; catalogId: string } {
  const owner = addUser(write, random, OWNER, 'owner');
  const merchant = write.put('merchants', {
    id: random.id(),
    name: 'Adom Trading',
    legal_name: 'Adom Trading Company Ltd',
    slug: 'adom-trading',
    owner_user_id: owner.id,
    entity_type: 'business',
    tin: null,
    kyc_status: 'approved',
    status: 'active',
    metadata: booksMoved(store.now()),
  });
  const catalogId = random.id();
  write.put('catalogs', {
    id: catalogId,
    merchant_id: merchant.id,
    name: 'Main catalogue',
    code: 'MAIN',
    is_default: true,
  });
  return { owner, merchant, catalogId };
}

/**
 * Hands back the outlet as `put` returns it, with place and tax columns, and not the row that came
 * in. Later steps depend on that: the duty sessions of the reps take their coordinates from it.
 */
function staffed({ write, random }: Trade, outlet: StoreRow, kind: 'wholesale' | 'corner') {
  const isWholesale = kind === 'wholesale';
  const changed = write.put('stores', {
    id: outlet.id,
    phone: isWholesale ? '+233302000001' : '+233302000002',
    platform_channel_id: 'provisions',
    store_type_scope: isWholesale ? 'open_market' : 'standalone',
    open_market_id: isWholesale ? 'makola-market' : null,
    logo_url: `/media/demo/${kind}-logo.webp`,
    banner_image_url: `/media/demo/${kind}-banner.webp`,
    address_line1: isWholesale ? '12 Kojo Thompson Road' : '45 Oxford Street',
    city: 'Accra',
    state_province: 'Greater Accra',
    town_area: isWholesale ? 'Makola' : 'Osu',
    latitude: isWholesale ? 5.5466 : 5.5571,
    longitude: isWholesale ? -0.2069 : -0.1818,
    tax_rate: 20,
    tax_included: true,
  });
  write.put('store_settings', {
    store_id: outlet.id,
    tax_configuration: TAX_CONFIGURATION,
    receipt_template: { header: outlet.name, footer: 'Thank you for your business!' },
    default_credit_limit_cents: 100_000,
    block_business_credit_limit: 0,
  });
  return {
    outlet: changed,
    team: hireTeam(write, random, outlet, kind),
    customers: addCustomers(write, random, outlet, kind),
  };
}

/** The sales rep starts the day with a van that is worth a tour. */
function loadVan({ store, write, random }: Trade, shop: Shop | undefined): void {
  const member = shop && store.ofOutlet('store_members', shop.outlet.id).find((row) => row.user_id === shop.team.rep);
  // Without a shop, a member row for the rep or a van, the check below ends the method before any
  // stock moves.
  const van = member && assignVan(write, store, member, { action: 'create', name: 'Van GT 2048' });
  if (!shop || !van) return;
  const storeId = shop.outlet.id;
  const floor = floorOf(store, storeId) ?? '';
  const reference = { type: 'transfer', id: random.id() };
  for (const product of shop.products.filter((_, index) => index % 12 === 0)) {
    // No more than the floor has: with 5 there, 5 go into the van and the floor ends at 0.
    const units = Math.min(12, balanceAt(store, storeId, product.id, floor));
    const what = {
      storeId,
      productId: product.id,
      type: 'transfer',
      reason: 'Van load',
      reference,
      by: shop.team.storekeeper,
    };
    // Out of the shop and into the van by the same amount, so the outlet's total stays. Only the
    // second movement names its location.
    moveStock(write, store, { ...what, id: random.id(), change: -units });
    moveStock(write, store, { ...what, id: random.id(), change: units, locationId: String(van.id) });
  }
}
