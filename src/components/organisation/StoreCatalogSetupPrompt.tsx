/*
 * Offers a way out when a store has no catalog: a new one is created, or an active one is picked
 * from a fetched list. Both roads end in assign, which saves the choice on the server, notes it on
 * this device and then tells the parent through onAssigned. Failures are shown to the user here
 * and thrown on by assign and create, so that whoever called them knows the work didn't finish.
 * One busy flag disables the prompt's buttons and the rows of the list while a list is loading or
 * an assignment is being saved.
 */
import { useState } from 'react';
import { StyleSheet, View } from 'react-native';
import { Icon } from '@/components/base/Icon';
import { Button, Card, Sheet } from '@/components/kit';
import { LinkRow } from '@/components/kit/LinkRow';
import { Hint } from '@/components/kit/Words';
import { showAlert } from '@/components/overlays/alerts';
import { ApiError } from '@/lib/api/api-error';
import { changesSince } from '@/lib/values/changes';
import {
  createMerchantCatalog,
  listMerchantCatalogs,
  type MerchantCatalog,
  putOutletAssets,
} from '@/services/catalog/business-api-service';
import { rememberStoreCatalog } from '@/services/sync/store-catalog';
import { useThemeColor } from '@/theme/theme-store';
import { type CatalogDraft, CreateCatalogModal } from './dialogs/CreateCatalogModal';

export const STORE_HAS_NO_CATALOG_MESSAGE = 'This store has no catalog yet. Ask your owner or manager to set one up.';

/** Any of these rights is one to write products of a catalog. */
export const CATALOG_MASTER_WRITE_CHECKS = [
  ['products', 'create'],
  ['products', 'update'],
] as const;

/** Whoever may change catalogs is offered to set one up, and isn't kept waiting for what their rights are. */
export const shouldOfferCatalogWriteCta = (
  loading: boolean,
  canWrite: boolean,
  unresolved = false,
  role: string | null = null,
): boolean => loading || unresolved || canWrite || role === 'owner' || role === 'manager';

interface StoreCatalogSetupPromptProps {
  storeId: string;
  /**
   * While null, both roads stop at an alert before any request is sent.
   */
  merchantId: string | null;
  /**
   * When false, the prompt is only the message to ask an owner or manager, with no buttons.
   */
  canAssign: boolean;
  /**
   * Called once the server has accepted the catalog, even if the note on this device failed.
   */
  onAssigned?: (catalogId: string) => void;
}

/**
 * Only an ApiError brings words meant for the screen; anything else, such as a TypeError, gives
 * the caller's general sentence.
 */
const messageOf = (error: unknown, otherwise: string) => (error instanceof ApiError ? error.message : otherwise);

/** For screens that make products, while the outlet has no catalog to put them in. */
export function StoreCatalogSetupPrompt({ storeId, merchantId, canAssign, onAssigned }: StoreCatalogSetupPromptProps) {
  const colors = useThemeColor();
  const [isCreating, setIsCreating] = useState(false);
  const [isPicking, setIsPicking] = useState(false);
  // Holds only active catalogs, as they were at the last press of "Assign existing catalog".
  const [catalogs, setCatalogs] = useState<readonly MerchantCatalog[]>([]);
  const [isBusy, setIsBusy] = useState(false);

  // Returns the id or throws, so callers need no null case of their own. The alert is shown before
  // the throw, which is why pick stays quiet about this failure.
  const organisation = (): string => {
    if (merchantId) return merchantId;
    showAlert('Organisation not ready', 'Open Control Centre and try again.');
    throw new Error('The organisation is not known');
  };

  // The id is asked for before the busy flag is set: a throw there skips the finally block, and
  // the flag would otherwise stay on.
  const assign = async (catalogId: string) => {
    const id = organisation();
    setIsBusy(true);
    try {
      // The server goes first, so that this device never notes a catalog the server refused.
      await putOutletAssets(id, storeId, changesSince({}, { catalog_id: catalogId }));
      // From here on the outlet has it; what this device couldn't note comes with the next sync.
      await rememberStoreCatalog(storeId, catalogId).catch((error) =>
        console.warn('[StoreCatalog] The new catalog could not be noted here', error),
      );
      onAssigned?.(catalogId);
    } catch (error) {
      showAlert('Catalog not assigned', messageOf(error, 'Could not assign this catalog to the store.'));
      // Thrown on after the alert: the list stays open for another choice, and create rejects as
      // well.
      throw error;
    } finally {
      setIsBusy(false);
    }
  };

  // Fetches again on each press. The sheet opens only after the list has arrived, so a failed
  // request leaves it closed.
  const pick = async () => {
    setIsBusy(true);
    try {
      setCatalogs((await listMerchantCatalogs(organisation())).filter(({ is_active }) => is_active));
      setIsPicking(true);
    } catch (error) {
      // Without a merchantId, organisation() has already shown its own alert, and a second one
      // would cover the real reason.
      if (merchantId) showAlert('Catalogs unavailable', messageOf(error, 'Could not load catalogs.'));
    }
    setIsBusy(false);
  };

  // Two steps on the server: the catalog is made, then assigned. If the second fails, the catalog
  // already exists though the store doesn't have it.
  const create = async (draft: CatalogDraft) => {
    // An empty catalog of that name is answered as it is, so another try makes no second one.
    const { id } = await createMerchantCatalog(organisation(), draft).catch((error) => {
      if (merchantId) showAlert('Catalog not created', messageOf(error, 'Could not create this catalog.'));
      throw error;
    });
    await assign(id);
  };

  // A row closes the sheet only when assign succeeds. Its rejection handler does nothing because
  // assign has already shown the alert; without it the rejection would go unhandled.
  return (
    <Card style={{ backgroundColor: colors.warningSurface }}>
      <View accessibilityRole="summary" style={styles.prompt}>
        <Icon name="albums-outline" size={20} color={colors.warning} />
        <View style={styles.body}>
          <Hint style={{ color: colors.neutralStrong }}>
            {canAssign
              ? 'This store has no catalog yet. Create one or assign an existing catalog before saving products here.'
              : STORE_HAS_NO_CATALOG_MESSAGE}
          </Hint>
          {canAssign ? (
            <View style={styles.buttons}>
              <Button title="Create catalog" size="sm" disabled={isBusy} onPress={() => setIsCreating(true)} />
              <Button
                title="Assign existing catalog"
                size="sm"
                variant="outline"
                disabled={isBusy}
                onPress={() => void pick()}
              />
            </View>
          ) : null}
        </View>
      </View>
      <CreateCatalogModal visible={isCreating} onClose={() => setIsCreating(false)} onCreate={create} />
      <Sheet
        visible={isPicking}
        scroll
        title="Assign existing catalog"
        onClose={() => setIsPicking(false)}
        footer={<Button title="Close" variant="secondary" onPress={() => setIsPicking(false)} />}
      >
        {catalogs.length === 0 ? <Hint>No catalogs yet. Create one for this store.</Hint> : null}
        {catalogs.map(({ id, name }) => (
          <LinkRow
            key={id}
            label={name}
            accessibilityLabel={`Assign ${name}`}
            disabled={isBusy}
            onPress={() =>
              void assign(id).then(
                () => setIsPicking(false),
                () => undefined,
              )
            }
          />
        ))}
      </Sheet>
    </Card>
  );
}

const styles = StyleSheet.create({
  prompt: { flexDirection: 'row', gap: 12 },
  body: { flex: 1, gap: 12 },
  buttons: { flexDirection: 'row', flexWrap: 'wrap', gap: 8 },
});
