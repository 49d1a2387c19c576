/*
 * Lets the owner question the reviewers about a finished review and shows the talk so far. The
 * messages live in the council notes and the running question in a store of its own, so both
 * outlast this component. Asking hands the text to askFollowUp and doesn't wait for it; the answer
 * appears when the notes change. From here an answer can also be pinned for the handoff, and a
 * question without a good answer asked again.
 */
import { Pin } from "lucide-react";
import { useEffect, useRef, useState } from "react";
import type { ThinkingLevel } from "#models/clients/thinking-level.ts";
import type { CouncilRun, ReviewFollowUpMessage } from "#plans/council/council-types.ts";
import { Button } from "../../../kit/controls/Button.tsx";
import { Form, submitOnEnter } from "../../../kit/fields/Form.tsx";
import { Select } from "../../../kit/fields/Select.tsx";
import { TextArea } from "../../../kit/fields/TextArea.tsx";
import { useServiceState } from "../../../kit/hooks/use-service-state.ts";
import { Spinner } from "../../../kit/signs/Spinner.tsx";
import { ReviewerText } from "../../text/ReviewerText.tsx";
import { levelOptions } from "../council-words.ts";
import { askFollowUp, questionBefore, runningFollowUps } from "./ask-follow-up.ts";
import { changeCouncilNotes, useCouncilNotes, type CouncilPlace } from "./council-notes.ts";

interface ReviewerChatProps {
  place: CouncilPlace;
  run: CouncilRun;
}

/**
 * The short name goes on the list and the full sentence becomes its hint, as in "Medium reasoning"
 * with "Each main path once".
 */
const levels = levelOptions.map(({ value, label, short }) => ({ value, label: `${short} reasoning`, hint: label }));

/** Questions about the review, to whoever took part in it. */
export function ReviewerChat({ place, run }: ReviewerChatProps) {
  const { followUps } = useCouncilNotes(place);
  // Only a leg that is done can be asked, so failed, skipped and cancelled ones are missing from
  // the choice.
  const answered = run.legs.filter(({ status }) => status === "done");
  // The first finished reviewer is taken once, when the component mounts. With none finished it
  // stays undefined, and the field shows no choice.
  const [targetId, setTargetId] = useState(answered[0]?.targetId);
  const [level, setLevel] = useState<ThinkingLevel>("medium");
  const [typed, setTyped] = useState("");
  // Looked up by message, so a question running for another review doesn't block this one. After
  // closing and reopening, it is found again and can still be cancelled.
  const running = useServiceState(runningFollowUps, (questions) => questions[place.messageId]);
  const isBusy = running !== undefined;
  const end = useScrollToNews(followUps.length);

  function ask(question: string, isRetry = false) {
    const text = question.trim();
    // Guards each way in, the form as well as "Retry": blank text is dropped, and so is a question
    // asked while another runs.
    if (!text || isBusy) return;
    // A retry takes its text from the list, so what the owner is typing in the meantime is left
    // alone.
    if (!isRetry) setTyped("");
    // Reviewer and level are those selected now, which lets a retry go to another reviewer than
    // the first attempt.
    void askFollowUp(place, run, text, { targetId, level });
  }

  return (
    <div className="flex flex-col gap-3">
      {followUps.length === 0 && <p className="text-soft">Ask a reviewer what a finding means, or what he would do instead.</p>}
      {followUps.map((message, index) => (
        <FollowUp
          key={message.id}
          message={message}
          isBusy={isBusy}
          question={questionToRepeat(followUps, index)}
          onRetry={(question) => ask(question, true)}
          onPin={() => changeCouncilNotes(place, (notes) => ({
            followUps: notes.followUps.map((one) => (one.id === message.id ? { ...one, pinnedToHandoff: !one.pinnedToHandoff } : one)),
          }))}
        />
      ))}
      {isBusy && (
        <p className="flex items-center gap-2 text-soft">
          <Spinner label="" />
          <span className="flex-1">The reviewer is thinking…</span>
          <Button size="small" onClick={() => running.abort()}>Cancel</Button>
        </p>
      )}
      <Form ref={end} className="flex flex-col gap-2" onSubmit={() => ask(typed)}>
        <div className="flex items-end gap-2">
          <TextArea
            aria-label="Question to a reviewer"
            placeholder="Ask a reviewer…"
            rows={1}
            value={typed}
            onChange={setTyped}
            onKeyDown={submitOnEnter}
          />
          <Button type="submit" disabled={!typed.trim() || isBusy}>Ask</Button>
        </div>
        <div className="flex flex-wrap gap-2">
          <Select
            label="Reviewer"
            options={answered.map(({ targetId: value, label }) => ({ value, label }))}
            value={targetId ?? null}
            onChange={setTargetId}
          />
          <Select label="Reasoning" options={levels} value={level} onChange={setLevel} />
        </div>
      </Form>
    </div>
  );
}

