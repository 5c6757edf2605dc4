import { writeFileSync } from 'node:fs';
import { relative } from 'node:path';
import { stripVTControlCharacters } from 'node:util';

/** What came of a run of tests, written alike by both test tools. */
export interface TestReport {
  /** By the tool's ids, which stay from run to run. */
  passed: string[];
  failed: Failure[];
  /** What went wrong outside of any test, as a process that died. */
  faults: string[];
}

export interface Failure {
  id: string;
  file: string;
  name: string;
  why: string;
}

const MOST_LINES = 15;

/** Of an error only what a person reads: no colours, and no copy of the page behind it. */
export function reasonOf(message = '', where?: { file: string; line: number }): string {
  const [text = ''] = stripVTControlCharacters(message).split(/^(?:Here are the \w+ roles|Ignored nodes):/m);
  const lines = text.split('\n').filter((line) => line.trim());
  const place = where ? [`at ${relative('', where.file)}:${where.line}`] : [];
  return [...lines.slice(0, MOST_LINES).map((line) => line.slice(0, 200)), ...place].join('\n');
}

export const keepReport = (report: TestReport): void =>
  writeFileSync(process.env.TEST_REPORT ?? 'test-report.json', JSON.stringify(report));
