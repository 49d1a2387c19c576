/*
 * Boils the connection to the studio's computer down to a label, a tone and the latest load
 * sample. A paired phone judges loss and heartbeat by `homeMission`, any other window by
 * `useHostLost` and `lastHeartbeat`.
 */
import { useSyncExternalStore } from "react";
import type { HeartbeatSample } from "#common/operations/local-model-operations.ts";
import { isPairedPhone } from "#models/home-base/home-base-pairing.ts";
import { lastHeartbeat } from "#platform/heartbeat.ts";
import { homeMission } from "#workbench/mission/phone/home-mission.ts";
import { windowChanges } from "../../frame/window-changes.ts";
import { useHostLost } from "../../kit/hooks/use-host-lost.ts";
import { useServiceState } from "../../kit/hooks/use-service-state.ts";
import type { Tone } from "../../kit/tone.ts";
import { describeHost } from "./host-status.ts";

const onConnectionChange = windowChanges("online", "offline");

export function useHostStatus(): { label: string; tone: Tone; sample: HeartbeatSample | null } {
  const isGuest = isPairedPhone();
  // Both sources are read on either kind of device, because hooks must run in the same order at
  // each render.
  const home = useServiceState(homeMission);
  const isHostLost = useHostLost();
  const isLost = isGuest ? home.problem !== "" : isHostLost;
  const own = useServiceState(lastHeartbeat);
  const lastSample = isGuest ? home.heartbeat : own;
  // A sample from before the loss would pass for a current one. Dropping it also makes
  // `hasHeartbeat` false below.
  const sample = isLost ? null : lastSample;
  const isOnline = useSyncExternalStore(onConnectionChange, () => navigator.onLine);
  // A phone can't know whether its computer is off, or only out of reach.
  if (isGuest && isLost) return { label: "No Connection", tone: "waiting", sample };
  // A sample without a GPU replaces the label alone and keeps the tone; a null sample changes
  // nothing.
  const status = describeHost({ isLost, hasHeartbeat: sample !== null, isOnline });
  // Not every computer has one.
  return { ...status, ...(sample && !sample.gpuAvailable && { label: "Home PC Online" }), sample };
}
