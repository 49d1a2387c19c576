/*
 * Draws the drawer under the live page, with one of three pages at a time: the section's details,
 * the checks or the parts of the page. Which one shows is local state; card, plan, checkpoint and
 * notes come in as props. Only the chosen page is mounted, so whatever the others held in their
 * own state is gone when the owner comes back. Results travel up through the status, note and
 * fault callbacks. Beside the gallery's tab, a button turns screens that are only planned into a
 * new plan.
 */
import { useState, type RefObject } from "react";
import { dockedBrowserAgent } from "#agent/browser/core/docked-browser-agent.ts";
import { infoOfProject } from "#agent/ide-bridge/bridge-state.ts";
import { shownProject } from "#projects/chats/project-on-screen.ts";
import { resolveProjectServerTargets } from "#projects/director/release/server-targets.ts";
import { appAtlas } from "#workbench/atlas/app-atlas.ts";
import type { VisualIdeCard } from "#workbench/card-context/visual-card.ts";
import { describeReleaseStanding, lastProjectCheck } from "#workbench/studio/security/check-project.ts";
import { beginPlan } from "../../plans/workspace/new-plan.ts";
import { Button } from "../../kit/controls/Button.tsx";
import { SegmentedControl } from "../../kit/fields/SegmentedControl.tsx";
import { useServiceState } from "../../kit/hooks/use-service-state.ts";
import { ScrollArea } from "../../kit/layout/ScrollArea.tsx";
import { sendPanelPrompt } from "../app/send-panel-prompt.ts";
import type { DockWorkspacePlan } from "../app/workspace-plan.ts";
import { choosePreviewRole } from "./card/card-actions.ts";
import { CardDetails } from "./card/CardDetails.tsx";
import { LensQaPanel } from "./lens/LensQaPanel.tsx";
import { buildScreenFlowSpec } from "./lens/screen-flow-spec.ts";
import { SectionGallery } from "./lens/SectionGallery.tsx";
import type { LensNotes } from "./lens/use-lens-notes.ts";
import type { LiveWebviewHandle } from "./LiveWebview.tsx";

interface PageDrawerProps {
  cwd: string;
  plan: DockWorkspacePlan;
  /**
   * Null while no section is chosen; the checks then run under the slug "page" and the title
   * "Current page".
   */
  card: VisualIdeCard | null;
  greenTag: string | null;
  /**
   * Handed on as a ref and not as its value, so that the checks and the gallery read the handle
   * when they need it. It can be null.
   */
  view: RefObject<LiveWebviewHandle | null>;
  /** Of the page that shows. */
  route: string;
  /**
   * Held by the caller, so the notes outlive the checks page, which is unmounted when another tab
   * is chosen.
   */
  lensNotes: LensNotes;
  /**
   * Takes only the fields that changed; joining them with the rest is up to the caller.
   */
  onLensNote: (change: Partial<LensNotes>) => void;
  onStatus: (text: string) => void;
  onFault: (line: string) => void;
}

/**
 * The values of the tabs and the conditions for drawing below are the same words, so a new page
 * needs both.
 */
type Page = "section" | "checks" | "gallery";

/** Under the live page: what stands behind it, what to check about it, and what it is made of. */
export function PageDrawer({ cwd, plan, card, greenTag, view, route, lensNotes, onLensNote, onStatus, onFault }: PageDrawerProps) {
  const [page, setPage] = useState<Page>("section");
  // There may be no project, or one without a name: the checks then take the plan's title instead.
  const project = useServiceState(shownProject);
  // Reduces the last check to a yes or no for this `cwd`, which the checks page gets as
  // `readyToShip`.
  const isReady = useServiceState(lastProjectCheck, (check) => describeReleaseStanding(cwd, check).isReady);
  return (
    <ScrollArea label="Behind the page" className="flex max-h-1/2 shrink-0 grow-0 basis-auto flex-col gap-3 border-t border-line px-3 py-2">
      <div className="flex flex-wrap items-center gap-2">
        <SegmentedControl<Page>
          label="Behind the page"
          options={[{ value: "section", label: "Section" }, { value: "checks", label: "Checks" }, { value: "gallery", label: "Parts of the page" }]}
          value={page}
          onChange={setPage}
        />
        {page === "gallery" && <PlannedScreens title={plan.planTitle} />}
      </div>
      {page === "section" && <CardDetails cwd={cwd} plan={plan} card={card} greenTag={greenTag} onStatus={onStatus} onRole={(role) => onStatus(choosePreviewRole(role))} />}
      {page === "checks" && (
        <LensQaPanel
          cwd={cwd}
          projectTitle={project?.name || plan.planTitle}
          card={{ slug: card?.slug ?? "page", title: card?.title ?? "Current page" }}
          activeRoute={route}
          lastGreenTag={greenTag}
          readyToShip={isReady}
          checklist={plan.planChecklist}
          productionUrl={resolveProjectServerTargets(infoOfProject(dockedBrowserAgent, project)).liveServerUrl}
          view={view}
          notes={lensNotes}
          onNote={onLensNote}
          onProductionFault={onFault}
          onStatus={onStatus}
        />
      )}
      {page === "gallery" && <SectionGallery cwd={cwd} view={view} onSendPrompt={sendPanelPrompt} onStatus={onStatus} />}
    </ScrollArea>
  );
}

/** Only while the plans name screens that aren't there. */
function PlannedScreens({ title }: { title: string }) {
  // Undefined as long as there is no map, which counts below as a map without sections.
  const sections = useServiceState(appAtlas, ({ index }) => index?.sections);
  // Looks at top-level sections only, not at their subsections. The headings of all plan sources
  // of a section become one flat list: two sources with 2 and 3 headings give 5 blocks, and equal
  // ones stay double.
  const planned = (sections ?? []).filter(({ status }) => status === "ghost").map((section) => ({
    title: section.title, route: section.route || "/", blocks: section.planSources.flatMap(({ headings }) => headings),
  }));
  if (planned.length === 0) return null;
  // The text is built on the click and not while drawing, from the screens of the latest render.
  const write = () => beginPlan({ title: `${title}: planned screens`, markdown: buildScreenFlowSpec(title, planned) });
  // One planned screen reads "Plan the missing screen", three read "Plan the 3 missing screens".
  return <Button size="small" onClick={write}>{`Plan the ${planned.length === 1 ? "missing screen" : `${planned.length} missing screens`}`}</Button>;
}
