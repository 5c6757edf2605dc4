import { useState } from 'react';
import { Loaded, useServerData } from '@/components/data';
import { Banner, Button, Card } from '@/components/kit';
import { Hint, Label } from '@/components/kit/Words';
import { SettingsPage } from '@/components/settings/SettingsPage';
import { messageOr } from '@/lib/values/error-message';
import { getIdentitySummary, type IdentitySummary } from '@/services/access/auth/identity';
import { launchGalleryForImage } from '@/services/documents/image-picking';
import { uploadAndRegisterPhotoId } from '@/services/documents/kyc/photo-id';
import { ensureMediaLibraryPermissionWithRecovery } from '@/services/documents/permission-recovery';

export function IdentitySettingsScreen() {
  return (
    <SettingsPage title="Photo ID">
      <Card style={{ gap: 12 }}>
        <Label role="heading" aria-level={2} variant="lg">
          Identity verification
        </Label>
        <Hint>
          Upload your photo ID when you are ready. Personal accounts can list a limited number of products first;
          business accounts need this plus business documents before selling online.
        </Hint>
        <PersonalIdentityForm />
      </Card>
    </SettingsPage>
  );
}

async function pickAndUpload(): Promise<void> {
  if (!(await ensureMediaLibraryPermissionWithRecovery())) return;
  const picked = (await launchGalleryForImage({ allowsEditing: false })).assets?.[0];
  if (picked) await uploadAndRegisterPhotoId(picked.uri, { fileName: picked.fileName, mimeType: picked.mimeType });
}

function PersonalIdentityForm() {
  const summary = useServerData('identity', getIdentitySummary);
  const [isUploading, setIsUploading] = useState(false);
  const [error, setError] = useState('');
  const upload = async () => {
    setError('');
    setIsUploading(true);
    await pickAndUpload().then(summary.retry, (failure) => setError(messageOr(failure, 'Could not upload your ID.')));
    setIsUploading(false);
  };
  return (
    <Loaded from={summary} what="your photo ID">
      {(identity) => (
        <>
          <Standing {...identity} />
          {error ? <Banner tone="danger">{error}</Banner> : null}
          <Button
            title={identity.has_photo_id ? 'Replace photo ID' : 'Upload photo ID'}
            variant={identity.has_photo_id ? 'secondary' : 'primary'}
            loading={isUploading}
            onPress={upload}
          />
        </>
      )}
    </Loaded>
  );
}

function Standing({ has_photo_id, can_add_unlimited_products, personal_product_limit }: IdentitySummary) {
  if (has_photo_id) return <Banner tone="success" title="Your photo ID is on file" />;
  return (
    <Banner title="No photo ID yet">
      {can_add_unlimited_products ? null : `Without it you can list up to ${personal_product_limit} products.`}
    </Banner>
  );
}
