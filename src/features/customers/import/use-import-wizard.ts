/*
 * Holds the state of one customer import and moves it from file to mapping to validation to
 * results. Reading a file suggests a mapping, review validates the mapped rows, and importing
 * writes those that wait and merges what came back. Validation and import run through attempt,
 * which lets one run at a time and turns a failure into the error text. Outcomes, ticks and
 * results are joined by row number.
 */
import { useEffect, useRef, useState } from 'react';
import {
  applyCustomerMapping,
  type CustomerMapping,
  type CustomerSniff,
  sniffCustomerCsv,
} from '@/lib/customers/import/mapping';
import type { CustomerImportResult } from '@/lib/customers/import/outcomes';
import { decodeBulkImportBytes } from '@/lib/documents/decode-text';
import { newId } from '@/lib/ids';
import { messageOr } from '@/lib/values/error-message';
import { pickFile } from '@/platform/files/pick-file';
import {
  type CustomerImportProgress,
  type CustomerImportValidation,
  importCustomersBatch,
  toImportItems,
  validateCustomerImportRows,
} from '@/services/customers/import';

export type ImportStep = 'file' | 'match' | 'review' | 'import';

export function useImportWizard(storeId: string, actorUserId: string) {
  const [step, setStep] = useState<ImportStep>('file');
  const [file, setFile] = useState<{ name: string; sniff: CustomerSniff } | null>(null);
  const [mapping, setMapping] = useState<CustomerMapping>([]);
  const [validation, setValidation] = useState<CustomerImportValidation | null>(null);
  const [checkedRows, setCheckedRows] = useState<ReadonlySet<number>>(new Set());
  const [results, setResults] = useState<ReadonlyMap<number, CustomerImportResult>>(new Map());
  const [progress, setProgress] = useState<CustomerImportProgress | null>(null);
  const [isBusy, setIsBusy] = useState(false);
  const [error, setError] = useState<string | null>(null);
  // Made once for the life of the wizard, so a retry after a stop or a failure goes out under the
  // same batch id as the first run.
  const [importBatchId] = useState(newId);
  // A ref and not state, because both flags must be seen at once: a second tap may come before the
  // next render, and a running batch asks shouldStop from an older closure.
  const run = useRef({ isUnderWay: false, stops: false });
  const stop = () => {
    run.current.stops = true;
  };
  // Leaving the wizard asks a running batch to stop.
  useEffect(() => () => void Object.assign(run.current, { stops: true }), []);

  /** One at a time: a second tap on Import would write everybody twice. */
  async function attempt(work: () => Promise<void>, describe: (error: unknown) => string) {
    if (run.current.isUnderWay) return;
    // Clearing stops here keeps an earlier Stop from ending the retry.
    Object.assign(run.current, { isUnderWay: true, stops: false });
    setError(null);
    setIsBusy(true);
    await work().catch((failure: unknown) => setError(describe(failure)));
    run.current.isUnderWay = false;
    setIsBusy(false);
  }

  async function readFile() {
    const picked = await pickFile();
    if (!picked) return;
    const sniff = sniffCustomerCsv(decodeBulkImportBytes(picked.bytes, 'customer list'));
    // Thrown before anything is set, so a bad file leaves the previous file and mapping as they
    // were.
    if (sniff.error) throw new Error(sniff.error);
    setFile({ name: picked.name, sniff });
    setMapping(sniff.suggestedMapping);
    setStep('match');
  }

  async function review() {
    if (!file) return;
    // The step changes after the validation has succeeded; a failure leaves the user at the
    // mapping. Ticks are dropped because they belong to the previous outcomes.
    setValidation(await validateCustomerImportRows(storeId, applyCustomerMapping(file.sniff, mapping)));
    setCheckedRows(new Set());
    setStep('review');
  }

  // With row 1 ready, row 2 in review and row 3 in review but ticked, rows 1 and 3 wait. Once row
  // 1 is imported, just row 3 does.
  const waiting = (validation?.outcomes ?? []).filter(
    ({ row, status }) => (status === 'ready' || checkedRows.has(row)) && results.get(row)?.status !== 'imported',
  );

  async function importWaiting() {
    if (waiting.length === 0) return;
    setProgress(null);
    setStep('import');
    const options = { importBatchId, onProgress: setProgress, shouldStop: () => run.current.stops };
    const batch = await importCustomersBatch(toImportItems(storeId, waiting), { actorUserId }, options);
    // Later entries win in a Map, so a retried row replaces its old result while the other rows
    // keep theirs.
    setResults(new Map([...results, ...batch.results.map((result) => [result.row, result] as const)]));
  }

  const unreadable = (failure: unknown) => messageOr(failure, 'Could not read this file.');
  return {
    ...{ step, setStep, file, mapping, setMapping, validation, checkedRows, results, progress, isBusy, error, stop },
    waitingCount: waiting.length,
    toggleRow(row: number) {
      // Copied first, since React would take the same Set for no change. delete answers false for
      // a row that wasn't ticked, and that row is then added.
      const rows = new Set(checkedRows);
      if (!rows.delete(row)) rows.add(row);
      setCheckedRows(rows);
    },
    // Not as a run: some browsers never tell that the picker was closed without a file.
    chooseFile: () =>
      readFile().then(
        () => setError(null),
        (failure) => setError(unreadable(failure)),
      ),
    review: () => attempt(review, unreadable),
    startImport: () =>
      attempt(importWaiting, (failure) => {
        console.error('[CustomerImportWizard] Import failed:', failure);
        return 'Import stopped unexpectedly. Rows already saved stay saved — download the report and retry the rest.';
      }),
  };
}

export type ImportWizard = ReturnType<typeof useImportWizard>;
