import { dockedBrowserAgent } from "#agent/browser/core/docked-browser-agent.ts";
import { companyIdentityOf } from "#common/projects/company-identity.ts";
import { beginsTask, lastParagraphOf } from "#conversation/ledger/prompt-intents.ts";
import { openChat } from "#conversation/saving/open-chats.ts";
import { chatStore, messagesIn } from "#conversation/session/chat-store.ts";
import type { ChatMessage, ListedChat } from "#conversation/session/chat-types.ts";
import { isPastedWhole } from "#conversation/session/others-words.ts";
import { newMessageId } from "#conversation/session/message-id.ts";
import { projectHub } from "#projects/hub/project-hub.ts";
import { companyNameOf, type ProjectRecord } from "#projects/hub/project-records.ts";
import type { PreviousRoute } from "#projects/hub/routing/cross-company-intent.ts";
import { loadSettings } from "#settings/settings-store.ts";
import { botVoiceEngine } from "#voice/voice-engine.ts";
import { asksOwner } from "../answers/answers-question.ts";
import { ownersMessage } from "../owners-message.ts";
import { inOtherWords, projectOfMessage, type RoutedMessage } from "../routed-message.ts";
import { isOwnersPrompt, isSilent, pastesFor } from "../send-chat-options.ts";
import { findProjectChat } from "../sessions/ensure-project-chat-session.ts";
import { nameChat } from "../sessions/name-chat.ts";
import { answerNote, saysItIsWork } from "./answer-note.ts";

interface CrossProjectRoute {
  project: ProjectRecord;
  /** The company that the prompt is for. */
  company: string;
  /** The one that the owner works in at the moment. */
  currentCompany: string;
  /** That company's chat. */
  target: ListedChat;
  prompt: string;
  isFollowUp: boolean;
}

interface RouteTexts {
  actionType: NonNullable<ChatMessage["routedActionType"]>;
  /** For the other company's chat. */
  reply: string;
  /** For the chat that the prompt was written in. */
  receipt: string;
  spoken: string;
}

const asksForWhom = /\b(?:who|whom|whose|(?:which|what) (?:business|client|company|customer|project))\b[^.!?]*\?/i;

/**
 * A prompt for another company must not disturb the browser of this one: it goes to that company's chat.
 * Gives the receipt for it; null where the prompt stays here.
 */
export async function runCrossProjectStep(message: RoutedMessage): Promise<string | null> {
  // "For the shop: …" is a customer's line, too.
  if (!isOwnersPrompt(message.options) || isPastedWhole(message.ownersWords, pastesFor(message.options))) return null;
  const lastMessage = messagesIn(message.session.id).at(-1);
  // "For Tea Shop, please" may only be the answer.
  if (lastMessage?.role === "assistant" && asksForWhom.test(lastParagraphOf(lastMessage.content))) return null;
  // "For them: …" means whoever was spoken of last.
  const lastRoute = routeTold(lastMessage);
  const decision = projectHub.classifyCrossCompanyIntent(message.ownersWords, lastRoute, projectOfMessage(message)?.id ?? null);
  if (decision.mode === "none" || !decision.targetProject) return null;
  const { targetProject: project, cleanPrompt, previousPrompt, mayBeTask = false } = decision;
  // "For Tea Shop, 12 boxes" as well.
  if (mayBeTask && !lastRoute && lastMessage && asksOwner(lastMessage) && !beginsTask(cleanPrompt)) return null;
  const isFollowUp = decision.mode === "route_followup";
  const route: CrossProjectRoute = {
    project,
    company: companyNameOf(project),
    currentCompany: companyOf(message),
    target: findProjectChat(project),
    prompt: isFollowUp ? `[Follow-up to previous note "${previousPrompt}"]: ${cleanPrompt}` : cleanPrompt,
    isFollowUp,
  };
  await projectHub.linkSessionToProject(project.id, route.target.id);
  const isTask = decision.mode === "route_queue_heavy";
  // What was said there before.
  const chat = isTask ? undefined : await openChat(route.target);
  const texts = await (isTask ? queueTask(route) : takeNote(route));
  const rewrite = writeRoute(route, texts, message);
  confirmAloud(texts.spoken, message);
  if (isTask) return texts.receipt;
  // The owner doesn't have to wait for the model to see that his note is safe.
  const reply = await answerNote({ ...route, note: route.prompt, projectPath: project.path, earlier: chat?.messages ?? [], mayBeTask, attachments: message.attachments });
  // Where no model can tell, work that waits does less harm than work that is only noted.
  if (mayBeTask && (reply === "" || saysItIsWork(reply))) return rewrite(await queueTask(route));
  return reply ? rewrite(noteTexts(route, reply)) : texts.receipt;
}

