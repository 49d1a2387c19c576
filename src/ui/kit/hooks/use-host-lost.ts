import { getShellConnection } from "#platform/shell/shell-bridge.ts";
import type { ShellStatus } from "#platform/shell/shell-connection.ts";
import { observable } from "#platform/state/observable.ts";
import { useServiceState } from "./use-service-state.ts";

const withoutHost = observable<ShellStatus>("connecting");

/** Whether the host that this page had is gone. It may come back at any time. */
export function useHostLost(): boolean {
  return useServiceState(getShellConnection()?.status ?? withoutHost, (status) => status === "lost");
}
