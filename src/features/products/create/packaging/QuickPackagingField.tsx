/*
 * Turns a few words about a pack into a packaging plan and hands it to the parent through onUse.
 * The words come from what was typed or, until something is typed, from the product name. They are
 * parsed on the device at each render, and only when that gives no plan does the AI button appear.
 * Its answer is kept apart in the suggestion state, so a parsed plan and an AI plan each have
 * their own line and button. Nothing leaves the field until one of those buttons is pressed.
 */
import { useState } from 'react';
import { View } from 'react-native';
import { Button, Card, TextField } from '@/components/kit';
import { type PackagingPlanSummary, structuredPackagingPlan, typedPackagingPlan } from '@/lib/intake/evidence';
import { readNamePackaging } from '@/lib/intake/packaging-text';
import { messageOr } from '@/lib/values/error-message';
import { normalizeRows } from '@/services/catalog/intake/api';
import { resolveMerchantId } from '@/services/catalog/media-library';
import { Body, Hint, layout, Strong } from '../../parts';

interface Suggestion {
  plan: PackagingPlanSummary | null;
  note: string;
}

interface QuickPackagingFieldProps {
  name: string;
  /** The product's base unit. */
  unit?: string;
  storeId?: string;
  onUse: (plan: PackagingPlanSummary) => void;
}

/**
 * A result without a plan. The note tells the user why, so failures reach the screen the same way
 * as answers do.
 */
const nothingFound = (note: string): Suggestion => ({ plan: null, note });

async function askForPack(
  name: string,
  text: string,
  { unit, storeId }: QuickPackagingFieldProps,
): Promise<Suggestion> {
  // Without an outlet there is nobody to ask for, so the lookup is skipped and the user gets a
  // note instead of an error.
  const merchantId = storeId ? await resolveMerchantId(storeId) : null;
  if (!merchantId) return nothingFound('Connect to your business to use AI suggestions.');
  // An empty name is replaced by the pack text, so a description can be sent before the product is
  // named. Empty text and a missing unit go out as null.
  const asked = { ref: 'single', name: name.trim() || text, packaging: text || null, uom: unit || null };
  const answer = await normalizeRows(merchantId, [asked], storeId);
  // A retry time means that no rows are read from this answer, even if it carries some. The
  // service's own message is preferred to the general one.
  if (answer.retry_at) return nothingFound(answer.message || 'AI is busy. Try again later or enter the counts.');
  const row = answer.rows?.[0];
  const plan = row ? structuredPackagingPlan(row.levels, row.item_content, unit) : null;
  // Issues are shown even beside a plan. The general note stands in only when there is neither a
  // plan nor an issue, and a plan without issues gets an empty note, which is not rendered.
  const issues = row?.issues.join(' ') ?? '';
  return { plan, note: issues || (plan ? '' : 'AI could not tell the pack size. Enter it from the label.') };
}

/**
 * Levels with the factors 1 and 12 named Bottle and Crate read "Bottle 1 → Crate 12", and a
 * content of 1 L adds " · 1 L each".
 */
const planLine = ({ levels, content }: PackagingPlanSummary): string =>
  levels.map(({ name, factor }) => `${name} ${factor}`).join(' → ') + (content ? ` · ${content} each` : '');

/** Pack sizes in a few words, for who doesn't want to fill in each unit. */
export function QuickPackagingField(props: QuickPackagingFieldProps) {
  const { name, unit, onUse } = props;
  // Null means untouched, so the text follows the name. An empty string means the user cleared the
  // field, and it stays cleared because ?? passes over null but not over ''.
  const [typed, setTyped] = useState<string | null>(null);
  const [suggestion, setSuggestion] = useState<Suggestion | null>(null);
  const [isAsking, setIsAsking] = useState(false);
  const text = typed ?? readNamePackaging(name, { unit }).candidates[0]?.text ?? '';
  const plan = text.trim() ? typedPackagingPlan(text, unit) : null;
  const suggested = suggestion?.plan;

  // The catch turns a failed request into a note, so the line that ends isAsking is reached after
  // a failure too and the button can be pressed again.
  async function ask(): Promise<void> {
    setIsAsking(true);
    setSuggestion(null);
    const found = await askForPack(name, text.trim(), props).catch((error) =>
      nothingFound(messageOr(error, 'AI suggestions are unavailable right now.')),
    );
    setSuggestion(found);
    setIsAsking(false);
  }

  return (
    <Card style={layout.tight}>
      <Strong>Describe the pack (optional)</Strong>
      <TextField
        accessibilityLabel="Describe the pack"
        placeholder="e.g. 12 x 1L or 6 pkts x 10 pcs"
        value={text}
        onChangeText={(next) => {
          // A suggestion on screen was made for the earlier words, so an edit takes it away with
          // its note.
          setTyped(next);
          setSuggestion(null);
        }}
      />
      {plan ? <Body>{planLine(plan)}</Body> : null}
      {text.trim() && !plan ? <Hint>We could not read these counts yet.</Hint> : null}
      {suggested ? <Body>{`AI suggests ${planLine(suggested)}`}</Body> : null}
      {suggestion?.note ? <Hint role="status">{suggestion.note}</Hint> : null}
      <View style={layout.wrap}>
        {plan ? <Button variant="outline" title="Use these sizes" onPress={() => onUse(plan)} /> : null}
        {suggested ? <Button variant="outline" title="Use AI suggestion" onPress={() => onUse(suggested)} /> : null}
        {!plan && (text.trim() || name.trim()) ? (
          <Button
            variant="secondary"
            title={isAsking ? 'Asking AI…' : 'Suggest with AI'}
            disabled={isAsking}
            onPress={() => void ask()}
          />
        ) : null}
      </View>
    </Card>
  );
}
