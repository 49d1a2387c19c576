import { z } from "zod";
import type { HeartbeatSample } from "#common/operations/local-model-operations.ts";
import { observable } from "#platform/state/observable.ts";
import { windowStore } from "#platform/storage/window-store.ts";
import type { PhoneMission } from "./phone-mission.ts";

const declinedKey = "daravor_declined_at_home_v1";

export interface HomeMission {
  /** As it was told last; null before the first time. */
  mission: PhoneMission | null;
  heartbeat: HeartbeatSample | null;
  /** Why the computer doesn't tell at the moment. */
  problem: string;
  /** What the owner has said no to, for as long as it stays the same. */
  declined: readonly string[];
}

/** On a phone: how far the work on its computer is, and what waits there for the owner. */
export const homeMission = observable<HomeMission>({ mission: null, heartbeat: null, problem: "", declined: windowStore.readJson(declinedKey, z.array(z.string())) ?? [] });

/** By what the owner has been shown: the next version is another one. */
export function waitingIn({ mission, declined }: HomeMission) {
  const isOpen = (id: string) => !declined.includes(id);
  const release = mission?.release;
  return {
    plans: mission?.plans.filter((plan) => isOpen(planIdOf(plan))) ?? [],
    release: release && isOpen(release.id) ? release : null,
  };
}

export function planIdOf({ planId, companyEntityId, version }: PhoneMission["plans"][number]): string {
  return `${companyEntityId} ${planId} ${version}`;
}

export function countWaiting(home: HomeMission): number {
  const { plans, release } = waitingIn(home);
  return plans.length + (release ? 1 : 0);
}

/** Nothing is done then. At the computer, he may still say yes. */
export function decline(id: string): void {
  homeMission.update((home) => ({ ...home, declined: [...home.declined, id] }));
  windowStore.write(declinedKey, JSON.stringify(homeMission.getState().declined));
}
