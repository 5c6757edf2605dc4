/*
 * Shows one product with its suggested category, a picker and a Save button. When it mounts, the
 * card reports its product id, and the suggestion comes back later as a prop. A tap on the chip
 * and a pick in the sheet both go through onChoose to the parent, which returns the choice as
 * chosenId. Save hands the category that then holds to classifyProduct.
 */
import { useEffect, useEffectEvent } from 'react';
import { StyleSheet, View } from 'react-native';
import { Icon } from '@/components/base/Icon';
import { Pressable } from '@/components/base/Pressable';
import { useOneAtATime } from '@/components/data/use-one-at-a-time';
import { Button, Card, StatusBadge } from '@/components/kit';
import { showError } from '@/components/overlays/alerts';
import { leafLabel } from '@/lib/catalog/taxonomy/tree';
import { messageOr } from '@/lib/values/error-message';
import type { ClassificationSuggestion } from '@/services/catalog/classification';
import type { ProductToClassify } from '@/services/settings/category-onboarding';
import { OPACITY, TOUCH_TARGET } from '@/theme/interaction';
import { KIT_RADIUS } from '@/theme/kit-tokens';
import { useThemeColor } from '@/theme/theme-store';
import { Hint, layout, Strong } from '../parts';
import { classifyProduct } from './classify-product';
import { SubcategoryPicker } from './SubcategoryPicker';
import type { Leaves } from './use-leaves';

interface ProductCardProps {
  product: ProductToClassify;
  /**
   * Undefined until an answer arrives, and it stays so if the request fails or has no suggestion
   * for this product.
   */
  suggestion: ClassificationSuggestion | undefined;
  /** What the person chose; until then the suggestion holds. */
  chosenId: string | undefined;
  /** The channel whose categories are shown. */
  channelId: string;
  /**
   * Undefined until the first load ends. After a failed load it is present, but with an index of
   * null.
   */
  leaves: Leaves | undefined;
  isLoadingLeaves: boolean;
  storeChannelId: string | null;
  onShown(productId: string): void;
  onChoose(leafId: string): void;
}

export function ProductCard(card: ProductCardProps) {
  const { product, suggestion, channelId, leaves, onChoose } = card;
  const [isSaving, run] = useOneAtATime();
  // Reported once per mount; the effect event lets the effect read the current props without
  // depending on them. A card that scrolls out and mounts again reports again, which
  // useSuggestions ignores for an id it has already asked about.
  const tellShown = useEffectEvent(() => card.onShown(product.id));
  useEffect(() => tellShown(), []);

  // A suggestion that names the selected channel itself is no category below it and is dropped:
  // with channel 'a', a suggested 'a' gives null, while 'b' stays.
  const suggestedId = suggestion?.subcategoryId === channelId ? null : (suggestion?.subcategoryId ?? null);
  // The suggestion counts without a tap, so Save can store it directly. Tapping the chip turns it
  // into a choice, which a later suggestion cannot replace.
  const leafId = card.chosenId ?? suggestedId;
  // Not found while the leaves load or when the suggestion belongs to another channel. The chip
  // then shows the reason given, or a general text if that is blank.
  const suggested = leaves?.leaves.find(({ id }) => id === suggestedId);
  // Save stays disabled until there are categories to show, even if a suggestion is already there.
  const hasLeaves = Boolean(leaves?.index);
  // The catch turns a failure into an alert. The choice lives in the parent and is not cleared, so
  // the person can press Save again.
  const save = () =>
    run(async () => {
      if (leafId) await classifyProduct(product, leafId);
    }).catch((error) => showError('Not saved', messageOr(error, 'The category could not be saved. Please try again.')));

  return (
    <Card style={styles.card}>
      <View style={styles.about}>
        <View style={layout.wrap}>
          <Strong numberOfLines={2} style={styles.name}>
            {product.name}
          </Strong>
          {leafId ? <StatusBadge tone="primary" label="Custom" /> : null}
        </View>
        {suggestion && suggestedId ? (
          <SuggestionChip
            confidence={suggestion.confidence}
            label={suggested ? leafLabel(suggested) : suggestion.reason.trim() || 'Suggested match'}
            onPress={() => onChoose(suggestedId)}
          />
        ) : null}
      </View>
      <View style={styles.picker}>
        {leaves?.index ? (
          <SubcategoryPicker
            productName={product.name}
            selectedId={leafId}
            leaves={leaves.leaves}
            taxonomyIndex={leaves.index}
            storeChannelId={card.storeChannelId}
            onSelect={onChoose}
          />
        ) : (
          <Hint>{card.isLoadingLeaves ? 'Loading categories…' : 'No subcategories available'}</Hint>
        )}
      </View>
      <Button
        variant="secondary"
        title="Save"
        accessibilityLabel={`Save classification for ${product.name}`}
        icon={<Icon name="save-outline" size={18} color={useThemeColor().primary} />}
        loading={isSaving}
        disabled={!leafId || !hasLeaves}
        onPress={() => void save()}
      />
    </Card>
  );
}

/**
 * The confidence is a share of one and is shown as a whole percentage: 0.873 becomes 87%.
 */
function SuggestionChip({ confidence, label, onPress }: { confidence: number; label: string; onPress(): void }) {
  const colors = useThemeColor();
  return (
    <Pressable
      role="button"
      accessibilityLabel={`Apply suggestion ${label}`}
      onPress={onPress}
      style={({ pressed }) => [
        styles.chip,
        { backgroundColor: colors.primarySoft },
        pressed && { opacity: OPACITY.pressed },
      ]}
    >
      <Icon name="sparkles-outline" size={16} color={colors.primary} />
      <Hint numberOfLines={2} style={styles.name}>{`${Math.round(confidence * 100)}% · ${label}`}</Hint>
      <Strong variant="sm" style={{ color: colors.primary }}>
        Use
      </Strong>
    </Pressable>
  );
}

/**
 * Side by side, the name block and the picker ask for 280 + 160 and two gaps of 12, which is 464
 * plus the button's width inside the padding. A narrower card wraps.
 */
const styles = StyleSheet.create({
  // One row on a wide window; on a phone the category stands under the name.
  card: { flexDirection: 'row', flexWrap: 'wrap', alignItems: 'center', gap: 12, padding: 12 },
  about: { flexGrow: 1, flexShrink: 1, flexBasis: 280, gap: 4 },
  name: { flexShrink: 1 },
  picker: { flexGrow: 1, flexShrink: 1, flexBasis: 160 },
  chip: {
    flexDirection: 'row',
    alignItems: 'center',
    alignSelf: 'flex-start',
    maxWidth: '100%',
    gap: 8,
    minHeight: TOUCH_TARGET,
    paddingHorizontal: 12,
    borderRadius: KIT_RADIUS.pill,
  },
});
