import { createId } from "#common/ids.ts";
import type { CritiquePoint } from "../../reviews/plan-critique.ts";
import { keepReview } from "../../reviews/records/review-state.ts";
import { keepReviewTexts } from "../../reviews/records/review-texts.ts";
import type { ArchitectReviewRecord } from "../../reviews/review-types.ts";
import type { CouncilRun } from "../council-types.ts";
import { keptFindings } from "../kept-findings.ts";
import { findPreviousRuns } from "../seats/plan-context.ts";
import { noFix } from "../seats/reviewer-answer.ts";
import { findingInShort, renderCouncilResults } from "./council-archive.ts";

const verdicts = { APPROVED: "approved", WARNINGS: "warnings", CRITICAL: "critical" } as const;

/** The run stands among the other reviews of its company, also once its chat is gone. */
export function keepCouncilAsReview(run: CouncilRun, { sessionId, savedFilePath }: Pick<ArchitectReviewRecord, "sessionId" | "savedFilePath">): void {
  const { planSlug, planTitle, companyEntityId, version, verdict, findings, legs, startedAt } = run;
  const reviewId = createId("rev");
  // Its picture stands in the chat: as text, nobody reads it.
  keepReviewTexts({ reviewId, question: "", text: renderCouncilResults({ ...run, mermaidDiagram: undefined }), thoughts: "" });
  keepReview({
    reviewId, sessionId, companyEntityId, savedFilePath,
    planId: planSlug, councilVersion: version, title: `Review of ${planTitle}`,
    gate: "plan_audit", source: "council", provider: "", model: legs.map(({ label }) => label).join(", "),
    status: "completed", verdict: verdicts[verdict],
    topBullets: findings.map(findingInShort),
    costUsd: 0, durationMs: Date.now() - startedAt, createdAt: Date.now(),
  });
}

interface Critique {
  /** Missing where only the text tells them all. */
  points?: readonly CritiquePoint[];
  text: string;
}

/** A review as it may go into a plan: of a council's, only the findings that its owner hasn't rejected in the chat meanwhile. */
export async function withoutRejected(review: ArchitectReviewRecord, text: string): Promise<Critique> {
  const { source, planId: planSlug = "", companyEntityId = "", councilVersion, topBullets } = review;
  const runs = source === "council" ? await findPreviousRuns({ planSlug, companyEntityId }) : [];
  const { run, notes } = runs.find((previous) => previous.run.version === councilVersion) ?? {};
  if (!run) return { points: source === "council" ? topBullets.map((point) => ({ point })) : undefined, text };
  const findings = keptFindings(run, notes);
  const points = findings.map((finding) => ({
    point: findingInShort(finding), detail: finding.concreteFix === noFix ? undefined : `Fix: ${finding.concreteFix}`,
  }));
  return { points, text: renderCouncilResults({ ...run, findings, mermaidDiagram: undefined }) };
}
