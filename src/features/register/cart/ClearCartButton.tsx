/*
 * Puts a question between the trash button and the emptying of the cart.
 */
import { useState } from 'react';
import { IconButton } from '@/components/kit/IconButton';
import { ConfirmModal } from '@/components/overlays/ConfirmModal';
import { clearCartConfirmMessage } from '@/lib/cart/groups';
import { useCartStore } from '@/stores/cart';

export function ClearCartButton({ color, fill }: { color?: string; fill?: string }) {
  // Alters the wording of the question only; the clearing call is the same with or without a
  // visit.
  const hasVisit = useCartStore((cart) => cart.activeVisit !== null);
  const clearCart = useCartStore((cart) => cart.clearCart);
  const [isAsking, setIsAsking] = useState(false);
  return (
    <>
      <IconButton
        label="Clear cart"
        icon="trash-outline"
        side={40}
        color={color}
        fill={fill}
        onPress={() => setIsAsking(true)}
      />
      {isAsking ? (
        <ConfirmModal
          visible
          title="Clear Cart?"
          message={clearCartConfirmMessage(hasVisit)}
          confirmText="Clear Cart"
          confirmStyle="destructive"
          icon="trash-outline"
          onCancel={() => setIsAsking(false)}
          onConfirm={() => {
            // Closed first, because this button is shown where there are lines, and an emptied
            // cart can take it off the screen together with its state.
            setIsAsking(false);
            clearCart();
          }}
        />
      ) : null}
    </>
  );
}
