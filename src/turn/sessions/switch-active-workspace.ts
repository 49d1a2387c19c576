import { chatsAreThere, chatStore, findSession } from "#conversation/session/chat-store.ts";
import { projectHub } from "#projects/hub/project-hub.ts";
import { companyNameOf, type ProjectRecord } from "#projects/hub/project-records.ts";
import { loadSettings } from "#settings/settings-store.ts";
import { botVoiceEngine } from "#voice/voice-engine.ts";
import { sendChatMessage } from "../send-chat-message.ts";
import { botOnScreen } from "./bot-on-screen.ts";
import { findProjectChat } from "./ensure-project-chat-session.ts";
import { projectOfChat } from "./project-of-chat.ts";
import { startNewChatSession } from "./start-new-chat-session.ts";
import { turnToProject } from "./turn-to-project.ts";
import type { WorkspaceSignal } from "./workspace-signal.ts";

/** The new chat has to be in place before its first prompt. */
const promptDelayMs = 120;

/** Turns studio, browser and chat to another company. */
export async function switchActiveWorkspace(signal: WorkspaceSignal): Promise<void> {
  const project = await findProject(signal);
  if (!project) return;
  if (!signal.fromIdeWindowAutoTrack) projectHub.markChatWorkspacePinned(project.id);
  turnToProject(project, signal.companyEntityId);
  if (signal.preserveActiveChatFocus && !signal.runPrompt) return;

  await openProjectChat(project, signal.sessionId);
  const settings = loadSettings();
  if (!signal.silentVoice && (settings.autoSpeak || botVoiceEngine.getStatus().isLiveSession)) {
    botVoiceEngine.speak(`Switched active workspace to ${companyNameOf(project)}.`, settings);
  }
  const prompt = signal.runPrompt?.trim();
  if (prompt) setTimeout(() => void sendChatMessage(prompt, undefined, { ownersWords: signal.ownersWords }), promptDelayMs);
}

async function findProject(signal: WorkspaceSignal): Promise<ProjectRecord | null> {
  const { projectId, projectPath, companyEntityId, companyName, projectName } = signal;
  const known = projectId ? await projectHub.selectProject(projectId) : null;
  if (known) return known;
  const matched = projectPath || companyEntityId ? projectHub.matchProjectFromSignal(signal) : null;
  if (matched) return projectHub.selectProject(matched.id);
  return companyName || projectName || projectPath ? projectHub.upsertProjectFromIdentityLock(signal) : null;
}

/** A project's chat alone: the studio follows when no task keeps it elsewhere. */
export async function openProjectChat(project: ProjectRecord, sessionId = ""): Promise<void> {
  await chatsAreThere();
  const session = findSession(sessionId) ?? findProjectChat(project);
  await projectHub.linkSessionToProject(project.id, session.id);
  chatStore.setActiveSession(session.id);
}

/** The chat of the bot on screen that was written in last and belongs to no project. */
export function openChatWithoutProject(): void {
  const { projects } = projectHub.getState();
  const botId = botOnScreen()?.id;
  const chat = chatStore.getState().sessions.find((session) => session.botId === botId && !projectOfChat(session, projects));
  if (chat) chatStore.setActiveSession(chat.id);
  else startNewChatSession(botId, null);
}
