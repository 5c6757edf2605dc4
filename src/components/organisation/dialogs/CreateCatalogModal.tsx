import { useState } from 'react';
import { TextField } from '@/components/kit';
import { CheckRow } from '@/components/kit/CheckRow';
import { LibraryFormSheet, typedField } from './LibraryFormSheet';

export interface CatalogDraft {
  name: string;
  code?: string | null;
  /** Never false: another catalog becomes the default instead. */
  is_default?: true;
}

interface CreateCatalogModalProps {
  visible: boolean;
  /** Of the catalog that is edited. */
  initial?: { name?: string | null; code?: string | null; is_default?: boolean };
  onClose: () => void;
  onCreate: (catalog: CatalogDraft) => Promise<unknown>;
}

export function CreateCatalogModal(props: CreateCatalogModalProps) {
  return props.visible ? <CatalogForm key={JSON.stringify(props.initial)} {...props} /> : null;
}

function CatalogForm({ initial, onClose, onCreate }: CreateCatalogModalProps) {
  const [name, setName] = useState(initial?.name ?? '');
  const [code, setCode] = useState(initial?.code ?? '');
  const [isDefault, setIsDefault] = useState(initial?.is_default === true);
  return (
    <LibraryFormSheet
      what="catalog"
      hint="Product masters live on a catalog. Assign a catalog to an outlet under Outlets."
      isEdited={Boolean(initial)}
      name={name}
      onClose={onClose}
      onSave={() =>
        onCreate({
          name: name.trim(),
          code: typedField(code, initial?.code),
          ...(isDefault && { is_default: true }),
        })
      }
    >
      {(isSaving) => (
        <>
          <TextField
            label="Catalog name *"
            placeholder="e.g. Main retail catalog"
            editable={!isSaving}
            value={name}
            onChangeText={setName}
          />
          <TextField
            label="Code (optional)"
            placeholder="e.g. RETAIL"
            autoCapitalize="characters"
            editable={!isSaving}
            value={code}
            onChangeText={setCode}
          />
          <CheckRow
            label="Set as default catalog"
            hint="Used when an outlet has no catalog assigned. First catalog is default automatically."
            checked={isDefault}
            disabled={isSaving}
            onChange={setIsDefault}
          />
        </>
      )}
    </LibraryFormSheet>
  );
}
