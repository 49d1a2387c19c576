import type { z } from "zod";
import { botManager } from "#bots/manager/bot-manager.ts";
import { anySignal } from "#common/any-signal.ts";
import type { PeerPath } from "#common/fleet/door-protocol.ts";
import { findSession, getCurrentChatSessionId } from "#conversation/session/chat-store.ts";
import { fleetCore } from "#devices/fleet/device-fleet-manager.ts";
import { isSameChat } from "#devices/fleet/remote/chat-names.ts";
import { askPeer, type PeerAnswer } from "#devices/fleet/remote/peer-calls.ts";
import { pauseUntilOnline } from "#devices/fleet/remote/pause-until-online.ts";
import { getPhoneBridge } from "#platform/phone/phone-bridge.ts";
import { missionControlService } from "../mission-control-service.ts";
import { emptySnapshot, type MissionSnapshot } from "../mission-snapshot.ts";
import { pairCompanion } from "../pair-companion.ts";
import { homeMission } from "./home-mission.ts";
import {
  appAnswerSchema, decisionAnswerSchema, missionAnswerSchema, pictureAnswerSchema, planAnswerSchema, savedFileAnswerSchema, workPictureAnswerSchema, type AppRequest, type DecisionAnswer,
  type PhoneDecision, type PhoneMission, type PhonePlan, type SavedFileOfChat, type ShownPage,
} from "./phone-mission.ts";

const lookAgainMs = 3000;
/** At first, the phone may only just begin to work on it. */
const firstLooks = { count: 8, againMs: 700 };
const notAtWork = "This phone doesn't work on your computer at the moment.";

let stamp = "";
/** With which this phone has registered. */
let pairUrl = "";
let lookNow = () => {};

/** As long as the owner looks at his phone, and until the signal ends. */
export async function followHome(signal: AbortSignal): Promise<void> {
  for (let looks = 1; !signal.aborted; looks += 1) {
    if (!document.hidden) await look(signal);
    const pause = new AbortController();
    lookNow = () => pause.abort();
    await pauseUntilOnline(looks > firstLooks.count || homeMission.getState().mission ? lookAgainMs : firstLooks.againMs, anySignal(signal, pause.signal));
  }
}

/** Gives what follows from his word. Throws when it doesn't count. */
export async function tellDecision(decision: PhoneDecision): Promise<DecisionAnswer> {
  const answer = valueOf(await ask("owners-decision", decisionAnswerSchema, decision));
  lookNow();
  return answer;
}

export async function readPlanAtHome({ planId, companyEntityId, version }: Pick<PhonePlan, "planId" | "companyEntityId" | "version">): Promise<string> {
  return valueOf(await ask("waiting-plan", planAnswerSchema, { planId, companyEntityId, version })).markdown;
}

/** A page of the owner's app, as his customers' phones show it. */
export async function takePictureAtHome(page: ShownPage) {
  return valueOf(await ask("page-picture", pictureAnswerSchema, { ...page, projectId: homeMission.getState().mission?.projectId })).picture;
}

/** The page in which this phone's own task is at work. */
export async function takePictureOfWork() {
  return valueOf(await ask("work-picture", workPictureAnswerSchema, {})).picture;
}

export async function fetchSavedFile(file: SavedFileOfChat): Promise<string> {
  return valueOf(await ask("saved-file", savedFileAnswerSchema, file)).dataUrl;
}

/** Gives the page of a bot's app as it is by then. */
export async function askBotsApp(request: AppRequest): Promise<string> {
  return valueOf(await ask("bots-app", appAnswerSchema, request)).html;
}

/** He has chosen something here that changes what the computer tells. */
export function lookAtHome(): void {
  lookNow();
}

async function look(signal: AbortSignal): Promise<void> {
  const answer = await ask("mission", missionAnswerSchema, { known: stamp, isInApp: getPhoneBridge() !== null, projectId: projectOfNewChat() }, signal);
  if (signal.aborted) return;
  if (!answer.ok) {
    const { error: problem, mustPair } = answer;
    // Without a connection, what was there last still helps. Once the owner has taken his computer back, it is nobody's business here.
    const isSentAway = mustPair || problem === notAtWork;
    if (isSentAway) {
      stamp = "";
      fleetCore.update({ remoteScreenDataUrl: undefined });
    }
    return homeMission.update((home) => ({ ...home, heartbeat: null, problem, mission: isSentAway ? null : home.mission }));
  }
  const { mission, heartbeat, relay } = answer.value;
  stamp = answer.value.stamp;
  homeMission.update((home) => ({ ...home, heartbeat, problem: "", mission: mission ?? home.mission }));
  if (relay && relay.pairUrl !== pairUrl) {
    ({ pairUrl } = relay);
    void pairCompanion(pairUrl, relay.roomId);
  }
  if (!mission) return;
  missionControlService.takeSnapshot(snapshotOf(mission));
  await botManager.takeBotsOfComputer(mission.bots);
  followBotAtHome();
}

/** Once he has written in it, the computer knows of it. */
function projectOfNewChat(): string {
  const { id = "", projectId = "" } = findSession(getCurrentChatSessionId()) ?? {};
  const isBegun = Object.keys(homeMission.getState().mission?.chatProjects ?? {}).some((idAtHome) => isSameChat(idAtHome, id));
  return isBegun ? "" : projectId;
}

/** It may have been unknown here when the computer named it. */
function followBotAtHome(): void {
  const { remoteControlTarget: computer, remoteViewMode } = fleetCore.getState();
  const { activeBotId } = botManager.getState();
  if (remoteViewMode === "remote" && computer?.activeBotId && computer.activeBotId !== activeBotId) void botManager.selectBot(computer.activeBotId, undefined, true);
}

function snapshotOf({ projectName, modules, changes, doneSteps, totalSteps, releases }: PhoneMission): MissionSnapshot {
  return {
    ...emptySnapshot, workspacePath: projectName, atlasModules: modules, recentDiffs: changes.map((change) => ({ ...change, patch: "" })),
    progress: { ...emptySnapshot.progress, build: { pausedAtReviewBeforeLive: releases.length > 0, doneSteps, totalSteps } },
  };
}

async function ask<Value>(path: PeerPath, schema: z.ZodType<Value>, body: object, signal?: AbortSignal): Promise<PeerAnswer<Value>> {
  const { remoteControlTarget: computer } = fleetCore.getState();
  return computer ? askPeer(fleetCore, computer, path, schema, { body, signal, isForDoor: true }) : { ok: false, error: notAtWork, mustPair: false };
}

function valueOf<Value>(answer: PeerAnswer<Value>): Value {
  if (!answer.ok) throw new Error(answer.error);
  return answer.value;
}
