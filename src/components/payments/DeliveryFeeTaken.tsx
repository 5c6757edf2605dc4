import { CheckRow } from '@/components/kit/CheckRow';

interface DeliveryFeeTakenProps {
  taken: boolean;
  disabled?: boolean;
  onChange(taken: boolean): void;
}

/** Beside the money for an order: some pay its delivery fee to the driver, or another day. */
export const DeliveryFeeTaken = ({ taken, ...row }: DeliveryFeeTakenProps) => (
  <CheckRow label="Delivery fee taken too" checked={taken} {...row} />
);
