import { CATALOG_SCHEMA } from './catalog';
import { CUSTOMERS_SCHEMA } from './customers';
import { FIELD_SALES_SCHEMA } from './field-sales';
import { ORGANISATION_SCHEMA } from './organisation';
import { OUTBOX_SCHEMA } from './outbox';
import { SALES_SCHEMA } from './sales';
import { STOCK_SCHEMA } from './stock';

/**
 * Every table and index of the local database. Each statement may run again on a file that already has them.
 *
 * No table declares a foreign key: a snapshot replaces parent rows whole (INSERT OR REPLACE deletes first), pages of
 * changes bring children before their parents, and unsent rows must survive both.
 */
export const LOCAL_DB_SCHEMA = [
  OUTBOX_SCHEMA,
  ORGANISATION_SCHEMA,
  CATALOG_SCHEMA,
  STOCK_SCHEMA,
  CUSTOMERS_SCHEMA,
  SALES_SCHEMA,
  FIELD_SALES_SCHEMA,
].join('');
