/*
 * Lists the review rules in force in a fold whose label counts them, with a button on each to
 * switch it off. The list follows the rule store, so nothing is kept here.
 */
import { X } from "lucide-react";
import { reviewRules, rulesInForce, setReviewRule } from "#plans/council/learning/living-checklist.ts";
import { IconButton } from "../../../kit/controls/IconButton.tsx";
import { useServiceState } from "../../../kit/hooks/use-service-state.ts";
import { Fold } from "../../../kit/layout/Fold.tsx";

/** What the owner has once found worth looking for, whichever review it came from. */
export function ReviewRules() {
  const rules = useServiceState(reviewRules, rulesInForce);
  // Without rules the whole fold is left out. Switching off goes by the rule's text; its id serves
  // only as the list key.
  if (rules.length === 0) return null;
  return (
    <Fold label={`Every review looks for (${rules.length})`}>
      <ul className="flex flex-col gap-1">
        {rules.map(({ id, ruleText }) => (
          <li key={id} className="flex items-start gap-2">
            <span className="min-w-0 flex-1 wrap-anywhere">{ruleText}</span>
            <IconButton icon={X} label={`No longer look for “${ruleText}”`} size="small" onClick={() => setReviewRule(ruleText, false)} />
          </li>
        ))}
      </ul>
    </Fold>
  );
}