function routeTold({ isRoutedReceipt, routedToProjectId, routedTaskPrompt = "", timestamp = 0 }: Partial<ChatMessage> = {}): PreviousRoute | null {
  return isRoutedReceipt && routedToProjectId ? { projectId: routedToProjectId, lastPromptText: routedTaskPrompt, timestamp } : null;
}

/** By the name that he chose it by: its accounts may be those of the company that it was begun for. */
function companyOf(message: RoutedMessage): string {
  const project = projectOfMessage(message);
  if (project) return companyNameOf(project);
  const isBusy = chatStore.getState().busySessionId !== null;
  // The browser is then with the company of the task.
  return isBusy ? companyIdentityOf(null).companyDisplayName : dockedBrowserAgent.getWorkspacePartitionForActiveCompany().companyName;
}

async function queueTask({ project, company, currentCompany, target, prompt }: CrossProjectRoute): Promise<RouteTexts> {
  await projectHub.enqueueTaskForProject(project.id, prompt, currentCompany);
  return {
    actionType: "queued_browser_task",
    reply: [
      `⏳ **Staged in ${company}'s Workspace Queue** *(Routed while working in ${currentCompany})*`,
      `- **Queued Task**: "${prompt}"`,
      `- **Browser Safety Guardrail**: Staged safely here so your active **${currentCompany}** browser session was not interrupted. Send **continue** here to execute it under **${company}**'s Vault credentials.`,
    ].join("\n"),
    receipt: [
      `📤 **Staged in ${company}'s Chat & Task Queue** *(Browser Guardrail Active)*`,
      `- **Task Logged**: "${prompt}"`,
      `- **Target Chat ID**: \`${target.id}\``,
      `- Because this task uses the live browser or workspace tools, I staged it safely inside **${company}** without interrupting your active **${currentCompany}** browser session.`,
    ].join("\n"),
    spoken: `I staged that browser task inside ${company}'s chat queue so I don't interrupt your active ${currentCompany} browser session.`,
  };
}

async function takeNote(route: CrossProjectRoute): Promise<RouteTexts> {
  const { project, company, currentCompany, prompt } = route;
  await projectHub.appendNoteToProjectState(project.id, prompt, currentCompany);
  return noteTexts(route, `✅ Saved note to **${company}**'s workspace log & \`STATE.md\`: *"${prompt}"*`);
}

function noteTexts({ company, currentCompany, prompt, isFollowUp }: CrossProjectRoute, reply: string): RouteTexts {
  return {
    actionType: "instant_note",
    reply,
    receipt: [
      `📤 **Routed to ${company}'s Chat** ${isFollowUp ? "*(1-Turn Follow-Up Applied)*" : `*(Isolated from ${currentCompany})*`}`,
      `- **Logged in \`${company}\`**: "${prompt}"`,
      `- **${company} Chat Reply**: ${reply}`,
    ].join("\n"),
    spoken: `Got it. I saved that directly into ${company}'s chat and state log while keeping you in ${currentCompany}.`,
  };
}

/** Gives back what puts other texts in their place, and gives the receipt. */
function writeRoute(route: CrossProjectRoute, { actionType, reply, receipt }: RouteTexts, message: RoutedMessage): (texts: RouteTexts) => string {
  const { project, company, currentCompany, target, prompt } = route;
  const { activeProvider: provider, activeModel: model } = loadSettings();
  const origin: Partial<ChatMessage> = { projectId: project.id, companyName: company, routedFromCompanyName: currentCompany };
  const note = { ...ownersMessage("ru", inOtherWords(message, prompt)), ...origin };
  const { timestamp } = note;
  const [replyId, receiptId] = [newMessageId("ra"), newMessageId("rcpt")];
  nameChat(target.id, prompt);
  chatStore.appendMessages(
    target.id,
    note,
    { id: replyId, role: "assistant", content: reply, timestamp, provider, model, ...origin },
  );
  chatStore.appendMessages(message.session.id, {
    id: receiptId,
    role: "assistant",
    content: receipt,
    timestamp,
    provider,
    model,
    isRoutedReceipt: true,
    routedToProjectId: project.id,
    routedToCompanyName: company,
    routedToSessionId: target.id,
    routedActionType: actionType,
    routedTaskPrompt: prompt,
  });
  return (texts) => {
    chatStore.patchMessage(target.id, replyId, { content: texts.reply });
    chatStore.patchMessage(message.session.id, receiptId, { content: texts.receipt, routedActionType: texts.actionType });
    return texts.receipt;
  };
}

function confirmAloud(text: string, { options }: RoutedMessage): void {
  const settings = loadSettings();
  if (!isSilent(options) && (settings.autoSpeak || botVoiceEngine.getStatus().isLiveSession)) botVoiceEngine.speak(text, settings);
}
