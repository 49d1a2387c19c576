import { z } from "zod";
import type { ArgumentSchemas } from "./operation-types.ts";

/** What the owner should know about the studio's data, until he has seen it. */
export interface DataNoticeOperations {
  dataNoticeLoad(): Promise<string | null>;
  dataNoticeDismiss(): Promise<void>;
}

export const dataNoticeArguments: ArgumentSchemas<DataNoticeOperations> = {
  dataNoticeLoad: z.tuple([]),
  dataNoticeDismiss: z.tuple([]),
};
