/*
 * Frames the pages of the project as tabs and shows the workbench's last message beneath them. The
 * project on screen gives the cwd, which is handed on to codeWorkbench whenever it changes. Which
 * page is shown is kept in dockState and not here, so that the tabs and the pages' own onOpen
 * switch it in the same way. Without the shell's file access or without a project, a hint takes
 * the place of the tabs.
 */
import { CodeXml, FolderOpen } from "lucide-react";
import { Suspense, useEffect } from "react";
import { getShellBridge } from "#platform/shell/shell-bridge.ts";
import { shownProject } from "#projects/chats/project-on-screen.ts";
import { codeWorkbench } from "#workbench/studio/code-workbench.ts";
import { dockState, type DockState } from "../../docks/right-dock/dock-state.ts";
import { frameLayout } from "../../frame/frame-layout.ts";
import { Button } from "../../kit/controls/Button.tsx";
import { useServiceState } from "../../kit/hooks/use-service-state.ts";
import { lazyPart } from "../../kit/lazy-part.ts";
import { EmptyState } from "../../kit/layout/EmptyState.tsx";
import { Tabs } from "../../kit/layout/Tabs.tsx";
import { StatusDot } from "../../kit/signs/StatusDot.tsx";
import type { Tone } from "../../kit/tone.ts";
import { CodePage } from "./CodePage.tsx";
import { ReleaseChecks } from "./ReleaseChecks.tsx";
import { StagedPage } from "./StagedPage.tsx";

/**
 * Translates the workbench's own colour names into the tones of the kit.
 */
const tones = { emerald: "done", amber: "waiting", crimson: "failed" } as const satisfies Record<string, Tone>;

/**
 * These three are imported on demand, each loader picking a named export of its module. They have
 * to be rendered within the Suspense below, which shows nothing while one is loading.
 */
const CommandCenter = lazyPart(() => import("../../docks/command-center/DockedCommandCenter.tsx").then((module) => module.DockedCommandCenter));
const Plans = lazyPart(() => import("../../plans/workspace/PlansWorkspacePanel.tsx").then((module) => module.PlansWorkspacePanel));
const Reviews = lazyPart(() => import("../../plans/reviews/ArchitectReviewDock.tsx").then((module) => module.ArchitectReviewDock));

/** The project: its app as a map, its code, what waits to be taken over, whether it may go live, and what is planned. */
export function StudioWorkbenchPanel() {
  // No project becomes an empty path, which both turnTo and the test for a missing project below
  // work with.
  const cwd = useServiceState(shownProject, (project) => project?.path ?? "");
  // The number of staged files stands on their tab; with none, the count is undefined instead of
  // 0.
  const { staged, status } = useServiceState(codeWorkbench);
  const page = useServiceState(dockState, ({ ideSubTab }) => ideSubTab);
  // "void" keeps the promise from being returned, since React takes what an effect returns for its
  // cleanup function.
  useEffect(() => void codeWorkbench.turnTo(cwd), [cwd]);

  // Has to stay below the hooks, because React needs them to run in the same order at every
  // render. It covers a missing bridge as well as one that can't read files.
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
        label="The project"
        tabs={[
          { id: "map", label: "Map" },
          { id: "code", label: "Files" },
          { id: "diffs", label: "Waiting changes", count: staged.length || undefined },
          { id: "release", label: "Before going live" },
          { id: "plans_reviews", label: "Plans and reviews" },
        ]}
        current={page}
        onChange={(next) => {
          // Only a click on a tab clears the message. A page that moves on through onOpen leaves
          // it, so what was reported while opening a file can still be read on the "Files" page.
          codeWorkbench.forgetStatus();
          showPage(next);
        }}
      >
        {page === "code" && <CodePage />}
        {page === "diffs" && <StagedPage onOpen={() => showPage("code")} />}
        {page === "release" && <ReleaseChecks cwd={cwd} onOpen={() => showPage("code")} />}
        <Suspense>
          {page === "map" && <CommandCenter cwd={cwd} />}
          {page === "plans_reviews" && (
            <div className="@container flex min-h-0 flex-1">
              <div className="flex min-h-0 w-full flex-col divide-y divide-line @min-[52rem]:flex-row @min-[52rem]:divide-x @min-[52rem]:divide-y-0 *:flex *:min-h-0 *:min-w-0 *:flex-1 *:flex-col">
                <div><Plans /></div>
                <div><Reviews /></div>
              </div>
            </div>
          )}
        </Suspense>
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

/**
 * Changes the page alone; the other fields of the dock, such as its tab, are carried over.
 */
function showPage(ideSubTab: DockState["ideSubTab"]): void {
  dockState.update((dock) => ({ ...dock, ideSubTab }));
}
