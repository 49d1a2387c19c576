import type { HeldRequest } from "#common/operations/page-driver-operations.ts";
import { withoutChance } from "#common/text/without-chance.ts";
import type { TaskFacts } from "#conversation/limits/task-facts.ts";
import { partsOf } from "./request-parts.ts";

interface Done {
  /** The last press or call that has done it. */
  by: object;
  times: number;
  /** The page in front of it then: many a site keeps there whom it was about. */
  page: string;
  /** Its service gave no clear answer. */
  isUnsure: boolean;
}

/** By task, what has been done because it was asked for. Whoever wants one letter doesn't want the same again. */
const doneBy = new WeakMap<TaskFacts, Map<string, Done>>();

export function noteDone(task: TaskFacts, by: object, names: readonly string[], { page = "", isUnsure = false }: Partial<Pick<Done, "page" | "isUnsure">> = {}): void {
  const done = doneBy.get(task) ?? new Map<string, Done>();
  doneBy.set(task, done);
  for (const name of names) {
    const before = done.get(name);
    if (before?.by === by) continue;
    done.delete(name);
    done.set(name, { by, page, isUnsure, times: (before?.times ?? 0) + 1 });
  }
}

/** How often it was done before, "" for never. The same press may send it again, unless the site has taken it (`isTaken`). */
export function doneBefore(task: TaskFacts, by: object, name: string, isTaken = false): string {
  const done = doneBy.get(task)?.get(name);
  if (!done || (done.by === by && !isTaken)) return "";
  return `${done.times === 1 ? "once" : `${done.times} times`}${done.page && `, last at ${done.page}`}${done.isUnsure ? ", and nobody knows whether that has worked" : ""}`;
}

/** The page has turned the last one down, so that it may be tried again. */
export function forgetLastDone(task: TaskFacts): void {
  const done = doneBy.get(task);
  const last = [...(done?.values() ?? [])].at(-1)?.by;
  for (const [name, { by }] of done ?? []) if (by === last) done?.delete(name);
}

/** Equal for requests that say the same, though each has its own time and code. */
export function nameOfDeed(request: HeldRequest): string {
  const { path, operations, parts } = partsOf(request);
  const said = parts.map(({ name, value }) => `${name}=${/^\d{10,13}$|^\d{4}-\d\d-\d\dT/.test(value) || withoutChance(value) === "…" || isShortCode(value) ? "…" : value}`);
  return [request.method, URL.parse(request.url)?.host, path, operations, request.headers ?? "", ...said].join("\n");
}

/** "r7k2p9" is the form's own, new with each page. */
function isShortCode(value: string): boolean {
  return /^[a-z\d]{6,}$/i.test(value) && (value.match(/\d(?=[a-z])|[a-z](?=\d)/gi)?.length ?? 0) >= 3;
}
