import { z } from "zod";
import type { RolePins } from "#models/local/host-profile.ts";
import { storedRecord } from "#platform/storage/stored-record.ts";
import { isPageClosing } from "#platform/windows/page-closing.ts";
import { loadSettings } from "#settings/settings-store.ts";

/** By then the studio has looked for the owner's model server. */
const afterStartMs = 5000;

/** The model that is being brought here. A page that is left breaks its download off, and the next start goes on with it. */
export const setupUnderWay = storedRecord({
  key: "daravor_model_setup_v1",
  schema: z.object({
    model: z.string(),
    rolePins: z.object({ dailyResidentModel: z.string(), visionVideoModel: z.string(), codingRepoModel: z.string(), sparseMoeSeederModel: z.string() }).optional(),
    isMadeActive: z.boolean(),
    /** What answered the chats as it began: the owner may choose another meanwhile. */
    answering: z.string(),
  }).nullable(),
  initial: null,
});

export function keepUnderWay(model: string, rolePins: RolePins | undefined, isMadeActive: boolean): void {
  setupUnderWay.update(() => ({ model, ...(rolePins && { rolePins }), isMadeActive, answering: answeringModel() }));
}

export function endUnderWay(): void {
  if (!isPageClosing()) setupUnderWay.update(() => null);
}

export function answeringModel(): string {
  const { activeProvider, activeModel } = loadSettings();
  return `${activeProvider} ${activeModel}`;
}

/** Gives back what ends that. */
export function goOnWithSetup(): () => void {
  if (!setupUnderWay.getState()) return () => {};
  const timer = setTimeout(() => void import("./resume-model-setup.ts").then(({ resumeModelSetup }) => resumeModelSetup()), afterStartMs);
  return () => clearTimeout(timer);
}
