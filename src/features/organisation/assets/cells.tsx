/*
 * Draws the pieces of one row in a list of merchant assets: its type, status, name, stores,
 * product count and buttons. Each piece is given the asset and works out its look from the asset's
 * type and flags, with the theme supplying the colours. Nothing here changes data: a press goes
 * out through a callback, for the most part one of AssetActions, and the caller decides what
 * follows. Whether a row's details are open is likewise held by the caller and handed in.
 */
import { StyleSheet, View } from 'react-native';
import { Icon } from '@/components/base/Icon';
import { Pressable } from '@/components/base/Pressable';
import { AppText } from '@/components/base/Text';
import { withTooltip } from '@/components/base/tooltip';
import { StatusBadge } from '@/components/kit';
import { Hint, Label } from '@/components/kit/Words';
import { AssignedStoresDisclosure } from '@/components/organisation/AssignedStoresDisclosure';
import { ASSET_TYPE_META } from '@/lib/organisation/asset-types';
import { formatCatalogProductCount } from '@/lib/organisation/product-counts';
import {
  type MerchantAsset,
  type ProductAsset,
  removeLabelOf,
  type WarehouseAsset,
} from '@/services/organisation/assets';
import { OPACITY, TOUCH_TARGET } from '@/theme/interaction';
import { useThemeColor } from '@/theme/theme-store';
import type { AssetDraft } from './dialogs/AssetForm';

/**
 * What a row can ask of the screen around it. A callback typed to one kind of asset is reached
 * only after the asset's type has been checked, so widening a parameter here also means looking at
 * actionsOf.
 */
export interface AssetActions {
  /**
   * Takes a draft and not a bare asset, so that type and asset stay paired and AssetForm can
   * choose its dialog by the type.
   */
  edit(draft: AssetDraft): void;
  viewProduct(asset: ProductAsset): void;
  remove(asset: MerchantAsset): void;
  toggle(asset: WarehouseAsset): void;
  /**
   * Apart from remove, because a product row offers both side by side.
   */
  retire(asset: ProductAsset): void;
  setUpPackaging(asset: ProductAsset): void;
  viewWarehouse(asset: WarehouseAsset): void;
  /** Absent while there is no screen of a catalog. */
  openCatalog?(catalogId: string): void;
}

/** About 8 % of the type's colour. */
const TINT = '15';

/**
 * Calls a hook, so components have to call it before any early return. In dark mode the type's
 * onDark colour replaces its usual one, for the icon and the tint made from it alike.
 */
function useTypeLook(type: MerchantAsset['type']) {
  const isDark = useThemeColor().mode === 'dark';
  const { label, icon, color, onDark } = ASSET_TYPE_META[type];
  return { label, icon, color: isDark ? onDark : color };
}

/**
 * No word is visible here, so the label goes to the tooltip and to screen readers. The tint is
 * made by appending two hex digits of alpha to the colour: "#336699" becomes "#33669915", and 0x15
 * is 21 of 255. That works only while the colours are written with six hex digits.
 */
export function TypeIcon({ type }: { type: MerchantAsset['type'] }) {
  const { label, icon, color } = useTypeLook(type);
  return (
    <View
      ref={withTooltip(label)}
      role="img"
      aria-label={label}
      style={[styles.type, { backgroundColor: color + TINT }]}
    >
      <Icon name={icon} size={14} color={color} />
    </View>
  );
}

export function TypeBadge({ type }: { type: MerchantAsset['type'] }) {
  const { label, icon, color } = useTypeLook(type);
  return (
    <View style={[styles.typeBadge, { backgroundColor: color + TINT }]}>
      <Icon name={icon} size={12} color={color} />
      <Hint weight="semiBold">{label}</Hint>
    </View>
  );
}

/** "Active Main" and "Operational" are good news as well. */
const isGood = ({ isActive }: MerchantAsset) => isActive;

/**
 * The words come from status but the tone from isActive, so a new wording of the status needs no
 * change here.
 */
export const StatusPill = ({ asset }: { asset: MerchantAsset }) => (
  <StatusBadge label={asset.status} tone={isGood(asset) ? 'success' : 'neutral'} />
);

/**
 * Says by shape as well as by colour whether the asset is active. The exact status is left to the
 * tooltip and the spoken label.
 */
export function StatusIcon({ asset }: { asset: MerchantAsset }) {
  const colors = useThemeColor();
  return (
    <View ref={withTooltip(asset.status)} role="img" aria-label={asset.status}>
      <Icon
        name={isGood(asset) ? 'checkmark-circle' : 'close-circle-outline'}
        size={18}
        color={isGood(asset) ? colors.success : colors.neutral}
      />
    </View>
  );
}

