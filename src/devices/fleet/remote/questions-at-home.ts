/*
 * Holds one request open at the other studio, which answers when its open question is another than
 * the one shown here. Each answer closes the old question and may open a new one, and the owner's
 * decision goes back in a separate request. The loop ends with the signal or when the studio must
 * be paired again.
 */
import { z } from "zod";
import { openQuestionAnswerSchema, type OpenQuestion } from "#common/fleet/door-protocol.ts";
import type { FleetDevice } from "#common/fleet/fleet-device.ts";
import type { FleetCore, RemotePromptWork } from "../fleet-types.ts";
import { pauseUntilOnline } from "./pause-until-online.ts";
import { askPeer } from "./peer-calls.ts";

const askAgainMs = 3000;

/** Asks the owner here whatever the studio there asks him, until the signal ends. Whichever he answers counts. */
export async function followQuestionsAt(core: FleetCore, target: FleetDevice, onQuestion: NonNullable<RemotePromptWork["onQuestion"]>, signal: AbortSignal): Promise<void> {
  let shown = "";
  let over = new AbortController();
  signal.addEventListener("abort", () => over.abort());
  while (!signal.aborted) {
    const next = await askPeer(core, target, "open-question", openQuestionAnswerSchema, { body: { shown }, signal, isForDoor: true });
    over.abort();
    if (signal.aborted || (!next.ok && next.mustPair)) return;
    over = new AbortController();
    // A failed request has closed the question here, so forgetting its id lets the studio send the
    // same one again.
    shown = next.ok ? (next.value.question?.questionId ?? "") : "";
    if (next.ok && next.value.question) ask(next.value.question, over.signal);
    if (!next.ok) await pauseUntilOnline(askAgainMs, signal);
  }

  function ask({ questionId, text, asked }: OpenQuestion, ends: AbortSignal): void {
    void onQuestion(text, ends, asked).then((isApproved) => {
      if (!ends.aborted) void askPeer(core, target, "answer-question", z.unknown(), { body: { questionId, isApproved }, isForDoor: true });
    });
  }
}
