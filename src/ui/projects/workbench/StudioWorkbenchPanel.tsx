import { CodeXml, FolderOpen } from "lucide-react";
import { useEffect, useState } from "react";
import { getShellBridge } from "#platform/shell/shell-bridge.ts";
import { projectHub } from "#projects/hub/project-hub.ts";
import { codeWorkbench } from "#workbench/studio/code-workbench.ts";
import { frameLayout } from "../../frame/frame-layout.ts";
import { Button } from "../../kit/controls/Button.tsx";
import { useServiceState } from "../../kit/hooks/use-service-state.ts";
import { EmptyState } from "../../kit/layout/EmptyState.tsx";
import { Tabs } from "../../kit/layout/Tabs.tsx";
import { StatusDot } from "../../kit/signs/StatusDot.tsx";
import type { Tone } from "../../kit/tone.ts";
import { CodePage } from "./CodePage.tsx";
import { ReleaseChecks } from "./ReleaseChecks.tsx";
import { StagedPage } from "./StagedPage.tsx";

const tones = { emerald: "done", amber: "waiting", crimson: "failed" } as const satisfies Record<string, Tone>;

type Page = "code" | "staged" | "release";

/** The project's code: to read and change, what waits to be taken over, and whether it may go live. */
export function StudioWorkbenchPanel() {
  const cwd = useServiceState(projectHub, () => projectHub.getActiveProject()?.path ?? "");
  const { staged, status } = useServiceState(codeWorkbench);
  const [page, setPage] = useState<Page>("code");
  useEffect(() => void codeWorkbench.turnTo(cwd), [cwd]);

  if (!getShellBridge()?.readWorkbenchFile) return <EmptyState icon={CodeXml}>Code opens with the studio's program on this computer.</EmptyState>;
  if (!cwd) {
    return (
      <EmptyState icon={FolderOpen} action={<Button kind="primary" onClick={() => frameLayout.showProjects(true)}>Open a project</Button>}>
        Open a project, and its files stand here.
      </EmptyState>
    );
  }
  return (
    <div className="flex h-full min-h-0 flex-col bg-pane">
      <Tabs
        label="Code of the project"
        tabs={[{ id: "code", label: "Files" }, { id: "staged", label: "Waiting changes", count: staged.length || undefined }, { id: "release", label: "Before going live" }]}
        current={page}
        onChange={(next) => {
          codeWorkbench.forgetStatus();
          setPage(next);
        }}
      >
        {page === "code" && <CodePage />}
        {page === "staged" && <StagedPage onOpen={() => setPage("code")} />}
        {page === "release" && <ReleaseChecks cwd={cwd} onOpen={() => setPage("code")} />}
      </Tabs>
      {status && (
        <div data-tone={tones[status.tone]} className="flex gap-2 border-t border-line px-3 py-1.5 text-soft">
          <span className="flex h-lh shrink-0 items-center">
            <StatusDot />
          </span>
          <output className="line-clamp-4 min-w-0 wrap-anywhere">{status.text}</output>
        </div>
      )}
    </div>
  );
}
