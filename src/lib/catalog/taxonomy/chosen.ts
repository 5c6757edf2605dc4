export interface ChosenCategory {
  /** The taxonomy leaf that the person chose. */
  subcategoryId?: string | null;
  specSchemaVersion?: number | null;
}

/** A product's columns for a category that a person chose, or for none. Its details stand in `spec_values`. */
export function chosenCategory({ subcategoryId, specSchemaVersion }: ChosenCategory, now: string) {
  const isClassified = Boolean(subcategoryId);
  return {
    taxonomy_leaf_id: subcategoryId || null,
    spec_schema_version: specSchemaVersion ?? 1,
    classification_status: isClassified ? 'manual' : 'pending',
    classification_source: isClassified ? 'manual' : null,
    classification_confidence: isClassified ? 1 : null,
    classified_at: isClassified ? now : null,
    classification_manual_override: isClassified,
    classification_error: null,
  };
}
