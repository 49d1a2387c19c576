/*
 * Lists the findings of a run, each with a checkbox that says whether the owner keeps it. What is
 * stored is the opposite, the ids he rejects, so a finding nobody has touched counts as kept. A
 * tick goes from the row up to the list, which writes it to the notes of this place; the row is
 * then drawn anew from those notes. A finding can also become a rule for later reviews, which is
 * stored apart from the run.
 */
import { ListPlus } from "lucide-react";
import type { CouncilFinding, CouncilRun } from "#plans/council/council-types.ts";
import { isReviewRule, reviewRules, setReviewRule } from "#plans/council/learning/living-checklist.ts";
import { Button } from "../../../kit/controls/Button.tsx";
import { Checkbox } from "../../../kit/fields/Checkbox.tsx";
import { useServiceState } from "../../../kit/hooks/use-service-state.ts";
import { Pill } from "../../../kit/signs/Pill.tsx";
import type { Tone } from "../../../kit/tone.ts";
import { ReviewerText } from "../../text/ReviewerText.tsx";
import { changeCouncilNotes, useCouncilNotes, type CouncilPlace } from "./council-notes.ts";

interface CouncilFindingsProps {
  place: CouncilPlace;
  run: CouncilRun;
}

/**
 * Severity has no colors of its own and borrows the kit's tones, from "failed" for critical down
 * to "neutral" for low.
 */
const severityTones: Record<CouncilFinding["severity"], Tone> = { critical: "failed", high: "waiting", medium: "running", low: "neutral" };

/** What the reviewers hold against the plan. The owner keeps what he agrees with. */
export function CouncilFindings({ place, run: { findings } }: CouncilFindingsProps) {
  const { rejectedFindingIds } = useCouncilNotes(place);

  function keep(id: string, isKept: boolean) {
    // Works on the notes handed to the callback and not on those of the last render, so two quick
    // ticks don't undo each other.
    changeCouncilNotes(place, (notes) => {
      // The id is taken out first in both cases, so it can't be listed twice. With ["b"] stored,
      // rejecting "a" gives ["b", "a"], and keeping "b" gives an empty list.
      const others = notes.rejectedFindingIds.filter((other) => other !== id);
      return { rejectedFindingIds: isKept ? others : [...others, id] };
    });
  }

  if (findings.length === 0) return <p className="text-soft">The reviewers found nothing that stands in the way.</p>;
  return (
    <ul className="flex flex-col divide-y divide-line">
      {findings.map((finding) => (
        <Finding
          key={finding.id}
          finding={finding}
          isKept={!rejectedFindingIds.includes(finding.id)}
          onKeep={(isKept) => keep(finding.id, isKept)}
        />
      ))}
    </ul>
  );
}

interface FindingProps {
  finding: CouncilFinding;
  isKept: boolean;
  onKeep: (isKept: boolean) => void;
}

/**
 * A rejected finding is only dimmed and keeps its checkbox, so the owner can take it back. The
 * label drops leading heading marks: "## Storage" reads "Storage".
 */
function Finding({ finding, isKept, onKeep }: FindingProps) {
  const { severity, agreementRatioLabel, sectionRef, trap, concreteFix } = finding;
  return (
    <li className="flex flex-col gap-1 py-2.5 first:pt-0 last:pb-0">
      <div className="flex flex-wrap items-center gap-x-2">
        <span className="min-w-0 flex-1 font-medium wrap-anywhere text-strong">
          <Checkbox label={sectionRef.replace(/^#+\s*/, "")} isChecked={isKept} onChange={onKeep} />
        </span>
        <Pill tone={severityTones[severity]}>{severity}</Pill>
        <span className="text-label">{agreementRatioLabel}</span>
      </div>
      <div className={`flex flex-col gap-1 pl-6 wrap-anywhere ${isKept ? "" : "opacity-50"}`}>
        <p>{trap}</p>
        <p>
          <span className="font-medium text-strong">Fix: </span>
          {concreteFix}
        </p>
        <Details finding={finding} />
      </div>
    </li>
  );
}

function Details({ finding: { trap, whyItBreaks, verificationStep, disagreementNote, codeOrSpecSnippet } }: { finding: CouncilFinding }) {
  // Parts without text fall away. A snippet that brings its own code fence is passed on as it is,
  // because a second fence around it would end at the inner one.
  const text = [
    whyItBreaks && `**Why it breaks:** ${whyItBreaks}`,
    verificationStep && `**How to check it:** ${verificationStep}`,
    disagreementNote && `**Others see it differently:** ${disagreementNote}`,
    codeOrSpecSnippet && (codeOrSpecSnippet.includes("```") ? codeOrSpecSnippet : `\`\`\`\n${codeOrSpecSnippet}\n\`\`\``),
  ].filter(Boolean).join("\n\n");
  return (
    <details>
      <summary className="w-fit cursor-pointer text-label hover:text-strong">Details</summary>
      <div className="flex flex-col gap-1 pt-2">
        {text && <ReviewerText markdown={text} />}
        <ReviewRuleButton trap={trap} />
      </div>
    </details>
  );
}

/** What went wrong in one plan may go wrong in the next. */
function ReviewRuleButton({ trap }: { trap: string }) {
  // A rule is known by the text of its trap, not by the finding's id, so the same trap in another
  // run shows as pressed too. Pressing again takes the rule back.
  const isRule = useServiceState(reviewRules, () => isReviewRule(trap));
  return (
    <Button
      kind="quiet"
      size="small"
      icon={ListPlus}
      className="-ml-2 self-start aria-pressed:text-accent"
      aria-pressed={isRule}
      onClick={() => setReviewRule(trap, !isRule)}
    >
      {isRule ? "Every review looks for this" : "Look for this in every review"}
    </Button>
  );
}
