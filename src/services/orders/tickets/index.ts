export { applyTicketCommand } from './commands';
export {
  loadFulfilmentQueue,
  loadFulfilmentTicket,
  loadQueueSources,
  loadTicketSource,
  TICKET_QUEUE_LIMIT,
} from './load';
export { resolvePendingChequeCreditTransactionIdForSale } from './pending-cheque';
