/*
 * Brings one message of a coding program to its effect: a browser task, a test of what was
 * delivered, a model's summary of the project, or a plain message in a chat. The exported function
 * waits for that and then notes the message as taken, whether or not it failed. On the way, the
 * chat that the message belongs to is looked up and, if needed, given the owner's question first.
 * Messages shown or summed up here are noted earlier as well, and closing them on the bridge comes
 * last.
 */
import { dockedBrowserAgent as agent } from "#agent/browser/core/docked-browser-agent.ts";
import { bridgeSenderName, givesTurnBack, wordsOf } from "#agent/ide-bridge/bridge-messages.ts";
import { noteTaken } from "#agent/ide-bridge/bridge-intake.ts";
import { closeBridgeMessage, syncProjectFromZerudoravoz } from "#agent/ide-bridge/bridge-methods.ts";
import { infoOfProject } from "#agent/ide-bridge/bridge-state.ts";
import { seekChatOfWords } from "#agent/ide-bridge/words-in-chat.ts";
import { ownersWords, stoppedTaskCode, type BridgeMessage } from "#common/operations/bridge-operations.ts";
import { isOwnReport } from "#common/projects/own-reports.ts";
import { someNames } from "#common/text/some-names.ts";
import { chatsAreThere, chatStore } from "#conversation/session/chat-store.ts";
import { newMessageId } from "#conversation/session/message-id.ts";
import { recordDirectorSectionCompleted } from "#projects/director/report/director-records.ts";
import { getShellBridge } from "#platform/shell/shell-bridge.ts";
import { projectInFolder } from "#projects/hub/project-in-folder.ts";
import { loadSettings } from "#settings/settings-store.ts";
import { ownersMessage } from "../owners-message.ts";
import { runChatTurn } from "../run-chat-turn.ts";
import { chatForFolder } from "../sessions/chat-for-folder.ts";
import { runBridgeBrowserTask } from "./bridge-browser-task.ts";
import { hearProgram } from "./hear-program.ts";
import { noteProgramsWords } from "./programs-words.ts";
import { buildSignalPrompt, isSignal, type Signal } from "./signal-prompt.ts";
import { testDelivery } from "./test-delivery.ts";

const mostFilesNamed = 10;

/** What follows from a message of a coding program. Whatever it says, the program isn't the owner. */
export async function takeCodingAgentSignal(message: BridgeMessage): Promise<void> {
  // What comes to nothing isn't tried again with each start.
  await answer(message).finally(() => noteTaken([message]));
}

async function answer(message: BridgeMessage): Promise<void> {
  await chatsAreThere();
  if (message.type === "browser_task" || message.type === "gear1_browser_op") return runBridgeBrowserTask(message);
  const words = agent.bridgeMessages.find(({ id, type }) => id === message.inReplyToId && type === ownersWords);
  const askedIn = message.inReplyToId && (await seekChatOfWords(message.inReplyToId))?.id;
  // With ||, an empty askedIn falls back to the folder's chat too; ?? would keep the empty string
  // as a session id.
  const sessionId = askedIn || chatForFolder(message.projectPath);
  // Written in the program's own window: the answer alone would tell nobody what it is about.
  if (words && !askedIn && message.code !== stoppedTaskCode) {
    const question = ownersMessage("u", { text: wordsOf(words), ownersWords: "", attachments: [] });
    // Keeps the time of the owner's words instead of the present one, and is appended before the
    // answer, so the question stands above it.
    chatStore.appendMessages(sessionId, { ...question, toProgram: words.id, timestamp: words.timestamp });
  }
  // Comes before the branches, so signals and plain messages alike are heard; browser tasks have
  // left above. The message counts as an answer once the owner's words are found on the bridge,
  // even if no chat holds them.
  hearProgram(message, words !== undefined);
  if (!isSignal(message)) return showInChat(message, sessionId);
  // Stands before the look at the setting, so a brief is summed up even with directorQaEnabled
  // off.
  if (message.type === "project_brief") return sumUpProject(message, sessionId);
  return loadSettings().directorQaEnabled ? testDelivery(message, sessionId) : showInChat(message, sessionId);
}

async function showInChat(message: BridgeMessage, sessionId: string): Promise<void> {
  const { id, type, title, code, content: words, milestoneId, timestamp } = message;
  const isStopped = code === stoppedTaskCode;
  const changes = isStopped ? await describeStoppedWork(message) : "";
  // It has only heard that it should stop.
  if (isStopped && !words && !changes) return closeBridgeMessage(agent, message);
  const isUntested = givesTurnBack(message);
  const state = isStopped
    ? "The studio had taken this task back, so nobody has tested it."
    : isUntested && "Nobody has tested this: you have switched that off in the settings, under “Coding programs”.";
  // Joins only what is there, since state may be false and changes empty. A stopped task with the
  // words “Done” and one changed file gives three paragraphs.
  const content = [words, state, changes].filter(Boolean).join("\n\n");
  if (type === "zerudoravoz_reply" && milestoneId) {
    recordDirectorSectionCompleted(infoOfProject(agent, projectInFolder(message.projectPath)), { id, title, content });
  }
  // Noted before closing is awaited below, so a break there doesn't leave a shown message untaken.
  noteTaken([message]);
  noteProgramsWords(sessionId, message);
  chatStore.appendMessages(sessionId, {
    id: newMessageId("prog"),
    role: "assistant",
    senderLabel: bridgeSenderName(message),
    isFromOutside: true,
    content: content.includes(title) ? content : [title && `**${title}**`, content].filter(Boolean).join("\n\n"),
    timestamp,
  });
  // The owner may still have it tested.
  if (isStopped || !isUntested) await closeBridgeMessage(agent, message);
}

/** What the program has changed though its task was taken back; "" for nothing. */
async function describeStoppedWork({ projectPath }: BridgeMessage): Promise<string> {
  const project = projectInFolder(projectPath);
  const { activeTurnOwner, checkpointTag: sinceTag } = project?.workspaceState.turnBaton ?? {};
  // With a new task, it may write again.
  if (!project?.path || !sinceTag || activeTurnOwner === "CODING_AGENT") return "";
  const audit = await getShellBridge()?.coderAuditGitDiff?.({ cwd: project.path, sinceTag }).catch(() => null);
  // A missing shell, a failed call and an audit that isn't ok all end as an empty list, just like
  // no change at all. showInChat then closes a wordless stopped task without a message.
  const files = audit?.ok ? audit.filesTouched.filter((file) => !isOwnReport(file)) : [];
  if (files.length === 0) return "";
  return `These files of the project are not as they were before it: ${someNames(files, mostFilesNamed)}`;
}

async function sumUpProject(message: Signal, sessionId: string): Promise<void> {
  const task = ["A coding program tells of the project that it works on. Sum up for the owner in a few sentences what is being built, how far it is and what comes next."];
  await runChatTurn(buildSignalPrompt(message, task), undefined, {
    sessionId,
    compactDisplayLabel: `📋 ${bridgeSenderName(message)} tells of the project`,
    bridgeTaskId: message.id,
    bridgeTaskTitle: message.title,
    bridgeReadOnly: true,
    async preparePage() {
      noteTaken([message]);
      noteProgramsWords(sessionId, message);
      await syncProjectFromZerudoravoz(agent);
    },
  });
  // Reached only if the turn doesn't throw: after an error the message is noted as taken, but not
  // closed here.
  await closeBridgeMessage(agent, message);
}
