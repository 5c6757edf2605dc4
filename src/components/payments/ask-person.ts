import { confirm } from '@/components/overlays/alerts';
import type { Ask } from '@/services/sales/online-payments/under-way';

/** Where no sheet of its own draws the question. */
export const askPerson: Ask = ({ title, message, confirmText, cancelText }) =>
  confirm(title, message, { confirmText, cancelText });