export function AssetIdentity({
  asset,
  actions,
  lines,
}: {
  asset: MerchantAsset;
  actions: AssetActions;
  /**
   * Limits the name only; the code below it keeps to one line.
   */
  lines: number;
}) {
  const words = (
    <>
      <Label numberOfLines={lines}>{asset.name}</Label>
      <Hint numberOfLines={1}>{asset.code}</Hint>
    </>
  );
  // Only a catalog can be opened from its name, and only if the screen passed openCatalog.
  // Otherwise the same words stand in a plain View, so that nothing is announced as a button that
  // does nothing.
  if (asset.type !== 'catalog' || !actions.openCatalog) return <View style={styles.identity}>{words}</View>;
  return (
    <Pressable
      role="button"
      accessibilityLabel={`Open ${asset.name}`}
      onPress={() => actions.openCatalog?.(asset.entityId)}
      style={({ pressed }) => [styles.identity, pressed && styles.pressed]}
    >
      {words}
    </Pressable>
  );
}

/**
 * Products carry their outlets ready to print, while the other types carry a list of store names
 * that the disclosure shows.
 */
export const StoresCell = ({ asset }: { asset: MerchantAsset }) =>
  asset.type === 'product' ? <Hint>{asset.outlets}</Hint> : <AssignedStoresDisclosure names={asset.storeNames} />;

/** Null when it isn't known. */
export function ProductCountRail({ count, onPress, name }: { count: number | null; onPress?(): void; name: string }) {
  const { neutralStrong } = useThemeColor();
  // The phrase is spoken whole but shown in two parts. The split below takes a space only if no
  // digit follows it, so "1 234 products" gives "1 234" and "products". Only the first two parts
  // are used, so the caption has to be a single word.
  const spoken = count === null ? 'Product count unavailable' : formatCatalogProductCount(count);
  // The figure itself may hold a blank.
  const [value = '', caption = ''] = count === null ? ['—', 'Unavailable'] : spoken.split(/ (?=\D+$)/);
  const content = (
    <>
      <AppText weight="bold" style={[styles.figure, { color: neutralStrong }]}>
        {value}
      </AppText>
      <Hint numberOfLines={1}>{caption}</Hint>
    </>
  );
  // Without a handler the two texts are announced as one image, labelled with the whole phrase.
  if (!onPress) {
    return (
      <View role="img" aria-label={spoken} style={styles.rail}>
        {content}
      </View>
    );
  }
  // As a button it is announced by where it leads, so the count is not part of its label.
  return (
    <Pressable
      role="button"
      accessibilityLabel={`View products in ${name}`}
      onPress={onPress}
      style={({ pressed }) => [styles.rail, pressed && styles.pressed]}
    >
      {content}
    </Pressable>
  );
}

/**
 * Both states lead to setUpPackaging; hasPacks changes just the wording and whether the icon is
 * filled.
 */
export function PackagingButton({ asset, actions }: { asset: ProductAsset; actions: AssetActions }) {
  const colors = useThemeColor();
  const text = asset.hasPacks ? 'Packaging configured' : 'Set up packaging';
  return (
    <Pressable
      ref={withTooltip(text)}
      role="button"
      accessibilityLabel={`${text} for ${asset.name}`}
      onPress={() => actions.setUpPackaging(asset)}
      style={({ pressed }) => [styles.icon, pressed && styles.pressed]}
    >
      <Icon name={asset.hasPacks ? 'layers' : 'layers-outline'} size={20} color={colors.primary} />
    </Pressable>
  );
}

interface RowAction {
  /**
   * Also the React key in RowActions, so two actions of one row must not share it.
   */
  text: string;
  /**
   * For screen readers. It names the asset, as "Edit" alone would sound the same in every row.
   */
  spoken: string;
  tone: 'primary' | 'danger' | 'neutral';
  /**
   * Set just for the action that opens and closes details; left undefined, the button reports no
   * expanded state.
   */
  isExpanded?: boolean;
  onPress(): void;
}

interface Details {
  isOpen: boolean;
  toggle(): void;
}

/**
 * Lists the buttons of a row in the order they are shown. Each case returns, so under strict type
 * checks a new asset type without a case here fails to compile.
 */
