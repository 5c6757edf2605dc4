/*
 * Lists what an outlet received in a period, one row for each item of a delivery. Deliveries are
 * filtered by status and time, sorted, and only then spread into lines, so the items of one
 * delivery stay together in their own order. The period and time zone are read as the stock
 * history reads them. Costs are left out on the server for a member who may not view them, so the
 * rows themselves carry null.
 */
import { canViewCosts } from '../../../src/lib/catalog/product-permissions';
import { businessDateInTimezone } from '../../../src/lib/dates/store-timezone';
import {
  MOST_RECEIVED_LINES,
  type StockReceivedAnswer,
  type StockReceivedRow,
} from '../../../src/lib/reports/stock-received/lines';
import { localWindow } from '../../../src/lib/stock/history/window';
import { trimmedText } from '../../../src/lib/values/words';
import { atNamedOutlet } from '../../auth/access';
import { may } from '../../auth/roles';
import { costOfGoods } from '../../books/stock/stock-documents';
import { personName } from '../../books/stock/stock-history';
import type { Row } from '../../data/rows';
import type { Store } from '../../data/store';
import { inputList } from '../../http/input';
import { queryInput } from '../../http/query';
import type { Router } from '../../http/router';
import type { Services } from '../../services';
import { periodOf, timezoneOf } from './stock-history';

/** The lines of the deliveries that were received in a period, newest first. */
export function stockReceivedCalls(routes: Router, services: Services): void {
  const { store, now } = services;

  routes.get('/stores/:storeId/stock-received', (call): StockReceivedAnswer => {
    const { outlet, member } = atNamedOutlet(services, call, 'reports:view_inventory');
    const timezone = timezoneOf(store, outlet.id);
    const period = localWindow(periodOf(queryInput(call)), now(), timezone);
    // canViewCosts asks by resource and action, while `may` takes the two as one text joined by a
    // colon.
    const showsCosts = canViewCosts((resource, action) => may(member, `${resource}:${action}`));
    // The times are compared as text, with b before a to put the newest first.
    const rows = store
      .ofOutlet('consignments', outlet.id)
      .filter((delivery) => delivery.status === 'received' && period.holds(String(delivery.received_at)))
      .sort((a, b) => String(b.received_at).localeCompare(String(a.received_at)))
      .flatMap((delivery) => linesOf(store, delivery, timezone, showsCosts));
    // The limit counts lines and not deliveries, so the last delivery may be cut in the middle.
    // Exactly MOST_RECEIVED_LINES lines are not truncated; one more is.
    return { rows: rows.slice(0, MOST_RECEIVED_LINES), truncated: rows.length > MOST_RECEIVED_LINES };
  });
}

function linesOf(store: Store, delivery: Row, timezone: string, showsCosts: boolean): StockReceivedRow[] {
  const place = store.get('inventory_locations', String(delivery.destination_location_id));
  const unitName = (id: unknown) => trimmedText(store.get('global_units', String(id))?.name);
  // What holds for the whole delivery is worked out once and repeated on each line. The day is the
  // outlet's own: goods received at 23:30 UTC on 5 March count for 6 March in Lagos.
  const receipt = {
    consignment_id: String(delivery.id),
    reference: trimmedText(delivery.reference_number),
    notes: trimmedText(delivery.notes),
    received_at: String(delivery.received_at),
    received_on: businessDateInTimezone(new Date(String(delivery.received_at)), timezone),
    supplier: { id: trimmedText(delivery.supplier_id), name: String(delivery.vendor_name) },
    location: { id: trimmedText(place?.id), name: String(place?.name), location_type: String(place?.location_type) },
    received_by: delivery.received_by ? { name: personName(store, delivery.received_by) } : null,
  };
  // The position is part of the line's id, because one delivery can hold the same product twice,
  // for instance in pieces and in boxes.
  return inputList(delivery, 'items').map((item, index) => {
    const product = store.get('products', String(item.product_id));
    // The cost is null when the viewer may not see it and also when costOfGoods knows none, so a
    // row alone does not tell which.
    const cost = showsCosts ? costOfGoods(store, item) : null;
    // The product's present name is preferred, and the name kept on the item serves when the
    // product is gone. For the unit it is the other way round. Two boxes of 24 give a quantity of
    // 2 and a base quantity of 48.
    return {
      ...receipt,
      id: `${delivery.id}:${index}`,
      product: {
        id: String(item.product_id),
        name: String(product?.name ?? item.product_name),
        sku: trimmedText(product?.sku),
        barcode: trimmedText(product?.barcode),
      },
      uom: {
        name: trimmedText(item.selected_uom_name) ?? unitName(item.uom_id),
        factor: Number(item.conversion_factor),
        base_name: unitName(product?.base_uom_id),
      },
      quantity: Number(item.quantity_ordered),
      base_quantity: Number(item.base_quantity_ordered),
      unit_cost_cents: cost?.unit ?? null,
      line_cost_cents: cost?.line ?? null,
    };
  });
}
