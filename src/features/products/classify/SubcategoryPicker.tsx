/*
 * Shows a product's category as a field and opens a sheet with the category search when the field
 * is pressed. A result goes to the parent by its id alone, and the sheet closes.
 */
import { useState } from 'react';
import { Sheet } from '@/components/kit';
import { type ChannelTaxonomyIndex, leafLabel, type TaxonomyLeaf } from '@/lib/catalog/taxonomy/tree';
import { CategoryFinder } from '../category/CategoryFinder';
import { ProductCategoryField } from '../fields/ProductCategoryField';

interface SubcategoryPickerProps {
  productName: string;
  selectedId: string | null;
  leaves: readonly TaxonomyLeaf[];
  taxonomyIndex: ChannelTaxonomyIndex;
  storeChannelId: string | null;
  onSelect(leafId: string): void;
}

/** Shows the product's category, and opens the search for another. */
export function SubcategoryPicker({
  productName,
  selectedId,
  leaves,
  taxonomyIndex,
  ...picker
}: SubcategoryPickerProps) {
  // The sheet is mounted only while this is true, so the search starts afresh each time it opens.
  const [isOpen, setIsOpen] = useState(false);
  // A category from outside the loaded leaves, such as one chosen under another channel, is not
  // found here. The field then gets no label, though the id stays selected.
  const chosen = leaves.find(({ id }) => id === selectedId);
  const close = () => setIsOpen(false);
  return (
    <>
      <ProductCategoryField hideHint valueLabel={chosen && leafLabel(chosen)} onPress={() => setIsOpen(true)} />
      {isOpen ? (
        <Sheet visible scroll title={productName} onClose={close}>
          <CategoryFinder
            productName={productName}
            index={taxonomyIndex}
            storeChannelId={picker.storeChannelId}
            selectedId={selectedId}
            onSelect={({ id }) => {
              picker.onSelect(id);
              close();
            }}
          />
        </Sheet>
      ) : null}
    </>
  );
}
