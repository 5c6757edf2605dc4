/*
 * Says which documents each entity type needs, what they are called, and which uploaded one
 * answers for a kind.
 */
import type { BusinessDocument } from '@/services/catalog/business-api-service';

const LABELS: Partial<Record<string, string>> = {
  business_registration: 'Business registration',
  operating_permit: 'Operating permit',
  photo_id: 'Owner’s photo ID',
  tin_certificate: 'TIN certificate',
};

export const KINDS_OF_ENTITY = {
  business: ['business_registration', 'photo_id', 'tin_certificate'],
  individual: ['photo_id'],
} as const;

export const labelOfKind = (kind: string): string => LABELS[kind] ?? 'Document';

/** An operating permit stands in for a registration. */
export function documentOfKind(documents: readonly BusinessDocument[], kind: string): BusinessDocument | undefined {
  // The earliest match wins, so the order of the list matters.
  const first = (wanted: string) => documents.find(({ doc_type }) => doc_type === wanted);
  return first(kind) ?? (kind === 'business_registration' ? first('operating_permit') : undefined);
}

/**
 * The MIME type decides when there is one: `application/pdf` named `scan.jpg` is no image. The
 * extension counts only without it.
 */
export const isImageDocument = ({ mime_type, original_filename }: BusinessDocument): boolean =>
  mime_type ? mime_type.startsWith('image/') : /\.(jpe?g|png|webp|gif)$/i.test(original_filename ?? '');
