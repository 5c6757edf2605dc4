import type { TableRule } from '../row-change';
import { CATALOG_TABLES } from './catalog';
import { CUSTOMER_TABLES } from './customers';
import { FIELD_SALES_TABLES } from './field-sales';
import { LEDGER_TABLES } from './ledger';
import { ORDER_TABLES } from './orders';
import { ORGANISATION_TABLES } from './organisation';
import { SALE_TABLES } from './sales';
import { STOCK_TABLES } from './stock';

/**
 * The tables that the server's changes may write, and how. A page is applied in this order: rules look at rows of the
 * tables before theirs.
 */
export const TABLE_RULES: ReadonlyMap<string, TableRule> = new Map(
  Object.entries({
    ...ORGANISATION_TABLES,
    ...CATALOG_TABLES,
    ...STOCK_TABLES,
    ...CUSTOMER_TABLES,
    ...SALE_TABLES,
    ...ORDER_TABLES,
    ...LEDGER_TABLES,
    ...FIELD_SALES_TABLES,
  }),
);

/** Tables that say who works where. Unsent work may wait for them. */
export const MEMBERSHIP_PULL_TABLES: readonly string[] = Object.keys(ORGANISATION_TABLES);
