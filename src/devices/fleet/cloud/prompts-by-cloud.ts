/*
 * Runs prompts between two devices through the gateway, in both directions. The asking side sends
 * execute_prompt and waits with a listener under the prompt's id; prompt_reply commands feed that
 * listener until the follower has the whole reply. The side that is asked starts the prompt and
 * sends each line back as a command. Both keep the id in cloudPrompts meanwhile, which makes
 * lookForCommands look every four seconds.
 */
import { z } from "zod";
import { promptLineSchema, promptStopSchema, questionAnswerSchema, type PromptLine, type PromptRequest } from "#common/fleet/door-protocol.ts";
import type { FleetDevice } from "#common/fleet/fleet-device.ts";
import type { FleetCore, RemotePromptWork } from "../fleet-types.ts";
import { answerQuestion, beginPrompt, stopPrompt } from "../remote/incoming-prompts.ts";
import { promptFollower } from "../remote/prompt-follower.ts";
import type { FleetCommand } from "./fleet-command.ts";
import { askFleetGateway, sendCloudCommand } from "./gateway-calls.ts";

const longestWaitMs = 10 * 60_000;
/**
 * A line of the prompt together with the id of the prompt it belongs to.
 */
const replySchema = z.object({ requestId: z.string() }).and(promptLineSchema);

/** What waits here for the lines of its prompt, by the prompt's id. */
const listeners = new Map<string, (line: PromptLine) => void>();

/**
 * The id is taken out before it is added, so it stands in the list at most once, and closing it
 * twice does no harm.
 */
function noteOpen(core: FleetCore, id: string, isOpen: boolean): void {
  core.update(({ cloudPrompts }) => ({ cloudPrompts: [...cloudPrompts.filter((other) => other !== id), ...(isOpen ? [id] : [])] }));
}

/** Has a device run a prompt that no door leads to. It finds it with its next look at the gateway. */
export async function sendPromptByCloud(core: FleetCore, target: FleetDevice, asked: PromptRequest, work: RemotePromptWork): Promise<string> {
  // The id travels as requestId, the name under which the replies bring it back.
  const { promptId, ...payload } = asked;
  const { signal, onDetour } = work;
  const tell = (commandType: string, told: object) => sendCloudCommand(core, target.id, commandType, told);
  const follower = promptFollower(work, (answer) => void tell("answer_question", answer));
  // Aborted in the finally block, which clears the timer and takes the listener off the caller's
  // signal.
  const over = new AbortController();
  noteOpen(core, promptId, true);
  try {
    return await new Promise<string>((resolve, reject) => {
      const stop = (reason: string) => {
        // The caller is freed at once and doesn't wait for the other device to hear of the stop.
        // Lines that come later change nothing, as a promise settles once.
        reject(new Error(reason));
        void tell("stop_prompt", { promptId });
      };
      const timer = setTimeout(() => stop("It gave no answer for ten minutes. Is the studio open there?"), longestWaitMs);
      over.signal.addEventListener("abort", () => clearTimeout(timer));
      signal?.addEventListener("abort", () => stop("It was stopped."), { signal: over.signal });
      listeners.set(promptId, (line) => {
        try {
          const reply = follower.take(line);
          if (reply !== null) resolve(reply);
        } catch (error) {
          reject(error as Error);
        }
      });
      void tell("execute_prompt", { requestId: promptId, ...payload }).then((isQueued) => {
        // The answer or a stop may come before the gateway has confirmed the command. Then the
        // listener is gone, and the detour is no longer worth telling.
        if (isQueued && listeners.has(promptId)) onDetour?.();
        if (!isQueued) reject(new Error("Neither your network nor the cloud leads to it at the moment."));
      });
    });
  } finally {
    over.abort();
    follower.end();
    listeners.delete(promptId);
    noteOpen(core, promptId, false);
  }
}

/** What devices tell each other about a prompt that goes by the cloud, by the command's type. */
export const promptCommands: Partial<Record<string, (core: FleetCore, command: FleetCommand) => void>> = {
  execute_prompt(core, { id, payload, fromDeviceId, fromDeviceName = "Remote Vyra Bot" }) {
    if (!payload["prompt"]) return;
    const requestId = typeof payload["requestId"] === "string" ? payload["requestId"] : id;
    // Open on this side too, so that a stop or the answer to a question is fetched soon.
    noteOpen(core, requestId, true);
    beginPrompt({ id: fromDeviceId ?? "cloud", name: fromDeviceName }, { ...payload, promptId: requestId }, (line) => {
      if (fromDeviceId) void sendCloudCommand(core, fromDeviceId, "prompt_reply", { requestId, ...line });
      // Other lines leave the prompt open; these two end it and also complete the command at the
      // gateway.
      if (line.type !== "done" && line.type !== "failed") return;
      noteOpen(core, requestId, false);
      const { type: _, ...result } = line;
      void askFleetGateway(core, "command-reply", { commandId: id, status: "completed", result });
    });
  },
  prompt_reply(_core, { payload }) {
    const { data: line } = replySchema.safeParse(payload);
    // A line that comes after the end finds no listener and is dropped.
    if (line) listeners.get(line.requestId)?.(line);
  },
  // "cloud" is also what execute_prompt falls back on, so a sender without an id has the same one
  // when it starts and when it stops.
  stop_prompt(_core, { payload, fromDeviceId = "cloud" }) {
    const { data } = promptStopSchema.safeParse(payload);
    if (data) stopPrompt({ id: fromDeviceId, name: "" }, data.promptId);
  },
  answer_question(_core, { payload, fromDeviceId = "cloud" }) {
    const { data } = questionAnswerSchema.safeParse(payload);
    if (data) answerQuestion({ id: fromDeviceId, name: "" }, data.questionId, data.isApproved);
  },
};
