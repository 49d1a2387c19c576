import { z } from "zod";
import { storedRecord } from "#platform/storage/stored-record.ts";

/** The owner has a recovery kit, or doesn't want to hear of one again. */
export const isRecoverySettled = storedRecord({ key: "daravor_recovery_settled_v1", schema: z.boolean(), initial: false });
