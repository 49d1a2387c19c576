/*
 * Lists the busiest processes it is handed and offers a button that has the guard service end
 * orphaned child processes. The rows come from the props alone, so ending leftovers changes
 * nothing in the table until the parent passes a new list. The outcome is told in a toast, and the
 * only state kept here is whether such a run is under way.
 */
import { useState } from "react";
import type { BusyProcess } from "#common/operations/system-guard-operations.ts";
import { systemGuardService } from "#workbench/system-guard/system-guard-service.ts";
import { Button } from "../../../kit/controls/Button.tsx";
import { showToast } from "../../../kit/overlays/show-toast.ts";
import { Pill } from "../../../kit/signs/Pill.tsx";

export function BusyProcesses({ busiest, blindSpot }: { busiest: readonly BusyProcess[]; blindSpot: string }) {
  const [isReaping, setIsReaping] = useState(false);

  // Runs from the button, which shows as busy until the service has answered.
  async function reap() {
    setIsReaping(true);
    const result = await systemGuardService.reapOwnedOrphans();
    // Cleared before the result is looked at, so a refusal frees the button just as a success
    // does.
    setIsReaping(false);
    // Leaves early, as only a successful result carries the count read below.
    if (!result.ok) return showToast(result.error, { tone: "failed" });
    const { reapedCount } = result;
    showToast(reapedCount > 0 ? `Reaped ${reapedCount} Vyra Bot task-scoped child process(es).` : "Zero orphaned Vyra Bot child processes found.");
  }

  // With no rows, the blind spot takes precedence over the idle sentence, so a computer that
  // couldn't be looked into isn't called idle. A memory figure of 0 leaves its cell blank.
  return (
    <>
      {busiest.length === 0 && <p className="text-soft">{blindSpot || "Nothing keeps this computer busy at the moment."}</p>}
      {busiest.length > 0 && (
        <table className="w-full text-left tabular-nums">
          <thead className="text-label text-soft">
            <tr>
              <th className="py-1 font-medium">Program</th>
              <th className="py-1 pl-3 text-right font-medium">Of one core</th>
              <th className="py-1 pl-3 text-right font-medium">Memory</th>
            </tr>
          </thead>
          <tbody>
            {busiest.map(({ pid, name, cpuPct, memoryMb, isOwn }) => (
              <tr key={pid} className="border-t border-line">
                <td className="max-w-0 py-1.5">
                  <span className="flex min-w-0 items-center gap-2" title={`Process ${pid}`}>
                    <span className="truncate">{name}</span>
                    {isOwn && <Pill>studio</Pill>}
                  </span>
                </td>
                <td className="w-24 py-1.5 pl-3 text-right">{cpuPct} %</td>
                <td className="w-24 py-1.5 pl-3 text-right">{memoryMb > 0 && `${memoryMb} MB`}</td>
              </tr>
            ))}
          </tbody>
        </table>
      )}
      <div>
        <Button isBusy={isReaping} onClick={() => void reap()}>End leftover processes</Button>
      </div>
    </>
  );
}
