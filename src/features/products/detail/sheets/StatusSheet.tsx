/*
 * Switches a product between active and inactive after the user has copied five random letters.
 * The direction and the letters are fixed when the sheet opens, and the direction picks all the
 * texts. Confirming checks the permission first, then the letters, and only then calls the
 * service; success closes the sheet before the result is announced, and failure leaves it open for
 * another try.
 */
import { useState } from 'react';
import { StyleSheet, View } from 'react-native';
import { useOneAtATime } from '@/components/data/use-one-at-a-time';
import { Sheet, TextField } from '@/components/kit';
import { showAlert } from '@/components/overlays/alerts';
import { REASON } from '@/lib/catalog/workspace/switches';
import { toggleActiveStatus } from '@/services/catalog/product-service/update';
import { Body, Hint, layout, Strong } from '../../parts';
import { logFailure, type Workspace } from '../workspace';
import { SheetButtons } from './SheetButtons';

/**
 * The hint and the alert spell out the number 5 themselves, so a change here has to be made in
 * those texts too.
 */
const LENGTH = 5;
/** Without those that pass for digits. */
const LETTERS = 'ABCDEFGHJKLMNPQRSTUVWXYZ';

const TEXTS = {
  activate: {
    title: 'Activate Product',
    about: 'This makes the product visible in POS storefront and marketplace.',
    confirm: 'Activate',
    done: ['Product activated', 'This product is now visible in POS and marketplace listings.'],
  },
  deactivate: {
    title: 'Deactivate Product',
    about: 'This hides the product from POS storefront and marketplace.',
    confirm: 'Deactivate',
    done: ['Product deactivated', 'This product is now hidden from POS and marketplace listings.'],
  },
} as const;

/**
 * Each draw scales a random fraction to the 24 letters and rounds down: 0.5 gives index 12, which
 * is N. Letters may repeat.
 */
const newChallenge = () =>
  Array.from({ length: LENGTH }, () => LETTERS[Math.floor(Math.random() * LETTERS.length)]).join('');

export function StatusSheet({ product, model, outlet, sections, openSheet }: Workspace) {
  // The function itself is passed, so it runs once; otherwise each keystroke would render new
  // letters to copy.
  const [challenge] = useState(newChallenge);
  // Held for the life of the sheet, so a product that is refreshed during the switch can't turn
  // the texts or the action round. Any value other than 1 counts as inactive.
  const [activates] = useState(product.is_active !== 1);
  const [typed, setTyped] = useState('');
  const [isBusy, run] = useOneAtATime();
  const texts = TEXTS[activates ? 'activate' : 'deactivate'];
  // A running switch swallows the request to close.
  const close = () => isBusy || openSheet(null);

  const handleToggleProductStatus = () =>
    run(async () => {
      // Checked here because the keyboard's submit key calls this handler directly, past the state
      // of the confirm button.
      if (!sections.showStatusToggle)
        return showAlert('Permission required', 'Only owners and managers can change product status.');
      // Also catches an entry that is too short, which the submit key can send although the button
      // is disabled. The field upper-cases and strips what is typed, so case makes no difference.
      if (typed !== challenge)
        return showAlert('Incorrect letters', 'Type the 5 letters exactly to confirm this action.');
      try {
        // The store id is undefined without an outlet, and the service is then called with the
        // product alone.
        await toggleActiveStatus(product.id, activates, outlet?.storeId);
        openSheet(null);
        // Only the outlet's own listing was switched.
        if (activates && outlet?.isOutletScope && !model.product.is_active)
          showAlert(REASON.paused, 'It is listed at this outlet, and sells once it is active in the catalog again.');
        else showAlert(texts.done[0], texts.done[1]);
      } catch (error) {
        logFailure('Failed to toggle product status', error);
        showAlert('Error', 'Unable to update product status right now.');
      }
    });
  return (
    <Sheet
      visible
      scroll
      title={texts.title}
      onClose={close}
      footer={
        <SheetButtons
          confirm={texts.confirm}
          busy={isBusy}
          disabled={typed.length !== LENGTH}
          onCancel={close}
          onConfirm={handleToggleProductStatus}
        />
      }
    >
      <View style={layout.stack}>
        <Body>{texts.about}</Body>
        <Hint>Type these 5 letters to confirm:</Hint>
        <Strong variant="xl" style={styles.challenge}>
          {challenge}
        </Strong>
        <TextField
          accessibilityLabel="Enter letters"
          placeholder="Enter letters"
          autoCapitalize="characters"
          autoCorrect={false}
          value={typed}
          onChangeText={(text) =>
            setTyped(
              text
                .replace(/[^a-z]/gi, '')
                .toUpperCase()
                .slice(0, LENGTH),
            )
          }
          onSubmitEditing={handleToggleProductStatus}
        />
      </View>
    </Sheet>
  );
}

const styles = StyleSheet.create({ challenge: { letterSpacing: 8, textAlign: 'center' } });
