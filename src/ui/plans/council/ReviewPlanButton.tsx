/*
 * Draws a split control for having a plan judged: the main half starts the review, the chevron
 * half opens a popover with the council's settings. Both the main button and the studio inside the
 * popover call the same function, so there is one path to a run. That path resolves the chosen
 * targets, gets the plan's text and sends it all in a window event. Without a target it stops
 * early and shows the studio instead.
 */
import { ChevronDown, ChevronUp, Scale } from "lucide-react";
import { useState } from "react";
import type { PlanSummary } from "#common/plans/plan-record.ts";
import { resolveCouncilTargets } from "#plans/council/targets/council-targets.ts";
import { fetchPlanArtifact } from "#plans/store/fetch-plan.ts";
import { headOf } from "#plans/store/plan-revision.ts";
import { sendWindowEvent } from "#platform/windows/window-events.ts";
import { showNewestMessage } from "../../chat/panel/message-to-show.ts";
import { Button } from "../../kit/controls/Button.tsx";
import { IconButton } from "../../kit/controls/IconButton.tsx";
import { Popover } from "../../kit/overlays/Popover.tsx";
import { Tooltip } from "../../kit/overlays/Tooltip.tsx";
import { ReviewCouncilStudio } from "./ReviewCouncilStudio.tsx";
import { useCouncilSeats } from "./use-council-seats.ts";

interface ReviewPlanButtonProps {
  plan: Pick<PlanSummary, "planId" | "companyEntityId" | "title" | "topBullets">;
  isCompact?: boolean;
  label?: string;
  /** The reviewers are on their way: they answer in the chat. */
  onStart?: () => void;
}

/** Has the reviewers judge a plan. Its second part chooses who they are. */
export function ReviewPlanButton({ plan, isCompact = false, label = "Review Plan", onStart }: ReviewPlanButtonProps) {
  const [isStudioOpen, setIsStudioOpen] = useState(false);
  const { tooltip } = useCouncilSeats();
  const size = isCompact ? "small" : "normal";

  async function review() {
    // Resolved at each click and not during render, so a reviewer chosen in the studio a moment
    // ago already counts.
    const { targets, prefs: { autoSendToIde } } = resolveCouncilTargets();
    // Works both ways: with no target the studio opens, and with at least one it closes, which
    // matters when the call came from inside it.
    setIsStudioOpen(targets.length === 0);
    if (targets.length === 0) return;
    const { planId: planSlug, companyEntityId, title: planTitle, topBullets } = plan;
    // Where no head revision is found, title and bullets stand in: "Tea" with "Boil water" becomes
    // "# Tea", a blank line and "- Boil water". A fetch that rejects ends the function here,
    // before the event and onStart.
    const planMarkdown = headOf(await fetchPlanArtifact(planSlug, companyEntityId))?.markdown
      ?? [`# ${planTitle}`, "", ...topBullets.map((bullet) => `- ${bullet}`)].join("\n");
    sendWindowEvent("daravor-run-plan-review-council", { planSlug, companyEntityId, planTitle, planMarkdown, targets, autoSendToIde });
    showNewestMessage();
    onStart?.();
  }

  return (
    <span className="inline-flex">
      <Tooltip text={tooltip}>
        <Button icon={Scale} size={size} onClick={review} className="rounded-r-none">
          {label}
        </Button>
      </Tooltip>
      <Popover
        label="Review Council Studio"
        align="end"
        size="wide"
        isOpen={isStudioOpen}
        onOpenChange={setIsStudioOpen}
        trigger={
          <IconButton
            icon={isStudioOpen ? ChevronUp : ChevronDown}
            label={
              isStudioOpen
                ? "Hide Review Council Studio settings"
                : "Open Review Council Studio settings (models, API keys, reasoning)"
            }
            aria-label="Toggle Review Council Studio settings"
            kind="secondary"
            size={size}
            className="-ml-px rounded-l-none"
          />
        }
      >
        <ReviewCouncilStudio plan={plan} onReview={review} onClose={() => setIsStudioOpen(false)} />
      </Popover>
    </span>
  );
}
