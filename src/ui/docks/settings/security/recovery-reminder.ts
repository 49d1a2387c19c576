import { z } from "zod";
import { storedRecord } from "#platform/storage/stored-record.ts";
import { sendWindowEvent } from "#platform/windows/window-events.ts";
import { openSettingsTab } from "../settings-view.ts";

/** The owner has a recovery kit, or doesn't want to hear of one again. */
export const isRecoverySettled = storedRecord({ key: "daravor_recovery_settled_v1", schema: z.boolean(), initial: false });

/** Where a kit is made, and where it is restored. */
export function openRecoverySettings(): void {
  openSettingsTab("security");
  sendWindowEvent("daravor-open-right-dock", "settings");
}
