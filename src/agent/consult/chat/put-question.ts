import { callInTab } from "#agent/browser/page/call-in-tab.ts";
import { pause } from "#common/pause.ts";
import { runInChat, type ChatTab } from "./chat-tab.ts";

/** A page may take that long over a text of this length, or upload it as a file. */
const longestInsertMs = 30_000;
const lookEveryMs = 300;
const settleMs = 180;

interface Question {
  prompt: string;
  signal: AbortSignal;
  onStatus: (status: string) => void;
}

/** Puts a question into the page in one piece, and sends it. False when the page doesn't take it; then nothing was sent. */
export async function insertAndSubmitConsultPrompt(chat: ChatTab, { prompt, signal, onStatus }: Question): Promise<boolean> {
  const provider = chat.provider.toUpperCase();
  onStatus(`📋 Atomically inserting ${prompt.length.toLocaleString()}-char prompt into ${provider} (0 clipboard pollution)...`);
  const before = await runInChat(chat, "look");
  if (before?.composer === "filled") throw new Error("A text that was never sent stands in the chat. Send or delete it, then ask again.");
  if (!before) return false;
  signal.throwIfAborted();
  let isSent = false;
  try {
    if (!(await insert(chat, prompt, before.canSend, signal))) return false;
    await pause(settleMs, signal);
    onStatus(`🚀 Submitting complete prompt to ${provider}...`);
    const sent = await runInChat(chat, "send");
    if (!sent?.clicked) press(chat, "Enter");
    isSent = true;
    return true;
  } finally {
    // From now on, it would pass for the owner's own.
    if (!isSent && (await runInChat(chat, "enterComposer"))) press(chat, "Delete");
  }
}

function press({ page }: ChatTab, keyCode: string): void {
  for (const type of ["keyDown", "keyUp"] as const) page.sendInputEvent({ type, keyCode });
}

async function insert(chat: ChatTab, prompt: string, couldSend: boolean, signal: AbortSignal): Promise<boolean> {
  if (!(await runInChat(chat, "enterComposer"))) return false;
  const inserted = await callInTab(chat.page, "insertLongText", [prompt], longestInsertMs);
  if (inserted.ok && !inserted.value) chat.page.insertText(prompt);

  const deadline = performance.now() + longestInsertMs;
  let isIn = false;
  let canSend = false;
  while (!(isIn && canSend) && performance.now() < deadline) {
    await pause(lookEveryMs, signal);
    const now = await runInChat(chat, "look");
    canSend = now?.canSend ?? false;
    // Of a long text, some pages make a file.
    isIn = now?.composer === "filled" || (canSend && !couldSend);
  }
  return isIn;
}
