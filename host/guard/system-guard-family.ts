import type { OperationFamily } from "../operations/operation-family.ts";
import type { SystemGuard } from "./system-guard.ts";

export function systemGuardFamily(guard: SystemGuard): OperationFamily {
  return (window) => {
    window.onClosed(() => guard.leave(window));
    return {
      async systemGuardFollow(isFollowing) {
        if (isFollowing) await guard.join(window);
        else guard.leave(window);
      },
      systemGuardHashExecutable: ({ exePath }) => guard.hash(exePath),
      systemGuardKillProcess: ({ pid, force }) => guard.kill(pid, force),
      systemGuardReapOrphans: async () => ({ ok: true, reapedCount: await guard.reapOrphans() }),
      systemGuardRecordQaSnapshot: async ({ runId, phase }) => guard.recordTestRun(runId, phase),
    };
  };
}
