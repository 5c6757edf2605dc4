import { useDeferredValue, useEffect, useState } from 'react';
import { isAbortError } from '@/lib/async/abort';
import { parseIntakeUploadAsync } from '@/lib/intake/landing';
import {
  analyzeBulkProductsCsv,
  type BulkCsvAnalysis,
  type BulkParseResult,
  estimateBulkCsvDataRows,
  shouldChunkBulkCsvParse,
} from '@/lib/intake/product-list';
import type { ProfileChoice } from '@/lib/intake/profile';
import { messageOr } from '@/lib/values/error-message';
import type { IntakeCsvSelection } from '../workbench';

interface PreviewProgress {
  done: number;
  total: number;
  phase: 'parse';
}

export interface UploadPreview {
  analysis: BulkCsvAnalysis | null;
  preview: BulkParseResult | null;
  progress: PreviewProgress | null;
  /** Of the last reading, also while the next one is under way, as what follows. */
  rows: BulkParseResult['rows'];
  unnamed: NonNullable<BulkParseResult['unnamed']>;
  pointed: BulkParseResult['pointed'];
}

const MOST_KEPT = 4;
/** Told of every few lines, the dialog would take longer to draw than its list to read. */
const PROGRESS_EVERY_MS = 100;

/** What earlier choices for the same text came to: people try one, and go back. */
const kept = { text: '', results: new Map<string, BulkParseResult>() };

function keptFor(text: string): Map<string, BulkParseResult> {
  if (kept.text !== text) {
    kept.text = text;
    kept.results.clear();
  }
  return kept.results;
}

function keep(text: string, key: string, result: BulkParseResult): void {
  const results = keptFor(text);
  const [oldest] = results.keys();
  if (results.size >= MOST_KEPT && oldest !== undefined) results.delete(oldest);
  results.set(key, result);
}

const analyses = new WeakMap<IntakeCsvSelection, BulkCsvAnalysis>();

function analysisOf(selection: IntakeCsvSelection): BulkCsvAnalysis {
  const known = analyses.get(selection);
  if (known) return known;
  const analysis = analyzeBulkProductsCsv(selection.text, selection.fields, selection.headerMode);
  analyses.set(selection, analysis);
  return analysis;
}

/** Reads the waiting list with the choices made so far, behind the screen's back. */
export function useUploadPreview(selection: IntakeCsvSelection | null, profile: ProfileChoice): UploadPreview {
  // The dialog stands before its list is looked through.
  const latest = useDeferredValue(selection, null);
  const analysis = latest && analysisOf(latest);
  const [read, setRead] = useState<{ of: IntakeCsvSelection; profile: ProfileChoice; result: BulkParseResult } | null>(
    null,
  );
  const [progress, setProgress] = useState<PreviewProgress | null>(null);
  useEffect(() => {
    if (!latest || !analysis) {
      setRead(null);
      return;
    }
    const setPreview = (result: BulkParseResult) => setRead({ of: latest, profile, result });
    const { text, fields, headerMode, file } = latest;
    // The profile may come to be known, or be changed, while the list waits.
    const options = { ...latest.options, profile };
    const key = JSON.stringify([fields, headerMode, options, Boolean(file)]);
    const known = keptFor(text).get(key);
    if (known) {
      setPreview(known);
      return;
    }
    const ended = new AbortController();
    const rows = estimateBulkCsvDataRows(text);
    if (shouldChunkBulkCsvParse(rows)) setProgress({ done: 0, total: rows, phase: 'parse' });
    let toldAt = performance.now();
    parseIntakeUploadAsync({ ...latest, options }, analysis, {
      signal: ended.signal,
      onProgress: ({ dataRowsDone, totalDataRows }) => {
        if (ended.signal.aborted || performance.now() - toldAt < PROGRESS_EVERY_MS) return;
        toldAt = performance.now();
        setProgress({ done: dataRowsDone, total: totalDataRows, phase: 'parse' });
      },
    })
      .then((result) => {
        if (ended.signal.aborted) return;
        keep(text, key, result);
        setPreview(result);
      })
      .catch((error) => {
        if (ended.signal.aborted || isAbortError(error)) return;
        setPreview({ rows: [], errors: [messageOr(error, 'Could not read the file.')] });
      })
      .finally(() => {
        if (!ended.signal.aborted) setProgress(null);
      });
    return () => {
      ended.abort();
      setProgress(null);
    };
  }, [latest, analysis, profile]);
  // Added by the choices from before, a list would bring other prices than those that stand here.
  const preview = read && read.of === selection && read.profile === profile ? read.result : null;
  const { rows = [], unnamed = {}, pointed } = read?.result ?? {};
  return { analysis, preview, progress, rows, unnamed, pointed };
}
