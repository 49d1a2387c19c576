import { isOfCompany } from "#agent/browser/core/agent-memories.ts";
import type { AgentMemory } from "#agent/browser/core/autonomy-contract.ts";
import type { DockedBrowserAgent } from "#agent/browser/core/contract.ts";
import { recallNotes } from "#common/search/recall-notes.ts";
import { oneLine } from "#common/text/one-line.ts";
import { shorten } from "#common/text/shorten.ts";
import { noteOutsideWords } from "#conversation/limits/untrusted-data.ts";
import { getLastRecordedUserPrompt, getPinnedGoal, getTurnSessionId } from "#conversation/session/session-prompts.ts";
import { getRunningTurn } from "../turn-slot.ts";

/** Whether a coding program reads what comes of the turn: what the owner has told only the studio is none of its affairs. */
export function isToldToProgram(): boolean {
  return getRunningTurn()?.options.replyToBridge === true;
}

/** In characters: every step pays for them. */
const mostOfAll = 4000;
const mostRecalled = 2000;
const longestOther = 500;

/** The company's notes, first those that have to do with the task, then the newest: after some weeks not all of them fit. */
export function notesForTask(agent: Pick<DockedBrowserAgent, "memories" | "getActiveProjectIdentityLock">): string[] {
  if (isToldToProgram()) return [];
  const sessionId = getTurnSessionId();
  const task = getPinnedGoal(sessionId) || getLastRecordedUserPrompt(sessionId);
  const { companyEntityId } = agent.getActiveProjectIdentityLock();
  const memories = agent.memories.filter((memory) => isOfCompany(memory, companyEntityId));
  const noteOf = ({ title, content }: AgentMemory) => shorten(oneLine(`${title}: ${content}`), mostRecalled);
  const notes = memories.map(noteOf);
  const recalled = recallNotes(task, notes, mostRecalled);
  const others = notes.filter((note) => !recalled.includes(note)).map((note) => shorten(note, longestOther));
  let left = mostOfAll;
  const told = [...recalled, ...others].filter(({ length }) => length <= left && (left -= length) >= 0);
  const outside = memories.filter(({ hasReadOutside }) => hasReadOutside).map(noteOf).filter((note) => told.includes(note) || told.includes(shorten(note, longestOther)));
  if (outside.length > 0) noteOutsideWords(sessionId, "notes of the company", outside.join("\n"));
  return told;
}
