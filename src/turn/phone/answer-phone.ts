/*
 * Turns a request from the phone into an answer or a change on this computer. Reading a mission, a
 * plan, a picture, a file or a bot's app is told by the path; whatever is left is parsed as a
 * decision and sorted by what it is about. Decisions on a plan first pass the version check, so
 * that they count only for what the owner has read. Refusals are mostly thrown with a sentence for
 * him, while a code or password that didn't work comes back as a message with needsOwner. The last
 * mission and its stamp outlive a call, which spares sending an unchanged mission again.
 */
import type { z } from "zod";
import { dockedBrowserAgent } from "#agent/browser/core/docked-browser-agent.ts";
import { describeSavedKey, describeSavedLogin, saveSecret, signInWithSaved } from "#agent/browser/vault/save-secret.ts";
import { findTestServer } from "#agent/director/test-server.ts";
import { infoOfProject } from "#agent/ide-bridge/bridge-state.ts";
import type { PeerPath } from "#common/fleet/door-protocol.ts";
import { hasSameAccounts } from "#common/net/public-site.ts";
import { createId } from "#common/ids.ts";
import type { VaultEntry } from "#common/operations/vault-operations.ts";
import type { PlanArtifact } from "#common/plans/plan-record.ts";
import { someNames } from "#common/text/some-names.ts";
import { mayUseEntry } from "#common/vault/entry-choice.ts";
import { freeVariable } from "#common/vault/free-variable.ts";
import { anyVariable } from "#common/vault/secret-names.ts";
import { chatStore, findSession, getCurrentChatSessionId } from "#conversation/session/chat-store.ts";
import { isSameChat } from "#devices/fleet/remote/chat-names.ts";
import { togglePlanStep } from "#plans/store/changes/owners-changes.ts";
import { companyOfProject } from "#plans/store/plan-company.ts";
import { fetchPlanArtifact } from "#plans/store/fetch-plan.ts";
import { getPlansWorkspaceSnapshot } from "#plans/store/plan-store.ts";
import { headOf } from "#plans/store/plan-revision.ts";
import { lastHeartbeat } from "#platform/heartbeat.ts";
import { getShellBridge } from "#platform/shell/shell-bridge.ts";
import { projectOfChat } from "#projects/chats/project-of-chat.ts";
import { projectOnScreen } from "#projects/chats/project-on-screen.ts";
import { projectHub } from "#projects/hub/project-hub.ts";
import type { ProjectRecord } from "#projects/hub/project-records.ts";
import {
  appRequestSchema, decisionSchema, missionRequestSchema, pictureRequestSchema, planRequestSchema, savedFileRequestSchema, type DecisionAnswer, type PhoneDecision,
} from "#workbench/mission/phone/phone-mission.ts";
import { turnToPageForCode } from "../answers/code-for-chat.ts";
import { approvePlan, type ReadPlan } from "../answers/execute-approved-plan.ts";
import { revisePlan } from "../answers/revise-plan.ts";
import { openChatOfPlan } from "../sessions/open-chat-of-plan.ts";
import { showApp } from "./app-for-phone.ts";
import { changeChatList } from "./change-chat-list.ts";
import { describeMission, listWaitingPlans, nameForPhone } from "./describe-mission.ts";
import { findPageOfWork, noteBegunFromPhone, turnToPageOfWork } from "./page-of-work.ts";
import { noteChosenOnPhone, projectForPhone } from "./project-for-phone.ts";
import { readSavedFile } from "./saved-file.ts";
import { findTestedVersion, takeReleaseLive } from "./waiting-release.ts";
import { noteWish } from "./wished-changes.ts";

/**
 * Thrown for a plan that isn't listed or has another version, and for a step whose position the
 * checklist doesn't have.
 */
const otherPlan = "This plan has changed meanwhile, or doesn't wait for your yes any more.";

const noPictures = { ok: false, error: "This computer takes no pictures of pages." };

const mostNames = 4;

