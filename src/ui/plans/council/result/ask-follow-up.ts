/*
 * Puts a question about a council run to one of its reviewers and records the exchange in the
 * notes of the run's message. The question is noted first, then the answer, a refusal or a failure
 * as a second entry. While it waits, an abort controller stands in `running` under the message id,
 * which both blocks a second question there and lets others see that one is open. Pinned answers
 * can later be turned into texts, each with the question that led to it.
 */
import { reasonOf } from "#common/text/reason-of.ts";
import type { ThinkingLevel } from "#models/clients/thinking-level.ts";
import type { CouncilRun, ReviewFollowUpMessage } from "#plans/council/council-types.ts";
import { keptFindings } from "#plans/council/kept-findings.ts";
import { askCouncilReviewerFollowUp } from "#plans/council/seats/reviewer-follow-up.ts";
import { beginReviewWork } from "#plans/reviews/running-work.ts";
import { observable, type Observable } from "#platform/state/observable.ts";
import { loadSettings } from "#settings/settings-store.ts";
import { changeCouncilNotes, getCouncilNotes, type CouncilPlace } from "./council-notes.ts";

interface FollowUpChoice {
  targetId?: string;
  level?: ThinkingLevel;
}

/**
 * A finished question leaves its key behind with the value undefined, so test the value and not
 * whether the key exists.
 */
type RunningFollowUps = Readonly<Record<string, AbortController | undefined>>;
const running = observable<RunningFollowUps>({});
/** The questions that wait for their answer, by the message of their run. They go on while the owner looks at something else. */
export const runningFollowUps: Observable<RunningFollowUps> = running;

/** Puts the owner's question to a reviewer of the run, one at a time; question and answer stay with the run. */
export async function askFollowUp(
  place: CouncilPlace, run: CouncilRun, question: string, { targetId, level }: FollowUpChoice,
): Promise<void> {
  const { messageId } = place;
  // There is no await between this check and the entry below, so two quick calls can't both pass.
  // The second returns silently and its question isn't noted.
  if (running.getState()[messageId]) return;
  const controller = new AbortController();
  running.update((others) => ({ ...others, [messageId]: controller }));
  // Read before the question is appended, so the history holds earlier messages only and the new
  // question isn't sent twice.
  const notes = getCouncilNotes(place);
  const settings = loadSettings();
  const work = beginReviewWork(controller.signal);
  append(place, { id: `rfu_u_${Date.now()}`, role: "user", content: question, timestamp: Date.now() });
  try {
    const { ok, answerMarkdown, reviewerLabel, modelId, durationMs, error = "Unknown error" } = await askCouncilReviewerFollowUp({
      run,
      question,
      history: notes.followUps.filter((message) => !message.error),
      checkedFindingIds: keptFindings(run, notes).map(({ id }) => id),
      preferredTargetId: targetId,
      thinkingLevelOverride: level,
      settings,
      privacyModeEnabled: settings.privacyModeLocalOnly,
      signal: work.signal,
    });
    // A reviewer that can't be reached comes back with `ok` false rather than as an exception. The
    // default text for `error` also applies on success, so the field is added only on failure;
    // otherwise a good answer would count as an error and drop out of the next history.
    append(place, {
      id: `rfu_a_${Date.now()}`,
      role: "assistant",
      content: ok ? answerMarkdown : `Could not reach **${reviewerLabel}**: ${error}`,
      reviewerLabel,
      modelId,
      durationMs,
      timestamp: Date.now(),
      ...(!ok && { error }),
    });
  } catch (failure) {
    const error = reasonOf(failure, "Unexpected error");
    append(place, {
      id: `rfu_e_${Date.now()}`, role: "assistant", content: `Reviewer follow-up failed: ${error}`, timestamp: Date.now(), error,
    });
  } finally {
    // This runs after an answer, a refusal or an exception. Without it the message would stay
    // blocked for further questions.
    work.end();
    running.update((others) => ({ ...others, [messageId]: undefined }));
  }
}

/** One text for each pinned answer, with the question before it. */
export function pinnedNotesOf(followUps: readonly ReviewFollowUpMessage[]): string[] {
  // Works on the full list and drops unpinned entries by returning an empty array, because `index`
  // must still point into `followUps` when the question is looked up.
  return followUps.flatMap((answer, index) => {
    if (!answer.pinnedToHandoff) return [];
    const question = questionBefore(followUps, index);
    return `**Owner:** ${question ?? ""}\n\n**${answer.reviewerLabel ?? "Review Agent"}:** ${answer.content}`;
  });
}

export function questionBefore(followUps: readonly ReviewFollowUpMessage[], index: number): string | undefined {
  // In a list of question, answer, answer, index 2 finds the question at 0. The result is
  // undefined when no question comes before.
  return followUps.slice(0, index).findLast(({ role }) => role === "user")?.content;
}

function append(place: CouncilPlace, message: ReviewFollowUpMessage): void {
  // Adds to the list as it stands now, not to the notes that `askFollowUp` read at its start, so
  // changes made during the wait are kept.
  changeCouncilNotes(place, ({ followUps }) => ({ followUps: [...followUps, message] }));
}
