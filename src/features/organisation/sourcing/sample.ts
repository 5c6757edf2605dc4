/*
 * Supplies the desk's made-up warehouses, sellers, products, offers and past purchases, with the
 * lookups and labels that the screens use. Records refer to one another by id: an offer joins a
 * seller to a product, and an order names a seller and a warehouse. Lookups by id give undefined
 * when nothing matches, so callers bring their own fallback. Prices are kept in whole cedis and
 * turned into hundredths only when formatted.
 */
import { formatCurrency } from '@/lib/money';

// The desk is a prototype: its sellers, products and past purchases are made up, and nothing here leaves the device.

export interface SourcingWarehouse {
  id: string;
  name: string;
}

export interface SourcingSeller {
  id: string;
  /** A trading name, and what they deal in behind a dash. */
  name: string;
  /**
   * A key of ROLES; one that is missing there is shown as it stands.
   */
  role: string;
  /** Regions. */
  serves: readonly string[];
  /**
   * Whole days. The store page writes 1 as "1 day" and other numbers as "days".
   */
  etaDays: number;
}

/**
 * One pack size of a product, with its own price and minimum. Larger packs cost less per piece
 * here: a pallet of 60 crates at 4440 comes to 74 a crate, against 78 for a single one.
 */
export interface SourcingUnit {
  id: string;
  name: string;
  unitPriceGhs: number;
  moq: number;
  /**
   * For the whole pack, not one piece: the pallet's 6480 is 60 × 108.
   */
  srpGhs: number;
}

export interface SourcingProduct {
  id: string;
  name: string;
  brand: string;
  category: string;
  packHint: string;
  /**
   * Text, not a number, as it is an identifier and is not calculated with.
   */
  barcode: string;
  imageUrl?: string;
  discountPct?: number;
  /** What shoppers are asked for. */
  srpGhs?: number;
  /**
   * Left out for products sold in one pack size.
   */
  uomStacks?: readonly SourcingUnit[];
}

/**
 * What one seller asks for one product. The cart copies the price, pack and minimum from here when
 * the offer is first added.
 */
export interface SourcingOffer {
  id: string;
  sellerId: string;
  productId: string;
  packLabel: string;
  /**
   * The price of one pack as named in packLabel; cart quantities count such packs.
   */
  unitPriceGhs: number;
  /** The least that the seller sells. */
  moq: number;
  /**
   * When false, addOffer refuses the offer and the cart stays as it was.
   */
  inStock: boolean;
  /**
   * Written by hand, not worked out, so it must be changed along with the price: 78 for a crate of
   * 12 is ₵6.50 a bottle.
   */
  perBaseHint: string;
}

/**
 * An order keeps a total and a summary text rather than its lines, so it still reads right after
 * the cart is emptied.
 */
export interface SourcingPurchaseOrder {
  id: string;
  sellerId: string;
  /**
   * A key of STATUSES. The purchases screen also compares it with its own list to offer receiving.
   */
  status: string;
  /**
   * A calendar day as YYYY-MM-DD without a time. For placed orders it is the day in UTC.
   */
  placedAt: string;
  totalGhs: number;
  warehouseId: string;
  lineSummary: string;
  deliveryCode?: string;
}

/**
 * The first one is chosen when the desk opens, so the order matters.
 */
export const MOCK_WAREHOUSES: readonly SourcingWarehouse[] = [
  { id: 'tema', name: 'Tema Warehouse' },
  { id: 'osu', name: 'Osu Store Room' },
];

/**
 * The store page splits each name at " — ", with the spaces. Another kind of dash would leave the
 * whole text in the title.
 */
const SELLERS: readonly SourcingSeller[] = [
  {
    id: 'densu',
    name: 'Densu Beverages — soft drinks and water',
    role: 'distributor',
    serves: ['Greater Accra', 'Eastern'],
    etaDays: 1,
  },
  {
    id: 'volta',
    name: 'Volta Grains — rice, flour and sugar',
    role: 'wholesaler',
    serves: ['Volta', 'Greater Accra'],
    etaDays: 3,
  },
  {
    id: 'kejetia',
    name: 'Kejetia Central — general goods',
    role: 'wholesaler',
    serves: ['Ashanti', 'Bono'],
    etaDays: 4,
  },
  {
    id: 'harbour',
    name: 'Harbour Dairy — tinned milk',
    role: 'manufacturer',
    serves: ['Greater Accra', 'Central'],
    etaDays: 2,
  },
];

