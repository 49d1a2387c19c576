import { firstCharacters } from "#common/text/first-characters.ts";
import { wrapUntrustedExternalData } from "#conversation/limits/untrusted-data.ts";
import { messagesIn } from "#conversation/session/chat-store.ts";
import type { ChatMessage } from "#conversation/session/chat-types.ts";
import { longestFindings, mayMeanReview } from "../reviews/records/open-findings.ts";
import type { CouncilFinding, CouncilNotes, CouncilRun } from "./council-types.ts";
import { findingLines } from "./papers/council-archive.ts";

/** All that the owner hasn't rejected so far. */
export function keptFindings({ findings }: Pick<CouncilRun, "findings">, notes: CouncilNotes | undefined): CouncilFinding[] {
  return findings.filter(({ id }) => !notes?.rejectedFindingIds.includes(id));
}

/** Whether the agent knows the findings of this review: it is told of a chat's last one only. */
export function isLastReview(sessionId: string, messageId: string): boolean {
  return messagesIn(sessionId).findLast(isReview)?.id === messageId;
}

function isReview({ planReviewCouncil: run }: ChatMessage): boolean {
  return run !== undefined && run.status !== "running" && run.legResults.length > 0;
}

/** What the agent is told of a chat's last review, as long as the owner may speak of it; "" for nothing. */
export function buildKeptFindingsBlock(sessionId: string, prompt: string): string {
  const messages = messagesIn(sessionId);
  const place = messages.findLastIndex(isReview);
  const { planReviewCouncil: run, councilNotes } = messages[place] ?? {};
  if (!run || !mayMeanReview(prompt, messages.length - place)) return "";
  const findings = keptFindings(run, councilNotes);
  if (findings.length === 0) return "";
  const rawText = firstCharacters([run.planTitle, ...findings.flatMap(findingLines)].filter(Boolean).join("\n"), longestFindings);
  const { wrappedText } = wrapUntrustedExternalData({ rawText, sourceLabel: "review council", sessionId });
  return `[LAST REVIEW of the plan ${run.planSlug} — the findings that the owner keeps. Work them into the plan once he asks for it.]\n${wrappedText}`;
}
