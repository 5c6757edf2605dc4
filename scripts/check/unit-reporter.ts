/*
 * Turns a finished Vitest run into the report that keepReport writes. Modules are flattened into
 * tests and into what surrounds them, errorsOf reads the errors of either kind, and tell words
 * them. Unhandled errors and unfinished modules become faults.
 */
import { isAbsolute } from 'node:path';
import type { Reporter, SerializedError, TestCase, TestModule, TestSuite } from 'vitest/node';
import { keepReport, reasonOf } from './report';

export default class UnitReporter implements Reporter {
  onTestRunEnd(modules: readonly TestModule[], unhandled: readonly SerializedError[]): void {
    const tests = modules.flatMap((file) => [...file.children.allTests()]);
    // A file may fail to load, and what stands before or after its tests may fail, too.
    const around = modules.flatMap((file) => [file, ...file.children.allSuites()]);
    keepReport({
      passed: tests.filter((test) => test.result().state === 'passed').map(({ id }) => id),
      failed: [...around, ...tests].flatMap((one) => {
        const errors = errorsOf(one);
        // Passed and skipped tests drop out here, as do modules and suites without errors of their
        // own.
        if (errors.length === 0) return [];
        const file = one.type === 'module' ? one.relativeModuleId : one.module.relativeModuleId;
        const name = one.type === 'module' ? file : `${file} > ${one.fullName}`;
        return [{ id: one.id, file, name, why: errors.map(tell).join('\n') }];
      }),
      faults: [
        ...unhandled.map((error) => `${tell(error)}\nduring ${error.VITEST_TEST_PATH ?? 'no test'}`),
        ...modules.filter(isUnfinished).map(({ relativeModuleId }) => `${relativeModuleId} didn’t come to its end.`),
      ],
    });
  }
}

/**
 * A module still waiting when the run ends may hold no failed test, so it has to be named
 * separately.
 */
const isUnfinished = (file: TestModule): boolean => ['queued', 'pending'].includes(file.state());

function errorsOf(one: TestModule | TestSuite | TestCase): readonly SerializedError[] {
  if (one.type !== 'test') return one.errors();
  const result = one.result();
  return result.state === 'failed' ? result.errors : [];
}

function tell({ name, message, diff, stacks = [] }: SerializedError): string {
  // The first frame in the project's own code gives the place; without one, the reason has no "at"
  // line.
  const where = stacks.find(({ file }) => isAbsolute(file) && !file.includes('node_modules'));
  return reasonOf(`${name}: ${message}\n${diff ?? ''}`, where);
}
