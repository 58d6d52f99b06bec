import type { Reporter, TestModule } from 'vitest/node';

/** Ends a run with the tests that only a second try saved, and one plain line that people and machines can read. */
export default class ClosingLine implements Reporter {
  onTestRunEnd(modules: ReadonlyArray<TestModule>): void {
    const tests = modules.flatMap((module) => [...module.children.allTests()]);
    const shaky = tests.filter((test) => test.diagnostic()?.flaky);
    if (shaky.length > 0) console.log('\nPassed only when tried again:');
    for (const test of shaky) {
      console.log(`  ${test.module.relativeModuleId} > ${test.name}`);
      for (const { message, stacks } of test.result().errors ?? []) {
        console.log(`    ${message.split('\n')[0]} (${stacks?.[0]?.file}:${stacks?.[0]?.line})`);
      }
    }
    const count = (state: string) => tests.filter((test) => test.result().state === state).length;
    console.log(`\n${count('passed')} passed, ${count('failed')} failed`);
  }
}
