import { detectInjectionSignals } from "#common/guards/injection-signals.ts";
import { firstCharacters } from "#common/text/first-characters.ts";
import { wrapUntrustedExternalData } from "#conversation/limits/untrusted-data.ts";
import { findSession } from "#conversation/session/chat-store.ts";
import { findingLines } from "./council-archive.ts";
import type { CouncilFinding, CouncilNotes, CouncilRun } from "./council-types.ts";

const longestFindings = 8000;
/** So long after a review, the owner says "work them in" and means its findings. */
const newestMessages = 5;

/** All that the owner hasn't rejected so far. */
export function keptFindings({ findings }: Pick<CouncilRun, "findings">, notes: CouncilNotes | undefined): CouncilFinding[] {
  return findings.filter(({ id }) => !notes?.rejectedFindingIds.includes(id));
}

/** What the agent is told of a chat's last review, as long as the owner may speak of it; "" for nothing. */
export function buildKeptFindingsBlock(sessionId: string, prompt: string): string {
  const messages = findSession(sessionId)?.messages ?? [];
  const place = messages.findLastIndex(({ planReviewCouncil: run }) => run && run.status !== "running" && run.legResults.length > 0);
  const { planReviewCouncil: run, councilNotes } = messages[place] ?? {};
  if (!run || (place < messages.length - newestMessages && !/\b(?:review|finding)/i.test(prompt))) return "";
  const findings = keptFindings(run, councilNotes);
  if (findings.length === 0) return "";
  const rawText = firstCharacters([run.planTitle, ...findings.flatMap(findingLines)].filter(Boolean).join("\n"), longestFindings);
  const recordTaint = detectInjectionSignals(rawText).length > 0;
  const { wrappedText } = wrapUntrustedExternalData({ rawText, sourceLabel: "review council", sessionId, recordTaint });
  return `[LAST REVIEW of the plan ${run.planSlug} — the findings that the owner keeps. Work them into the plan once he asks for it.]\n${wrappedText}`;
}
