import { dockedBrowserAgent } from "#agent/browser/core/docked-browser-agent.ts";
import { postSwarmMessage } from "#agent/browser/swarm-bus.ts";
import { bareOrder } from "#common/guards/owner/plain-words.ts";
import { bareDomainsIn, webAddressesIn } from "#common/text/web-addresses.ts";
import type { ChatAttachment } from "#conversation/session/chat-attachment.ts";
import { chatStore, getCurrentChatSessionId } from "#conversation/session/chat-store.ts";
import { newMessageId } from "#conversation/session/message-id.ts";
import { sendWindowEvent } from "#platform/windows/window-events.ts";
import { ownersMessage } from "#turn/owners-message.ts";
import { sendChatMessage } from "#turn/send-chat-message.ts";
import type { SendChatOptions } from "#turn/send-chat-options.ts";
import { getRunningTurn } from "#turn/turn-slot.ts";
import { withoutTypedSecrets } from "../../chat/secure/typed-secret.ts";

const wishToOpen = /^(?:open|go to|navigate to) (\S+)$/i;

/** The whole address, where a prompt asks for nothing but to open it. */
export function addressToOpen(prompt: string): string | null {
  const [, place = ""] = wishToOpen.exec(bareOrder(prompt)) ?? [];
  if (webAddressesIn(place).includes(place)) return place;
  const [site] = bareDomainsIn(place);
  return site && place.startsWith(site) ? `https://${place}` : null;
}

/** What the owner writes in a bot's own window. The other bots hear of it. */
export async function sendFromBotWindow(
  botName: string, text: string, attachments: readonly ChatAttachment[] = [], options: SendChatOptions = {},
): Promise<void> {
  const address = attachments.length === 0 && !getRunningTurn() ? addressToOpen(text) : null;
  if (address) return openForOwner(text, address, options.sessionId || getCurrentChatSessionId());
  // Without the files and pages that go along with it. A key that the owner sends is for this bot's model alone.
  const content = withoutTypedSecrets(options.compactDisplayLabel ?? text);
  postSwarmMessage({ fromAgent: botName, toAgent: "workspace", content, category: "directive" });
  await sendChatMessage(text, attachments, options);
}

/** No model is needed for that. */
async function openForOwner(text: string, address: string, sessionId: string): Promise<void> {
  chatStore.appendMessages(sessionId, ownersMessage("u", { text, ownersWords: text, attachments: [] }));
  sendWindowEvent("daravor-open-right-dock", "screen");
  const { outcome, reason } = await dockedBrowserAgent.runStep({ tool: "navigate", url: address }, { isOwners: true });
  chatStore.appendMessages(sessionId, {
    id: newMessageId("a"),
    role: "assistant",
    timestamp: Date.now(),
    ...(outcome === "done"
      ? { content: `Switched right pane to **🌐 Web Browser** and opened \`${address}\`.` }
      : { content: "", ...(outcome === "stopped" ? { isStopped: true } : { error: reason || `${address} could not be opened.` }) }),
  });
}
