/*
 * Edits how a store appears online: its marketplace link, its visibility and its three pictures.
 * Visibility and picture addresses go into the editor's form through change and take effect when
 * the outlet is saved. A picture takes a longer path: it is picked from the library, uploaded
 * straight away, and only the address the upload returns enters the form, from which the preview
 * is drawn.
 */
import { useState } from 'react';
import { ActivityIndicator, Image, StyleSheet, View } from 'react-native';
import { Icon } from '@/components/base/Icon';
import { Pressable } from '@/components/base/Pressable';
import { Text } from '@/components/base/Text';
import { DemoCard, DemoLabel, DemoSectionHeader, demoHub } from '@/components/organisation/form';
import { showAlert } from '@/components/overlays/alerts';
import { API_BASE_URL } from '@/constants/api';
import { withServerHost } from '@/lib/catalog/product-images';
import type { MarketplaceVisibility } from '@/lib/organisation/outlet-form';
import { messageOr } from '@/lib/values/error-message';
import {
  type BrandingKind,
  pickStoreBrandingImage,
  uploadStoreBrandingAsset,
} from '@/services/settings/store-branding';
import { OPACITY, TOUCH_TARGET } from '@/theme/interaction';
import type { OutletEditor } from '../editor';
import { CardGrid, Choice, ChoiceGroup, GridCell, Hint, QuietButton } from '../fields';

/**
 * The choices offered for visibility, in display order. Hiding concerns the marketplace only, as
 * the tills go on selling.
 */
const VISIBILITIES: readonly { value: MarketplaceVisibility; label: string; description: string }[] = [
  { value: 'public', label: 'Public', description: 'Shoppers find this store on the marketplace.' },
  { value: 'hidden', label: 'Hidden', description: 'Nobody sees it there. Its tills sell as before.' },
];

/**
 * Copying is left to the caller through onCopyLink. An empty link, as for an outlet not yet saved,
 * removes the button and leaves only the hint. Hidden stores keep a link that can be copied, with
 * a hint telling what shoppers will see. Visibility is shown to other users too, but its choices
 * are enabled for the outlet owner alone.
 */
export function StorefrontTab({ editor, onCopyLink }: { editor: OutletEditor; onCopyLink: (link: string) => void }) {
  const { form, change, rights } = editor;
  const { storefrontUrl: link, marketplaceVisibility } = form;
  return (
    <CardGrid>
      <GridCell>
        <DemoCard>
          <DemoSectionHeader
            icon="globe-outline"
            title="Online Storefront"
            subtitle="Branding assets and customer-facing store link."
          />
          <View style={styles.rows}>
            <View>
              <DemoLabel>Marketplace link</DemoLabel>
              {link ? (
                <Pressable
                  role="button"
                  accessibilityLabel="Copy marketplace link"
                  accessibilityHint={link}
                  onPress={() => onCopyLink(link)}
                  style={({ pressed }) => [styles.link, pressed && styles.pressed]}
                >
                  <Icon name="link-outline" size={16} color={demoHub.brand600} />
                  <Text numberOfLines={1} style={styles.address}>
                    {link}
                  </Text>
                  <Text style={styles.copy}>Copy</Text>
                </Pressable>
              ) : null}
              <Hint>
                {!link
                  ? 'The link appears once this outlet is saved.'
                  : marketplaceVisibility === 'hidden'
                    ? 'Tap to copy. This store is hidden, so the link shows a private-store message.'
                    : 'Tap to copy and share with your customers.'}
              </Hint>
            </View>
            <View style={styles.visibility}>
              <View>
                <DemoLabel>Marketplace visibility</DemoLabel>
                <Hint>
                  {rights.isOutletOwner
                    ? 'Only the outlet owner can change this. Save the outlet to apply.'
                    : 'Only the outlet owner can change marketplace visibility.'}
                </Hint>
              </View>
              <ChoiceGroup label="Marketplace visibility">
                {VISIBILITIES.map(({ value, label, description }) => (
                  <Choice
                    key={value}
                    title={label}
                    description={description}
                    checked={marketplaceVisibility === value}
                    disabled={!rights.isOutletOwner}
                    onPress={() => change({ marketplaceVisibility: value })}
                  />
                ))}
              </ChoiceGroup>
            </View>
          </View>
        </DemoCard>
      </GridCell>
      <GridCell>
        <Pictures editor={editor} />
      </GridCell>
    </CardGrid>
  );
}

/**
 * Three fields of the same kind, each bound to its own address in the form. Each keeps its own
 * busy state, so one upload does not block the buttons of the other two.
 */
