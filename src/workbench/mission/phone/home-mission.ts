import { z } from "zod";
import type { HeartbeatSample } from "#common/operations/local-model-operations.ts";
import type { ChatSession } from "#conversation/session/chat-types.ts";
import { isSameChat } from "#devices/fleet/remote/chat-names.ts";
import { observable } from "#platform/state/observable.ts";
import { windowStore } from "#platform/storage/window-store.ts";
import type { PhoneMission } from "./phone-mission.ts";

const declinedKey = "daravor_declined_at_home_v1";
const mostDeclined = 100;
const longestBeginningMs = 10_000;

export interface HomeMission {
  /** As it was told last; null before the first time. */
  mission: PhoneMission | null;
  heartbeat: HeartbeatSample | null;
  /** Why the computer doesn't tell at the moment. */
  problem: string;
  /** What the owner has put off, for as long as it stays the same. */
  declined: readonly string[];
  /** The plans that he has just said yes to: his computer may not have told of that yet. */
  approved: readonly string[];
  /** The plans of which he has wished the next version, and when: until that is there, his yes would be for the old one. */
  wished: Readonly<Record<string, number>>;
}

/** On a phone: how far the work on its computer is, and what waits there for the owner. */
export const homeMission = observable<HomeMission>({ mission: null, heartbeat: null, problem: "", approved: [], wished: {}, declined: windowStore.readJson(declinedKey, z.array(z.string())) ?? [] });

/** For which of the computer's projects a chat here is; "" for none. A chat that has begun stays with its own. */
export function projectAtHome(mission: PhoneMission | null, chat: Pick<ChatSession, "id" | "projectId"> | undefined): string {
  const begun = chat && Object.entries(mission?.chatProjects ?? {}).find(([id]) => isSameChat(id, chat.id));
  return begun?.[1] ?? chat?.projectId ?? mission?.openProjectId ?? "";
}

/** By what the owner has been shown: the next version is another one. */
export function waitingIn({ mission, declined, approved }: HomeMission, arePutOff = false) {
  const isMeant = (id: string) => declined.includes(id) === arePutOff && !approved.includes(id);
  return {
    plans: mission?.plans.filter((plan) => isMeant(planIdOf(plan))) ?? [],
    releases: mission?.releases.filter(({ id }) => isMeant(id)) ?? [],
  };
}

export function planIdOf({ planId, companyEntityId, version }: PhoneMission["plans"][number]): string {
  return `${companyEntityId} ${planId} ${version}`;
}

export function countWaiting(home: HomeMission): number {
  const { plans, releases } = waitingIn(home);
  return plans.length + releases.length;
}

/** Nothing is done then, and nothing reminds him of it any more. He may still say yes. */
export function decline(id: string): void {
  homeMission.update((home) => ({ ...home, declined: [...home.declined.slice(1 - mostDeclined), id] }));
  windowStore.write(declinedKey, JSON.stringify(homeMission.getState().declined));
}

export function noteWished(plan: PhoneMission["plans"][number]): void {
  homeMission.update((home) => ({ ...home, wished: { ...home.wished, [planIdOf(plan)]: performance.now() } }));
}

/** The computer may need a moment to begin, and answer with words in place of a version. */
export function isBeingChanged({ mission, wished }: HomeMission, plan: PhoneMission["plans"][number]): boolean {
  const since = wished[planIdOf(plan)];
  const isAtWork = mission?.atWork !== null || performance.now() - (since ?? 0) < longestBeginningMs;
  return since !== undefined && plan.reply === "" && isAtWork;
}

export function noteApproved(plan: PhoneMission["plans"][number]): void {
  homeMission.update((home) => ({ ...home, approved: [...home.approved, planIdOf(plan)] }));
}
