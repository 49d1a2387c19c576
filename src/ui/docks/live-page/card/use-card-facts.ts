/*
 * Three hooks that ask the shell about a project folder and keep the answers in the component's
 * state. Each effect has an `isCurrent` flag that its cleanup turns off, so an answer to an
 * outdated question is dropped. The checkpoint hook also writes its result to the shared card
 * context.
 */
import { useEffect, useState } from "react";
import { getShellBridge } from "#platform/shell/shell-bridge.ts";
import { appAtlas } from "#workbench/atlas/app-atlas.ts";
import { setLastGreenCheckpointTag } from "#workbench/card-context/card-context-store.ts";
import type { VisualIdeCard } from "#workbench/card-context/visual-card.ts";
import { useLastGitStep } from "../../../kit/hooks/use-browser-agent.ts";
import { useServiceState } from "../../../kit/hooks/use-service-state.ts";
import { dockState } from "../../right-dock/dock-state.ts";
import { filesBehind, loadSectionPlans, noSectionPlans, planSlugOf, type SectionPlans } from "./section-plans.ts";

export function useSectionPlans(cwd: string, card: VisualIdeCard | null): [plans: SectionPlans, load: () => void] {
  const [plans, setPlans] = useState(noSectionPlans);
  // Its number means nothing; a change makes the effect below run again.
  const [loads, setLoads] = useState(0);
  const slug = planSlugOf(card);
  // A fault or another pick leaves them as they are.
  const files = filesBehind(card).join("\n");
  // Another map follows each change on disk.
  const builtAt = useServiceState(appAtlas, ({ index }) => index?.builtAt);
  // The files are compared as one string. An array would be new on each render, and the effect
  // would then run after each one.
  useEffect(() => {
    let isCurrent = true;
    // Splitting an empty string gives one empty entry. Without the filter, a section without files
    // would seem to have one, and drift would be reported for it.
    void loadSectionPlans(cwd, slug, files.split("\n").filter(Boolean)).then((loaded) => isCurrent && setPlans(loaded));
    return () => void (isCurrent = false);
  }, [cwd, slug, files, builtAt, loads]);
  return [plans, () => setLoads(loads + 1)];
}

/** The newest checkpoint that the owner or the agent has saved. Behind another tab, and with the details, it may have become another. */
export function useLastGreenTag(cwd: string, areDetailsShown: boolean): string | null {
  const [tag, setTag] = useState<string | null>(null);
  // Reduced to a yes or no, so moving between two other tabs asks nothing anew.
  const isTabShown = useServiceState(dockState, (dock) => dock.tab === "atlas");
  const lastStepOfAgent = useLastGitStep();
  useEffect(() => {
    let isCurrent = true;
    getShellBridge()?.checkpointList?.({ cwd }).then((listed) => {
      // Matters doubly here: a late answer for an earlier folder would also end up in the shared
      // context.
      if (!isCurrent) return;
      // Relies on the list starting with the newest. A refused answer, an empty list and an empty
      // tag all become null.
      const newest = (listed.ok && listed.checkpoints[0]?.tag) || null;
      setTag(newest);
      setLastGreenCheckpointTag(newest);
    }, () => {});
    // Of these, only `cwd` is used in the effect; the other three are there to ask again when they
    // change.
    return () => void (isCurrent = false);
  }, [cwd, areDetailsShown, isTabShown, lastStepOfAgent]);
  return tag;
}

/** Null until it is known. */
export function useHasFiles(cwd: string): boolean | null {
  const [hasFiles, setHasFiles] = useState<boolean | null>(null);
  useEffect(() => {
    let isCurrent = true;
    getShellBridge()?.studioListFiles?.({ cwd, maxFiles: 10 }).then((listed) => {
      // Files whose path starts with ".daravor" don't count, so a list of nothing else gives
      // false. A refused or failed answer changes nothing, and a first one leaves null.
      if (isCurrent && listed.ok) setHasFiles(listed.files.some(({ path }) => !path.startsWith(".daravor")));
    }, () => {});
    return () => void (isCurrent = false);
  }, [cwd]);
  return hasFiles;
}
