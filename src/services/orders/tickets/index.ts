export { applyTicketCommand } from './commands';
export {
  loadFulfilmentQueue,
  loadFulfilmentTicket,
  loadQueueSources,
  loadTicketSource,
  readUnsuppliedMoney,
  TICKET_QUEUE_LIMIT,
} from './load';
export { resolvePendingChequeCreditTransactionIdForSale } from './pending-cheque';
