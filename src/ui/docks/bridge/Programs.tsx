import { Unplug } from "lucide-react";
import { useState } from "react";
import type { BridgeProgram } from "#common/operations/bridge-operations.ts";
import { fileName } from "#common/text/file-name.ts";
import { IconButton } from "../../kit/controls/IconButton.tsx";
import { dayAndClock } from "../../kit/dates.ts";
import { useBrowserAgent } from "../../kit/hooks/use-browser-agent.ts";
import { ConfirmDialog } from "../../kit/overlays/ConfirmDialog.tsx";
import { StatusDot } from "../../kit/signs/StatusDot.tsx";
import { disconnectProgram } from "./bridge-actions.ts";

/** Who may take tasks, and who is there to do so. */
export function Programs() {
  const programs = useBrowserAgent(({ bridgePrograms }) => bridgePrograms);
  const [leaving, setLeaving] = useState<BridgeProgram | null>(null);
  if (programs.length === 0) return null;
  return (
    <section aria-label="Programs">
      <h3 className="caps pt-2">Programs</h3>
      <ul className="flex flex-col">
        {programs.map((program) => (
          <li key={program.id} className="flex min-h-row items-center gap-2 border-b border-line py-1 last:border-0">
            <StatusDot tone={program.isConnected ? "done" : "neutral"} label={program.isConnected ? "Connected" : "Not there"} />
            <p className="min-w-0 flex-1 truncate">
              {program.label} <span className="text-soft">{whereabouts(program)}</span>
            </p>
            <IconButton icon={Unplug} size="small" label={`Disconnect ${program.label}`} onClick={() => setLeaving(program)} />
          </li>
        ))}
      </ul>
      <ConfirmDialog
        isOpen={leaving !== null}
        title={`Disconnect ${leaving?.label ?? ""}?`}
        text="It gets no more tasks. To come back, it has to be connected anew."
        confirmLabel="Disconnect"
        isDangerous
        onConfirm={() => leaving && void disconnectProgram(leaving)}
        onClose={() => setLeaving(null)}
      />
    </section>
  );
}

function whereabouts({ isConnected, lastSeenAt, projectPath }: BridgeProgram): string {
  if (isConnected) return projectPath ? `in ${fileName(projectPath)}` : "ready";
  return lastSeenAt ? `last here ${dayAndClock.format(lastSeenAt)}` : "wasn't here yet";
}
