import { useSyncExternalStore } from "react";
import type { HeartbeatSample } from "#common/operations/local-model-operations.ts";
import { lastHeartbeat } from "#platform/heartbeat.ts";
import { useServiceState } from "../../kit/hooks/use-service-state.ts";
import type { Tone } from "../../kit/tone.ts";
import { describeHost } from "./host-status.ts";

export function useHostStatus(): { label: string; tone: Tone; sample: HeartbeatSample | null } {
  const sample = useServiceState(lastHeartbeat);
  const isOnline = useSyncExternalStore(followNetwork, () => navigator.onLine);
  return { ...describeHost(sample !== null, isOnline), sample };
}

function followNetwork(redraw: () => void): () => void {
  addEventListener("online", redraw);
  addEventListener("offline", redraw);
  return () => {
    removeEventListener("online", redraw);
    removeEventListener("offline", redraw);
  };
}