/**
 * The last mission as JSON and the stamp it got. It begins with an empty text, which no mission's
 * JSON equals, so the first call makes a stamp.
 */
let told = { stamp: "", text: "" };

/** What the owner's phone asks of the work on this computer. Whoever calls has made sure that it is his phone. */
export async function answerPhone(path: PeerPath, body: unknown): Promise<object> {
  if (path === "mission") return tellMission(missionRequestSchema.parse(body));
  if (path === "waiting-plan") return { ok: true, markdown: headOf(await findPlan(planRequestSchema.parse(body)))?.markdown ?? "" };
  if (path === "page-picture") return takePicture(pictureRequestSchema.parse(body));
  if (path === "work-picture") return takePictureOfWork();
  if (path === "saved-file") return { ok: true, dataUrl: await readSavedFile(savedFileRequestSchema.parse(body)) };
  if (path === "bots-app") return { ok: true, html: await showApp(appRequestSchema.parse(body)) };
  // Any other path ends here, and parsing throws on a body that is no known decision. The four
  // kinds sorted out below have to return before the last line, as the type of decide excludes
  // them.
  const decision = decisionSchema.parse(body);
  if (decision.about === "secret") return keepSecret(decision);
  if (decision.about === "code") return typeCode(decision);
  if (decision.about === "chat-list") {
    await changeChatList(decision);
    return { ok: true, message: "" };
  }
  if (decision.about === "plan-step") return tickStep(decision);
  return { ok: true, ...(await decide(decision)) };
}

async function tickStep({ plan: { planId, companyEntityId, version }, position }: Extract<PhoneDecision, { about: "plan-step" }>): Promise<object> {
  // The position is an index: 2 means the third step. It fits the list that the owner saw only
  // because findPlan has compared the version first. A position past the end gives no id, and so
  // the refusal below. All listed plans count here, not just the waiting ones.
  const stepId = headOf(await findPlan({ planId, companyEntityId, version }))?.checklist[position]?.id;
  const ticked = stepId ? await togglePlanStep({ planId, companyEntityId, stepId }) : { ok: false as const, reason: otherPlan };
  if (!ticked.ok) throw new Error(ticked.reason);
  return { ok: true, message: "" };
}

async function typeCode({ code, chatId }: Extract<PhoneDecision, { about: "code" }>): Promise<object> {
  const isFree = await turnToPageOfWork();
  // It may have been asked for in a chat that he has begun at his desk.
  const chat = chatId && chatStore.getState().sessions.find(({ id }) => isSameChat(id, chatId));
  // Comes after the page of work was brought forward, and only if the browser is free; otherwise
  // it would turn the page under another task.
  if (isFree && chat) await turnToPageForCode(chat.id);
  const { ok, message } = isFree
    ? await dockedBrowserAgent.injectEphemeral2FACode(code, true)
    : { ok: false, message: "Another task has the browser at the moment. Type the code once it is done." };
  // ok is true even if typing failed, since the request itself was handled; the phone learns of
  // the failure from needsOwner and the message. The note for the chat says that a code was typed
  // but doesn't contain it, and is empty after a failure.
  return { ok: true, message: `${ok ? "✅" : "⚠️"} ${message}`, needsOwner: !ok, note: ok ? "🔒 [The owner has typed the one-time code into the page.] Please continue our current task." : "" };
}

