import { SectionHeading } from '@/components/kit/SectionHeading';
import { buildMerchandisingPayload, MERCHANDISING_PHOTO_MAX } from '@/lib/field/activities';
import { PhotoStrip } from './PhotoStrip';
import { type ActivityFormProps, ActivityFrame, StickyCta, VanBagTickList } from './parts';
import { usePhotos } from './use-photos';
import { useRecord } from './use-record';
import { useTickedProducts } from './use-ticked-products';

export function MerchandisingForm(form: ActivityFormProps) {
  const products = useTickedProducts(form);
  const photos = usePhotos({
    ...form,
    kind: 'merchandising',
    most: MERCHANDISING_PHOTO_MAX,
    full: { title: 'Photo limit', message: 'Add 1 or 2 photos.' },
  });
  const { isSaving, record } = useRecord(form, 'merchandising');
  const productIds = products.ticked.map((item) => item.product_id);
  const save = async () => {
    // Without any there is nothing to save, which the rep reads then.
    if (photos.urls.length === 0 || (await photos.mayLeaveOut()))
      await record(buildMerchandisingPayload({ productIds, photoUrls: photos.urls }));
  };
  return (
    <ActivityFrame
      title="Merchandising"
      hint="Show the shelf in 1 or 2 photos."
      isTyped={photos.list.length > 0 || productIds.length > 0}
      onClose={form.onClose}
    >
      <VanBagTickList {...products.list} emptyLabel="Van Inventory is empty.">
        <PhotoStrip photos={photos} />
        <SectionHeading>On the shelf</SectionHeading>
      </VanBagTickList>
      <StickyCta label="Save merchandising" busy={isSaving} disabled={photos.isSending} onPress={() => void save()} />
    </ActivityFrame>
  );
}
