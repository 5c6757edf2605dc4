/*
 * Decides what a product's workspace lets somebody see and do. The permissions come either from
 * local checks and the role, at an outlet, or from the flags a server sends, and both ways give
 * the same shape. That shape and the product's context then settle which sections are shown.
 */
import { type GateRole, isCatalogWriterRole } from '@/lib/permissions/roles';
import type { ProductContext } from './product-context';

export interface ProductWorkspacePermissions {
  canUpdateProduct: boolean;
  canUpdatePrices: boolean;
  canReviewPrices: boolean;
  canViewCosts: boolean;
  canViewInventory: boolean;
  canAdjustInventory: boolean;
  /** Null until the server has said so. */
  canManageOutletUnits: boolean | null;
}

type Can = (resource: string, action: string) => boolean;

/**
 * One of the three actions is enough: who may only delete products also counts as changing them,
 * and sees costs, since canViewCosts is this same function.
 */
export const canChangeProducts = (can: Can): boolean =>
  ['create', 'update', 'delete'].some((action) => can('products', action));

/** Costs, margins and value at cost, on every screen and in every export. */
export const canViewCosts = canChangeProducts;

export function outletProductPermissions(
  { can, gateRole }: { can: Can; gateRole: GateRole },
  canManageOutletUnits: boolean | null,
): ProductWorkspacePermissions {
  const canUpdateProduct = canChangeProducts(can);
  // Reviewing prices depends on the role alone; the other rights come from `can`, except the one
  // for outlet units, which is passed through so that null stays "not known yet".
  return {
    canUpdateProduct,
    canUpdatePrices: canUpdateProduct,
    canReviewPrices: isCatalogWriterRole(gateRole),
    canViewCosts: canViewCosts(can),
    canViewInventory: can('products', 'read') || can('inventory', 'read'),
    canAdjustInventory: canUpdateProduct || can('inventory', 'adjust'),
    canManageOutletUnits,
  };
}

/** What the server says with a catalog's product. Only a real `true` grants. */
export function mapDetailPermissions(server?: Readonly<Record<string, unknown>> | null): ProductWorkspacePermissions {
  // A missing answer, a missing flag, 1 or "true" all give false. So the right for outlet units is
  // never null here.
  const grants = (flag: string) => server?.[flag] === true;
  return {
    canUpdateProduct: grants('can_update_product'),
    canUpdatePrices: grants('can_update_prices'),
    canReviewPrices: grants('can_review_prices'),
    canViewCosts: grants('can_view_costs'),
    canViewInventory: grants('can_view_inventory'),
    canAdjustInventory: grants('can_adjust_inventory'),
    canManageOutletUnits: grants('can_manage_outlet_units'),
  };
}

/**
 * Without a merchant this is false. Ownership counts only as a real true, but either role key is
 * enough without it.
 */
export function canManageOutletUnitsByMerchantRole(merchant?: Readonly<Record<string, unknown>> | null): boolean {
  const role = merchant?.member_role_key;
  return merchant?.is_owner === true || role === 'owner' || role === 'admin';
}

export function productWorkspaceSections(context: ProductContext | null, permissions: ProductWorkspacePermissions) {
  const atOutlet = context?.kind === 'store';
  // Needs both the outlet and the right to update. With a null context this and every other outlet
  // section is off, and isCatalog is false too; only the last four flags, which follow permissions
  // alone, can still be on.
  const editsAtOutlet = atOutlet && permissions.canUpdateProduct;
  return {
    isCatalog: context?.kind === 'catalog',
    showOutletStock: atOutlet,
    showTaxPreview: atOutlet,
    showStatusToggle: editsAtOutlet,
    showDelete: atOutlet,
    showImageEditing: editsAtOutlet,
    showClassificationEditing: atOutlet,
    showPrintLabel: atOutlet,
    showDiscountEditing: atOutlet,
    showEditCatalogPrice: editsAtOutlet,
    outletScopedPrice: atOutlet,
    showCost: permissions.canViewCosts,
    showPriceBookLink: permissions.canReviewPrices,
    canEditDetails: permissions.canUpdateProduct,
    canEditPrice: permissions.canUpdatePrices,
  };
}

export type ProductWorkspaceSections = ReturnType<typeof productWorkspaceSections>;

export const catalogOnlyNote = (what: string) => `Open from an outlet to see ${what}.`;

/**
 * A name that is missing or only blanks reads as "this outlet".
 */
export const outletPriceConfirmMessage = (storeName?: string | null) =>
  `Changes the price at ${storeName?.trim() || 'this outlet'} only. Other outlets keep their price.`;
