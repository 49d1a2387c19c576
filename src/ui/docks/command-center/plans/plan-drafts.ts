import { observable } from "#platform/state/observable.ts";
import { useServiceState } from "../../../kit/hooks/use-service-state.ts";

interface PlanDraft {
  text: string;
  /** What stood in the file when the owner began. */
  basedOn: string;
}

/** By folder and file. They outlast the screen: he may look something up on the map meanwhile. */
const drafts = observable<Readonly<Record<string, PlanDraft | undefined>>>({});

/** What the owner has changed in a plan and not saved yet. */
export function usePlanDraft(cwd: string, fileName: string): [draft: PlanDraft | undefined, change: (draft: PlanDraft | undefined) => void] {
  const key = keyOf(cwd, fileName);
  const draft = useServiceState(drafts, (all) => all[key]);
  return [draft, (next) => drafts.update((all) => ({ ...all, [key]: next }))];
}

/** Once `saved` is in the file, where `standing` is now. What the owner has typed meanwhile goes on from there. */
export function settlePlanDraft(cwd: string, fileName: string, saved: string, standing: string): void {
  const key = keyOf(cwd, fileName);
  drafts.update((all) => {
    const draft = all[key];
    return { ...all, [key]: draft && draft.text !== saved ? { ...draft, basedOn: standing } : undefined };
  });
}

// Nothing that he typed is lost without a question.
globalThis.addEventListener?.("beforeunload", (event) => {
  if (Object.values(drafts.getState()).some((draft) => draft && draft.text !== draft.basedOn)) event.preventDefault();
});

function keyOf(cwd: string, fileName: string): string {
  return `${cwd}\n${fileName}`;
}
