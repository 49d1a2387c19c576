/*
 * Lets the owner ask one reviewer of a council run a further question. The reviewer is sought
 * among the seats that the present settings allow, and gets the run's verdict, brief, findings and
 * the plan in its system text, followed by the conversation so far and the new question. Without a
 * reviewer or an answer, the result has `ok` false and an error to show.
 */
import { firstCharacters } from "#common/text/first-characters.ts";
import type { ThinkingLevel } from "#models/clients/thinking-level.ts";
import type { AppSettings } from "#settings/app-settings.ts";
import { isLocalOnly } from "#settings/chosen-model.ts";
import { fetchPlanArtifact } from "../../store/fetch-plan.ts";
import { headOf } from "../../store/plan-revision.ts";
import type { CouncilRun, CouncilTarget } from "../council-types.ts";
import { councilPrefs } from "../targets/council-prefs.ts";
import { listCouncilTargetCatalogue } from "../targets/council-targets.ts";
import { webAiTargets } from "../targets/seat-sources.ts";
import { askSeat } from "./ask-seat.ts";
import { reviewerContextBudgetChars } from "./council-prompts.ts";
import { staysWithOwner } from "./seat-privacy.ts";

interface ReviewerFollowUpRequest {
  run: CouncilRun;
  question: string;
  /** The earlier messages of this conversation. */
  history: readonly { role: "user" | "assistant"; content: string }[];
  checkedFindingIds: readonly string[];
  /** Else one that has answered in this run. */
  preferredTargetId?: string;
  thinkingLevelOverride?: ThinkingLevel;
  settings: AppSettings;
  privacyModeEnabled?: boolean;
  signal?: AbortSignal;
}

interface ReviewerFollowUpAnswer {
  ok: boolean;
  answerMarkdown: string;
  reviewerLabel: string;
  modelId: string;
  durationMs: number;
  error?: string;
}

/** Puts the owner's question to a reviewer of the run, who gets plan and findings again. Never rejects. */
export async function askCouncilReviewerFollowUp(request: ReviewerFollowUpRequest): Promise<ReviewerFollowUpAnswer> {
  const { run, question, history, thinkingLevelOverride, signal } = request;
  const askedAt = Date.now();
  const target = findReviewer(request);
  if (!target) {
    // The run's leg still knows the name of a seat that can't be found any more.
    const label = run.legs.find(({ targetId }) => targetId === request.preferredTargetId)?.label ?? "Review Agent";
    const error = "This reviewer can't be asked at present. Choose it in the Review Council Studio, or ask another.";
    return { ok: false, answerMarkdown: "", reviewerLabel: label, modelId: "", durationMs: 0, error };
  }
  const plan = await fetchPlanArtifact(run.planSlug, run.companyEntityId);
  const answer = await askSeat({
    target: { ...target, thinkingLevel: thinkingLevelOverride ?? target.thinkingLevel },
    system: systemText(request, target, headOf(plan)?.markdown ?? ""),
    messages: [...history, { role: "user", content: question }],
    companyEntityId: run.companyEntityId,
    signal,
  });
  // Whether there is a text decides on `ok` below, not the `ok` of the seat's answer.
  const answerMarkdown = answer.text.trim();
  const isOllama = target.backend === "local_ollama" || target.backend === "lan_ollama";
  // Worked out in any case but returned only when the text is empty. "HTTP 404" becomes "Ollama
  // HTTP 404", other messages stay as they are, and an Ollama answer that was merely empty brings
  // no error, so it gets the fixed sentence.
  const error = isOllama ? (answer.error?.replace(/^HTTP/, "Ollama HTTP") ?? "Empty response from Ollama.") : (answer.error ?? "The answer was empty.");
  return {
    ok: answerMarkdown !== "",
    answerMarkdown,
    reviewerLabel: target.label,
    modelId: target.modelId,
    durationMs: Date.now() - askedAt,
    ...(!answerMarkdown && { error }),
  };
}

function findReviewer({ run, preferredTargetId, settings, privacyModeEnabled }: ReviewerFollowUpRequest): CouncilTarget | undefined {
  const prefs = councilPrefs.getState();
  const isAllowed = (target: CouncilTarget) => !(privacyModeEnabled || isLocalOnly(settings)) || staysWithOwner(target, prefs);
  // The filter runs over both sources and with the settings of now, so a seat that took part in
  // the run can't be asked if privacy mode has since ruled it out.
  const known = [...listCouncilTargetCatalogue(settings, prefs), ...webAiTargets].filter(isAllowed);
  const answered = run.legs.filter(({ status }) => status === "done").map(({ targetId }) => targetId);
  // A preferred seat has no substitute: if it isn't found, nobody is asked. Without a preference,
  // the seats that finished are tried in the order of the run's legs.
  const wanted = preferredTargetId ? [preferredTargetId] : answered;
  // An id that is no longer known yields an empty list, which `flatMap` drops, so the first seat
  // that is still known wins.
  const target = wanted.flatMap((id) => known.find((seat) => seat.id === id) ?? [])[0];
  const leg = run.legs.find(({ targetId }) => targetId === target?.id);
  // The role comes from the run, so that the seat answers from the viewpoint of its review even if
  // its usual role has changed. The seat's own thinking level goes before the general one; an
  // override in the request beats both.
  return target && { ...target, roleLens: leg?.roleLens ?? target.roleLens, thinkingLevel: prefs.targetThinkingLevels[target.id] ?? prefs.thinkingLevel };
}

function systemText({ run, checkedFindingIds }: ReviewerFollowUpRequest, target: CouncilTarget, planMarkdown: string): string {
  // A finding reads like "2. [high, kept by the owner] Payment: No lock on the row Fix: Lock it".
  const findings = run.findings.map(({ id, severity, sectionRef, trap, concreteFix }, index) =>
    `${index + 1}. [${severity}${checkedFindingIds.includes(id) ? ", kept by the owner" : ""}] ${sectionRef}: ${trap} Fix: ${concreteFix}`);
  const task = [
    `You are ${target.label}, a reviewer of the plan "${run.planTitle}". Its owner has a question about the review.`,
    "Answer in Markdown, briefly and to the point. Name the section or file that you speak of, and say so when you don't know.",
  ].join("\n");
  // Parts that are empty come out as "" or false and are filtered away, so no heading stands
  // without a text.
  const known = [
    `VERDICT: ${run.verdict}`,
    run.executiveBrief && `BRIEF:\n${run.executiveBrief}`,
    findings.length > 0 && `FINDINGS:\n${findings.join("\n")}`,
    planMarkdown && `PLAN:\n${planMarkdown}`,
  ].filter(Boolean).join("\n\n");
  // Cutting takes from the end, so the plan, which stands last, is shortened before the findings
  // or the verdict. The task is outside the budget and stays whole.
  return `${task}\n\n${firstCharacters(known, reviewerContextBudgetChars(target))}`;
}
