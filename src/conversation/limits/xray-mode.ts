import { guardCleanRoomPath, guardMcpTool, type PreToolUseDecision } from "#common/guards/scope/clean-room-guards.ts";
import { xrayModeSchema, type XRayMode } from "#common/operations/xray-operations.ts";
import { getShellBridge, getShellConnection } from "#platform/shell/shell-bridge.ts";
import { storedRecord } from "#platform/storage/stored-record.ts";

const inForce = storedRecord<XRayMode>({ key: "daravor_xray_mode_v1", schema: xrayModeSchema, initial: "clean_room_spec" });

/** What may be used of somebody else's program that was inspected: the written specification alone, or its look as well. */
export const getXrayMode = inForce.getState;
export const onXrayModeChange = inForce.subscribe;

/** Whatever isn't the wish to clone means the clean room. Gives the mode now in force. */
export function setXrayMode(wanted: string): XRayMode {
  inForce.update(() => (wanted === "ui_clone_extend" ? wanted : "clean_room_spec"));
  tellShell();
  return getXrayMode();
}

/** The shell doesn't keep the mode from one run to the next, and may be started anew while the page stays. Gives back what ends that. */
export function startXrayMode(): () => void {
  tellShell();
  const stop = getShellConnection()?.status.subscribe((status) => {
    if (status === "connected") tellShell();
  });
  return () => stop?.();
}

function tellShell(): void {
  void getShellBridge()?.xraySetMode?.({ mode: getXrayMode() }).catch(() => {});
}

export function checkCleanRoomPathWall(path: string, mode = getXrayMode()): PreToolUseDecision {
  return guardCleanRoomPath(path, mode);
}

export function checkMcpToolPreUse(toolName: string, toolArguments: unknown, mode = getXrayMode()): PreToolUseDecision {
  return guardMcpTool(toolName, toolArguments, mode);
}
