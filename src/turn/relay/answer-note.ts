import { actionTag, stripThinkBlocks, withoutBlocks } from "#common/text/tagged-blocks.ts";
import type { ChatAttachment } from "#conversation/session/chat-attachment.ts";
import type { ChatMessage } from "#conversation/session/chat-types.ts";
import { newMessageId } from "#conversation/session/message-id.ts";
import { askWhileBusy } from "#models/clients/busy-service.ts";
import { streamChatCompletion } from "#models/clients/stream-chat-completion.ts";
import { isGatewayOpen } from "#settings/ask-gateway.ts";
import { chosenModel, type ModelChoice } from "#settings/chosen-model.ts";
import { loadSettings } from "#settings/settings-store.ts";

/** Only the gateway of the studio's maker has it for everybody. */
const quickModel: ModelChoice = { provider: "gemini", model: "gemini-3.5-flash-lite" };

interface Note {
  note: string;
  company: string;
  currentCompany: string;
  projectPath: string;
  /** What the company's chat holds. */
  earlier: readonly ChatMessage[];
  /** The model may answer that it is work. */
  mayBeTask: boolean;
  attachments: readonly ChatAttachment[];
}

/** So the model says that a short answer won't do. */
const workSign = "TASK";

/** Also "**Task**", and "TASK: …" with what it would do; "Task: …" may begin an answer. */
export function saysItIsWork(answer: string): boolean {
  return /^\W*task\W*$/i.test(answer) || /^\W*TASK:/.test(answer);
}

/** One short answer to a note for another company; "" where no model gives one. */
export async function answerNote({ note, company, currentCompany, projectPath, earlier, mayBeTask, attachments }: Note): Promise<string> {
  const said = earlier
    .filter(({ isRoutedReceipt, error, content }) => !isRoutedReceipt && !error && content.trim() !== "")
    .slice(-4);
  const prompt: ChatMessage = {
    id: newMessageId("iso"),
    role: "user",
    timestamp: Date.now(),
    ...(attachments.length > 0 && { attachments: [...attachments] }),
    content: [
      `[ISOLATED CROSS-COMPANY NOTE / QUICK TASK FOR "${company}" (${projectPath})]`,
      `(The user sent this note/request for "${company}" while working inside "${currentCompany}". Confirm the note, checklist update, or answer concisely in 1 to 3 sentences for "${company}"'s chat log. Do NOT emit any <vyra_action> browser tags.)`,
      "",
      `User Request for ${company}: "${note}"`,
      ...(mayBeTask ? [`If it takes more than a few words of yours, such as looking something up, opening a link, writing to somebody or changing anything, answer only: ${workSign}`] : []),
    ].join("\n"),
  };
  const settings = loadSettings();
  const { provider, model } = isGatewayOpen() ? quickModel : chosenModel(settings);
  const { text } = await askWhileBusy(() => streamChatCompletion([...said, prompt], settings, provider, model, { onChunk: () => {} }), {});
  return plainText(text);
}

function plainText(reply: string): string {
  return withoutBlocks(stripThinkBlocks(reply), actionTag).replace(/<\/vyra_speak>/gi, "\n\n").replace(/<\/?vyra_[^>]*>/gi, "").trim();
}
