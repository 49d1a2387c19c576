import { recallNotes } from "#common/search/recall-notes.ts";
import { oneLine } from "#common/text/one-line.ts";
import { shorten } from "#common/text/shorten.ts";
import { isOfCompany } from "../core/agent-memories.ts";
import type { AgentMemory } from "../core/autonomy-contract.ts";

/** In characters: every step pays for them. */
const mostOfAll = 4000;
const mostRecalled = 2000;
const longestOther = 500;

/** The company's notes, first those that have to do with the task, then the newest: after some weeks not all of them fit. */
export function notesForTask(memories: readonly AgentMemory[], companyEntityId: string, task: string): string[] {
  const notes = memories.filter((memory) => isOfCompany(memory, companyEntityId))
    .map(({ title, content }) => shorten(oneLine(`${title}: ${content}`), mostRecalled));
  const recalled = recallNotes(task, notes, mostRecalled);
  const others = notes.filter((note) => !recalled.includes(note)).map((note) => shorten(note, longestOther));
  let left = mostOfAll;
  return [...recalled, ...others].filter(({ length }) => length <= left && (left -= length) >= 0);
}
