import { storedRecord } from "#platform/storage/stored-record.ts";
import { reviewStudioPrefsSchema, type ReviewStudioPrefs } from "../council-types.ts";

/** What the owner chose for his reviews. */
export const councilPrefs = storedRecord<ReviewStudioPrefs>({
  key: "daravor_council_prefs_v1",
  schema: reviewStudioPrefsSchema,
  initial: {
    mode: "council",
    selectedTargetIds: [],
    targetThinkingLevels: {},
    targetRoleLenses: {},
    autoSendToIde: false,
    lanOllamaUrl: "",
    lanOllamaModel: "",
    selfHostedUrl: "",
    selfHostedModel: "",
  },
});