const picture = (name: string) => `/media/demo/${name}.webp`;

/**
 * Offers refer to these ids, so renaming one here means changing it in OFFERS too. Powder and soap
 * have no srpGhs, so code that reads it must cope without.
 */
const PRODUCTS: readonly SourcingProduct[] = [
  {
    id: 'kola',
    name: 'Kola Star 500 ml',
    brand: 'Kola Star',
    category: 'Drinks',
    packHint: 'Crate of 12',
    barcode: '6009188100112',
    imageUrl: picture('kola-star'),
    srpGhs: 108,
    discountPct: 5,
    uomStacks: [
      { id: 'kola-crate', name: 'Crate of 12', unitPriceGhs: 78, moq: 10, srpGhs: 108 },
      { id: 'kola-pallet', name: 'Pallet of 60 crates', unitPriceGhs: 4440, moq: 1, srpGhs: 6480 },
    ],
  },
  {
    id: 'water',
    name: 'Aburi spring water 750 ml',
    brand: 'Aburi',
    category: 'Drinks',
    packHint: 'Pack of 12',
    barcode: '6009188100129',
    imageUrl: picture('aburi-spring-water'),
    srpGhs: 42,
  },
  {
    id: 'rice',
    name: 'Adom jasmine rice 25 kg',
    brand: 'Adom',
    category: 'Grains',
    packHint: 'Bag',
    barcode: '6009188100136',
    imageUrl: picture('adom-jasmine-rice'),
    srpGhs: 520,
    uomStacks: [
      { id: 'rice-bag', name: 'Bag of 25 kg', unitPriceGhs: 438, moq: 5, srpGhs: 520 },
      { id: 'rice-ton', name: 'Ton of 40 bags', unitPriceGhs: 16_900, moq: 1, srpGhs: 20_800 },
    ],
  },
  {
    id: 'broken',
    name: 'Afram broken rice 50 kg',
    brand: 'Afram',
    category: 'Grains',
    packHint: 'Bag',
    barcode: '6009188100143',
    imageUrl: picture('afram-broken-rice'),
    srpGhs: 790,
  },
  {
    id: 'milk',
    name: 'Akoma condensed milk 390 g',
    brand: 'Akoma',
    category: 'Dairy',
    packHint: 'Carton of 24',
    barcode: '6009188100150',
    imageUrl: picture('akoma-condensed-milk'),
    srpGhs: 456,
    discountPct: 8,
  },
  {
    id: 'powder',
    name: 'Akoma milk powder 400 g',
    brand: 'Akoma',
    category: 'Dairy',
    packHint: 'Carton of 12',
    barcode: '6009188100167',
    imageUrl: picture('akoma-milk-powder'),
  },
  {
    id: 'soap',
    name: 'African black soap 200 g',
    brand: 'Anansi',
    category: 'Household',
    packHint: 'Carton of 48',
    barcode: '6009188100174',
    imageUrl: picture('african-black-soap'),
  },
];

/**
 * The id is made of seller and product, as in densu-kola. A seller can therefore have one offer
 * per product: a second would share the id, and the cart would merge the two.
 */
const offer = (
  sellerId: string,
  productId: string,
  packLabel: string,
  unitPriceGhs: number,
  moq: number,
  perBaseHint: string,
  inStock = true,
): SourcingOffer => ({
  id: `${sellerId}-${productId}`,
  sellerId,
  productId,
  packLabel,
  unitPriceGhs,
  moq,
  inStock,
  perBaseHint,
});

/**
 * Within a seller, this order is the one shown on the store page. Volta's broken rice is the one
 * offer out of stock.
 */
