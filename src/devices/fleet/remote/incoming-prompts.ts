import { plansOfReplySchema, promptRequestSchema, type AskedThere, type PromptLine } from "#common/fleet/door-protocol.ts";
import { createId } from "#common/ids.ts";
import type { PeerRequest } from "#common/operations/fleet-operations.ts";
import { getShellBridge } from "#platform/shell/shell-bridge.ts";
import { sendWindowEvent } from "#platform/windows/window-events.ts";
import { chatOfDevice } from "./chat-names.ts";

type Tell = (line: PromptLine) => void;

interface IncomingPrompt {
  deviceId: string;
  /** Where its lines go, by the call at the door that waits for them, or "" by the cloud. None while the device is away, several with a window each. */
  listeners: Map<string, Tell>;
  stop: AbortController;
  questions: Map<string, { text: string; asked: AskedThere | undefined; end: (isApproved: boolean | null) => void }>;
  /** Kept for a while: a broken line may have swallowed it. */
  lastLine?: PromptLine;
}

/** A phone may be out of reach all day, and its owner waits for the answer. */
const keptMs = 24 * 3_600_000;
const stopped = "It was stopped.";

/** What other devices have this studio do, by what they call it: one can come by the door and by the cloud. */
const prompts = new Map<string, IncomingPrompt>();
/** A stop can overtake what it is meant for: by device and what it calls its prompt. */
const stoppedBefore = new Set<string>();

export function takePrompt({ requestId, device, body }: PeerRequest): void {
  beginPrompt(device, body, (line) => tellAtDoor(requestId, line), requestId);
}

/** A prompt that is known already goes on, and tells its lines here as well. */
export function beginPrompt(device: PeerRequest["device"], body: unknown, tell: Tell, requestId = ""): void {
  const refuse = (error: string) => tell({ type: "failed", error });
  const { data: asked } = promptRequestSchema.safeParse(body);
  if (!asked) return refuse("There is nothing to do in this message, or it is too large.");
  const id = asked.promptId;
  const known = prompts.get(id);
  if (known) return comeBack(known, device.id, tell, requestId);
  if (stoppedBefore.delete(`${device.id} ${id}`)) return refuse(stopped);
  if (asked.isResumed) return refuse("The studio was started anew meanwhile, and this ended with it.");

  const prompt: IncomingPrompt = { deviceId: device.id, listeners: new Map([[requestId, tell]]), stop: new AbortController(), questions: new Map() };
  prompts.set(id, prompt);
  sendWindowEvent("daravor-remote-fleet-prompt", {
    cloudCommandId: id, prompt: asked.prompt, ownersWords: asked.ownersWords, pasted: asked.pasted, attachments: asked.attachments ?? [], isPlanOnly: asked.isPlanOnly, asksFirst: asked.asksFirst, ...(asked.botId && { botId: asked.botId }), fromDevice: device.name,
    sessionId: chatOfDevice(device.id, asked.chatId), projectId: asked.projectId, signal: prompt.stop.signal, ask: (text, over, asked) => ask(prompt, { text, asked }, over),
  });
}

function comeBack(prompt: IncomingPrompt, deviceId: string, tell: Tell, requestId: string): void {
  prompt.deviceId = deviceId;
  prompt.listeners.set(requestId, tell);
  for (const [questionId, { text, asked }] of prompt.questions) tell({ type: "question", questionId, text, asked });
  if (prompt.lastLine) tell(prompt.lastLine);
}

function tellAll({ listeners }: IncomingPrompt, line: PromptLine): void {
  for (const tell of listeners.values()) tell(line);
}

/** The work goes on. */
export function noteGone(requestId: string): void {
  for (const { listeners } of prompts.values()) listeners.delete(requestId);
}

/** The device whose prompt has begun the turn with this signal: it hears on that line what the turn asks. */
export function deviceOfPrompt(signal: AbortSignal | undefined): string | undefined {
  return signal && [...prompts.values()].find(({ stop }) => stop.signal === signal)?.deviceId;
}

export function stopPrompt(device: PeerRequest["device"], promptId: string): void {
  const prompt = prompts.get(promptId);
  if (prompt?.deviceId === device.id) end(prompt, stopped);
  if (prompt) return;
  const early = `${device.id} ${promptId}`;
  stoppedBefore.add(early);
  setTimeout(() => stoppedBefore.delete(early), keptMs);
}

/** The owner has taken his computer back. */
export function stopPromptsOf(isMeant: (deviceId: string) => boolean): void {
  for (const prompt of prompts.values()) if (isMeant(prompt.deviceId)) end(prompt, "The owner took this computer back.");
}

function end(prompt: IncomingPrompt, error: string): void {
  if (prompt.lastLine) return;
  finish(prompt, { type: "failed", error });
  prompt.stop.abort();
}

/** Whether a reply belongs to a prompt that came through the door; then it is on its way. */
export function answerPeerPrompt(id: string, { reply, error, plans }: Readonly<Record<string, unknown>>): boolean {
  const prompt = prompts.get(id);
  if (!prompt) return false;
  if (!prompt.lastLine) finish(prompt, error ? { type: "failed", error: String(error) } : { type: "done", reply: String(reply ?? ""), plans: plansOfReplySchema.parse(plans) });
  return true;
}

function finish(prompt: IncomingPrompt, line: PromptLine): void {
  prompt.lastLine = line;
  tellAll(prompt, line);
  setTimeout(() => {
    for (const [id, known] of prompts) if (known === prompt) prompts.delete(id);
  }, keptMs);
}

/** False when the question is over. */
export function answerQuestion(device: PeerRequest["device"], questionId: string, isApproved: boolean): boolean {
  const prompt = [...prompts.values()].find(({ deviceId, questions }) => deviceId === device.id && questions.has(questionId));
  prompt?.questions.get(questionId)?.end(isApproved);
  return prompt !== undefined;
}

/** The question goes to the device that has sent the prompt. Null when it is answered elsewhere first. */
function ask(prompt: IncomingPrompt, question: { text: string; asked: AskedThere | undefined }, over: AbortSignal): Promise<boolean | null> {
  const questionId = createId("ask", 8);
  return new Promise((resolve) => {
    const end = (isApproved: boolean | null) => {
      if (!prompt.questions.delete(questionId)) return;
      // Another window of the device may still show it.
      if (!prompt.lastLine) tellAll(prompt, { type: "question-over", questionId });
      resolve(isApproved);
    };
    prompt.questions.set(questionId, { ...question, end });
    over.addEventListener("abort", () => end(null), { once: true });
    tellAll(prompt, { type: "question", questionId, ...question });
  });
}

function tellAtDoor(requestId: string, line: PromptLine): void {
  const isLast = line.type === "done" || line.type === "failed";
  void getShellBridge()?.fleetAnswerPeer?.({ requestId, part: line, isLast }).catch(() => {});
}
