import { chatsAreThere, chatStore, findSession } from "#conversation/session/chat-store.ts";
import { projectOfChat } from "#projects/chats/project-of-chat.ts";
import { projectHub } from "#projects/hub/project-hub.ts";
import { companyNameOf, type ProjectRecord } from "#projects/hub/project-records.ts";
import { loadSettings } from "#settings/settings-store.ts";
import { botVoiceEngine } from "#voice/voice-engine.ts";
import { sendChatMessage } from "../send-chat-message.ts";
import { botOnScreen } from "./bot-on-screen.ts";
import { findProjectChat } from "./ensure-project-chat-session.ts";
import { startNewChatSession } from "./start-new-chat-session.ts";
import { showProjectFolder, turnToProject } from "./turn-to-project.ts";
import type { WorkspaceSignal } from "./workspace-signal.ts";

/** The new chat has to be in place before its first prompt. */
const promptDelayMs = 120;

/**
 * Turns studio, browser and chat to another company. While a task runs, which needs its own company's accounts and folder to
 * the end, the owner only gets to the other's chat, and a prompt waits there.
 */
export async function switchActiveWorkspace(signal: WorkspaceSignal): Promise<void> {
  const isTaskRunning = chatStore.getState().busySessionId !== null;
  const other = isTaskRunning && !signal.preserveActiveChatFocus && findKnownProject(signal);
  if (other) {
    await openProjectChat(other, signal.sessionId);
    return runPrompt(signal);
  }
  const project = await findProject(signal);
  if (!project) return;
  if (!signal.fromIdeWindowAutoTrack) projectHub.markChatWorkspacePinned(project.id);
  turnToProject(project);
  // A coding program's task may need another project than the owner has before him.
  if (!isTaskRunning) showProjectFolder(project);
  if (signal.preserveActiveChatFocus && !signal.runPrompt) return;

  await openProjectChat(project, signal.sessionId);
  const settings = loadSettings();
  if (!signal.silentVoice && (settings.autoSpeak || botVoiceEngine.getStatus().isLiveSession)) {
    botVoiceEngine.speak(`Switched active workspace to ${companyNameOf(project)}.`, settings);
  }
  runPrompt(signal);
}

function runPrompt({ runPrompt: prompt = "", ownersWords }: WorkspaceSignal): void {
  if (prompt.trim()) setTimeout(() => void sendChatMessage(prompt.trim(), undefined, { ownersWords }), promptDelayMs);
}

function findKnownProject(signal: WorkspaceSignal): ProjectRecord | null {
  const { projectId = "", projectPath, companyEntityId } = signal;
  return projectHub.findProject(projectId) ?? (projectPath || companyEntityId ? projectHub.matchProjectFromSignal(signal) : null);
}

async function findProject(signal: WorkspaceSignal): Promise<ProjectRecord | null> {
  const { projectPath, companyName, projectName } = signal;
  const known = findKnownProject(signal);
  if (known) return projectHub.selectProject(known.id);
  return companyName || projectName || projectPath ? projectHub.upsertProjectFromIdentityLock(signal) : null;
}

/** A project's chat alone: the studio follows when no task keeps it elsewhere. */
export async function openProjectChat(project: ProjectRecord, sessionId = ""): Promise<void> {
  await chatsAreThere();
  const session = findSession(sessionId) ?? findProjectChat(project, { isOwnersTurn: true });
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
