/*
 * Shows the dialog that creates or edits a catalog, warehouse or supplier, chosen by the draft's
 * type. Each dialog hands back the full fields and the changes; creating sends the first, editing
 * the second. Both go through save, which waits for the request, shows a toast and reports success
 * to the caller.
 */
import { CreateCatalogModal } from '@/components/organisation/dialogs/CreateCatalogModal';
import { showSuccessToast, showWarningToast } from '@/components/overlays/toast';
import { ASSET_TYPE_META } from '@/lib/organisation/asset-types';
import { messageOr } from '@/lib/values/error-message';
import {
  createMerchantCatalog,
  createMerchantSupplier,
  updateMerchantCatalog,
  updateMerchantSupplier,
} from '@/services/catalog/business-api-service';
import type { CatalogAsset, SupplierAsset, WarehouseAsset } from '@/services/organisation/assets';
import { createWarehouse, updateWarehouse } from '@/services/stock/warehouses';
import { CreateSupplierModal } from './CreateSupplierModal';
import { CreateWarehouseModal } from './CreateWarehouseModal';

/** What is made, or with an asset edited. */
export type AssetDraft =
  | { type: 'catalog'; asset?: CatalogAsset }
  | { type: 'warehouse'; asset?: WarehouseAsset }
  | { type: 'supplier'; asset?: SupplierAsset };

interface AssetFormProps {
  merchantId: string;
  draft: AssetDraft;
  onClose(): void;
  /**
   * Called after a successful save. onClose isn't called along with it here, so the caller has to
   * take the form away if it should go.
   */
  onSaved(type: AssetDraft['type']): void;
}

export function AssetForm({ merchantId, draft, onClose, onSaved }: AssetFormProps) {
  // Type and asset are taken out together as constants, which lets TypeScript narrow asset in each
  // case of the switch below.
  const { type, asset } = draft;
  // Decides between editing and creating, for the request as well as for the words of the toasts.
  const id = asset?.entityId;
  /** Tells how it went; a failure leaves the form open with what was typed. */
  const save = async (work: Promise<{ name: string }>) => {
    // The request is already under way when it gets here. The error is thrown again after its
    // toast, so that the dialog's promise rejects too and neither the success toast nor onSaved is
    // reached.
    const { name } = await work.catch((error) => {
      showWarningToast(messageOr(error, `Could not ${id ? 'update' : 'create'} ${type}.`));
      throw error;
    });
    showSuccessToast(`${ASSET_TYPE_META[type].label} “${name}” ${id ? 'updated' : 'created'}.`);
    onSaved(type);
  };
  switch (type) {
    case 'catalog':
      return (
        <CreateCatalogModal
          visible
          initial={asset?.record}
          onClose={onClose}
          onCreate={(fields, changes) =>
            save(id ? updateMerchantCatalog(merchantId, id, changes) : createMerchantCatalog(merchantId, fields))
          }
        />
      );
    // The merchant's id is written after the spread, so it wins over any merchant_id among the
    // fields.
    case 'warehouse':
      return (
        <CreateWarehouseModal
          initial={asset?.record}
          onClose={onClose}
          onGpsError={(message) => showWarningToast(message)}
          onCreate={(fields, changes) =>
            save(
              id ? updateWarehouse(merchantId, id, changes) : createWarehouse({ ...fields, merchant_id: merchantId }),
            )
          }
        />
      );
    case 'supplier':
      return (
        <CreateSupplierModal
          initial={asset?.record}
          onClose={onClose}
          onCreate={(fields, changes) =>
            save(id ? updateMerchantSupplier(merchantId, id, changes) : createMerchantSupplier(merchantId, fields))
          }
        />
      );
  }
}
