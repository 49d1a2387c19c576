import { isOwnReport } from "#common/projects/own-reports.ts";
import type { FileChanges } from "../../atlas/changes/watched-folder.ts";

const programText = /(?:^|\/)(?:\.env[\w.]*|package\.json)$|\.(?:[cm]?[jt]sx?|vue|svelte|astro|html?|s?css|sass|less|php|py|rb|go|rs|java|kt|cs|exs?|erb|ejs|pug|hbs|njk|liquid|twig|sql|graphql|toml|ya?ml)$/i;
const longestAnswerMs = 1000;
const steadyMs = 500;
/** After so many starts in a row it is no chance. Somebody who tries out a program may well edit it soon after each. */
const certainAfter = { data: 3, program: 5 };
/** So many starts in a row, at whatever time: the app is in use elsewhere, as on a phone. */
const inUseAfter = 5;

interface Habit {
  startedAt: number;
  age: number;
  times: number;
  /** After how many starts in a row it was written while nobody was at work. */
  unattended: number;
}

/** Tells what a server writes itself, such as its visitors or what it has built, from what others change in its folder. */
export class OwnWritings {
  /** By file: how long after a start it was first written, and after how many starts in a row. */
  readonly #habits = new Map<string, Habit>();
  /** What it has written as it answered, while nobody else was at work. */
  readonly #answers = new Set<string>();
  #startedAt = performance.now();
  /** Program text that was written while the server came up, now and the time before. */
  #atStart = new Set<string>();
  #atStartBefore: ReadonlySet<string> | undefined;

  noteStart(): void {
    this.#startedAt = performance.now();
    this.#atStartBefore = this.#atStart;
    this.#atStart = new Set();
  }

  /** While a server comes up, it may build something: each time the same. */
  noteAtStart(changes: FileChanges): void {
    for (const file of changes.keys()) if (programText.test(file)) this.#atStart.add(file);
  }

  /** Whether others have changed something as it came up, which it may not have read. */
  get hasMissedChange(): boolean {
    const before = this.#atStartBefore;
    return before !== undefined && [...this.#atStart].some((file) => !before.has(file));
  }

  /** The changes that others have made. `askedAt`: when pages have asked the server for something, or told it something. */
  leaveOut(changes: FileChanges, { askedAt, isAtWork }: { askedAt: readonly number[]; isAtWork: boolean }): Map<string, number> {
    return new Map([...changes].filter(([file, at]) => {
      const isAnswer = !programText.test(file) && askedAt.some((asked) => at > asked && at < asked + longestAnswerMs);
      if (isAnswer && !isAtWork) this.#answers.add(file);
      return !(isAnswer && this.#answers.has(file)) && !isOwnReport(file) && !this.#isHabit(file, isAtWork);
    }));
  }

  #isHabit(file: string, isAtWork: boolean): boolean {
    const startedAt = this.#startedAt;
    const isProgram = programText.test(file);
    const needed = certainAfter[isProgram ? "program" : "data"];
    let habit = this.#habits.get(file);
    if (!habit || (habit.startedAt !== startedAt && habit.times !== needed)) {
      const age = performance.now() - startedAt;
      const times = habit && Math.abs(habit.age - age) < steadyMs ? habit.times + 1 : 1;
      habit = { startedAt, age, times, unattended: isAtWork ? 0 : (habit?.unattended ?? 0) + 1 };
      this.#habits.set(file, habit);
    }
    return habit.times === needed || (!isProgram && !isAtWork && habit.unattended >= inUseAfter);
  }
}
