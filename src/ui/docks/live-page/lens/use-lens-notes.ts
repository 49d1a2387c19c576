import { useEffect, useEffectEvent, useState } from "react";
import type { QaFlowStep } from "#common/operations/live-page-operations.ts";
import { visualTaskDispatcher } from "#workbench/visual-task/visual-task-dispatcher.ts";
import { findChangedArea } from "./changed-area.ts";

/** What the owner has in hand with his app. */
export interface LensNotes {
  isRecording: boolean;
  steps: readonly QaFlowStep[];
  /** Pictures of the page. */
  before: string;
  after: string;
  /** Where the app runs for others, once he has typed it. */
  address: string | null;
}

/** By the folder of the app: another project's chat may come in between. */
const notesByFolder = new Map<string, LensNotes>();
const none: LensNotes = { isRecording: false, steps: [], before: "", after: "", address: null };

/** They stay while he looks at something else, and has the page changed. `place` is what he looks at now. */
export function useLensNotes(folder: string, place: { route: string; sectionTitle: string }): [LensNotes, (change: Partial<LensNotes>) => void] {
  const [notes, setNotes] = useState(notesByFolder.get(folder) ?? none);
  const { before, after } = notes;

  /** Coding programs can ask the studio what the owner compares. */
  const tellDispatcher = useEffectEvent(() => {
    findChangedArea(before, after).then((changedArea) => visualTaskDispatcher.recordVisualDiff({ ...place, changedArea }), () => {});
  });
  useEffect(() => {
    if (before && after) tellDispatcher();
  }, [before, after]);

  useEffect(() => void notesByFolder.set(folder, notes), [folder, notes]);

  return [notes, (change) => setNotes((current) => ({ ...current, ...change }))];
}
