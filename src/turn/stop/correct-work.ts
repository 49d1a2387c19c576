import { z } from "zod";
import { withoutTypedText } from "#agent/browser/actions/approvals.ts";
import { dockedBrowserAgent } from "#agent/browser/core/docked-browser-agent.ts";
import { jsonInReply } from "#common/text/json-in-reply.ts";
import { middleCut } from "#common/text/middle-cut.ts";
import { loadSettings } from "#settings/settings-store.ts";
import { quickModel } from "../routing/ready-model.ts";
import { isTypedPrompt } from "../send-chat-options.ts";
import type { TurnRun } from "../turn-run.ts";
import { getRunningTurn, waitingIdOf } from "../turn-slot.ts";
import { haltTurn } from "./halt-turn.ts";

const systemPrompt = `An assistant is at work on a task for its owner, and he has just written another message. Is that about how the task at work goes on?
Answer with one JSON object: {"now": true} if he stops the task, calls it off, says that something about it is wrong, changes, adds or forbids a part of it, or answers what it asks him; otherwise {"now": false}, as for another task, a question, thanks, or what he wants once it is done. If in doubt: {"now": false}.`;

const answerSchema = z.object({ now: z.boolean() });

/**
 * Nobody knows all words for "not like that". Where none of the known ones stands in a prompt that waits for work in its own chat, a quick
 * model reads it, and what corrects that work takes its place.
 */
export async function takePlaceOfWhatItCorrects(run: TurnRun): Promise<void> {
  const atWork = getRunningTurn();
  const ask = quickModel(loadSettings());
  if (!ask || atWork?.sessionId !== run.sessionId || !run.ownersWords || !isTypedPrompt(run.options)) return;
  const shown = (text: string) => JSON.stringify(middleCut(text, { head: 1000, tail: 500 }));
  // "Yes, send the letter" is no plain yes to a card, and would wait behind it for ever.
  const { pendingApproval } = dockedBrowserAgent.getState();
  // Of what is in the page, another provider needn't know more than the button.
  const [step = ""] = pendingApproval ? withoutTypedText(pendingApproval.action, pendingApproval.description).split("\n", 1) : [];
  // "Which IBAN is that?" would wait for the very answer that depends on it.
  const asks = step && `\n\nIt asks whether it may do this: ${shown(step)}\nIf he wants to know something about that, the answer is {"now": true} as well.`;
  const userPrompt = `The task at work: ${shown(atWork.goal)}${asks}\n\nHis message: ${shown(run.ownersWords)}`;
  const reply = await ask({ systemPrompt, userPrompt, signal: run.options.signal }).catch(() => null);
  const isMeantNow = answerSchema.safeParse(jsonInReply(reply ?? "")).data?.now;
  const next = waitingIdOf(run);
  if (isMeantNow && next && getRunningTurn() === atWork) haltTurn("user_typed_hard_stop", { typed: run.ownersWords, next });
}
