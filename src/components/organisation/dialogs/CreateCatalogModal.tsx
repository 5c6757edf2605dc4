/*
 * Collects the name, code and default mark of one catalog, new or edited, and hands them to the
 * caller as a draft together with what changed. The outer component mounts the form while it is
 * visible and drops it otherwise, so every opening fills its fields anew from `initial`.
 * `LibraryFormSheet` decides when saving may start, locks the fields through `isSaving` and closes
 * after success; the form itself just holds the text and builds the draft.
 */
import { useState } from 'react';
import { TextField } from '@/components/kit';
import { CheckRow } from '@/components/kit/CheckRow';
import { type Changes, changesSince } from '@/lib/values/changes';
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
  /** An edited one is saved by what was changed about it. */
  onCreate: (catalog: CatalogDraft, changes: Changes<CatalogDraft>) => Promise<unknown>;
}

export function CreateCatalogModal(props: CreateCatalogModalProps) {
  return props.visible ? <CatalogForm {...props} /> : null;
}

function CatalogForm({ initial: now, onClose, onCreate }: CreateCatalogModalProps) {
  // Kept as it was at mount. A refetch that passes a new `initial` while somebody types changes
  // neither the basis of the comparison nor the title from Create to Edit.
  const [initial] = useState(now);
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
      onSave={() => {
        // Clearing the code "RETAIL" gives null, while a code that was empty before and still is
        // gives undefined. An unticked default adds no key at all, as the type has no false.
        const draft: CatalogDraft = {
          name: name.trim(),
          code: typedField(code, initial?.code),
          ...(isDefault && { is_default: true }),
        };
        // A new catalog has no `initial` and is compared with an empty object.
        return onCreate(draft, changesSince(initial ?? {}, draft));
      }}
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