const OFFERS: readonly SourcingOffer[] = [
  offer('densu', 'kola', 'Crate of 12', 78, 10, '₵6.50 a bottle'),
  offer('kejetia', 'kola', 'Crate of 12', 81, 5, '₵6.75 a bottle'),
  offer('densu', 'water', 'Pack of 12', 30, 20, '₵2.50 a bottle'),
  offer('volta', 'rice', 'Bag', 438, 5, '₵17.52 a kilo'),
  offer('kejetia', 'rice', 'Bag', 452, 2, '₵18.08 a kilo'),
  offer('volta', 'broken', 'Bag', 655, 4, '₵13.10 a kilo', false),
  offer('kejetia', 'broken', 'Bag', 668, 2, '₵13.36 a kilo'),
  offer('harbour', 'milk', 'Carton of 24', 372, 6, '₵15.50 a tin'),
  offer('kejetia', 'milk', 'Carton of 24', 384, 3, '₵16.00 a tin'),
  offer('harbour', 'powder', 'Carton of 12', 540, 4, '₵45.00 a tin'),
  offer('kejetia', 'soap', 'Carton of 48', 480, 2, '₵10.00 a bar'),
];

/**
 * Already newest first, since the screen does not sort. The totals agree with the offers: 6
 * cartons of milk at 372 make 2232.
 */
export const MOCK_PURCHASES: readonly SourcingPurchaseOrder[] = [
  {
    id: 'po-1042',
    sellerId: 'densu',
    status: 'receive_pending',
    placedAt: '2026-02-18',
    totalGhs: 1380,
    warehouseId: 'tema',
    lineSummary: 'Kola Star 500 ml ×10 · Aburi spring water 750 ml ×20',
    deliveryCode: '480213',
  },
  {
    id: 'po-1039',
    sellerId: 'volta',
    status: 'in_transit',
    placedAt: '2026-02-15',
    totalGhs: 2190,
    warehouseId: 'osu',
    lineSummary: 'Adom jasmine rice 25 kg ×5',
    deliveryCode: '915370',
  },
  {
    id: 'po-1021',
    sellerId: 'harbour',
    status: 'delivered',
    placedAt: '2026-01-30',
    totalGhs: 2232,
    warehouseId: 'tema',
    lineSummary: 'Akoma condensed milk 390 g ×6',
  },
];

/**
 * Hands out the shared array itself, not a copy; the readonly type keeps callers from changing it.
 */
export const sampleProducts = (): readonly SourcingProduct[] => PRODUCTS;
/**
 * Worked out once on load, in order of first appearance: Drinks, Grains, Dairy, Household.
 */
export const sampleCategories = [...new Set(PRODUCTS.map(({ category }) => category))];

export const sellerById = (id: string) => SELLERS.find((seller) => seller.id === id);
export const productById = (id: string) => PRODUCTS.find((product) => product.id === id);

/** The cheapest first. */
export const offersForProduct = (productId: string): SourcingOffer[] =>
  OFFERS.filter((one) => one.productId === productId).sort((a, b) => a.unitPriceGhs - b.unitPriceGhs);
/**
 * A new array in the order of OFFERS, and an empty one for an unknown seller.
 */
export const offersOfSeller = (sellerId: string): SourcingOffer[] => OFFERS.filter((one) => one.sellerId === sellerId);
/**
 * For milk this is harbour at 372, ahead of kejetia at 384. Undefined when nobody offers the
 * product.
 */
export const lowestOffer = (productId: string) => offersForProduct(productId)[0];

const ROLES: Readonly<Record<string, string>> = {
  wholesaler: 'Wholesaler',
  distributor: 'Distributor',
  manufacturer: 'Manufacturer',
};
/**
 * The keys are the statuses stored in orders. A new status needs an entry here, or its raw key is
 * shown.
 */
const STATUSES: Readonly<Record<string, string>> = {
  placed: 'Placed',
  in_transit: 'On its way',
  receive_pending: 'Ready to receive',
  delivered: 'Delivered',
};

export const roleLabel = (role: string): string => ROLES[role] ?? role;
export const statusLabel = (status: string): string => STATUSES[status] ?? status;
/** These amounts have decimals, unlike all others. */
export const formatGhs = (ghs: number): string => formatCurrency(Math.round(ghs * 100), 'GHS');

/**
 * Must be spelled exactly as in the sellers' serves lists, as it is compared as a whole string.
 */
const NEAR_REGION = 'Greater Accra';
/**
 * True for densu, volta and harbour, false for kejetia, and false when there is no seller.
 */
export const isNear = (seller: SourcingSeller | undefined) => Boolean(seller?.serves.includes(NEAR_REGION));

/** A part of the price that stays with the shop, in whole percent. */
export const marginPercent = (price: number, srp = price * 1.35): number =>
  price > 0 ? Math.round(((srp - price) / price) * 100) : 0;