/** It comes in, and never goes out again. */
async function keepSecret({ secret: given, isForNow, isNameless, chatId }: Extract<PhoneDecision, { about: "secret" }>): Promise<object> {
  const chat = chatStore.getState().sessions.find(({ id }) => isSameChat(id, chatId));
  // A chat without a project gives null here, not the project on screen. The screen decides only
  // where the chat isn't found.
  const project = chat ? (projectOfChat(chat, projectHub.getState().projects) ?? null) : projectOnScreen();
  // A login whose name is blank, such as “  ”, gets one looked up, unless the owner has said that
  // the site wants none.
  const isUnnamed = given.mode === "login" && !given.username.trim() && !isNameless;
  const isUnknownKey = given.mode === "api_key" && given.envKey === anyVariable;
  // The later spreads win over what was given. Both lookups run before anything is saved, so an
  // error from findUserName leaves the vault as it was.
  const secret = {
    ...given,
    ...(isUnnamed && { username: findUserName(given.url, project) }),
    ...(isUnknownKey && { envKey: freeVariable(entriesFor(project), given.url) }),
  };
  const saved = await saveSecret(secret, project);
  // Keys, and logins that aren't for now, are done once saved. Trouble with handing a key to the
  // project is only reported, because the vault has it already.
  if (secret.mode === "api_key" || !isForNow) {
    const trouble = saved.injectionError ? ` The project there hasn't got the key: ${saved.injectionError}` : "";
    return { ok: true, message: `✅ Saved in the vault of your computer.${trouble}`, note: describeSavedKey(saved, secret.envKey), envKey: secret.envKey };
  }
  // Else it would sign in with another company's cookies, or in the middle of another task. The phone's own does it as it goes on.
  const isInFront = companyOfProject(project) === companyOfProject(projectHub.getActiveProject()) && (await turnToPageOfWork());
  // The companies are compared before turnToPageOfWork is called, so for another company's project
  // no tab is switched.
  if (!isInFront) return { ok: true, message: "✅ Saved in the vault of your computer. Your task signs in with it.", note: describeSavedLogin(saved, secret.username) };
  const { ok: isIn, report, message: note, needsOwner } = await signInWithSaved(saved, secret.username);
  return { ok: true, message: report, note, needsOwner, isIn };
}

function entriesFor(project: ProjectRecord | null): VaultEntry[] {
  const company = companyOfProject(project);
  return dockedBrowserAgent.vaultEntries.filter((entry) => mayUseEntry(entry, company));
}

/** The phone knows none of the saved names. Throws where the owner has to say whose password it is. */
function findUserName(url: string, project: ProjectRecord | null): string {
  // An entry without a type counts as a login.
  const logins = entriesFor(project).filter(({ entryType = "login", url: saved }) => entryType === "login" && hasSameAccounts(saved, url));
  // Names are trimmed, blanks dropped and duplicates merged: “ann”, “ann ” and “” leave just
  // “ann”, which is then taken without asking. With “ann” and “bob”, others holds “bob” and the
  // owner has to choose.
  const [name, ...others] = new Set(logins.map(({ username }) => username.trim()).filter(Boolean));
  if (others.length > 0) throw new Error(`Say which account it is for. Saved are ${someNames([name ?? "", ...others], mostNames)}.`);
  // Logins saved without a name are no error: the list isn't empty then, and the empty name is
  // returned. This throws only if nothing is saved for the site.
  if (name === undefined && logins.length === 0) throw new Error("Who signs in there? Save again if the site wants no name.");
  return name ?? "";
}

async function tellMission({ known, isInApp, projectId }: z.infer<typeof missionRequestSchema>): Promise<object> {
  // Has to come before describeMission, which picks its project by this choice.
  noteChosenOnPhone(projectId);
  const [mission, relay] = await Promise.all([describeMission(), isInApp ? findRelay() : null]);
  const text = JSON.stringify(mission);
  // A new stamp is made only when the text differs. If the phone sends that stamp back as known,
  // the answer leaves the mission out and carries just the stamp, heartbeat and relay.
  if (text !== told.text) told = { stamp: createId("mission"), text };
  const { stamp } = told;
  return { ok: true, stamp, heartbeat: lastHeartbeat.getState(), relay, ...(stamp !== known && { mission }) };
}

/** Where the phone's app registers for news, if the owner has named such a place. */
async function findRelay(): Promise<object | null> {
  // A missing bridge, a missing method and a failed call all end as an empty object, and so as
  // null.
  const { pairUrl, roomId } = (await getShellBridge()?.missionGetRemoteStatus?.().catch(() => null)) ?? {};
  return pairUrl && roomId ? { pairUrl, roomId } : null;
}