export const Pictures = ({ editor: { form, change, storeId } }: { editor: OutletEditor }) => (
  <DemoCard>
    <DemoSectionHeader icon="image-outline" title="Pictures" subtitle="Save the outlet to apply them." />
    <View style={styles.rows}>
      <StorefrontImageField
        label="Logo"
        kind="logo"
        value={form.logoUrl}
        storeId={storeId}
        onChange={(logoUrl) => change({ logoUrl })}
      />
      <StorefrontImageField
        label="Banner"
        kind="banner"
        value={form.bannerUrl}
        storeId={storeId}
        onChange={(bannerUrl) => change({ bannerUrl })}
      />
      <StorefrontImageField
        label="Placeholder"
        kind="placeholder"
        value={form.placeholderUrl}
        storeId={storeId}
        onChange={(placeholderUrl) => change({ placeholderUrl })}
      />
    </View>
  </DemoCard>
);

interface StorefrontImageFieldProps {
  label: string;
  kind: BrandingKind;
  /**
   * Address of the picture. When empty, the frame shows an icon and the button reads Add instead
   * of Change.
   */
  value: string;
  storeId: string;
  onChange: (url: string) => void;
}

/** The picture is uploaded at once; the outlet gets its address when it is saved. */
function StorefrontImageField({ label, kind, value, storeId, onChange }: StorefrontImageFieldProps) {
  const [isBusy, setIsBusy] = useState(false);
  // Busy is raised before the picker opens and lowered after the try block, whether the picture
  // was uploaded, cancelled or failed, so the buttons come back in each case. Errors are caught
  // here because the press handler discards the promise.
  const pick = async () => {
    setIsBusy(true);
    try {
      const picked = await pickStoreBrandingImage(kind, 'library');
      // A cancelled pick gives nothing and leaves the form untouched. The form changes only after
      // the upload has returned an address, so a failed upload keeps the former picture.
      if (picked) onChange(await uploadStoreBrandingAsset(storeId, kind, picked));
    } catch (error) {
      showAlert('Upload failed', messageOr(error, 'Could not upload image.'));
    }
    setIsBusy(false);
  };
  // The frame draws the address held in the form, so a new picture is visible before the outlet is
  // saved. That address first passes through withServerHost with the API base. Remove only empties
  // the form field; no request to delete the uploaded file is made here. During an upload the
  // spinner lies over the old picture and both buttons are disabled.
  return (
    <View style={styles.picture}>
      <View style={[styles.frame, kind === 'banner' && styles.wide]}>
        {value ? (
          <Image
            source={{ uri: withServerHost(value, API_BASE_URL) }}
            accessibilityLabel={label}
            resizeMode="cover"
            style={StyleSheet.absoluteFill}
          />
        ) : (
          <Icon name="image-outline" size={24} color={demoHub.slate400} />
        )}
        {isBusy ? <ActivityIndicator accessibilityLabel="Uploading" color={demoHub.brand600} /> : null}
      </View>
      <View style={styles.pictureActions}>
        <DemoLabel>{label}</DemoLabel>
        <View style={styles.buttons}>
          <QuietButton
            label={value ? `Change ${label.toLowerCase()}` : `Add ${label.toLowerCase()}`}
            disabled={isBusy}
            onPress={() => void pick()}
          />
          {value ? <QuietButton label="Remove" disabled={isBusy} onPress={() => onChange('')} /> : null}
        </View>
      </View>
    </View>
  );
}

/**
 * The frame clips its content because the picture fills it absolutely and would otherwise cover
 * the rounded corners. For a banner, wide comes second in the style array, so its width of 128
 * replaces 72 while the height stays 72.
 */
const styles = StyleSheet.create({
  rows: { gap: 20 },
  visibility: { gap: 10 },
  link: {
    flexDirection: 'row',
    alignItems: 'center',
    gap: 8,
    minHeight: TOUCH_TARGET,
    paddingHorizontal: 12,
    marginBottom: 6,
    borderWidth: 1,
    borderColor: demoHub.slate300,
    borderRadius: demoHub.radiusXl,
    backgroundColor: demoHub.slate50,
  },
  address: { flex: 1, minWidth: 0, fontSize: 13, color: demoHub.slate700 },
  copy: { fontSize: 13, fontWeight: '700', color: demoHub.brand700 },
  pressed: { opacity: OPACITY.pressed },
  picture: { flexDirection: 'row', flexWrap: 'wrap', alignItems: 'center', gap: 12 },
  frame: {
    width: 72,
    height: 72,
    alignItems: 'center',
    justifyContent: 'center',
    overflow: 'hidden',
    borderWidth: 1,
    borderColor: demoHub.slate200,
    borderRadius: demoHub.radiusLg,
    backgroundColor: demoHub.slate100,
  },
  wide: { width: 128 },
  pictureActions: { flexGrow: 1, flexShrink: 1, minWidth: 160 },
  buttons: { flexDirection: 'row', flexWrap: 'wrap', gap: 8 },
});