function actionsOf(asset: MerchantAsset, actions: AssetActions, details?: Details): RowAction[] {
  const { name } = asset;
  const link = (text: string, onPress: () => void, spoken = `${text} ${name}`): RowAction => ({
    text,
    spoken,
    tone: 'primary',
    onPress,
  });
  /** It can still be pressed, and then says why not. */
  const risky = (text: string, onPress: () => void, reason?: string): RowAction => ({
    text,
    spoken: reason ? `${text} ${name}. ${reason}` : `${text} ${name}`,
    tone: reason ? 'neutral' : 'danger',
    onPress,
  });
  // The word on the button comes from removeLabelOf, which the confirming question uses too, so
  // both say the same. With a reason, say "In use", the button turns neutral and the reason is
  // spoken after the name.
  const remove = (reason?: string) => risky(removeLabelOf(asset), () => actions.remove(asset), reason);
  switch (asset.type) {
    // The first button appears only if the caller passed details. Spreading link and then setting
    // spoken replaces the default, so "Hide" is read as "Hide details for" and the name.
    case 'product':
      return [
        ...(details
          ? [
              {
                ...link(details.isOpen ? 'Hide' : 'Details', details.toggle),
                spoken: `${details.isOpen ? 'Hide' : 'Show'} details for ${name}`,
                isExpanded: details.isOpen,
              },
            ]
          : []),
        link('View', () => actions.viewProduct(asset)),
        remove(),
        risky('Delete', () => actions.retire(asset)),
      ];
    // A catalog that is not active has no remove button, and "Products" needs openCatalog just as
    // the name does.
    case 'catalog':
      return [
        link('Edit', () => actions.edit({ type: 'catalog', asset })),
        ...(actions.openCatalog ? [link('Products', () => actions.openCatalog?.(asset.entityId))] : []),
        ...(asset.isActive ? [remove()] : []),
      ];
    // Disabling and removing can each have a reason against them, and the two are independent.
    // Enabling takes no reason, so it stays a plain link.
    case 'warehouse':
      return [
        link('View', () => actions.viewWarehouse(asset), `View products in ${name}`),
        link('Edit', () => actions.edit({ type: 'warehouse', asset })),
        asset.isActive
          ? risky('Disable', () => actions.toggle(asset), asset.toggleBlockReason)
          : link('Enable', () => actions.toggle(asset)),
        remove(asset.deleteBlockReason),
      ];
    case 'supplier':
      return [link('Edit', () => actions.edit({ type: 'supplier', asset })), remove()];
  }
}

/**
 * The tone of an action is used directly as a key of the theme's colours, so a new tone must also
 * be a colour there.
 */
export function RowActions(props: { asset: MerchantAsset; actions: AssetActions; details?: Details }) {
  const colors = useThemeColor();
  return (
    <View style={styles.actions}>
      {actionsOf(props.asset, props.actions, props.details).map(({ text, spoken, tone, isExpanded, onPress }) => (
        <Pressable
          key={text}
          role="button"
          accessibilityLabel={spoken}
          accessibilityState={{ expanded: isExpanded }}
          onPress={onPress}
          style={({ pressed }) => [styles.action, pressed && styles.pressed]}
        >
          <AppText variant="sm" weight="semiBold" style={{ color: colors[tone] }}>
            {text}
          </AppText>
        </Pressable>
      ))}
    </View>
  );
}

/**
 * The minWidth of 0 lets a long name shrink and be cut instead of pushing its neighbours out.
 * Tabular figures keep the counts of several rows aligned.
 */
const styles = StyleSheet.create({
  type: { width: 28, height: 28, borderRadius: 8, alignItems: 'center', justifyContent: 'center' },
  typeBadge: {
    flexDirection: 'row',
    alignItems: 'center',
    gap: 6,
    paddingHorizontal: 8,
    paddingVertical: 4,
    borderRadius: 8,
  },
  identity: { flex: 1, minWidth: 0, minHeight: TOUCH_TARGET, justifyContent: 'center', gap: 2 },
  rail: { width: 84, minHeight: TOUCH_TARGET, alignItems: 'flex-end', justifyContent: 'center' },
  figure: { fontVariant: ['tabular-nums'] },
  icon: { width: TOUCH_TARGET, height: TOUCH_TARGET, alignItems: 'center', justifyContent: 'center' },
  actions: { flexDirection: 'row', flexWrap: 'wrap', columnGap: 4 },
  action: { minHeight: TOUCH_TARGET, minWidth: TOUCH_TARGET, paddingHorizontal: 6, justifyContent: 'center' },
  pressed: { opacity: OPACITY.pressed },
});
