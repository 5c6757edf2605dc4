import { useState } from 'react';
import { useServerData } from '@/components/data';
import { showAlert } from '@/components/overlays/alerts';
import { showSuccessToast } from '@/components/overlays/toast';
import {
  bulkOptInNotice,
  type CampaignProduct,
  type MarketplaceCampaign,
  optInCandidates,
  subscribeInBatches,
} from '@/lib/promotions/campaigns';
import { messageOr } from '@/lib/values/error-message';
import { omit } from '@/lib/values/omit';
import { listCampaignProducts, optInProduct, removeOptIn } from '@/services/catalog/promotions';

interface Taken {
  since: readonly CampaignProduct[] | null | undefined;
  rows: Readonly<Record<string, CampaignProduct['subscription']>>;
}

/** The products of one campaign, with what is typed, ticked and under way in their rows. */
export function useCampaignProducts(storeId: string, campaign: MarketplaceCampaign, isOnline: boolean) {
  const campaignId = campaign.id;
  const reading = useServerData(`campaign:${storeId}:${campaignId}`, () => listCampaignProducts(storeId, campaignId));
  // The marketplace has taken these since the products were read.
  const [taken, setTaken] = useState<Taken>({ since: null, rows: {} });
  const products = (reading.data ?? []).map((product) =>
    taken.since === reading.data && product.id in taken.rows
      ? { ...product, subscription: taken.rows[product.id] ?? null }
      : product,
  );
  const noteTaken = (id: string, subscription: CampaignProduct['subscription']) =>
    setTaken(({ since, rows }) => ({
      since: reading.data,
      rows: { ...(since === reading.data && rows), [id]: subscription },
    }));
  const [entries, setEntries] = useState<Readonly<Record<string, string>>>({});
  const [selection, setSelection] = useState<ReadonlySet<string>>(new Set());
  const [busy, setBusy] = useState<ReadonlySet<string>>(new Set());
  const [bulkEntry, setBulkEntry] = useState('');
  const [isBulkRunning, setIsBulkRunning] = useState(false);

  const entryOf = ({ id, subscription }: CampaignProduct) =>
    entries[id] ?? (subscription ? String(subscription.discount_percentage) : '');
  async function subscribe({ product, discount }: { product: CampaignProduct; discount: number }) {
    await optInProduct({ storeId, campaignId, productId: product.id, priceCents: product.price_cents, discount });
    noteTaken(product.id, { status: 'pending', discount_percentage: discount });
  }

  const withSelection = (change: (ids: Set<string>) => void) =>
    setSelection((ids) => {
      const next = new Set(ids);
      change(next);
      return next;
    });

  async function run(product: CampaignProduct, work: () => Promise<unknown>, done: string) {
    if (busy.has(product.id)) return;
    setBusy((ids) => new Set(ids).add(product.id));
    try {
      await work();
      showSuccessToast(done);
      // The row follows what the marketplace says from here on.
      // Without "[product.id]: _", for which the React compiler passes over all of this: each letter would search anew.
      setEntries((all) => omit(all, product.id));
      reading.retry();
    } catch (error) {
      showAlert('Could not change this product', messageOr(error, 'Something went wrong. Try again.'));
    }
    setBusy((ids) => new Set([...ids].filter((id) => id !== product.id)));
  }

  async function optInSelected() {
    if (!isOnline) return showAlert('Offline', 'Please check your connection.');
    const chosen = optInCandidates(products, selection, entryOf, campaign);
    if (chosen.length === 0)
      return showAlert('No valid products', 'Set a valid discount on selected products before opting in.');
    setIsBulkRunning(true);
    try {
      const { title, message } = bulkOptInNotice(await subscribeInBatches(chosen, subscribe));
      setSelection(new Set());
      setBulkEntry('');
      reading.retry();
      showAlert(title, message);
    } catch (error) {
      console.error('[Promotions] Bulk opt-in failed', error);
      showAlert('Error', 'Bulk opt-in failed.');
    }
    setIsBulkRunning(false);
  }

  return {
    reading,
    products,
    selection,
    busy,
    entryOf,
    setEntry: (id: string, discount: number | null) =>
      setEntries((all) => ({ ...all, [id]: discount === null ? '' : String(discount) })),
    toggle: (id: string) =>
      withSelection((ids) => {
        if (!ids.delete(id)) ids.add(id);
      }),
    clearSelection: () => setSelection(new Set()),
    optIn: (product: CampaignProduct, discount: number) =>
      run(product, () => subscribe({ product, discount }), `${product.name} is in this campaign`),
    remove: (product: CampaignProduct) =>
      run(
        product,
        () => removeOptIn(storeId, campaignId, product.id).then(() => noteTaken(product.id, null)),
        `${product.name} was taken out`,
      ),
    bulk: {
      entry: bulkEntry,
      setEntry: setBulkEntry,
      isRunning: isBulkRunning,
      apply: () =>
        setEntries((all) => ({ ...all, ...Object.fromEntries([...selection].map((id) => [id, bulkEntry])) })),
      optIn: optInSelected,
    },
  };
}

export type CampaignProducts = ReturnType<typeof useCampaignProducts>;
