import { useEffect } from "react";
import { reasonOf } from "#common/text/reason-of.ts";
import { observable } from "#platform/state/observable.ts";
import { useServiceState } from "../../kit/hooks/use-service-state.ts";

interface StudioWork {
  /** How far it is, and in the end what has come of it. */
  status: string;
  isDone: boolean;
}

/** They go on while their studio is closed, and the owner finds there what has come of them. */
export const studioWorks = observable<Readonly<Record<string, StudioWork | undefined>>>({});

type Work = (tell: (status: string) => void) => Promise<string>;

/** One at a time under each name: the owner's key would pay for a second face or voice. */
export async function workInStudio(name: string, firstStatus: string, work: Work): Promise<void> {
  if (studioWorks.getState()[name]?.isDone === false) return;
  const tell = (status: string, isDone = false) => studioWorks.update((all) => ({ ...all, [name]: { status, isDone } }));
  tell(firstStatus);
  tell(await work(tell).catch(reasonOf), true);
}

export function useStudioWork(name: string, onStatus: (status: string) => void): boolean {
  const work = useServiceState(studioWorks, (all) => all[name]);
  useEffect(() => {
    if (!work) return;
    onStatus(work.status);
    // He has it before him now.
    if (work.isDone) studioWorks.update((all) => ({ ...all, [name]: undefined }));
  }, [work, name, onStatus]);
  return work?.isDone === false;
}
