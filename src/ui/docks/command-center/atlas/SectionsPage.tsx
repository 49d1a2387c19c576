/*
 * Switches between a board of sections and the layered maps of the same app, with one strip of
 * controls above both. The atlas and its sections come from `useAppMap`, while the chosen view is
 * kept here; the segmented control and `AtlasLayers` both set it, so the two can't disagree.
 */
import { RefreshCw, TriangleAlert } from "lucide-react";
import { useState } from "react";
import { refreshAtlas } from "#workbench/atlas/app-atlas.ts";
import type { AtlasLayer } from "#workbench/atlas/atlas-types.ts";
import { Button } from "../../../kit/controls/Button.tsx";
import { IconButton } from "../../../kit/controls/IconButton.tsx";
import { SegmentedControl } from "../../../kit/fields/SegmentedControl.tsx";
import { EmptyState } from "../../../kit/layout/EmptyState.tsx";
import { Spinner } from "../../../kit/signs/Spinner.tsx";
import type { DockWorkspacePlan } from "../../app/workspace-plan.ts";
import { AtlasLayers } from "./AtlasLayers.tsx";
import { layerOptions, NoPages } from "./LayeredMap.tsx";
import { OverwatchBoard } from "./OverwatchBoard.tsx";
import { useAppMap } from "./use-app-map.ts";

interface SectionsPageProps {
  cwd: string;
  plan: DockWorkspacePlan;
  onOpenLivePage: () => void;
}

/**
 * The board is no layer of the atlas, so it is added here. Once the render below has ruled it out,
 * `view` narrows to a layer that `AtlasLayers` accepts.
 */
type View = "board" | AtlasLayer;

/** The places of the owner's app: as a board to work with, or as a map to look at as a whole. */
export function SectionsPage({ cwd, plan, onOpenLivePage }: SectionsPageProps) {
  const { atlas, sections } = useAppMap();
  const [view, setView] = useState<View>("board");
  const readAgain = () => void refreshAtlas({ forceRebuild: true });

  // Asks for the index and not for `isLoading`: as long as there is an index, the view stays on
  // screen during another reading, and only the button gives way to a spinner. An error is shown
  // here only while there is no index.
  if (!atlas.index) {
    if (!atlas.error) return <div className="m-auto"><Spinner label="Reading the project" /></div>;
    return <EmptyState icon={TriangleAlert} action={<Button onClick={readAgain}>Try again</Button>}>{atlas.error}</EmptyState>;
  }
  return (
    <>
      <div className="flex shrink-0 items-center justify-between gap-2 border-b border-line px-3 py-2">
        <SegmentedControl<View>
          label="How to show them"
          options={[{ value: "board", label: "Board" }, ...layerOptions]}
          value={view}
          onChange={setView}
        />
        {atlas.isLoading ? <Spinner label="Reading the project" /> : <IconButton icon={RefreshCw} label="Read the project again" onClick={readAgain} />}
      </div>
      {sections.length === 0 && view !== "architecture" ? (
        <NoPages />
      ) : view === "board" ? (
        <OverwatchBoard cwd={cwd} plan={plan} onOpenLivePage={onOpenLivePage} />
      ) : (
        <AtlasLayers cwd={cwd} plan={plan} layer={view} onLayerChange={setView} onOpenLivePage={onOpenLivePage} />
      )}
    </>
  );
}
