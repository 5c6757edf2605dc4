import { createHash, randomUUID } from 'node:crypto';
import { type Input, optionalText } from '../../http/input';

/** The id of a call's ledger row. A call that comes again with its `idempotency_key` names the same row, which moves nothing twice. */
export function movementId(storeId: string, body: Input, row: string): string {
  const key = optionalText(body, 'idempotency_key');
  if (!key) return randomUUID();
  const hex = createHash('sha256')
    .update(JSON.stringify([storeId, body.product_id, row, key]))
    .digest('hex');
  return hex.replace(/^(.{8})(.{4}).(.{3}).(.{3})(.{12}).*/, '$1-$2-4$3-8$4-$5');
}
