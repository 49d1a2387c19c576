import { dockedBrowserAgent } from "#agent/browser/core/docked-browser-agent.ts";
import { openQuestions } from "#agent/ide-bridge/bridge-messages.ts";
import { outsideDataNote } from "#common/guards/outside-data.ts";
import { createId } from "#common/ids.ts";
import type { BridgeMessage } from "#common/operations/bridge-operations.ts";
import { reasonOf } from "#common/text/reason-of.ts";
import { chatStore } from "#conversation/session/chat-store.ts";
import { newMessageId } from "#conversation/session/message-id.ts";
import { isSameFolder } from "#projects/hub/project-names.ts";
import { BrandConfig } from "#settings/brand-config.ts";
import { loadSettings } from "#settings/settings-store.ts";
import { directPlatformRelay, type DirectPlatform, type RelayResult } from "#workbench/platforms/direct-platform-relay.ts";
import { platformPersonaStore } from "#workbench/platforms/platform-persona.ts";
import { platformVoiceAnnouncer } from "#workbench/platforms/platform-voice-announcer.ts";
import { whenTaken } from "#workbench/platforms/send-to-program.ts";
import { inOtherWords, projectOfMessage, type RoutedMessage } from "../routed-message.ts";
import { routeUnifiedChatIntent } from "../routing/intent-router.ts";
import { isOwnersPrompt, isSilent } from "../send-chat-options.ts";
import type { OpenPrompt } from "../turn-slot.ts";
import { turnState } from "../turn-state.ts";
import { withCardContext } from "../with-card-context.ts";
import { takeBackRouteQuestion } from "./route-question.ts";
import { writeOwnersMessage } from "../owners-message.ts";
import { writeReason } from "../write-failure.ts";

/**
 * Where a docked coding program shares the studio's chat, decides who answers a message. Gives a reply if the program has it, or the owner is
 * asked who gets it; else null, or the message without what only says who it is for.
 */
export async function runUnifiedChatStep(message: RoutedMessage, open?: OpenPrompt): Promise<string | RoutedMessage | null> {
  const { ownersWords, attachments, session, options } = message;
  const { forcedRouteTarget } = options;
  if (forcedRouteTarget && forcedRouteTarget !== "vyra_local") {
    open?.settle();
    return relayToPlatform(forcedRouteTarget, message);
  }
  const platform = isOwnersPrompt(options) ? directPlatformRelay.getActiveDirectPlatform() : null;
  if (!platform || platformPersonaStore.getPersona(platform.id).chatMode !== "unified_bot") return null;

  const settings = loadSettings();
  const { target, cleanedText, reason, noRouterOnline = false } = await routeUnifiedChatIntent({
    text: ownersWords,
    routeMode: forcedRouteTarget ?? turnState.getState().pinnedRouteMode,
    platformName: platform.name,
    workspaceName: workspaceName(message, settings.activeProjectPath),
    pendingDecisionCardTitle: questionFor(message, platform)?.title,
    // A "yes" to the studio's own question isn't for the program.
    recentTurns: session.messages.slice(-4).map(({ role, content, senderLabel = BrandConfig.assistantName }) => ({ role, content, senderLabel })),
    settings,
    signal: open?.signal,
  });
  if (open?.signal.aborted) return "";
  open?.settle();
  const cleaned = inOtherWords(message, cleanedText);
  // Nobody may sit here to answer.
  if (target === "ask_user" && options.isRemoteIncoming) return { ...cleaned, isKeptHere: true };
  takeBackRouteQuestion(cleanedText);
  if (target === "ask_user") {
    turnState.patch({
      routeClarification: {
        id: `clarify_${Date.now()}`,
        text: cleaned.text,
        attachments,
        options: { ...options, sessionId: session.id, ownersWords: cleanedText },
        platform,
        reason,
        noRouterOnline,
      },
    });
    return reason;
  }
  if (target === "vyra_local") return { ...cleaned, isKeptHere: true };
  return relayToPlatform(platform, cleaned);
}

/** What the program asks about the project of this message. Another copy of it may ask about another company's. */
function questionFor(message: RoutedMessage, { id }: DirectPlatform): BridgeMessage | undefined {
  const folder = projectOfMessage(message)?.path;
  const asked = openQuestions(dockedBrowserAgent.bridgeMessages).filter(({ sender }) => sender === id);
  return asked.find(({ projectPath }) => !projectPath || !folder || isSameFolder(projectPath, folder));
}