/** Throws where the owner has read another version. */
async function findPlan({ planId, companyEntityId, version }: ReadPlan, listed = getPlansWorkspaceSnapshot().plans): Promise<PlanArtifact> {
  // The caller's list decides which plans are allowed: all of them by default, only the waiting
  // ones for decide.
  const isListed = listed.some((plan) => plan.planId === planId && plan.companyEntityId === companyEntityId && plan.version === version);
  const plan = isListed ? await fetchPlanArtifact(planId, companyEntityId) : null;
  // Checked again on the fetched plan, which may have changed since the list was read. A null plan
  // fails here too, so callers always get one.
  if (plan?.version !== version) throw new Error(otherPlan);
  return plan;
}

async function decide(decision: Exclude<PhoneDecision, { about: "secret" | "code" | "chat-list" | "plan-step" }>): Promise<Pick<DecisionAnswer, "message" | "chat">> {
  if (decision.about === "release") return { message: await takeReleaseLive(decision) };
  // Looks only among the waiting plans, so a second yes to a plan that no longer waits throws
  // instead of starting it twice.
  const plan = await findPlan(decision.plan, listWaitingPlans());
  const changed = await (decision.about === "plan" ? approvePlan(decision.plan) : revisePlan(plan, decision.wish));
  if (!changed.ok) throw new Error(changed.reason);
  // An approved plan goes on in its own chat, whereas a wish stays with the chat that is current
  // once revisePlan is done.
  const chatId = decision.about === "plan" ? openChatOfPlan(plan) : getCurrentChatSessionId();
  const chat = findSession(chatId);
  // From here on, work in this chat counts as the phone's, so its page can be shown there and can
  // take codes.
  noteBegunFromPhone(chatId);
  if (decision.about === "plan-change") noteWish(plan, chatId);
  return {
    message: decision.about === "plan" ? "Your computer begins with it." : "Your computer writes the next version.",
    ...(chat && { chat: { id: chatId, title: nameForPhone(chat) || plan.title, botId: chat.botId } }),
  };
}

async function takePictureOfWork(): Promise<object> {
  const page = findPageOfWork();
  const chat = findSession(page?.chatId ?? "");
  if (!page || !chat) return { ok: true, picture: null };
  const taken = await getShellBridge()?.missionPictureTab?.({ webContentsId: page.webContentsId });
  // A picture that failed is passed on with the shell's own answer; noPictures stands in only
  // where there was no answer.
  return taken?.ok ? { ok: true, picture: { dataUrl: taken.dataUrl, chat: nameForPhone(chat) } } : (taken ?? noPictures);
}

/** The app is started for it, and opened as somebody who has never been there. */
async function takePicture({ route, releaseId, projectId }: z.infer<typeof pictureRequestSchema>): Promise<object> {
  const shown = projectHub.findProject(projectId) ?? projectForPhone();
  // A release brings its own folder, so it needs no open project.
  if (!releaseId && !shown?.path) throw new Error("No project is open on your computer.");
  const tested = releaseId ? await findTestedVersion(releaseId) : null;
  // In safe mode, the owner decides whether it starts: he has just asked for it.
  const asked = { projectInfo: tested ? tested.info : infoOfProject(dockedBrowserAgent, shown), isSafeModeInForce: () => false };
  const { url, reason } = await findTestServer(asked, getCurrentChatSessionId(), tested ? tested.folder : shown?.path);
  // URL.parse gives null for a route it can't read instead of throwing, which ends in the same
  // error as an app that doesn't run.
  const page = url && URL.parse(route, url);
  if (!page) throw new Error(reason || "Your app doesn't run on your computer at the moment.");
  // A route can name a host of its own: “/shop” stays with the app, but “//other/shop” leads
  // elsewhere. Without this check, the computer would open and picture that page.
  if (page.origin !== new URL(url).origin) throw new Error("This is no page of your app.");
  return (await getShellBridge()?.missionPicturePage?.({ url: page.href })) ?? noPictures;
}
