/*
 * Shows a council run as it grows. The reviewers come first, then, from the first result on, the
 * readiness ring, the brief and a switch between findings and blueprint. Once the run is over, the
 * chat with a reviewer and the work in the findings join them. The parts get the same run, and
 * those that act on it also get the place of its message.
 */
import { Activity, useState } from "react";
import type { CouncilRun } from "#plans/council/council-types.ts";
import { SegmentedControl } from "../../kit/fields/SegmentedControl.tsx";
import { Card } from "../../kit/layout/Card.tsx";
import { Pill } from "../../kit/signs/Pill.tsx";
import type { Tone } from "../../kit/tone.ts";
import { ReviewerText } from "../text/ReviewerText.tsx";
import { CouncilBlueprint } from "./result/CouncilBlueprint.tsx";
import { CouncilFindings } from "./result/CouncilFindings.tsx";
import { CouncilLegs } from "./result/CouncilLegs.tsx";
import { HandoffForm } from "./result/HandoffForm.tsx";
import { readinessOf } from "./result/readiness.ts";
import { ReadinessRing } from "./result/ReadinessRing.tsx";
import { ReviewerChat } from "./result/ReviewerChat.tsx";
import { WorkInFindings } from "./result/WorkInFindings.tsx";

interface ReviewCouncilResultCardProps {
  sessionId: string;
  messageId: string;
  run: CouncilRun;
}

type View = "findings" | "blueprint" | "chat";

/** What several reviewers make of a plan, from the first that reads it to the hand-off. */
export function ReviewCouncilResultCard({ sessionId, messageId, run }: ReviewCouncilResultCardProps) {
  const { planTitle, version, status, findings, executiveBrief, legs, legResults } = run;
  const [view, setView] = useState<View>("findings");
  // Session and message together tell the parts below which message the run belongs to.
  const place = { sessionId, messageId };
  // With three reviewers and one result, a running council already shows ring and findings, while
  // isOver stays false. A run that ended without any result shows just its reviewers and the pill.
  const hasResults = legResults.length > 0;
  const isOver = hasResults && status !== "running";

  // The hand-off form needs a projectPath besides a finished run, as not every run has one.
  return (
    <Card tone={toneOf(run)} title={`Review of ${planTitle}`} aside={<Pill tone={toneOf(run)}>{wordsFor(run)}</Pill>}>
      <div className="mt-2 flex flex-col gap-3">
        <CouncilLegs legs={legs} />
        {hasResults && (
          <>
            <div className="flex items-start gap-3">
              <ReadinessRing run={run} />
              <div className="min-w-0 flex-1">
                <ReviewerText markdown={executiveBrief} />
              </div>
            </div>
            <SegmentedControl<View>
              label={`Review v${version}`}
              options={[
                { value: "findings", label: `Findings ${findings.length}` },
                { value: "blueprint", label: "Blueprint" },
                ...(isOver ? [{ value: "chat" as const, label: "Ask a reviewer" }] : []),
              ]}
              value={view}
              onChange={setView}
            />
            {view === "findings" && <CouncilFindings place={place} run={run} />}
            {view === "blueprint" && <CouncilBlueprint run={run} />}
          </>
        )}
        {isOver && (
          <>
            {/* What the owner has typed stays while he looks a finding up. */}
            <Activity mode={view === "chat" ? "visible" : "hidden"}>
              <ReviewerChat place={place} run={run} />
            </Activity>
            <WorkInFindings place={place} run={run} />
            {run.projectPath && <HandoffForm place={place} run={run} />}
          </>
        )}
      </div>
    </Card>
  );
}

/**
 * Running goes before the results, so the colour doesn't follow a readiness that may still change.
 * A run that ended with no result stays neutral.
 */
function toneOf(run: CouncilRun): Tone {
  if (run.status === "running") return "running";
  return run.legResults.length > 0 ? readinessOf(run).tone : "neutral";
}

/**
 * The order of the cases matters. A running council with one result of three reads “1 of 3 done”,
 * not its verdict. A cancelled one reads “Stopped” even if some results came in, though its tone
 * still follows their readiness.
 */
function wordsFor({ status, verdict, legs, legResults }: CouncilRun): string {
  if (status === "running") return `${legResults.length} of ${legs.length} done`;
  if (status === "cancelled") return "Stopped";
  return legResults.length > 0 ? verdict : "No answer";
}
