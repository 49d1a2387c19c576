import { loadSettings } from "#settings/settings-store.ts";
import { needsProviderKey } from "../../../chat/start/needs-provider-key.ts";
import { takeIntoUse } from "./local-brain-actions.ts";
import { localBrain } from "./local-brain-state.ts";
import { answeringModel, endUnderWay, setupUnderWay } from "./setup-under-way.ts";

/** Brings what the last page was bringing here as it was left. It answers the chats also where nothing else could. */
export async function resumeModelSetup(): Promise<void> {
  const before = setupUnderWay.getState();
  if (!before || localBrain.getState().setup) return;
  const isWanted = before.isMadeActive && before.answering === answeringModel();
  await takeIntoUse(before.model, before.rolePins, isWanted || needsProviderKey(loadSettings()));
  endUnderWay();
}
