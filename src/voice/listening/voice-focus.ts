import { z } from "zod";
import { storedRecord } from "#platform/storage/stored-record.ts";

/** How near the owner sits: what is quieter is the room. */
export const voiceFocus = storedRecord({
  key: "daravor_voice_focus_v1",
  schema: z.object({ nearFieldThresholdDbfs: z.number().optional() }),
  initial: {},
});