/** Gives what the chat says of it. `inReplyToId` is the program's question that the owner answers. */
export async function relayToPlatform(platform: DirectPlatform, message: RoutedMessage, inReplyToId?: string): Promise<string> {
  const { ownersWords, session, options } = message;
  const text = textWithFiles(platform, message);
  // The program knows what it has asked, which may be about another project than the one on screen.
  const told = inReplyToId ? text : withCardContext({ ...message, text });
  const settings = loadSettings();
  const messageId = createId("br");
  // The program's answer finds the chat by it, and may come before the receipt.
  chatStore.patchMessage(session.id, writeOwnersMessage("u", message), { toProgram: messageId });
  const result = await directPlatformRelay.sendDirectPlatformMessage(platform, [told, outsideDataNote([told])].filter(Boolean).join("\n\n"), {
    win32RelayAutoSubmit: options.forceDirectSend || platformPersonaStore.getPersona(platform.id).win32RelayAutoSubmit,
    submitRequested: true,
    messageId,
    projectPath: projectOfMessage(message)?.path ?? "",
    ...(inReplyToId && { inReplyToId }),
  }).catch(reasonOf);
  if (typeof result === "string") return writeReason(session.id, result);
  const isDelivered = result.ok && result.verified;
  const isOnItsWay = result.ok && result.transport === "mcp_live_pipe";
  if (isDelivered || isOnItsWay) followPlatform(platform, isDelivered, session.id);
  else turnState.patch({ directSendRetry: { platform, message, inReplyToId, summary: result.summary } });
  const isWaiting = isOnItsWay && !isDelivered;
  if (!isWaiting && !isSilent(options)) {
    const isUnconfirmed = !isDelivered && (!result.transport || result.transport === "win32_auto_submit");
    void platformVoiceAnnouncer.speakTaskStartConfirmation({
      platformId: platform.id,
      platformName: platform.name,
      promptText: ownersWords,
      transport: isUnconfirmed ? "win32_unconfirmed_clipboard" : (result.transport ?? ""),
      settings,
    });
  }
  const [id, status] = [newMessageId("plat_a"), statusText(platform, result)];
  if (isWaiting) whenTaken(messageId, () => {
    chatStore.patchMessage(session.id, id, { content: statusText(platform, { ...result, verified: true }) });
    // Its first words may be there already.
    if (turnState.getState().platformProgress?.platformId === platform.id) followPlatform(platform, true, session.id);
  });
  chatStore.appendMessages(session.id, {
    id,
    role: "assistant",
    senderLabel: isDelivered || isOnItsWay ? platform.name : "Vyra Bot (Relay Status)",
    content: status,
    timestamp: Date.now(),
    provider: settings.activeProvider,
    model: platform.name,
    isStreaming: false,
  });
  return status;
}

/** A program gets text alone. */
function textWithFiles({ shortName }: DirectPlatform, { text, attachments }: RoutedMessage): string {
  const unreadable = attachments.find(({ extractedText, filePath }) => !extractedText && !filePath);
  if (unreadable) throw new Error(`${shortName} can't be sent “${unreadable.name}” from here. Put it into the project's folder, and tell where it is.`);
  const files = attachments.map(({ name, filePath, extractedText }) => `[Attached: ${filePath || name}]\n${extractedText ?? ""}`);
  return [text, ...files].join("\n\n");
}

function followPlatform({ id, shortName }: DirectPlatform, hasIt: boolean, sessionId: string): void {
  const { directSendRetry: unsent } = turnState.getState();
  const focus = hasIt ? `Confirmed in ${shortName} — waiting for reasoning & steps...` : `Waiting for ${shortName}`;
  // What another chat has not got through still waits for the owner.
  turnState.patch({ directSendRetry: unsent?.message.session.id === sessionId ? null : unsent, platformProgress: { platformId: id, shortName, focus } });
}

function statusText({ name, shortName }: DirectPlatform, { ok, verified, transport, summary }: RelayResult): string {
  if (ok && verified && transport === "mcp_live_pipe") return `✓ **Confirmed delivered** to **${name}** over live MCP pipe.`;
  if (ok && verified && transport === "win32_auto_submit") return `✓ **Confirmed received** by **${name}** (Direct Send verified).`;
  if (ok && transport === "mcp_live_pipe") return `⏳ **${shortName}** hasn't taken it yet. ${summary}`;
  if (transport === "win32_unconfirmed_clipboard") return `⚠️ **Not confirmed in ${shortName} yet** — ${summary}`;
  return `📋 **Copied to clipboard** & focused **${name}** — click its chat box and press **Ctrl+V**, or click **Focus & Retry Direct Send** below.`;
}

function workspaceName(message: RoutedMessage, settingsPath = ""): string {
  const path = projectOfMessage(message)?.path || settingsPath || dockedBrowserAgent.getState().activeProjectPath;
  return path.split(/[\\/]/).findLast(Boolean) ?? "";
}
