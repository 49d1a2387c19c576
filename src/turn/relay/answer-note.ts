import { openChat } from "#conversation/saving/open-chats.ts";
import type { ChatMessage, ListedChat } from "#conversation/session/chat-types.ts";
import { newMessageId } from "#conversation/session/message-id.ts";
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
  /** The company's chat. */
  chat: ListedChat;
}

/** One short answer to a note for another company; a fixed line where no model gives one. */
export async function answerNote({ note, company, currentCompany, projectPath, chat }: Note): Promise<string> {
  const { messages = [] } = (await openChat(chat)) ?? {};
  const earlier = messages
    .filter(({ isRoutedReceipt, error, content }) => !isRoutedReceipt && !error && content.trim() !== "")
    .slice(-4);
  const prompt: ChatMessage = {
    id: newMessageId("iso"),
    role: "user",
    timestamp: Date.now(),
    content: [
      `[ISOLATED CROSS-COMPANY NOTE / QUICK TASK FOR "${company}" (${projectPath})]`,
      `(The user sent this note/request for "${company}" while working inside "${currentCompany}". Confirm the note, checklist update, or answer concisely in 1 to 3 sentences for "${company}"'s chat log. Do NOT emit any <vyra_action> browser tags.)`,
      "",
      `User Request for ${company}: "${note}"`,
    ].join("\n"),
  };
  const settings = loadSettings();
  const { provider, model } = isGatewayOpen() ? quickModel : chosenModel(settings);
  const { text } = await streamChatCompletion([...earlier, prompt], settings, provider, model, { onChunk: () => {} });
  return plainText(text) || `✅ Saved note to **${company}**'s workspace log & \`STATE.md\`: *"${note}"*`;
}

function plainText(reply: string): string {
  return reply.replace(/<\/vyra_speak>/gi, "\n\n").replace(/<\/?vyra_[^>]*>/gi, "").trim();
}
