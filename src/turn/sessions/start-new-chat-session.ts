import { createId } from "#common/ids.ts";
import { botManager } from "#bots/manager/bot-manager.ts";
import { chatStore } from "#conversation/session/chat-store.ts";
import type { ChatMessage, ChatSession } from "#conversation/session/chat-types.ts";
import { newMessageId } from "#conversation/session/message-id.ts";
import { projectHub } from "#projects/hub/project-hub.ts";
import { BrandConfig } from "#settings/brand-config.ts";
import { loadSettings } from "#settings/settings-store.ts";

const defaultBotId = "vyra_cofounder";

/** Puts a new chat first in the list, and opens it. */
export function startNewChatSession(botId?: string): ChatSession {
  const { activeProvider: provider, activeModel: model, hasCompletedOnboarding } = loadSettings();
  const speakerId = botId || botManager.getActiveBot()?.id || defaultBotId;
  const project = projectHub.getActiveProject();
  const isFirstRun = chatStore.getState().sessions.length === 0 && !hasCompletedOnboarding;
  const now = Date.now();
  const session: ChatSession = {
    id: createId("session"),
    title: isFirstRun ? `✦ Welcome to ${BrandConfig.appName}` : titleFor(speakerId),
    isUntitled: true,
    botId: speakerId,
    createdAt: now,
    updatedAt: now,
    messages: isFirstRun ? [welcome({ provider, model })] : [],
    provider,
    model,
    ...(project && {
      projectId: project.id,
      projectName: project.name,
      projectPath: project.path,
      companyName: project.companyName || project.name,
    }),
  };
  chatStore.updateSessions((sessions) => [session, ...sessions]);
  chatStore.setActiveSession(session.id);
  if (project) void projectHub.linkSessionToProject(project.id, session.id);
  botManager.setBotConversationId(speakerId, session.id);
  return session;
}

function titleFor(botId: string): string {
  const bot = botManager.getState().bots.find(({ id }) => id === botId);
  const project = projectHub.getActiveProject();
  const suffix = project ? ` (${project.companyName || project.name})` : "";
  return bot ? `${bot.icon} New ${bot.name.split(/\s+/)[0]} Chat${suffix}` : `New Chat${suffix}`;
}

function welcome(model: Pick<ChatMessage, "provider" | "model">): ChatMessage {
  const { studioName, assistantName } = BrandConfig;
  return {
    id: newMessageId("welcome"),
    role: "assistant",
    content: `Welcome to **${studioName}**. I'm **${assistantName}** — you can talk to me out loud or type right here anytime.\n\nTell me what you'd like to design, code, or automate today.`,
    timestamp: Date.now(),
    ...model,
  };
}