/** That of an answer that failed, or one that got none because the studio was closed. */
function questionToRepeat(followUps: readonly ReviewFollowUpMessage[], index: number): string | undefined {
  // An index outside the list yields an empty object, and with it no question.
  const { role, error, content } = followUps[index] ?? {};
  // A question counts as unanswered only at the very end. In a list of just "Why?" it is returned;
  // once an answer follows, it isn't.
  if (role === "user") return index === followUps.length - 1 ? content : undefined;
  // For an answer that failed, this is the question that led to it. A good answer has no error, so
  // nothing is offered for repeating.
  return error && questionBefore(followUps, index);
}

interface FollowUpProps {
  message: ReviewFollowUpMessage;
  isBusy: boolean;
  /** For "Retry". */
  question: string | undefined;
  /**
   * Gets the question as text, so the row needn't know where in the list it came from.
   */
  onRetry: (question: string) => void;
  onPin: () => void;
}

/**
 * While a question runs, the owner's own last entry hides its "Retry", as it may be the one being
 * answered; below a failed answer the button stays but is disabled. Only answers without an error
 * can be pinned.
 */
function FollowUp({ message, isBusy, question, onRetry, onPin }: FollowUpProps) {
  const { role, content, reviewerLabel = "Review Agent", durationMs, error, pinnedToHandoff = false } = message;
  // Milliseconds become seconds with one decimal, so 5400 reads "5.4s". A missing duration leaves
  // the label bare.
  const time = durationMs === undefined ? "" : ` · ${(durationMs / 1000).toFixed(1)}s`;
  return (
    <article data-tone={error ? "failed" : "neutral"} className="flex flex-col gap-1 border-l-2 border-tone/40 pl-3">
      <h4 className="text-label font-medium text-tone">{role === "user" ? "You" : `${reviewerLabel}${time}`}</h4>
      {role === "user" ? <p className="whitespace-pre-wrap wrap-anywhere text-strong">{content}</p> : <ReviewerText markdown={content} />}
      {question && !(role === "user" && isBusy) && (
        <Button
          size="small"
          className="self-start"
          disabled={isBusy}
          title="Retry this question with the current model & depth"
          onClick={() => onRetry(question)}
        >
          Retry
        </Button>
      )}
      {role === "assistant" && !error && (
        <Button
          kind="quiet"
          size="small"
          icon={Pin}
          className="-ml-2 self-start aria-pressed:text-accent"
          aria-pressed={pinnedToHandoff}
          title="Attach this resolved answer to the filtered handoff file sent to your IDE"
          onClick={onPin}
        >
          {pinnedToHandoff ? "Pinned to IDE Handoff ✓" : "Add to IDE Handoff"}
        </Button>
      )}
    </article>
  );
}

/** Brings what has just been said into view, but not when the card opens. */
function useScrollToNews(count: number) {
  const end = useRef<HTMLFormElement>(null);
  // Starts with the number of messages at mount, so the first effect run finds no growth and the
  // page stays where it is.
  const shown = useRef(count);
  useEffect(() => {
    // Only a longer list scrolls: going from 3 to 4 does, a list that shrinks doesn't. "nearest"
    // moves the page no further than is needed to show the form.
    if (count > shown.current) end.current?.scrollIntoView({ behavior: "smooth", block: "nearest" });
    // Must come after the comparison, and runs for a shorter list too, so that the next message is
    // measured against the current length.
    shown.current = count;
  }, [count]);
  // The caller puts this ref on the form below the messages, so bringing it into view shows the
  // newest entry's end as well.
  return end;
}
