import type { GateRole } from '@/lib/permissions/roles';

// Who may import products, and which refusals are final.

export type Can = (resource: string, action: string) => boolean;

/** Whether somebody may write products through bulk upload. */
export const canBulkImportWrite = (can: Can): boolean => can('products', 'import') || can('products', 'create');

export const passesCatalogImportGate = (role: GateRole, can: Can): boolean =>
  role === 'owner' || role === 'admin' || canBulkImportWrite(can);

/** Whether somebody may save how the business's products are sold, for everyone. */
export const canPersistBusinessIntakeProfile = (role: GateRole, can: Can): boolean =>
  role === 'owner' || role === 'admin' || (role === 'manager' && canBulkImportWrite(can));

const answerOf = (error: unknown): { statusCode?: unknown; payload?: unknown } =>
  typeof error === 'object' && error !== null ? error : {};

/** The product can't be created in its present form: sending it again can't help. */
export function isNonRetryableCatalogCreateError(error: unknown): boolean {
  const { statusCode, payload } = answerOf(error);
  const code = typeof payload === 'object' && payload && 'code' in payload ? payload.code : null;
  return statusCode === 409 || code === 'BARCODE_EXISTS';
}

/** The server refused for good. A time-out and a conflict aren't that. */
export function isDefinitivePublishRejection(error: unknown): boolean {
  const { statusCode } = answerOf(error);
  return typeof statusCode === 'number' && statusCode >= 400 && statusCode < 500 && ![408, 409].includes(statusCode);
}
