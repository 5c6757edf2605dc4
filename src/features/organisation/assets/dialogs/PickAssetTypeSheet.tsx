/*
 * Holds the two sheets that start the making of something new. The first lets the user pick a
 * type; the second explains, for a product or a staff member, that the work goes on in another
 * screen. Neither creates anything itself, they only report the choice.
 */
import { View } from 'react-native';
import { Button, Sheet } from '@/components/kit';
import { LinkRow } from '@/components/kit/LinkRow';
import { SheetActions } from '@/components/kit/SheetActions';
import { Hint } from '@/components/kit/Words';
import { ASSET_TYPE_META, type AssetType } from '@/lib/organisation/asset-types';

/**
 * Wider than the types of AssetDraft: product and staff have no form there and are covered by
 * ELSEWHERE below.
 */
export const ASSET_TYPES: readonly AssetType[] = ['product', 'catalog', 'warehouse', 'supplier', 'staff'];

interface PickAssetTypeSheetProps {
  /** Those that the person may create. */
  types: readonly AssetType[];
  onClose(): void;
  onPick(type: AssetType): void;
}

/** It is gone before the next dialog opens. */
export function PickAssetTypeSheet({ types, onClose, onPick }: PickAssetTypeSheetProps) {
  return (
    <Sheet
      visible
      title="What do you want to create?"
      onClose={onClose}
      footer={<Button title="Close" variant="secondary" onPress={onClose} />}
    >
      <View style={{ marginBottom: 12 }}>
        {types.map((type) => (
          <LinkRow
            key={type}
            icon={ASSET_TYPE_META[type].icon}
            label={ASSET_TYPE_META[type].label}
            onPress={() => {
              // Closing comes first. If the caller keeps this sheet and the next dialog in one
              // state, the reverse order would clear the choice just made.
              onClose();
              onPick(type);
            }}
          />
        ))}
      </View>
    </Sheet>
  );
}

const ELSEWHERE = {
  product: {
    title: 'Create product',
    hint: 'Product creation uses the full Add Product form. Continue to open it.',
    go: 'Open form',
  },
  staff: { title: 'Invite staff', hint: 'Staff invite uses the Team screen. Continue to open it.', go: 'Open Team' },
};

/**
 * Taken from the keys above, so a new entry there widens the type as well.
 */
export type TypeMadeElsewhere = keyof typeof ELSEWHERE;

/** For what has a full form of its own. */
export function CreateAssetModal(props: { type: TypeMadeElsewhere; onClose(): void; onContinue(): void }) {
  // Continuing calls only onContinue, so closing this sheet is then up to the caller.
  const { title, hint, go } = ELSEWHERE[props.type];
  return (
    <Sheet
      visible
      title={title}
      onClose={props.onClose}
      footer={<SheetActions title={go} onCancel={props.onClose} onPress={props.onContinue} />}
    >
      <Hint>{hint}</Hint>
    </Sheet>
  );
}
