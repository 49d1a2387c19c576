/*
 * Answers short prompts of the owner about releases and the state of the build, and carries out
 * the release orders among them. Orders and the live report need the project at hand and a coding
 * program; where they give nothing, the project hub's summary is tried. The first reply found is
 * written into the chat below the owner's words and returned. A null means that nothing was
 * written and the message is still to be answered elsewhere.
 */
import { dockedBrowserAgent as agent } from "#agent/browser/core/docked-browser-agent.ts";
import { setProjectDirectorReleaseMode, triggerLiveServerDeployment } from "#agent/director/release/live-release.ts";
import { hasCodingProgram } from "#agent/ide-bridge/bridge-programs.ts";
import { bareOrder } from "#common/guards/owner/plain-words.ts";
import { wordsIn } from "#common/text/words-in.ts";
import { newMessageId } from "#conversation/session/message-id.ts";
import { sendWindowEvent } from "#platform/windows/window-events.ts";
import { isDirectorStatusReportRequest, releaseOrderIn } from "#projects/director/release/release-intents.ts";
import { directorRecords, getOrCreateDirectorProjectRecord } from "#projects/director/report/director-records.ts";
import { buildDirectorSpokenStatus } from "#projects/director/report/live-report.ts";
import { projectHub } from "#projects/hub/project-hub.ts";
import type { ProjectRecord } from "#projects/hub/project-records.ts";
import { writeOwnersMessage } from "../owners-message.ts";
import { projectOfMessage, type RoutedMessage } from "../routed-message.ts";
import { isOwnersPrompt } from "../send-chat-options.ts";

/** Whoever writes more wants more than this. */
const mostWords = 12;
/** "Write the status report for June" asks for another one. */
const sitrepRequest = /^(?:(?:give|read|show|tell) me |(?:can|could|may) i (?:get|have) |what(?:['’]?s| is) )?(?:(?:an?|the|your) )?(?:(?:brief|quick|short) )?(?:sitrep|status report)\??$/i;

/** Answers what the owner asks about the tests and releases of his app. Null for everything else. */
export async function runDirectorStep(message: RoutedMessage): Promise<string | null> {
  const { text, ownersWords, options, attachments } = message;
  // Twelve words still pass, thirteen don't, and one attachment is enough to leave the prompt to
  // others.
  const isShort = wordsIn(text).length <= mostWords && attachments.length === 0;
  if (!isShort || !isOwnersPrompt(options)) return null;
  const project = projectOfMessage(message);
  // With no project on either side, both ids are undefined and count as equal, which is why answer
  // also takes a null project.
  const isAtHand = agent.projectInfo !== null && project?.id === projectHub.getActiveProject()?.id;
  // Only null leads on to the summary. A refused release order gives its reason as the reply, so
  // it ends here.
  const reply = (isAtHand && hasCodingProgram(agent) ? await answer(ownersWords, project) : null) ?? tellSitrep(ownersWords, project);
  if (reply === null) return null;
  writeOwnersMessage("u", message, { id: newMessageId("a"), role: "assistant", content: reply, timestamp: Date.now() });
  return reply;
}

function tellSitrep(text: string, project: ProjectRecord | null): string | null {
  // “Give me a sitrep” passes by its own word. “Read me the status report” has no such word, so it
  // passes only while the project has an active milestone.
  if (!project || !sitrepRequest.test(bareOrder(text)) || !isAboutBuild(text, project)) return null;
  // Takes out just the tags and keeps the text between them, as the same string is sent to the
  // window and shown in the chat.
  const sitrep = projectHub.buildSpokenSitrepSummary(project.id).replace(/<\/?vyra_speak[^>]*>/g, "").trim();
  sendWindowEvent("daravor-director-voice-callout", { text: sitrep });
  return sitrep;
}

/** Where nothing is being built, "Read me the report" and "Give me an update" are about other work. */
function isAboutBuild(text: string, project: ProjectRecord | null): boolean {
  return /\b(?:bugs?|build|director|errors?|qa|sitrep)\b/i.test(text) || Boolean(project?.workspaceState.telemetry.activeMilestoneTitle);
}

async function answer(text: string, project: ProjectRecord | null): Promise<string | null> {
  const intent = releaseOrderIn(text);
  if (intent === "push_live_now") {
    // The button for it is there.
    sendWindowEvent("daravor-open-right-dock", { tab: "bridge" });
    return triggerLiveServerDeployment(agent, text, { source: "voice_or_chat" });
  }
  if (intent) {
    const change = await setProjectDirectorReleaseMode(agent, intent, { source: "voice_or_chat" });
    if (!change.ok) sendWindowEvent("daravor-open-right-dock", { tab: "bridge" });
    // The new mode doesn't call back an order already given, so the reply has to add that warning
    // when the returned state is at this stage.
    const isOnItsWay = change.state.activeStage === "deploying_live";
    const ordered = isOnItsWay ? " But your coding program has the last order to go live already: only there you can stop it." : "";
    return change.ok ? `🛡️ Review Before Live: nothing goes live before you have said yes.${ordered}` : change.blockedReason;
  }
  const record = getOrCreateDirectorProjectRecord(agent.projectInfo);
  // Having a record in hand doesn't prove that one was kept, so the store is asked by key.
  const isKnown = directorRecords.getState().some(({ projectKey }) => projectKey === record.projectKey);
  if (!isKnown || !isDirectorStatusReportRequest(text) || !isAboutBuild(text, project)) return null;
  const status = buildDirectorSpokenStatus(record);
  sendWindowEvent("daravor-director-voice-callout", { text: status });
  return status;
}
