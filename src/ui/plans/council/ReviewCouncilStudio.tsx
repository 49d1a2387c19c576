/*
 * Lets the owner choose who reviews his plans and shows what the next review would cost.
 * useCouncilSeats supplies the settings, the preferences and the targets that would take part; the
 * catalogue adds the seats that could be chosen. Changes made here go into councilPrefs, from
 * where they come back through that hook. Starting the review is left to the caller's onReview.
 */
import { X } from "lucide-react";
import type { PlanKey } from "#common/plans/plan-record.ts";
import type { CouncilTarget } from "#plans/council/council-types.ts";
import { estimateCouncilCost } from "#plans/council/targets/council-cost.ts";
import { councilPrefs } from "#plans/council/targets/council-prefs.ts";
import { listCouncilTargetCatalogue } from "#plans/council/targets/council-targets.ts";
import { webAiTargets } from "#plans/council/targets/seat-sources.ts";
import { findFetchedPlan } from "#plans/store/fetch-plan.ts";
import { headOf } from "#plans/store/plan-revision.ts";
import { isLocalOnly } from "#settings/chosen-model.ts";
import { Button } from "../../kit/controls/Button.tsx";
import { IconButton } from "../../kit/controls/IconButton.tsx";
import { SegmentedControl } from "../../kit/fields/SegmentedControl.tsx";
import { Switch } from "../../kit/fields/Switch.tsx";
import { Fold } from "../../kit/layout/Fold.tsx";
import { LocalSeats } from "./studio/LocalSeats.tsx";
import { OwnServers } from "./studio/OwnServers.tsx";
import { ProviderSeats } from "./studio/ProviderSeats.tsx";
import { ReviewRules } from "./studio/ReviewRules.tsx";
import { SeatCard } from "./studio/SeatCard.tsx";
import { useCouncilSeats } from "./use-council-seats.ts";

/**
 * The plan's key serves just to find its text for the estimate; neither callback is given
 * anything.
 */
interface ReviewCouncilStudioProps {
  plan: PlanKey;
  onReview: () => void;
  onClose: () => void;
}

/** What is taken for a plan whose text isn't at hand. */
const usualPlanLength = 12_000;

/** Who reviews the plans: models on the owner's machines, with his keys, or in his accounts at AI chats. */
export function ReviewCouncilStudio({ plan, onReview, onClose }: ReviewCouncilStudioProps) {
  const { settings, prefs, targets } = useCouncilSeats();
  // A seat's place among the others also decides what it looks at.
  const asSeated = (seat: CouncilTarget) => targets.find(({ id }) => id === seat.id) ?? seat;
  // The catalogue has more seats than take part. Those that do are swapped for their entry in
  // targets, matched by id, and the rest stay as listed.
  const seats = listCouncilTargetCatalogue(settings, prefs).map(asSeated);
  // The usual length steps in when the plan isn't fetched or has no head. An empty text counts as
  // 0, since the fallback replaces only a missing value.
  const planChars = headOf(findFetchedPlan(plan.planId, plan.companyEntityId))?.markdown.length ?? usualPlanLength;
  // The estimate covers targets alone, so a seat that is listed but not taking part adds nothing
  // to the price.
  const { summaryLine, totalUsd } = estimateCouncilCost({ planChars, targets });
  // Hides the seats with his keys and the web chats. The local seats and his own servers stay.
  const isPrivate = isLocalOnly(settings);
  // Targets can be filled although none of them was chosen, and the footer then says that this
  // holds as long as he chooses nobody. A chosen id that is no longer among the targets doesn't
  // count.
  const isChosen = targets.some(({ id }) => prefs.selectedTargetIds.includes(id));

  // Each change builds on the current preferences and replaces one field, so the mode and the
  // hand-off switch don't overwrite each other. Seats are sorted into their lists by backend or by
  // the “byok:” start of their id, while OwnServers gets all of them. In the footer, a total of 0
  // reads “free” and 0.0234 reads “about $0.023”. Without any target there is no review button, so
  // onReview can't be called for an empty council.
  return (
    <div className="flex flex-col gap-4">
      <header className="flex items-center gap-2">
        <h2 className="flex-1 font-semibold">Review Council Studio</h2>
        <IconButton icon={X} label="Close" size="small" onClick={onClose} />
      </header>
      <SegmentedControl
        label="Who reviews"
        options={[
          { value: "single", label: "One reviewer" },
          { value: "council", label: "Council" },
        ]}
        value={prefs.mode}
        onChange={(mode) => councilPrefs.update((current) => ({ ...current, mode }))}
      />
      <LocalSeats targets={seats.filter(({ backend }) => backend === "local_ollama")} />
      {isPrivate ? (
        <p className="text-soft">Your settings keep everything on your own machines, so no cloud model reviews your plans.</p>
      ) : (
        <>
          <ProviderSeats targets={seats.filter(({ id }) => id.startsWith("byok:"))} planChars={planChars} />
          <Fold label="AI chats on the web">
            <p className="text-soft">The studio writes to your account there, in a tab of its own.</p>
            <ul className="flex flex-col gap-2">
              {webAiTargets.map(asSeated).map((target) => (
                <SeatCard key={target.id} target={target} kind="Web chat" badge="Your account · $0" />
              ))}
            </ul>
          </Fold>
        </>
      )}
      <Fold label="Your own servers">
        <OwnServers targets={seats} />
      </Fold>
      <ReviewRules />
      <Switch
        label="Send the IDE hand-off by itself"
        hint="Your coding program reads all findings as soon as a review is done."
        isOn={prefs.autoSendToIde}
        onChange={(autoSendToIde) => councilPrefs.update((current) => ({ ...current, autoSendToIde }))}
      />
      <footer className="sticky -bottom-3 z-2 -mx-3 -mb-3 flex items-center gap-3 border-t border-line bg-raised p-3 text-soft">
        {targets.length === 0 ? (
          "There is no reviewer yet."
        ) : (
          <>
            <p className="min-w-0 flex-1 wrap-anywhere">
              <span className="font-medium text-strong">Next review: {totalUsd === 0 ? "free" : `about $${totalUsd.toFixed(3)}`}</span>
              <span className="block">{isChosen ? summaryLine : `${summaryLine}, as long as you choose nobody`}</span>
            </p>
            <Button kind="primary" onClick={onReview}>Review now</Button>
          </>
        )}
      </footer>
    </div>
  );
}
