import { BaseSequencer, type TestSpecification } from 'vitest/node';

/** The size of a file says how long it takes, but not of these: they press every button of many pages, or attack the servers. */
const isLong = ({ moduleId }: TestSpecification) => /every-button|hostile/.test(moduleId);

/** What takes longest begins first: it would keep everybody waiting at the end. */
export default class LongestFirst extends BaseSequencer {
  override async sort(files: TestSpecification[]): Promise<TestSpecification[]> {
    const sorted = await super.sort(files);
    return [...sorted.filter(isLong), ...sorted.filter((file) => !isLong(file))];
  }
}
