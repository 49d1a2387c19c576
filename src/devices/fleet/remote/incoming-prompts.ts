import { promptRequestSchema, type PromptLine } from "#common/fleet/door-protocol.ts";
import { createId } from "#common/ids.ts";
import type { PeerRequest } from "#common/operations/fleet-operations.ts";
import { getShellBridge } from "#platform/shell/shell-bridge.ts";
import { sendWindowEvent } from "#platform/windows/window-events.ts";

interface IncomingPrompt {
  deviceId: string;
  /** The call that waits for its lines; "" while the device is away. */
  requestId: string;
  stop: AbortController;
  questions: Map<string, { text: string; end: (isApproved: boolean | null) => void }>;
  /** Kept for a while: a broken line may have swallowed it. */
  lastLine?: PromptLine;
}

const keptMs = 30 * 60_000;

/** What other devices have this studio do, by the device and what it calls the prompt. */
const prompts = new Map<string, IncomingPrompt>();
const idOf = (device: PeerRequest["device"], promptId: string) => `${device.id} ${promptId}`;

/** A device's chats are its own: the owner's screen stays as he has left it. */
export function chatOfDevice(deviceId: string, chatId = ""): string {
  return `session_device_${deviceId}_${chatId}`;
}

export function takePrompt({ requestId, device, body }: PeerRequest): void {
  const { data: asked } = promptRequestSchema.safeParse(body);
  if (!asked) return tell(requestId, { type: "failed", error: "There is nothing to do in this message, or it is too large." });
  const id = idOf(device, asked.promptId);
  const known = prompts.get(id);
  if (known) return comeBack(known, requestId);
  if (asked.isResumed) return tell(requestId, { type: "failed", error: "The studio was started anew meanwhile, and this ended with it." });

  const prompt: IncomingPrompt = { deviceId: device.id, requestId, stop: new AbortController(), questions: new Map() };
  prompts.set(id, prompt);
  sendWindowEvent("daravor-remote-fleet-prompt", {
    cloudCommandId: id, prompt: asked.prompt, attachments: asked.attachments ?? [], isPlanOnly: asked.isPlanOnly, ...(asked.botId && { botId: asked.botId }), fromDevice: device.name,
    sessionId: chatOfDevice(device.id, asked.chatId), signal: prompt.stop.signal, ask: (text, over) => ask(prompt, text, over),
  });
}

function comeBack(prompt: IncomingPrompt, requestId: string): void {
  prompt.requestId = requestId;
  for (const [questionId, { text }] of prompt.questions) tell(requestId, { type: "question", questionId, text });
  if (prompt.lastLine) tell(requestId, prompt.lastLine);
}

/** The work goes on. */
export function noteGone(requestId: string): void {
  for (const prompt of prompts.values()) if (prompt.requestId === requestId) prompt.requestId = "";
}

export function stopPrompt(device: PeerRequest["device"], promptId: string): void {
  const prompt = prompts.get(idOf(device, promptId));
  if (prompt) end(prompt, "It was stopped.");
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
export function answerPeerPrompt(id: string, { reply, error }: Readonly<Record<string, unknown>>): boolean {
  const prompt = prompts.get(id);
  if (!prompt) return false;
  if (!prompt.lastLine) finish(prompt, error ? { type: "failed", error: String(error) } : { type: "done", reply: String(reply ?? "") });
  return true;
}

function finish(prompt: IncomingPrompt, line: PromptLine): void {
  prompt.lastLine = line;
  tell(prompt.requestId, line);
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
function ask(prompt: IncomingPrompt, text: string, over: AbortSignal): Promise<boolean | null> {
  const questionId = createId("ask", 8);
  return new Promise((resolve) => {
    const end = (isApproved: boolean | null) => {
      if (!prompt.questions.delete(questionId)) return;
      if (isApproved === null && !prompt.lastLine) tell(prompt.requestId, { type: "question-over", questionId });
      resolve(isApproved);
    };
    prompt.questions.set(questionId, { text, end });
    over.addEventListener("abort", () => end(null), { once: true });
    tell(prompt.requestId, { type: "question", questionId, text });
  });
}

function tell(requestId: string, line: PromptLine): void {
  const isLast = line.type === "done" || line.type === "failed";
  if (requestId) void getShellBridge()?.fleetAnswerPeer?.({ requestId, part: line, isLast }).catch(() => {});
}
