/*
 * Lets the user type a question, sends it to the chosen reviewer and offers a popover to choose
 * another one. Only one question is under way at a time, while the field stays free for typing the
 * next. The answer itself isn't shown here; this component only reports a question that couldn't
 * be started, and then gives its text back.
 */
import { ChevronDown, SendHorizontal } from "lucide-react";
import { useState } from "react";
import { reasonOf } from "#common/text/reason-of.ts";
import { askArchitect } from "#plans/reviews/ask-architect.ts";
import { currentSettings } from "#settings/settings-store.ts";
import { Button } from "../../kit/controls/Button.tsx";
import { IconButton } from "../../kit/controls/IconButton.tsx";
import { Form, submitOnEnter } from "../../kit/fields/Form.tsx";
import { TextArea } from "../../kit/fields/TextArea.tsx";
import { useServiceState } from "../../kit/hooks/use-service-state.ts";
import { Popover } from "../../kit/overlays/Popover.tsx";
import { describeReviewer } from "./reviewer/reviewer-options.ts";
import { ReviewerChoice } from "./reviewer/ReviewerChoice.tsx";

/** A question to whoever reviews. The answer is a review of its own. */
export function ArchitectQuestion() {
  const reviewer = useServiceState(currentSettings, describeReviewer);
  const [typed, setTyped] = useState("");
  const [isAsking, setIsAsking] = useState(false);
  const [error, setError] = useState<string | null>(null);

  async function ask() {
    const question = typed.trim();
    // The same conditions disable the button, but the form can also be submitted from the
    // keyboard. A question of spaces alone is trimmed to nothing and isn't sent.
    if (!question || isAsking) return;
    setIsAsking(true);
    setError(null);
    // Emptied before the wait, so that the next question can be typed while this one is being
    // answered.
    setTyped("");
    // A thrown error takes the shape of a refusal, so the lines below run in either case and
    // isAsking can't stay true after a failure.
    const answer = await askArchitect(question).catch((thrown: unknown) => ({ ok: false, reviewId: undefined, error: reasonOf(thrown) }));
    setIsAsking(false);
    // A review that has begun keeps the question, and tells by itself why it failed.
    if (answer.ok || answer.reviewId) return;
    setError(answer.error ?? "Failed to reach Senior Architect consultant.");
    // Needs the updater form, since typed still holds the old text in this closure. If the field
    // is empty, the failed question returns; if "And why?" was typed meanwhile, that stays.
    setTyped((newer) => newer || question);
  }

  return (
    <Form className="flex shrink-0 flex-col gap-1 border-t border-line p-3" onSubmit={ask}>
      {error && <p role="alert" className="text-failed">{error}</p>}
      <div className="flex items-end gap-1">
        <TextArea
          aria-label="Question to the reviewer"
          placeholder="Ask the reviewer…"
          rows={1}
          value={typed}
          onChange={setTyped}
          onKeyDown={submitOnEnter}
        />
        <IconButton
          type="submit"
          icon={SendHorizontal}
          label={isAsking ? "The reviewer is still answering" : "Ask"}
          disabled={!typed.trim() || isAsking}
        />
      </div>
      <Popover
        label="Reviewer"
        trigger={
          <Button kind="quiet" size="small" className="-ml-2 max-w-full self-start" aria-label={`Reviewer: ${reviewer}`}>
            <span className="truncate">{reviewer}</span>
            <ChevronDown aria-hidden />
          </Button>
        }
      >
        <ReviewerChoice />
      </Popover>
    </Form>
  );
}
