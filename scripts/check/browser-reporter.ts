/*
 * Gathers a Playwright run into one report for keepReport. The suite is kept at the start and read
 * at the end, once its tests have outcomes; errors outside tests collect in between.
 */
import { relative } from 'node:path';
import type { FullConfig, Reporter, Suite, TestError } from '@playwright/test/reporter';
import { keepReport, reasonOf } from './report';

export default class BrowserReporter implements Reporter {
  private run: Suite | null = null;
  private readonly faults: string[] = [];

  onBegin(_: FullConfig, run: Suite): void {
    this.run = run;
  }

  onError(error: TestError): void {
    this.faults.push(tell(error));
  }

  onEnd(): void {
    const tests = this.run?.allTests() ?? [];
    // Skipped and flaky tests have outcomes of their own, so they land in neither list.
    keepReport({
      passed: tests.filter((test) => test.outcome() === 'expected').map(({ id }) => id),
      failed: tests
        .filter((test) => test.outcome() === 'unexpected')
        .map(({ id, title, results, location }) => {
          const file = relative('', location.file);
          // Retries add results, so the errors of all attempts are joined.
          const why = results.flatMap(({ errors }) => errors.map(tell)).join('\n');
          return { id, file, name: `${file} > ${title}`, why };
        }),
      faults: this.faults,
    });
  }
}

const tell = ({ message, value, location }: TestError): string => reasonOf(message ?? value, location);
