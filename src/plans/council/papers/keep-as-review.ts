import { createId } from "#common/ids.ts";
import { keepReview } from "../../reviews/records/review-state.ts";
import { keepReviewTexts } from "../../reviews/records/review-texts.ts";
import type { ArchitectReviewRecord } from "../../reviews/review-types.ts";
import type { CouncilRun } from "../council-types.ts";
import { renderCouncilResults } from "./council-archive.ts";

const verdicts = { APPROVED: "approved", WARNINGS: "warnings", CRITICAL: "critical" } as const;

/** The run stands among the other reviews of its company, also once its chat is gone. */
export function keepCouncilAsReview(run: CouncilRun, { sessionId, savedFilePath }: Pick<ArchitectReviewRecord, "sessionId" | "savedFilePath">): void {
  const { planSlug, planTitle, companyEntityId, verdict, findings, legs, startedAt } = run;
  const reviewId = createId("rev");
  // Its picture stands in the chat: as text, nobody reads it.
  keepReviewTexts({ reviewId, question: "", text: renderCouncilResults({ ...run, mermaidDiagram: undefined }), thoughts: "" });
  keepReview({
    reviewId, sessionId, companyEntityId, savedFilePath,
    planId: planSlug, title: `Review of ${planTitle}`,
    gate: "plan_audit", source: "council", provider: "", model: legs.map(({ label }) => label).join(", "),
    status: "completed", verdict: verdicts[verdict],
    topBullets: findings.map(({ sectionRef, trap }) => `${sectionRef}: ${trap}`),
    costUsd: 0, durationMs: Date.now() - startedAt, createdAt: Date.now(),
  });
}
