/*
 * Holds the latest state of the machine that the host sends and passes the owner's actions on to
 * the shell. The first subscriber starts the host's reports and the last one to leave ends them;
 * in between they flow straight into the shared state, which the audit report reads too. The
 * shell's actions answer with an error instead of throwing.
 */
import type { Outcome } from "#common/operations/operation-types.ts";
import type { SystemGuardDetail } from "#common/operations/system-guard-operations.ts";
import { reasonOf } from "#common/text/reason-of.ts";
import { getShellBridge } from "#platform/shell/shell-bridge.ts";
import { observable, type Listener } from "#platform/state/observable.ts";
import { writeAuditReport } from "./audit-report.ts";
import { lookUpHash } from "./virus-total.ts";

const nothingSeen: SystemGuardDetail = {
  heartbeat: { sample: {}, circuitBreaker: { throttled: false } }, history: [], securityVisibility: { anomalies: [] }, flaggedProcesses: [], busiest: [], auditTrail: [], blindSpot: "",
};

const detail = observable(nothingSeen);
let followers = 0;
/**
 * Does nothing until the first start, so that follow can call it without a check.
 */
let stopHearing = () => {};

/** The health of the owner's machine. The host watches it while a screen of any window shows it. */
export const systemGuardService = {
  getDetail: detail.getState,

  subscribeDetail(listener: Listener<SystemGuardDetail>): () => void {
    const stop = detail.subscribe(listener);
    followers += 1;
    // Only the first and the last follower reach the host; those between share the same reports.
    if (followers === 1) follow(true);
    // To be called once for each subscription, since each call lowers the count.
    return () => {
      stop();
      followers -= 1;
      if (followers === 0) follow(false);
    };
  },

  hashLocalExecutable: (exePath: string) => settled(getShellBridge()?.systemGuardHashExecutable?.({ exePath })),
  checkVirusTotalHashOnly: lookUpHash,
  /** `force` gives the process no time to end by itself. */
  killProcessManual: (pid: number, force: boolean) => settled(getShellBridge()?.systemGuardKillProcess?.({ pid, force })),
  reapOwnedOrphans: () => settled(getShellBridge()?.systemGuardReapOrphans?.()),
  // The last state stays after the followers have left, so a report can still be written from it.
  exportAuditReport: () => writeAuditReport(detail.getState(), Date.now()),
};

function follow(isFollowing: boolean): void {
  // Ends the earlier listeners before new ones are set up, or each report would arrive twice.
  stopHearing();
  const bridge = getShellBridge();
  const tellHost = () => void bridge?.systemGuardFollow?.(isFollowing).catch((error: unknown) => console.error("[DaraVor Guard] the host doesn't tell how the machine is", error));
  // A host that has started anew knows of no followers.
  const stops = isFollowing ? [bridge?.onSystemGuardDetail?.(detail.update), bridge?.onWindowUnknown?.(tellHost)] : [];
  stopHearing = () => stops.forEach((stop) => stop?.());
  // The host is told last, when the listeners already stand, so its first report isn't missed.
  tellHost();
}

async function settled<Success extends object>(answer: Promise<Outcome<Success>> | undefined): Promise<Outcome<Success>> {
  try {
    // There is no answer at all where the shell or the operation is missing. Waiting inside the
    // try lets a failed call end in the catch below.
    return (await answer) ?? { ok: false, error: "That needs the studio's program on this computer." };
  } catch (error) {
    return { ok: false, error: reasonOf(error) };
  }
}
